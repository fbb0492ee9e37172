using Kovra.Engine;

// Putting a room in the place of the lobby, and the way back.
public sealed partial class AddressableSceneLoader
{
    /// <summary>Of the room that is loaded, or on its way in.</summary>
    private ContentOperation<Scene>? currentSceneHandle;
    private bool hasLoadedScene;
    private float _lastReportedSceneLoadProgress = -1;

    /// <summary>Counts the returns to the lobby, so that a join that still waited for the catalog knows it is not wanted.</summary>
    private int _returns;

    [NotInScenes] public string? CurrentLoadedSceneAddress { get; private set; }

    /// <summary>The room that is loaded came from the catalog.</summary>
    [NotInScenes] public bool HasLoadedAddressableScene => hasLoadedScene && !string.IsNullOrEmpty(CurrentLoadedSceneAddress);

    /// <summary>The whole join. The room server's address and port have to be in <see cref="ClientSessionManager"/> before.</summary>
    public void DownloadAndLoadScene(string sceneAddress, SceneLoadMode mode = SceneLoadMode.ReplaceAll, bool activateOnLoad = true,
        Action? onComplete = null, Action<string>? onError = null)
    {
        var returns = _returns;
        EnsureInitialized(DownloadAndLoadSceneInternal, onError);

        void DownloadAndLoadSceneInternal()
        {
            if (returns != _returns) return;
            LogVerbose($"Download and load: '{sceneAddress}'");
            BeginDownloadPhase();
            StartRoutine(DownloadNewest());
        }

        IEnumerator<Wait> DownloadNewest()
        {
            yield return Wait.For(RenewCatalogs());
            DownloadScene(sceneAddress, () => LoadScene(sceneAddress, mode, activateOnLoad, onComplete, onError), onError);
        }
    }

    /// <summary>For a room that was downloaded. A load that is still under way gives way to it, without a callback.</summary>
    public void LoadScene(string sceneAddress, SceneLoadMode mode = SceneLoadMode.ReplaceAll, bool activateOnLoad = true,
        Action? onComplete = null, Action<string>? onError = null)
    {
        if (!IsCatalogLoaded)
        {
            LogError(CatalogNotLoaded);
            ReportError(sceneAddress, CatalogNotLoaded, onError);
            return;
        }
        CancelRunningLoad();
        if (hasLoadedScene)
        {
            LogVerbose($"Unloading previous scene before loading '{sceneAddress}'...");
            ClearLoadedSceneState()?.Release();
        }
        CurrentLoadedSceneAddress = sceneAddress;
        OnSceneLoadStarted.Invoke(sceneAddress, currentRoomItem.OrNone());
        OnAssetBundleSceneLoadStarted.Invoke(sceneAddress, currentAssetBundleItem.OrNone());
        BeginLoadPhase();
        LogVerbose($"Loading scene '{sceneAddress}' (Mode: {mode}, Platform: {CurrentPlatform})...");

        var load = currentSceneHandle = Content.LoadScene(sceneAddress, mode, activateOnLoad);
        StartRoutine(TrackSceneLoadProgress(load));
        load.WhenDone(() =>
        {
            if (load.Failure is { } failure) FailLoad(sceneAddress, failure, onError);
            else CompleteLoad(sceneAddress, load, onComplete);
        });
    }

    /// <summary>Ends whatever the loader is doing, without callbacks, and the session; then loads the lobby.</summary>
    public void ReturnToLobbyScene(string? lobbySceneName, Action? onComplete = null, Action<string>? onError = null)
    {
        if (string.IsNullOrWhiteSpace(lobbySceneName))
        {
            const string message = "Lobby scene name is empty.";
            LogError(message);
            Tell(onError, message);
            return;
        }
        _returns++;
        StopAllRoutines();
        CancelRunningLoad();
        StartRoutine(ReturnToLobbyRoutine(lobbySceneName, onComplete, onError));
    }

    public void UnloadCurrentScene(Action? onComplete = null)
    {
        CancelRunningLoad();
        if (ClearLoadedSceneState() is { } room)
        {
            LogVerbose("Unloading current scene...");
            room.Release();
            LogVerbose("Scene unloaded.");
        }
        else LogVerbose("No Addressable scene to unload.");
        Tell(onComplete);
    }

