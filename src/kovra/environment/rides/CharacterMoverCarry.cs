using System.Numerics;
using Kovra.Engine;

/// <summary>
/// Takes the user of this client along with a platform that they stand on, a frame later, when neither it nor a
/// <see cref="PlatformSurface"/> has done so.
/// </summary>
[Order(AfterMotor)]
public sealed class CharacterMoverCarry : Behaviour
{
    private const int AfterMotor = 1001;

    private NetworkBasePlayer? _player;

    protected override void OnCreated() => _player = Find<NetworkBasePlayer>();

    protected override void LateTick()
    {
        if (_player is not { IsLocalPlayer: true, IsRidingMovingPlatform: true, activeMovingPlatform: { } riding }) return;
        if (riding.Find<MovingPlatform>() is not { AppliedCarryThisFrame: false } platform) return;
        if (platform.FrameDelta.LengthSquared() <= 1e-10f) return;
        // Whoever has just run off in a long frame may stand on the ground already, and a lift on its way down would push them into it.
        if (!NetworkBasePlayer.IsStandingOnTransform(_player.GetLocomotionCharacterController(), riding)) return;
        // The motor has just done it.
        if (Find<CharacterPlatformMotor>() is { IsRidingRideableSurface: true }) return;
        var position = PlayerBody.Of(_player).Position;
        _player.ApplyPlatformMotion(position, platform.FrameDelta, Quaternion.Identity);
    }
}
