namespace Kovra.Engine;

/// <summary>The 32 named layers of scene objects, for cameras, physics and pointers.</summary>
public static class Layers
{
    public const int Default = 0;

    /// <summary>Left out of every query that names no layers.</summary>
    public const int IgnoredByRays = 2;
    public const int UI = 5;

    public const int All = -1;
    public const int DefaultMask = ~(1 << IgnoredByRays);

    private static readonly string[] Names = new string[32];

    static Layers()
    {
        Array.Fill(Names, "");
        Names[Default] = "Default";
        Names[IgnoredByRays] = "Ignore Raycast";
        Names[UI] = "UI";
    }

    /// <summary>For the program's start: gives a free layer its name.</summary>
    public static void SetName(int layer, string name) => Names[layer] = name;

    internal static IEnumerable<string> AllNames => Names.Where(name => name.Length > 0);

    public static string NameOf(int layer) => layer is >= 0 and < 32 ? Names[layer] : "";

    /// <summary>-1 when no layer has this name.</summary>
    public static int Find(string name) => name.Length == 0 ? -1 : Array.IndexOf(Names, name);

    public static int MaskOf(params ReadOnlySpan<string> names)
    {
        var mask = 0;
        foreach (var name in names)
            if (Find(name) is >= 0 and var layer) mask |= 1 << layer;
        return mask;
    }
}
