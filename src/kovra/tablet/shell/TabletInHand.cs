using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Stickers;

namespace Kovra.UI;

/// <summary>
/// Has an avatar hold the tablet that somebody else uses, before the chest and with the left hand. Whoever wears a headset moves
/// hands and tablet themselves. It comes after the seated pose.
/// </summary>
[Order(115)]
public sealed class TabletInHand : Behaviour
{
    private const float DegreesBack = 30;

    /// <summary>For a person of the standard height, as the chest faces.</summary>
    private static readonly Vector3 FromChest = new(-0.02f, -0.1f, 0.36f);

    /// <summary>In the tablet's own space: the hand lies behind its left edge.</summary>
    private static readonly Vector3 Wrist = new(-0.2f, -0.08f, 0.03f), Fingers = new(0.9f, 0.45f, 0), Palm = -Vector3.UnitZ;

    public SceneObject? body;

    private PersonRig? _rig;
    private PlayerStickerHandler? _stickers;

    protected override void OnStarted()
    {
        if (SceneObject.FindInParents<FirstPersonPlayer>(alsoInactive: true) is not { } player) return;
        _stickers = player.Find<PlayerStickerHandler>();
        if (player.SceneObject.FindInChildren<AvatarSeatedPose>(alsoInactive: true) is { } avatar) _rig = PersonRig.Find(avatar.Transform);
    }

    protected override void LateTick()
    {
        // It would shine in the middle of a film that is all around its viewer.
        var isInFilm = NetworkClient.LocalPlayer?.Find<NetworkBasePlayer>()?.View360 is { IsActive: true };
        body?.ActiveSelf = !isInFilm;
        if (isInFilm || _rig == null) return;
        var facing = Rotation.FromAngles(0, PersonRig.HeadingOf(_rig.Chest.WorldRotation), 0);
        var place = _rig.Chest.Position + Vector3.Transform(FromChest * _rig.Size, facing);
        Transform.SetPose(place, facing * Rotation.FromAngles(DegreesBack, 0, 0));
        // An emote needs both arms.
        if (_stickers.OrNone() is { IsLocomotionBlocked: true }) return;
        _rig.Arms[0].Reach(Transform.ToWorldPoint(Wrist), Transform.ToWorldDirection(Fingers), Transform.ToWorldDirection(Palm));
    }
}
