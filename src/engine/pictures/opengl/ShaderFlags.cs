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
    /// <summary>There is no lamp in the world. Software drawing goes through every branch, so what is not needed is left out.</summary>
    Lampless = 128,
    /// <summary>The light of the room is not measured.</summary>
    Outdoors = 256,
}
