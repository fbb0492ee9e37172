using System.Numerics;
using Kovra.Engine;

/// <summary>The user of this client within reach of an obstacle. A headset's wearer is pushed by none.</summary>
internal readonly record struct PushedPlayer(NetworkBasePlayer Player, CharacterController Controller)
{
    public Vector3 Position => Player.Transform.Position;
    public Vector3 Center => CenterOf(Player);

    public static bool TryFind(Collider hit, out PushedPlayer found)
    {
        found = default;
        if (hit.SceneObject.FindInParents<NetworkBasePlayer>() is not { AllowsPlatformMotor: true, networkSit: null } player) return false;
        if (player.Find<CharacterController>() is not { IsActive: true } controller) return false;
        found = new PushedPlayer(player, controller);
        return true;
    }

    /// <summary>The middle of the capsule, or the player's place without one.</summary>
    public static Vector3 CenterOf(NetworkBasePlayer player) => player.Transform.Position
        + (player.Find<CharacterController>() is { } controller ? controller.Transform.ToWorldVector(controller.Center) : default);
}
