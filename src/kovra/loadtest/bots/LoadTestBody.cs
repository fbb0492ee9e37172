using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// What clients see of a bot: a guest in one of the shipped avatars, who walks, blinks and speaks, and costs as much as any other.
/// </summary>
public sealed class LoadTestBody : Behaviour
{
    private const float MostNod = 22, HeadSpeed = 10, SpeedSmoothing = 0.15f;

    public AvatarRegistry? avatarRegistry;
    public SceneObject? avatar;

    private readonly HeadPose _headPose = new();
    private AvatarWalkAnimation? _walk;
    private Transform? _head;
    private Vector3 _lastPlace;
    private float _speed;
    private bool _isDressed;

    protected override void OnStarted()
    {
        // A room server shows nobody anything.
        Enabled = NetworkClient.Active && avatar != null;
        _lastPlace = Transform.Position;
    }

    protected override void LateTick()
    {
        if (!_isDressed && World.Current.Service<Wardrobe>().TryEnter()) Dress(avatar!);
        Walk();
        Look(avatar!.Transform);
    }

    private void Dress(SceneObject body)
    {
        _isDressed = true;
        var look = (int)(SceneObject.Find<NetworkObject>()?.NetworkId ?? 0) % Math.Max(1, avatarRegistry?.Count ?? 0);
        if (avatarRegistry?.GetAvatarTemplate(look) is not { } person || ServerAvatarApplicator.Transfer(person, body) == 0) return;
        HeadsetAvatarPostSetup.ApplyArmRestPose(body);
        AvatarLipSyncUtility.RefreshOnAvatar(body);
        foreach (var skin in body.Skins()) skin.UpdateWhenOffScreen = false;
        foreach (var animated in body.FindAllInChildren<AnimatedBehaviour>(alsoInactive: true)) animated.WhenOffScreen = OffScreen.OnlyTime;
        _walk = body.Find<AvatarWalkAnimation>();
        _head = AvatarBones.FindBoneByName(body.Transform, AvatarBones.Head);
    }

    private void Walk()
    {
        var place = Transform.Position;
        var speed = (place - _lastPlace).Level().Length() / Math.Max(Time.Delta, 0.0001f);
        _lastPlace = place;
        _speed = Scalars.Lerp(_speed, speed, Scalars.SmoothingShare(Time.Delta, SpeedSmoothing));
        _walk?.UpdateLocomotion(wantsMove: true, _speed);
    }

    /// <summary>The bot turns as a whole. Of a look up or down only the head takes part.</summary>
    private void Look(Transform body)
    {
        var look = Transform.WorldRotation;
        var upright = Rotation.FromAngles(0, look.ToAngles().Y, 0);
        if (Rotation.Angle(body.WorldRotation, upright) > 0.1f) body.WorldRotation = upright;
        if (_head.Exists()) _headPose.TurnHead(_head, look, MostNod, Math.Min(1, HeadSpeed * Time.Delta));
    }

    /// <summary>One bot a frame, or the arrival of hundreds would freeze the picture.</summary>
    private sealed class Wardrobe
    {
        private long _frame = -1;

        public bool TryEnter()
        {
            if (_frame == Time.Frame) return false;
            _frame = Time.Frame;
            return true;
        }
    }
}
