/*
 * Adds a VoiceZoneManager to the object with the room's audio settings, and listens to the loader
 * of addressable rooms. Either object may appear late, so OnAppStart runs Apply at once, after
 * scene loads, and repeatedly through a runner.
 */
using Kovra.Engine;

/// <summary>Gives every room that has audio settings its zone manager, and tells the diagnosis when a room has loaded.</summary>
public static class VoiceZoneRuntimeBootstrap
{
    /// <summary>Harmless to repeat.</summary>
    public static void Apply()
    {
        EnsureRoomAudioStack();
        TryHookAddressableLoader();
    }

    public static void OnRoomSceneReady() => Search.First<VoiceZoneManager>()?.OnRoomSceneReady();

    [AfterFirstScene]
    public static void OnAppStart()
    {
        World.Current.Scenes.SceneLoaded += OnSceneLoaded;
        Apply();
        EnsureHookRunner();
    }

    private static void EnsureHookRunner()
    {
        if (Search.First<VoiceZoneBootstrapRunner>() != null) return;
        var runner = new SceneObject("VoiceZoneBootstrapRunner");
        // Its routine has to outlast the scene in which it began.
        runner.KeepAcrossScenes();
        runner.Add<VoiceZoneBootstrapRunner>();
    }

    private static void OnSceneLoaded(Scene scene, SceneLoadMode mode) => Apply();

    private static void EnsureRoomAudioStack()
    {
        // An existing manager ends this, so repeating adds no second one.
        if (VoiceRoomAudioSettings.Instance is not { } settings || Search.First<VoiceZoneManager>() != null) return;
        settings.SceneObject.Add<VoiceZoneManager>();
        VoiceZoneDebug.Log("Auto-added VoiceZoneManager.");
    }

    private static void TryHookAddressableLoader()
    {
        var hook = World.Current.Service<Hook>();
        // Listening twice to one loader would handle each room twice; a new loader still gets its
        // listener.
        if (AddressableSceneLoader.Instance is not { } loader || loader == hook.Loader) return;
        hook.Loader = loader;
        loader.OnSceneLoadCompleted.AddListener(OnAddressableRoomLoaded);
        VoiceZoneDebug.Log("Hooked AddressableSceneLoader for room bootstrap.");
    }

    private static void OnAddressableRoomLoaded(string sceneAddress)
    {
        VoiceZoneDebug.Log($"Addressable room loaded: {sceneAddress}");
        // Comes first because OnRoomSceneReady looks for the manager that this may add.
        Apply();
        OnRoomSceneReady();
        VoiceZoneDebugHud.Instance?.DumpFullStatusSoon();
    }

    private sealed class Hook
    {
        public AddressableSceneLoader? Loader;
    }
}
