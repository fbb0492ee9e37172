namespace Kovra.Engine;

/// <summary>Variants of every shader, beside those that materials choose by keyword. Each becomes a #define.</summary>
[Flags]
internal enum ShaderFlags
{
    None = 0,
    /// <summary>The mesh hangs on bones.</summary>
    Bones = 1,
    /// <summary>The mesh has blend shapes.</summary>
    Shapes = 2,
    /// <summary>The mesh has a colour at each vertex.</summary>
    Colors = 4,
    /// <summary>The renderer takes no shadows.</summary>
    Unshadowed = 8,
    /// <summary>Nothing but the distance counts, as in shadows.</summary>
    DepthOnly = 16,
    /// <summary>Fills the picture behind everything; there is no mesh.</summary>
    Sky = 32,
    /// <summary>The sky as light, for the scene to be lit by.</summary>
    Capture = 64,
}

internal static class ShaderVariants
{
    /// <summary>Blend shapes are left out: they move lips and lids, by less than a pixel of the sun's picture.</summary>
    public static ShaderFlags ForShadow(this ShaderFlags flags) => flags & ShaderFlags.Bones | ShaderFlags.DepthOnly;
}

/// <summary>
/// What the light of a whole scene needs. Each becomes a #define: a CPU that stands in for a GPU goes
/// through every branch of a shader, taken or not.
/// </summary>
[Flags]
internal enum Lighting
{
    None = 0,
    /// <summary>There are point or spot lights.</summary>
    Lamps = 1,
    /// <summary>The light from all around is read from the room's grid.</summary>
    Walls = 2,
    /// <summary>The quality is better than the lowest.</summary>
    Fine = 4,
}