    private IEnumerator<Wait> TrackSceneLoadProgress(ContentOperation load)
    {
        var anchor = -1f;
        while (load is { IsDone: false, IsValid: true })
        {
            ReportSceneLoadProgress(NormalizeOperationProgress(load.Progress, ref anchor));
            yield return Wait.Frame;
        }
    }

    private void CompleteLoad(string sceneAddress, ContentOperation<Scene> load, Action? onComplete)
    {
        var scene = load.Result!;
        hasLoadedScene = true;
        LogVerbose($"Scene loaded: {sceneAddress}");
        // Not every way out of a room leads through the loader.
        scene.WhenUnloaded(() =>
        {
            if (currentSceneHandle == load) ClearLoadedSceneState();
        });
        if (fixXRTeleportAfterSceneLoad) StartRoutine(XRTeleportPostLoadFixer.FixAfterLoad(scene));
        QuestControllerOrientationFix.ApplyAfterRoomLoad();
        RoomMaterialCheck.LogMissingShadersInScene(scene);
        StartRoutine(RoomMaterialCheck.LogMissingShadersDelayed(scene, delaySeconds: 2));
        var returns = _returns;
        ReportSceneLoadProgress(1, force: true);
        OnSceneLoadCompleted.Invoke(sceneAddress);
        _loadingPhase = LoadingPhase.None;
        if (returns == _returns) StartRoutine(ConnectSessionAfterRoomLoad()); // A listener may have left again.
        Tell(onComplete);
    }

    private void FailLoad(string sceneAddress, Exception failure, Action<string>? onError)
    {
        currentSceneHandle = null;
        CurrentLoadedSceneAddress = null;
        _loadingPhase = LoadingPhase.None;
        ReleaseDependencyDownloadHandle();
        var message = $"Failed to load scene '{sceneAddress}': {failure.Message}";
        LogError($"""
            {message}
              Platform: {CurrentPlatform}
              → The room's bundles for '{CurrentPlatform}' must have been downloaded.
              → The scene must be in the content groups with this address.
            """);
        ReportError(sceneAddress, message, onError);
    }

    /// <summary>A frame later everything in the room has started.</summary>
    private static IEnumerator<Wait> ConnectSessionAfterRoomLoad()
    {
        yield return Wait.Frame;
        if (MultiPlatformNetworkManager.singleton is { } manager) manager.ConnectSessionClient();
        else LogWarning("No MultiPlatformNetworkManager to connect after room load.");
    }

    private IEnumerator<Wait> ReturnToLobbyRoutine(string lobbySceneName, Action? onComplete, Action<string>? onError)
    {
        LobbyNetworkManagerCleanup.DestroyAllNetworkManagers();
        yield return Wait.Frame;

        // The room stays in view until the lobby takes its place, and its bundles are let go with it.
        ClearLoadedSceneState();
        LogVerbose($"Loading lobby scene '{lobbySceneName}' (replacing Addressable room)...");
        var lobby = SceneObject.World.Scenes.BeginLoad(lobbySceneName);
        while (!lobby.IsDone) yield return Wait.Frame;
        if (lobby.Failure != null || lobby.Done.Result == null)
        {
            Tell(onError, $"Failed to load scene '{lobbySceneName}': {lobby.Failure?.Message ?? "Another scene was wanted meanwhile."}");
            yield break;
        }
        LogVerbose("Lobby loaded.");
        Tell(onComplete);
    }

    private void CancelRunningLoad()
    {
        if (currentSceneHandle is not { IsDone: false } load) return;
        currentSceneHandle = null;
        load.Release();
    }

    /// <summary>Answers with the handle of the room that was loaded, for those who want to unload it.</summary>
    private ContentOperation? ClearLoadedSceneState()
    {
        var room = currentSceneHandle;
        currentSceneHandle = null;
        hasLoadedScene = false;
        CurrentLoadedSceneAddress = null;
        currentRoomItem = null;
        currentAssetBundleItem = null;
        ReleaseDependencyDownloadHandle();
        return room;
    }

    private void BeginLoadPhase()
    {
        _loadingPhase = LoadingPhase.Load;
        ReportSceneLoadProgress(0, force: true);
    }

    private void ReportSceneLoadProgress(float phaseProgress, bool force = false)
    {
        if (_loadingPhase != LoadingPhase.Load || !force && phaseProgress <= _lastReportedSceneLoadProgress) return;
        _lastReportedSceneLoadProgress = phaseProgress;
        OnSceneLoadProgress.Invoke(phaseProgress);
    }
}
