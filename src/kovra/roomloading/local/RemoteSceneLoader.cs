/*
 * Works through one asynchronous sequence: start the content system, refresh the catalogs that
 * have changed, download what the scene still lacks, then load the scene. OnStarted begins it when
 * autoLoadOnStart is set, and other code may await it instead. Each step awaits the one before,
 * because the size and the download are looked up by an address that the refreshed catalogs may
 * have changed. A failed update or download is logged, and the sequence still goes on to the load.
 */
using Kovra.Engine;

/// <summary>Brings the known catalogs up to date and loads one scene of theirs, telling the log of each step.</summary>
public sealed class RemoteSceneLoader : Behaviour
{
    private static readonly TimeSpan ProgressInterval = TimeSpan.FromMilliseconds(100);

    /// <summary>The address of the scene.</summary>
    public string sceneReference = "";
    public bool autoLoadOnStart = true;

    private static RemoteContent Content => RemoteContent.Current;

    /// <summary>Never fails: the log says what went wrong.</summary>
    public async Task InitializeAndLoadScene()
    {
        try
        {
            Log.Info("🔄 [1/5] Initializing the remote content system...");
            await Content.Initialize();
            await UpdateCatalogs();
            if (string.IsNullOrWhiteSpace(sceneReference))
            {
                Log.Error("❌ The scene reference is invalid. Set it in the scene.");
                return;
            }
            await DownloadWhatIsMissing();

            Log.Info("🎬 [5/5] Loading Scene...");
            var load = Content.LoadScene(sceneReference);
            await load;
            if (load.Result is { } scene) Log.Info($"🎉 Successfully loaded scene: {scene.Name}");
            else Log.Error($"❌ Scene Load Failed: {load.Failure?.Message}");
        }
        catch (Exception failure) { Log.Error($"💥 Fatal Error in RemoteLoader: {failure.Message}"); }
    }

    public void Debug_ClearAllCache()
    {
        if (Content.Caches.ClearAll()) Log.Info("🧹 Cache cleared successfully!");
        else Log.Warning("⚠️ Cache is in use and could not be fully cleared.");
    }

    protected override void OnStarted()
    {
        // Nobody awaits this task, so an exception that left it would go unseen; the catch inside
        // the method is what brings it to the log.
        if (autoLoadOnStart) _ = InitializeAndLoadScene();
    }

    private static async Task UpdateCatalogs()
    {
        Log.Info("🔄 [2/5] Checking for remote catalog updates...");
        var check = Content.CheckForUpdates();
        await check;
        if (check.Result is not { Length: > 0 } changed)
        {
            Log.Info("ℹ️ Catalog is already up to date.");
            return;
        }
        Log.Info($"📦 Found {changed.Length} catalog update(s). Updating now...");
        // ToArray starts all the updates at once and keeps them. Left as a lazy query, each pass
        // over it would call LoadCatalog again, first in the loop and then in the search for a
        // failure.
        var updates = changed.Select(address => Content.LoadCatalog(address)).ToArray();
        foreach (var update in updates) await update;
        var failure = Array.Find(updates, update => update.Failure != null)?.Failure;
        if (failure != null) Log.Error($"❌ Catalog Update Failed: {failure.Message}");
        else Log.Info("✅ Catalog updated successfully.");
    }

    private async Task DownloadWhatIsMissing()
    {
        Log.Info("🔍 [3/5] Checking download size...");
        var size = Content.GetDownloadSize(sceneReference);
        await size;
        if (size.Failure != null) return; // The load will say what is wrong.
        if (size.Result == 0)
        {
            Log.Info("✅ [4/5] Scene already in cache. No download needed.");
            return;
        }
        // The size is divided by 1024 * 1024, so 5242880 is shown as 5.00.
        Log.Info($"📥 [4/5] Downloading dependencies: {size.Result / 1048576f:F2} MB...");
        var download = Content.Download(sceneReference);
        while (!download.IsDone)
        {
            // Progress is a fraction: 0.256 is logged as 25.6%.
            Log.Info($"⏳ Download Progress: {download.Progress * 100:F1}%");
            await Task.Delay(ProgressInterval);
        }
        if (download.Failure != null) Log.Error($"❌ Download Failed: {download.Failure.Message}");
        else Log.Info("✅ Download Complete!");
        // Reached after success and failure alike, as a failed download is only logged above.
        download.Release();
    }
}
