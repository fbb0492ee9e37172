namespace Kovra.Engine;

/// <summary>What a routine waits for: <c>yield return Wait.Seconds(0.5f);</c></summary>
public readonly struct Wait
{
    internal enum Kind : byte { Frame, Seconds, RealSeconds, FixedStep, EndOfFrame, Condition, Routine, Steps }

    internal Kind What { get; private init; }
    internal double Length { get; private init; }
    internal object? Other { get; private init; }

    /// <summary>Until the next frame.</summary>
    public static Wait Frame => default;

    /// <summary>Until after the next physics step.</summary>
    public static Wait FixedStep => new() { What = Kind.FixedStep };

    /// <summary>Until this frame has been drawn.</summary>
    public static Wait EndOfFrame => new() { What = Kind.EndOfFrame };

    /// <summary>Game time: stands still while the time scale is 0.</summary>
    public static Wait Seconds(float seconds) => new() { What = Kind.Seconds, Length = seconds };

    public static Wait RealSeconds(float seconds) => new() { What = Kind.RealSeconds, Length = seconds };

    /// <summary>Asked once a frame.</summary>
    public static Wait Until(Func<bool> condition) => new() { What = Kind.Condition, Other = condition };

    public static Wait For(Routine routine) => new() { What = Kind.Routine, Other = routine };

    /// <summary>Runs these steps to their end as part of the routine that waits.</summary>
    public static Wait For(IEnumerator<Wait> steps) => new() { What = Kind.Steps, Other = steps };
}
