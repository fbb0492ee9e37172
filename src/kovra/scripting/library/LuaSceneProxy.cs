/*
 * Lets scripts change scene, read the active scene's name and refresh voice settings, with refused
 * loads logged rather than raised as errors.
 */
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Scripting;

/// <summary>The scene as a whole.</summary>
public sealed class LuaSceneProxy(Interpreter script) : GlobalLibrary(script)
{
    /// <summary>
    /// The latest load begun here. Until it is done, further LoadScene calls for valid scenes are
    /// silently ignored.
    /// </summary>
    private SceneLoad? _load;

    private Scenes Scenes => Script.Room.World.Scenes;

    /// <summary>One of the scenes that ship with the program.</summary>
    public void LoadScene(string name)
    {
        // A server that is also a client passes this test and may change scene.
        if (NetworkServer.Active && !NetworkClient.Active)
            Script.Log.Warning($"[Lua] LoadScene '{name}' was left out: a room server stays in its room.");
        else if (!Resources.Shipped.Has<SceneDocument>(name)) Script.Log.Error($"[Lua] There is no scene '{name}'.");
        else if (_load is not { IsDone: false }) _load = Scenes.BeginLoad(name);
    }

    public string GetActiveScene() => Scenes.Active.Name;

    public void RefreshAllVoice()
    {
        NetworkVoiceChat.RefreshAllSpatialSettingsInScene();
        VoiceAudibility.RefreshAllForLocalListener();
    }
}
