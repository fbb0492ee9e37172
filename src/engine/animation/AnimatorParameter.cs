namespace Kovra.Engine;

public enum ParameterKind
{
    /// <summary>On until the first way that waits for it is taken.</summary>
    Trigger,
    Bool, Int, Float,
}

/// <summary>A value that others set to steer an <see cref="Animator"/>.</summary>
public sealed class AnimatorParameter
{
    public string Name { get; set; } = "";
    public ParameterKind Kind { get; set; }

    /// <summary>What it begins with; for a switch, anything but 0 is on.</summary>
    public double Start { get; set; }

    internal double Value;

    public override string ToString() => Name;
}
