namespace Kovra.Engine;

/// <summary>A clip as one object plays it.</summary>
public class ClipState
{
    /// <summary>That of the clip unless another one is given.</summary>
    public string Name { get => field.Length == 0 ? Clip?.Name ?? "" : field; set; } = "";

    public AnimationClip? Clip { get; set; }
    public bool Loop { get; set; }

    /// <summary>2 is twice as fast; below 0 it plays backwards.</summary>
    public float Speed { get; set; } = 1;

    /// <summary>Seconds that it takes at its speed.</summary>
    [NotInScenes] public float Length => Speed == 0 ? float.PositiveInfinity : ClipLength / MathF.Abs(Speed);

    /// <summary>Called when the clip has come to its end, and in a loop each time it does.</summary>
    public SceneEvent Ended { get; } = new();

    /// <summary>False when something else than time says where in the clip it stands.</summary>
    internal virtual bool RunsByClock => true;

    internal float ClipLength => Clip.Exists() ? Clip.Length : 0;

    public override string ToString() => Name;
}
