using System.Numerics;
using Kovra.Engine;

/// <summary>
/// Holds the laser's model in the avatar's hand, along its beam. The owner, who does not see that hand, has it at the edge of the view.
/// </summary>
[Order(LaserPointerController.AfterArms - 1)]
public sealed class LaserInHand : Behaviour
{
    private static readonly Vector3 FromEyes = new(0.2f, -0.19f, 0.34f);

    /// <summary>To the palm of the raised hand, in the player's space.</summary>
    private static readonly Vector3 FromWrist = new(0, 0.06f, 0.03f);

    /// <summary>Metres along the aim, to the point at which the model is turned.</summary>
    private const float Focus = 6;

    private NetworkBasePlayer? _player;

    protected override void OnCreated() => _player = SceneObject.FindInParents<NetworkBasePlayer>(alsoInactive: true);

    protected override void LateTick()
    {
        if (_player == null || !_player.TryGetLaserAimRay(out var aim)) return;
        var arm = _player.GrabArmPose;
        var wrist = arm.Hand ?? arm.handReachTarget ?? _player.Transform;
        var place = _player.IsLocalPlayer
            ? aim.Origin + Vector3.Transform(FromEyes, Rotation.Looking(aim.Direction))
            : wrist.Position + _player.Transform.ToWorldDirection(FromWrist);
        Transform.SetPose(place, Rotation.Looking(aim.At(Focus) - place));
    }
}
