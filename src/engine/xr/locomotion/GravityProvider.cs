using System.Numerics;

namespace Kovra.Engine;

/// <summary>Lets a play area with a character controller fall until it stands on something.</summary>
public sealed class GravityProvider : LocomotionProvider
{
    private const float Gravity = 9.81f, FastestFall = 50;

    private float _fallSpeed;

    /// <summary>Off while something else carries the user.</summary>
    public bool UsesGravity { get; set; } = true;

    private protected override void Move(PlayArea area)
    {
        if (!UsesGravity || area.Find<CharacterController>() is not { IsActive: true })
        {
            _fallSpeed = 0;
            // The body goes along with the head all the same, or nobody would notice who steps off what carries them.
            if (!UsesGravity) area.Walk(default);
            return;
        }
        var wasFalling = _fallSpeed > 0;
        _fallSpeed = MathF.Min(FastestFall, _fallSpeed + Gravity * Time.Delta);
        area.Walk(-Vector3.UnitY * _fallSpeed * Time.Delta);
        if (!area.IsGrounded) return;
        _fallSpeed = 0;
        if (wasFalling) LocomotionEnded.Invoke(this);
    }
}
