namespace Kovra.Engine;

/// <summary>A clip in which an <see cref="Animator"/> stays until one of its ways leads on. Without a clip nothing moves.</summary>
public sealed class AnimatorState : ClipState
{
    /// <summary>
    /// States of different layers play at the same time, each layer on its own. Where both move the same thing, the higher
    /// one counts. Up to 31, since a downloaded room may ask for any number.
    /// </summary>
    public int Layer { get; set => field = Math.Clamp(value, 0, 31); }

    /// <summary>A float parameter that says how far into the clip it stands, 0 to 1, in place of the clock.</summary>
    public string Follows { get; set; } = "";

    internal override bool RunsByClock => Follows.Length == 0;

    /// <summary>The first one that is open is taken.</summary>
    public List<AnimatorWay> Ways { get; } = [];
}

/// <summary>A way from one state of an <see cref="Animator"/> to another.</summary>
public sealed class AnimatorWay
{
    public string To { get; set; } = "";

    /// <summary>"Show", "not IsRight" or "Speed > 0.1, IsWalking": all of it has to be true.</summary>
    public AnimatorConditions When { get; set; }

    /// <summary>Only when the clip comes to its end; the fade is part of that time.</summary>
    public bool AtEnd { get; set; }

    /// <summary>Seconds in which one state turns into the other.</summary>
    public float Fade { get; set; }
}
