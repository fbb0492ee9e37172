using System.Numerics;
using Kovra.Engine;
using Kovra.Stickers;

/// <summary>
/// Lets the avatar on its object sit for as long as its player has a seat. It runs after the player has turned the head, and keeps
/// that look; the arm that holds something comes later still.
/// </summary>
[OnlyOne, Order(110)]
public sealed class AvatarSeatedPose : Behaviour
{
    private const float BreathSeconds = 3.5f, BreathDegrees = 0.6f;

    private NetworkBasePlayer? _player;
    private PlayerStickerHandler? _stickers;
    private PersonRig? _rig;
    private float _breath;
    private bool _isSeated;

    protected override void OnStarted()
    {
        _player = SceneObject.FindInParents<NetworkBasePlayer>(alsoInactive: true);
        _stickers = SceneObject.FindInParents<PlayerStickerHandler>(alsoInactive: true);
        _rig = PersonRig.Find(Transform);
    }

    protected override void LateTick()
    {
        if (_player == null || _rig == null) return;
        var seat = NetworkSit.Of(_player);
        if (seat != null) Sit(_rig, seat.sitPoint.OrNone() ?? seat.Transform);
        else if (_isSeated) StandUp();
        _isSeated = seat != null;
    }

    // The player's own object turns with the look, so only the seat can tell where the body faces.
    private void Sit(PersonRig rig, Transform sitPoint)
    {
        _breath = Scalars.Repeat(_breath + Time.Delta / BreathSeconds, 1);
        var lean = new Vector2(BreathDegrees * MathF.Sin(_breath * MathF.Tau), 0);
        SittingPose.Sit(rig, TrackedPose.Of(sitPoint), rig.Head.WorldRotation, lean);
        // A sticker waves or claps with them.
        if (_stickers.OrNone() is { IsLocomotionBlocked: true }) return;
        for (var arm = 0; arm < rig.Arms.Length; arm++) SittingPose.RestHand(rig, arm);
    }

    /// <summary>No clip takes over for somebody who holds a thing, and the legs would stay bent.</summary>
    private void StandUp()
    {
        if (Find<ClipPlayer>() is { IsPlaying: false } clips) clips.ShowPose(AvatarWalkAnimation.IdleClipName, 0);
    }
}
