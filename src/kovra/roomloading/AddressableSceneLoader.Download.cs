/*
 * Carries a room's address from a request to bundles in the cache, reporting progress on the way.
 * DownloadScene refuses without a cache or catalog, then runs either DownloadUnlessCached, which
 * first asks for the missing bytes, or StartDownload directly. StartDownload opens the download
 * phase and runs Download, which can fetch bundle by bundle before it downloads the whole address
 * and keeps that handle. An attempt ends in CompleteDownload or HandleDownloadFailure, and the
 * latter may send it through StartDownload once more. The routines share _loadingPhase, the last
 * reported progress and a single dependency handle.
 */
using Kovra.Engine;

// Bringing the bundles of a room into the cache, with one repair and retry.
public sealed partial class AddressableSceneLoader
{
    private const string CatalogNotLoaded = "Catalog not loaded. Call Initialize() first.";
    /// <summary>
    /// Contains "cache setup failed", by which IsStorageError recognises it, but not "cache
    /// folder", so this error starts no repair.
    /// </summary>
    private const string CacheLostMeanwhile = "Addressables cache setup failed during sequential download.";

    /// <summary>
    /// HandleDownloadFailure appends this to the text that callers get and may test with
    /// IsStorageError. Keep "cache folder" and "cache setup failed" out of the wording, or a CRC
    /// mismatch would count as trouble with the device.
    /// </summary>
    private const string CrcMismatchHint = """
          → CRC mismatch: the catalog expects a different file than what was downloaded (HTTP 200 but wrong bytes).
          → Local fix: clear the cache (the app already retried once), or delete the bundle folders in the data folder.
          → Server fix: rebuild the content and upload the entire platform folder
          → (catalog.json and all .bundle files from the same build), then purge the CDN's cache.
          → Never upload only catalog.json or only some bundles: all must come from one build.
        """;

    /// <summary>Kept while the room is loaded, so that the cache limit leaves its bundles alone.</summary>
    private ContentOperation? _dependencyDownloadHandle;
    /// <summary>
    /// Starts below 0 so that even a first report of 0 counts as an advance. Download also reads
    /// it, to go on from where the bundle pass stopped.
    /// </summary>
    private float _lastReportedDownloadProgress = -1;

    /// <summary>
    /// A retry is a copy with IsRetry set, so the same callbacks wait for the second outcome.
    /// </summary>
    private sealed record DownloadAttempt(string Address, Action? OnComplete, Action<string>? OnError, bool IsRetry = false);

    /// <summary>The catalog has to be loaded.</summary>
    public void DownloadScene(string sceneAddress, Action? onComplete = null, Action<string>? onError = null, bool skipIfCached = true)
    {
        // The cache is tried first, so the catalog's text is given only when the cache is usable.
        var refusal = !EnsureAddressablesCache() ? CacheSetupFailed
            : !IsCatalogLoaded ? CatalogNotLoaded
            : null;
        if (refusal != null)
        {
            LogError(refusal);
            ReportError(sceneAddress, refusal, onError);
            return;
        }
        var attempt = new DownloadAttempt(sceneAddress, onComplete, onError);
        if (skipIfCached) StartRoutine(DownloadUnlessCached(attempt));
        else StartDownload(attempt);
    }

    /// <summary>One room after the other; the first failure ends it. Progress is the number of the room and of all.</summary>
    public void DownloadScenes(IReadOnlyList<string> sceneAddresses, Action? onAllComplete = null, Action<string>? onError = null,
        Action<int, int>? onSceneProgress = null) =>
        StartRoutine(DownloadInTurn(sceneAddresses, skipIfCached: true, onAllComplete, onError, onSceneProgress));

    /// <summary>Empties the whole cache first.</summary>
    public void ForceRedownloadScene(string sceneAddress, Action? onComplete = null, Action<string>? onError = null)
    {
        LogVerbose($"Force re-downloading '{sceneAddress}' (clearing cache first)...");
        // The result can be ignored: when the setup fails, isCacheConfigured stays false, so
        // DownloadScene tries once more and reports the refusal itself.
        TryRecoverLocalCacheFolders();
        DownloadScene(sceneAddress, onComplete, onError, skipIfCached: false);
    }

    /// <summary>Goes through the download of every room, and leaves the cache as it is.</summary>
    public void ForceRedownloadAllScenes(IReadOnlyList<string> sceneAddresses, Action? onAllComplete = null,
        Action<string>? onError = null, Action<int, int>? onSceneProgress = null) =>
        StartRoutine(DownloadInTurn(sceneAddresses, skipIfCached: false, onAllComplete, onError, onSceneProgress));

