using System.Text.Json;
using Kovra.Engine;
using Kovra.Scripting;
using Lua;

namespace Kovra.Tests.Scripting;

/// <summary>Scripts on disk as KOVRA_SCRIPT_FOLDER wants them.</summary>
public sealed class ScriptFolder : IDisposable
{
    public ScriptFolder(string scene, params (string Name, string Text)[] scripts)
    {
        OfScene = Directory.CreateDirectory(Path.Combine(Root, scene)).FullName;
        foreach (var (name, text) in scripts) Write(name, text);
        List([.. scripts.Select(script => script.Name)]);
    }

    public string Root { get; } = Directory.CreateTempSubdirectory("kovra-scripts-").FullName;
    public string OfScene { get; }

    public LaunchSettings Use(LaunchSettings usual) => usual with { ScriptFolder = Root };

    public void Write(string name, string text) => File.WriteAllText(Path.Combine(OfScene, name), text);

    public void List(params string[] scripts) => Write("manifest.json", JsonSerializer.Serialize(new { scripts }));

    public void Dispose() => Directory.Delete(Root, recursive: true);
}

/// <summary>One world with a scene "Stage" and its script host, without a network. An unannounced error fails the test.</summary>
public sealed class ScriptStage : IDisposable
{
    /// <param name="objects">Of the scene, as its document would list them.</param>
    public ScriptStage(string objects = "", Action? make = null, Func<LaunchSettings, LaunchSettings>? settings = null)
    {
        World = new World((settings ?? Folder.Use)(new LaunchSettings { DataFolder = Path.Combine(Folder.Root, "data") }))
        {
            Random = new Random(1),
        };
        World.Scenes.LoadNow("Stage", scene =>
        {
            new SceneObject("Host").Add<LuaEngine>();
            if (objects != "") Scripts.Make(objects, scene);
            make?.Invoke();
        });
        Engine = Search.First<LuaEngine>()!;
    }

    public LogWatcher Log { get; } = new();
    public ScriptFolder Folder { get; } = new("Stage", ("nothing.lua", "return"));
    public World World { get; }
    public LuaEngine Engine { get; }

    /// <summary>Puts the scripts into the folder and waits, as the host does for a bridge, until they have run.</summary>
    public void Load(params (string Name, string Text)[] scripts)
    {
        foreach (var (name, text) in scripts) Folder.Write(name, text);
        Folder.List([.. scripts.Select(script => script.Name)]);
        AwaitLoaded();
    }

    public void AwaitLoaded() => Until(() => Engine.isLoaded);

    public void Until(Func<bool> condition) => Patience.Until(condition, () => World.Step(0.1f), "the scripts have loaded", Log.Tail);

    public void Frames(int count = 1)
    {
        for (var i = 0; i < count; i++) World.Step(0.02f);
    }

    public void Dispose()
    {
        World.Dispose();
        Folder.Dispose();
        Log.Dispose();
    }
}

public static class Scripts
{
    // Numbers to three places, so that a test can write them down.
    private const string Shown = """
        local values = table.pack((function(...) %s
        end)())
        for i = 1, values.n do
          local value = values[i]
          values[i] = tostring(type(value) == "number" and math.floor(value * 1000 + 0.5) / 1000 or value)
        end
        return table.concat(values, " ")
        """;

    /// <summary>Runs Lua in the current world and gives what it returns, with blanks between; or "error: " and the message.</summary>
    public static string Run(string code)
    {
        var result = LuaEngine.CurrentScript!.Run("test.lua", Shown.Replace("%s", code));
        if (result.Error != null) return $"error: {result.Error}";
        return result.Value == LuaValue.Nil ? "stopped" : LuaText.FromLua(result.Value.Read<string>());
    }

    public static string Run(this RoomPeer peer, string code) => peer.Do(() => Run(code));

    public static void Make(string objects, Scene scene)
    {
        var folder = Directory.CreateTempSubdirectory("kovra-scene-");
        File.WriteAllText(Path.Combine(folder.FullName, "Made.scene.yaml"), $"objects:\n{objects}");
        var resources = new Resources(new FolderSource(folder.FullName), Resources.Shipped);
        resources.Load<SceneDocument>("Made")!.Make(scene);
        scene.WhenUnloaded(resources.Dispose);
        folder.Delete(recursive: true);
    }

    /// <summary>A room on the bare floor with these scripts, and with them loaded on its server.</summary>
    public static TestRoom RoomWith(ScriptFolder scripts, string objects = "  - template: RoomScripts")
    {
        var room = new TestRoom(() => Make(objects, World.Current.Scenes.Active), settings: scripts.Use);
        room.Until(() => room.Server.Find<LuaEngine>().isLoaded);
        return room;
    }
}
