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

    public static void Name()
    {
        string[] names = [LocalPlayer, Interactable, Grabbable, Teleport];
        for (var i = 0; i < names.Length; i++) Layers.SetName(FirstFree + i, names[i]);
    }
}
