using System.Numerics;
using Kovra.Engine;

/// <summary>
/// The speed that blows have left in a player. Level, a blow of v metres a second carries v / 8 metres far, whatever the
/// frame rate.
/// </summary>
internal sealed class Knockback
{
    private const float KnockbackDecay = 8, KnockbackGravity = 20;
    private const float Negligible = 0.0001f;

    /// <summary>Seconds. Within a frame up to this length, gravity makes no difference that anybody sees.</summary>
    private const float LongestEvenFrame = 1f / 60;

    private Vector3 _velocity;

    /// <summary>Blows from all sides add up, but several at once throw nobody higher than the strongest.</summary>
    public void Add(Vector3 velocity)
    {
        if (velocity.LengthSquared() < Negligible) return;
        var rise = velocity.Y > 0 ? Math.Max(_velocity.Y, velocity.Y) : _velocity.Y + velocity.Y;
        _velocity = (_velocity + velocity) with { Y = rise };
    }

    public void Clear() => _velocity = default;

    /// <param name="isRiding">What carries the player also decides the height.</param>
    public void Move(CharacterController? controller, bool isRiding)
    {
        if (controller is not { IsActive: true } || _velocity.LengthSquared() < Negligible) return;
        var seconds = Time.Delta;
        if (isRiding) _velocity.Y = 0;
        // A frame keeps the speed that it began with. On a slow machine that would throw higher.
        var lostMeanwhile = _velocity.Y == 0 ? 0 : KnockbackGravity * Math.Max(0, seconds - LongestEvenFrame) / 2;
        // Nor does it go farther than the blow carries.
        var secondsAhead = Math.Min(seconds, 1 / KnockbackDecay);
        controller.Move((_velocity - Vector3.UnitY * lostMeanwhile) * new Vector3(secondsAhead, seconds, secondsAhead));

        var left = 1 - Math.Clamp(KnockbackDecay * seconds, 0, 1);
        _velocity *= new Vector3(left, 1, left);
        if (isRiding) return;
        if (_velocity.Y > 0 || !controller.IsGrounded) _velocity.Y -= KnockbackGravity * seconds;
        if (controller.IsGrounded && _velocity.Y < 0) _velocity.Y = 0;
        if (_velocity.LengthSquared() < Negligible) Clear();
    }
}
