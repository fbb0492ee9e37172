using Kovra.Engine;

/// <summary>What client and room server have in common before their first scene.</summary>
public static class ProgramStart
{
    /// <summary>Of this program, as "1.4.2".</summary>
    public static string Version { get; } = typeof(ProgramStart).Assembly.GetName().Version!.ToString(3);

    public static void Prepare(World world)
    {
        ProjectLayers.Name();
        world.Scenes.Source = new DocumentScenes(Resources.Shipped);
        world.Scenes.AddStartHooks(typeof(ProgramStart).Assembly);
    }

    /// <summary>Makes the first scene at once. A program that has none ends.</summary>
    public static void Open(World world, string scene)
    {
        if (Resources.Shipped.Load<SceneDocument>(scene) is { } document) world.Scenes.LoadNow(scene, document.Make);
        else world.MainLoop.Quit(1);
    }
}
