using Kovra.Engine;

namespace Kovra.Network;

/// <summary>How a sky changes the rest of a room's light. All are factors on what the scene has, so one theme suits any room.</summary>
public sealed class ThemeLight
{
    public Color sunColor = Color.White;
    public float sunStrength = 1;

    /// <summary>On the sun's angle above the horizon.</summary>
    public float sunHeight = 1;

    /// <summary>On the light that comes from the sky. A night needs more than it has, or no face is seen.</summary>
    public float skyLight = 1;

    /// <summary>On the soft light indoors.</summary>
    public Color fillLight = Color.White;

    /// <summary>On <see cref="DistantScenery"/>.</summary>
    public Color scenery = Color.White;
}
