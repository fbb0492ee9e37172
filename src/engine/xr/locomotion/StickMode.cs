using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// What the stick of the hand on its object does: walk, or turn sideways and aim a teleport forwards. Without an enabled
/// one the stick moves nobody.
/// </summary>
[OnlyOne, Requires(typeof(HandController))]
public sealed class StickMode : Behaviour
{
    /// <summary>The stick walks.</summary>
    public bool SmoothMotion { get; set; }

    internal Vector2 ForWalking => SmoothMotion ? Stick : default;
    internal Vector2 ForTurningAndAiming => SmoothMotion ? default : Stick;

    private Vector2 Stick =>
        IsActive && Find<HandController>() is { IsTracked: true, IsScrolling: false } hand ? hand.Device.Stick : default;
}
