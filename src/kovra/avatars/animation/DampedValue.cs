/// <summary>A number that follows a target like a critically damped spring: softly, and without swinging past it.</summary>
internal struct DampedValue
{
    private float _velocity;

    public float Value { get; private set; }

    /// <summary>All times are seconds.</summary>
    public float Follow(float target, float riseTime, float fallTime, float frameTime)
    {
        var rises = target > Value;
        var stiffness = 2 / MathF.Max(rises ? riseTime : fallTime, 0.0001f);
        var y = stiffness * frameTime;
        var decay = 1 / (1 + y + 0.48f * y * y + 0.235f * y * y * y);
        var gap = Value - target;
        var push = (_velocity + stiffness * gap) * frameTime;
        _velocity = (_velocity - stiffness * push) * decay;
        Value = target + (gap + push) * decay;
        if (rises ? Value > target : Value < target) (Value, _velocity) = (target, 0);
        return Value;
    }
}