    public static bool IsRemoteBundleLocation(ContentLocation location) =>
        location.InternalId.Contains(".bundle", StringComparison.OrdinalIgnoreCase)
        && location.InternalId.IndexOf("://", StringComparison.Ordinal) > 0;

    /// <summary>
    /// The progress of an operation may begin above 0. This takes its first value as the anchor, which is negative until
    /// then, and stretches the rest to 0..1.
    /// </summary>
    public static float NormalizeOperationProgress(float percentComplete, ref float anchorPercent)
    {
        var done = Math.Clamp(percentComplete, 0, 1);
        // With an anchor of 0.4, a value of 0.7 gives (0.7 - 0.4) / 0.6 = 0.5. An anchor near 1
        // leaves nothing to stretch and would divide by almost zero, so it counts as finished.
        if (anchorPercent >= 0) return anchorPercent >= 0.999f ? 1 : Math.Clamp((done - anchorPercent) / (1 - anchorPercent), 0, 1);
        // Values up to 0.001 do not fix the anchor. The call that fixes it still answers 0, so the
        // stretched progress starts from the bottom.
        if (done > 0.001f) anchorPercent = done;
        return 0;
    }

    private IEnumerator<Wait> DownloadUnlessCached(DownloadAttempt attempt)
    {
        var address = attempt.Address;
        var size = Content.GetDownloadSize(address);
        while (!size.IsDone) yield return Wait.Frame;
        if (size.Failure is { } failure)
        {
            var message = $"Failed to check cache for '{address}': {failure.Message}";
            LogError(message);
            ReportError(address, message, attempt.OnError);
        }
        else if (size.Result != 0)
        {
            LogVerbose($"'{address}' needs download: {FormatBytes(size.Result)}");
            StartDownload(attempt);
        }
        else
        {
            LogVerbose($"'{address}' is already cached. Skipping download.");
            OnDownloadSkippedCached.Invoke(address);
            // ReportDownloadProgress drops everything outside this phase, so the closing 1 needs
            // it. A join has opened the phase already and is spared a second 0.
            if (_loadingPhase != LoadingPhase.Download) BeginDownloadPhase();
            CompleteDownload(attempt);
        }
    }

    private void StartDownload(DownloadAttempt attempt)
    {
        // Asked again because the cache may have been cleared while the size was looked up, which
        // resets isCacheConfigured.
        if (!EnsureAddressablesCache())
        {
            ReportError(attempt.Address, CacheSetupFailed, attempt.OnError);
            return;
        }
        OnDownloadStarted.Invoke(attempt.Address, currentRoomItem.OrNone());
        OnAssetBundleDownloadStarted.Invoke(attempt.Address, currentAssetBundleItem.OrNone());
        BeginDownloadPhase();
        LogVerbose($"Starting download for '{attempt.Address}' on {CurrentPlatform} (sequential={downloadBundlesOneAtATime})...");
        // There is one field for the handle, so the hold on the bundles downloaded before ends
        // here.
        ReleaseDependencyDownloadHandle();
        StartRoutine(Download(attempt));
    }

    private IEnumerator<Wait> Download(DownloadAttempt attempt)
    {
        string? error = null;
        // A routine cannot return a value, so the pass hands its error out through the callback;
        // null afterwards means that it succeeded or was not wanted.
        if (downloadBundlesOneAtATime) yield return Wait.For(DownloadBundleFilesSequentially(attempt.Address, text => error = text));
        if (error != null)
        {
            HandleDownloadFailure(attempt, error);
            yield break;
        }
        yield return Wait.Frame;

        // After the pass above this finds all in the cache.
        var download = _dependencyDownloadHandle = Content.Download(attempt.Address);
        // If the bundle pass stopped at 0.75, half of the stretched progress shows as 0.75 + 0.5 *
        // 0.25 = 0.875. Without that pass the baseline is the 0 from BeginDownloadPhase.
        var (baseline, anchor) = (Math.Max(_lastReportedDownloadProgress, 0), -1f);
        while (!download.IsDone)
        {
            ReportDownloadProgress(baseline + NormalizeOperationProgress(download.Progress, ref anchor) * (1 - baseline));
            yield return Wait.Frame;
        }
        if (download.Failure == null)
        {
            LogVerbose($"Download completed: {attempt.Address}");
            CompleteDownload(attempt);
        }
        else if (download.IsValid) HandleDownloadFailure(attempt, download.Failure.Message);
        else Tell(attempt.OnError, $"Download of '{attempt.Address}' was cancelled."); // Phase and handle are a later download's.
    }

