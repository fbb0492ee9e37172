using System.Numerics;
using Kovra.Engine;

/// <summary>Where the user of this client stands. In a headset, the controller is that of the play area.</summary>
internal readonly record struct PlayerBody(CharacterController? Controller, Vector3 Position, Vector3 Feet, Bounds Bounds)
{
    public static PlayerBody Of(NetworkBasePlayer player)
    {
        if (player.GetLocomotionCharacterController() is { } controller)
            return new PlayerBody(controller, controller.Transform.Position, FeetOf(controller), controller.Bounds);
        var position = player.Transform.Position;
        return new PlayerBody(null, position, position, new Bounds(position + Vector3.UnitY, new Vector3(0.5f)));
    }

    public static Vector3 FeetOf(CharacterController controller)
    {
        var bounds = controller.Bounds;
        return bounds.Center with { Y = bounds.Min.Y };
    }
}
