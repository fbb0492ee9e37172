namespace Kovra.Engine;

/// <summary>How much work the pictures may cost. Applies from the next frame on.</summary>
public sealed class DrawingQuality
{
    public static IReadOnlyList<string> LevelNames { get; } = ["Low", "Medium", "Best"];

    /// <summary>0 low, 1 medium, 2 best: the fineness of light, of shadows and of things that are far away.</summary>
    public int Level { get; set => field = Math.Clamp(value, 0, 2); } = 2;

    /// <summary>Samples for each pixel of the screen: 0, 2 or 4.</summary>
    public int AntiAliasing { get; set => field = value switch { < 2 => 0, < 4 => 2, _ => 4 }; } = 4;

    /// <summary>Without such samples, the steps of edges are smoothed in the finished picture.</summary>
    public bool SmoothsEdges { get; set; } = true;

    /// <summary>The scene is drawn smaller by this factor and stretched to the window; the interface stays sharp.</summary>
    public float RenderScale { get; set => field = Math.Clamp(value, 0.25f, 2); } = 1;

    /// <summary>Metres that cameras of the screen see, unless a camera has a limit of its own.</summary>
    public float ViewDistance { get; set; } = 1000;

    /// <summary>
    /// Walls keep out the light of the sky and throw back that of lamps and sun, and eyes get used to how bright it is
    /// where they are. Measured in the background whenever a room has changed.
    /// </summary>
    public bool RoomLight { get; set; } = true;

    /// <summary>Pixels by which the outline of a simplified shape may be off.</summary>
    internal float Tolerance => Level switch { 0 => 2.5f, 1 => 1.5f, _ => 0.8f };

    /// <summary>Mirror images of the sky, and shadows with wider soft edges.</summary>
    internal bool HasFineLight => Level > 0;

    internal int ShadowSize => Level == 2 ? 3072 : 2048;

    /// <summary>Metres around the middle of the view that get shadows.</summary>
    internal float ShadowRadius => Level == 0 ? 17 : 24;
}