    /// <summary>
    /// Fetches what is missing in the order Locate lists it, and calls onError at most once;
    /// silence means success.
    /// </summary>
    private IEnumerator<Wait> DownloadBundleFilesSequentially(string sceneAddress, Action<string> onError)
    {
        // Locations with the same InternalId would be fetched and counted twice in the progress,
        // so one of them is kept.
        var remote = Content.Locate(sceneAddress).Where(IsRemoteBundleLocation).DistinctBy(bundle => bundle.InternalId).ToArray();
        var missing = new List<ContentLocation>();
        foreach (var bundle in remote)
        {
            // Asked for one bundle at a time, since a sum for the room would not tell which are
            // missing. The number found is also what the progress is divided by.
            var size = Content.GetDownloadSize([bundle]);
            while (!size.IsDone) yield return Wait.Frame;
            if (size.Failure != null)
            {
                onError(size.Failure.Message);
                yield break;
            }
            if (size.Result > 0) missing.Add(bundle);
        }
        if (remote.Length == 0) LogVerbose($"No remote .bundle files listed for '{sceneAddress}' (may already be local/cached).");
        else if (missing.Count == 0) LogVerbose($"All {remote.Length} bundle(s) already cached for '{sceneAddress}'.");
        else LogVerbose($"Downloading {missing.Count}/{remote.Length} bundle(s) for '{sceneAddress}'...");

        string? error = null;
        for (var i = 0; i < missing.Count && error == null; i++)
        {
            // Checked before each bundle, because a cache that was cleared between two of them has
            // to be set up again before the next arrives. With nothing changed it returns at once.
            if (EnsureAddressablesCache()) yield return Wait.For(DownloadBundle(missing[i], i, missing.Count, text => error = text));
            else error = CacheLostMeanwhile;
        }
        if (error != null) onError(error);
    }

    private IEnumerator<Wait> DownloadBundle(ContentLocation bundle, int index, int count, Action<string> onError)
    {
        // With four bundles, index 1 begins at 1 / 4 = 0.25, and at half its own progress the loop
        // below reports (0.5 + 1) / 4 = 0.375.
        ReportDownloadProgress(index / (float)count, force: true);
        yield return Wait.Frame;
        var download = Content.Download(bundle);
        try
        {
            var anchor = -1f;
            // Also gives up waiting when the phase changes, as when a room load begins; the
            // finally then releases the unfinished operation.
            while (!download.IsDone && _loadingPhase == LoadingPhase.Download)
            {
                ReportDownloadProgress((NormalizeOperationProgress(download.Progress, ref anchor) + index) / count);
                yield return Wait.Frame;
            }
        }
        finally { download.Release(); } // Also ends the transfer when the routine is stopped.
        // An empty text is still an error, because the callers test for null. So an operation that
        // ended with neither success nor a recorded failure stops the pass as well.
        if (download.Status == ContentStatus.Succeeded) yield return Wait.Frame;
        else onError(download.Failure?.Message ?? "");
    }

    /// <summary>
    /// The closing progress goes out before the event and the callback, since in a join the
    /// callback is LoadScene, which changes the phase and would silence it. The dependency handle
    /// stays held for the room.
    /// </summary>
    private void CompleteDownload(DownloadAttempt attempt)
    {
        ReportDownloadProgress(1, force: true);
        OnDownloadCompleted.Invoke(attempt.Address);
        Tell(attempt.OnComplete);
    }

    /// <summary>
    /// Ends the attempt or starts it over. Before a retry the caller's callbacks hear nothing of
    /// the first failure, but the start events are raised again and progress falls back to 0. A
    /// second failure is reported whatever its cause.
    /// </summary>
    private void HandleDownloadFailure(DownloadAttempt attempt, string error)
    {
        if (!attempt.IsRetry && TryRepairAfter(error))
        {
            StartDownload(attempt with { IsRetry = true });
            return;
        }
        var hint = IsCrcMismatchError(error) ? CrcMismatchHint : GetCacheTroubleshootingHint();
        var message = $"Download failed for '{attempt.Address}': {error}\n{hint}";
        var writePath = Content.Caches.Current is { IsValid: true } cache ? cache.Path : "invalid";
        LogError($"{message}\n  Platform: {CurrentPlatform}\n  Cache path: {DataFolder}\n  Cache write path: {writePath}");

        // Before anybody hears of it: a listener may begin the next download at once.
        _loadingPhase = LoadingPhase.None;
        ReleaseDependencyDownloadHandle();
        ReportError(attempt.Address, message, attempt.OnError);
    }

