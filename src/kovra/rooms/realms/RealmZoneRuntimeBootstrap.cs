using Kovra.Engine;
using Kovra.Netcode;

/// <summary>Gives a room that has <see cref="RealmRoomSettings"/> all else that realms need, so that its author need not.</summary>
public static class RealmZoneRuntimeBootstrap
{
    public const int BootstrapRetryCount = 30;
    public const float BootstrapRetryIntervalSeconds = 0.5f;

    [AfterFirstScene]
    public static void OnAppStart()
    {
        World.Current.Scenes.SceneLoaded += static (_, mode) =>
        {
            // Whoever has left a crowded room would otherwise keep a copy of everybody, for as long as the program runs.
            if (mode == SceneLoadMode.ReplaceAll) RealmPlayerObjectPool.DestroyPooledInstances();
            Apply();
        };
        Apply();
        if (Search.First<RealmBootstrapRunner>() != null) return;
        var runner = new SceneObject(nameof(RealmBootstrapRunner));
        runner.KeepAcrossScenes();
        runner.Add<RealmBootstrapRunner>();
    }

    /// <summary>Adds only what is missing, and may run at any time.</summary>
    public static void Apply()
    {
        if (!RealmRoomSettings.IsActive) return;
        if (Search.First<RealmZoneManager>(alsoInactive: true) == null)
        {
            RealmRoomSettings.Instance!.SceneObject.Add<RealmZoneManager>();
            RealmDebug.Log("Auto-added RealmZoneManager.");
        }
        EnsureInterestManagement();
        RealmPlayerObjectPool.EnsureRegistered();
        HookRoomLoader();
    }

    private static void EnsureInterestManagement()
    {
        if (NetworkManager.singleton is not { } manager) return;
        if (manager.Find<RealmInterestManagement>() == null)
        {
            manager.SceneObject.Add<RealmInterestManagement>();
            RealmDebug.Log("Auto-added RealmInterestManagement to NetworkManager.");
        }
        RebuildOnServer();
    }

    private static void HookRoomLoader()
    {
        var state = World.Current.Service<State>();
        if (state.IsLoaderHooked || AddressableSceneLoader.Instance is not { } loader) return;
        state.IsLoaderHooked = true;
        loader.OnSceneLoadCompleted.AddListener(OnRoomLoaded);
        RealmDebug.Log("Hooked AddressableSceneLoader for realm bootstrap.");
    }

    private static void OnRoomLoaded(string address)
    {
        RealmDebug.Log($"Addressable room loaded: {address}");
        Apply();
        RealmZoneManager.Instance?.OnRoomSceneReady();
        RebuildOnServer();
    }

    private static void RebuildOnServer()
    {
        if (NetworkServer.Active) RealmInterestManagement.Active?.ForceRebuildAll();
    }

    private sealed class State
    {
        public bool IsLoaderHooked;
    }
}
