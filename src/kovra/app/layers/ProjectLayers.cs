using Kovra.Engine;

/// <summary>The layers that Kovra adds to those of the engine. Scenes and programs ask for them by name.</summary>
public static class ProjectLayers
{
    /// <summary>The user's own body, which the own camera leaves out.</summary>
    public const string LocalPlayer = "LocalPlayer";
    public const string Interactable = "Interactable";
    public const string Grabbable = "Grabbable";

    /// <summary>Floors that a headset may teleport to.</summary>
    public const string Teleport = "Teleport";

    private const int FirstFree = 8;

    private static readonly string[] Names = [LocalPlayer, Interactable, Grabbable, Teleport];

    /// <summary>Unlike <see cref="Layers.Find"/>, right even before <see cref="Name"/> has run. -1 for another name.</summary>
    public static int NumberOf(string name) => Array.IndexOf(Names, name) is >= 0 and var index ? FirstFree + index : -1;

    public static void Name()
    {
        foreach (var name in Names) Layers.SetName(NumberOf(name), name);
    }
}