    /// <summary>
    /// Answers true when the cache was emptied and set up again, so that a retry makes sense. An
    /// error whose text names neither cause answers false and leaves the cache untouched.
    /// </summary>
    private bool TryRepairAfter(string error)
    {
        if (IsCrcMismatchError(error))
        {
            LogWarning("CRC mismatch — clearing the bundle cache and retrying once. If it persists, rebuild the content and "
                + "upload the catalog together with all .bundle files.");
            // If this fails, the text is still tested for the folder error below; a message that
            // speaks of the CRC alone then ends in false.
            if (TryRecoverLocalCacheFolders()) return true;
        }
        if (!IsLocalCacheFolderError(error)) return false;
        LogWarning("Local cache folder error — repairing folders and retrying once...");
        return TryRecoverLocalCacheFolders();
    }

    private static bool IsCrcMismatchError(string message) => message.Contains("CRC Mismatch", StringComparison.OrdinalIgnoreCase);

    /// <summary>In what <see cref="OnError"/> and the callers are told.</summary>
    public static bool IsLocalCacheFolderError(string message) => message.Contains("cache folder", StringComparison.OrdinalIgnoreCase);

    /// <summary>Whether this device is the trouble, and neither the service nor the way to it.</summary>
    internal static bool IsStorageError(string message) =>
        IsLocalCacheFolderError(message) || message.Contains("cache setup failed", StringComparison.OrdinalIgnoreCase);

    /// <summary>
    /// Starts a room only after the one before has called back. An empty list goes straight to
    /// onAllComplete.
    /// </summary>
    private IEnumerator<Wait> DownloadInTurn(IReadOnlyList<string> addresses, bool skipIfCached, Action? onAllComplete,
        Action<string>? onError, Action<int, int>? onSceneProgress)
    {
        var (total, cached) = (addresses.Count, 0);
        for (var i = 0; i < total; i++)
        {
            var address = addresses[i];
            var ended = false;
            string? error = null;
            Tell(() => onSceneProgress?.Invoke(i + 1, total));
            LogVerbose($"{(skipIfCached ? "Processing scene" : "Force re-downloading")} {i + 1}/{total}: {address}");
            // The event may come from another download, so the address is compared. It is raised
            // before the completion callback, so the count is right by the time the wait ends.
            // With three rooms and one skipped, the summary says 2 downloaded and 1 cached.
            Action<string> countCached = skipped => cached += skipped == address ? 1 : 0;
            OnDownloadSkippedCached.AddListener(countCached);
            try
            {
                DownloadScene(address, () => ended = true, text => error = text, skipIfCached);
                while (!ended && error == null) yield return Wait.Frame;
            }
            finally { OnDownloadSkippedCached.RemoveListener(countCached); }
            if (error == null) continue;
            LogError($"{(skipIfCached ? "Batch download stopped at scene" : "Force re-download stopped at")} '{address}': {error}");
            Tell(onError, error);
            yield break;
        }
        LogVerbose(skipIfCached
            ? $"Batch complete! Total: {total}, Downloaded: {total - cached}, Already cached: {cached}"
            : $"All {total} scenes force re-downloaded!");
        Tell(onAllComplete);
    }

    private void BeginDownloadPhase()
    {
        _loadingPhase = LoadingPhase.Download;
        ReportDownloadProgress(0, force: true);
    }

    private void ReportDownloadProgress(float phaseProgress, bool force = false)
    {
        // Outside the download phase even a forced report is dropped. Inside it, an unforced one
        // must exceed the last: after 0.5, a 0.4 goes unheard, so progress moves back only by
        // force.
        if (_loadingPhase != LoadingPhase.Download || !force && phaseProgress <= _lastReportedDownloadProgress) return;
        _lastReportedDownloadProgress = Math.Min(phaseProgress, 1);
        OnDownloadProgress.Invoke(_lastReportedDownloadProgress);
    }

    private void ReleaseDependencyDownloadHandle()
    {
        if (_dependencyDownloadHandle is not { IsValid: true } handle) return;
        LogVerbose("Releasing dependency download handle.");
        // Cleared before the release, so that a call coming in during it finds nothing to release
        // twice.
        _dependencyDownloadHandle = null;
        handle.Release();
    }
}
