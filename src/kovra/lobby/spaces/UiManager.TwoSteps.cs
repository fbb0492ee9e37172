/*
 * Starts a scene download and, once that succeeds, loads the scene in place of all others.
 * DownloadRoomScene attaches three listeners to ActiveLoader that write to the log; loading is
 * started by the callback Load, not by OnDownloadCompleted. Without an ActiveLoader, both public
 * methods only log.
 */
using Kovra.Engine;

// Downloading and loading as two steps, for scenes that bind them to buttons. The server's address stays as it is stored.
public sealed partial class UiManager
{
    public void DownloadRoomScene(string sceneAddress)
    {
        Log.Info($"Downloading scene: {sceneAddress}");
        if (ActiveLoader is not { } loader) return;
        // Takes off the listeners of a download that has not ended yet; otherwise each step would
        // be logged twice.
        StopWatchingDownload();
        loader.OnDownloadProgress.AddListener(OnDownloadProgress);
        loader.OnDownloadCompleted.AddListener(OnDownloadCompleted);
        loader.OnError.AddListener(OnDownloadError);
        loader.DownloadScene(sceneAddress, Load, message => Log.Error($"Download failed: {message}"), skipIfCached: true);

        void Load()
        {
            Log.Info($"Download complete for '{sceneAddress}'");
            LoadRoomScene(sceneAddress);
        }
    }

    public void LoadRoomScene(string sceneAddress)
    {
        Log.Info($"Loading scene: {sceneAddress}");
        ActiveLoader?.LoadScene(sceneAddress, SceneLoadMode.ReplaceAll, true,
            () => Log.Info($"Scene '{sceneAddress}' loaded successfully!"),
            message => Log.Error($"Scene load failed: {message}"));
    }

    /// <summary>
    /// Takes a fraction: 0.426 is logged as 43%.
    /// </summary>
    private static void OnDownloadProgress(float progress) => Log.Info($"Download progress: {MathF.Round(progress * 100)}%");

    private void OnDownloadCompleted(string sceneName)
    {
        Log.Info($"Download completed: {sceneName}");
        StopWatchingDownload();
    }

    private void OnDownloadError(string sceneName, string error)
    {
        Log.Error($"Download error for '{sceneName}': {error}");
        StopWatchingDownload();
    }

    /// <summary>
    /// Runs before new listeners are attached and after either ending, completion or error.
    /// </summary>
    private void StopWatchingDownload()
    {
        ActiveLoader?.OnDownloadProgress.RemoveListener(OnDownloadProgress);
        ActiveLoader?.OnDownloadCompleted.RemoveListener(OnDownloadCompleted);
        ActiveLoader?.OnError.RemoveListener(OnDownloadError);
    }
}
