/*
 * Answers how much of a room is still to fetch and which keys the catalogs know. The size
 * questions go through EnsureInitialized and answer by callback, with a fallback value when the
 * catalog or the lookup fails. The questions about several rooms pass the single ones to
 * AskForEach, which gathers the answers into one dictionary. The key lookups read the loaded
 * catalogs directly and answer at once, and the status report combines both kinds.
 */
using Kovra.Engine;

// Questions about rooms and catalogs, for tools and for finding faults. They download no bundle and raise no event.
public sealed partial class AddressableSceneLoader
{
    /// <summary>
    /// Negative, so it cannot be mistaken for a real size, and FormatBytes shows it as "Unknown".
    /// </summary>
    private const long UnknownSize = -1;

    /// <summary>False also when that cannot be found out.</summary>
    public void IsSceneCached(string sceneAddress, Action<bool> onResult) => EnsureInitialized(() =>
    {
        var size = Content.GetDownloadSize(sceneAddress);
        size.WhenDone(() =>
        {
            // Cached means that nothing is left to fetch: a result of 2048 gives false and is
            // logged as 2.0 KB remaining.
            var cached = size is { Failure: null, Result: 0 };
            if (size.Failure != null) LogError($"Cache check failed for '{sceneAddress}': {size.Failure.Message}");
            else LogVerbose($"'{sceneAddress}' cached: {cached} (remaining download: {FormatBytes(size.Result)})");
            Tell(onResult, cached);
        });
    }, _ => onResult(false));

    /// <summary>The bytes that are still to fetch; -1 when that cannot be found out.</summary>
    public void GetDownloadSize(string sceneAddress, Action<long> onComplete) => EnsureInitialized(() =>
    {
        LogVerbose($"Getting download size for '{sceneAddress}' on {CurrentPlatform}...");
        var size = Content.GetDownloadSize(sceneAddress);
        size.WhenDone(() =>
        {
            if (size.Failure == null) LogVerbose($"Download size for '{sceneAddress}': {FormatBytes(size.Result)}");
            else LogError($"""
                Failed to get size for '{sceneAddress}': {size.Failure.Message}
                  → The address must exist in the content groups.
                  → The content must be built for '{CurrentPlatform}'.
                """);
            Tell(onComplete, size.Failure == null ? size.Result : UnknownSize);
        });
    }, _ => onComplete(UnknownSize));

    /// <summary>
    /// A room whose check failed is in the result as false, like one that is not cached.
    /// </summary>
    public void GetCacheStatus(IReadOnlyList<string> sceneAddresses, Action<Dictionary<string, bool>> onResult) =>
        AskForEach(sceneAddresses, IsSceneCached, onResult);

    /// <summary>
    /// A room whose size cannot be found out is in the result with -1, so filter before adding up.
    /// </summary>
    public void GetDownloadSizes(IReadOnlyList<string> sceneAddresses, Action<Dictionary<string, long>> onComplete) =>
        AskForEach(sceneAddresses, GetDownloadSize, onComplete);

    /// <summary>Rooms of unknown size are left out; a bundle counts for each room that needs it.</summary>
    public void GetTotalDownloadSize(IReadOnlyList<string> sceneAddresses, Action<long> onComplete) =>
        GetDownloadSizes(sceneAddresses, sizes =>
        {
            // Without the filter each unknown room would take a byte off the sum. Sizes of 1000,
            // -1 and 500 give 1500; when none is known the total is 0, the same as when all are
            // cached.
            var total = sizes.Values.Where(size => size != UnknownSize).Sum();
            LogVerbose($"Total download size for {sceneAddresses.Count} scenes: {FormatBytes(total)}");
            onComplete(total);
        });

    public void DebugListAllAddressableKeys()
    {
        Log.Info("========== ALL ADDRESSABLE KEYS ==========");
        Log.Info($"Platform: {CurrentPlatform}");
        foreach (var catalog in Content.Catalogs)
        {
            Log.Info($"--- Locator: {catalog.Id} ---");
            foreach (var key in catalog.Keys) Log.Info($"  Key: {key}  (Type: {key.GetType().Name})");
        }
        // Adds up the catalogs one by one, so a key that stands in two of them counts twice.
        Log.Info($"========== TOTAL KEYS: {Content.Catalogs.Sum(catalog => catalog.Keys.Count)} ==========");
    }

    /// <summary>Looks into the catalogs that are loaded now.</summary>
    public bool CheckIfKeyExists(string key)
    {
        var locations = Content.Locate(key);
        if (locations.Count == 0)
        {
            LogWarning($"Key '{key}' NOT found in any catalog. Platform: {CurrentPlatform}");
            return false;
        }
        LogVerbose($"Key '{key}' found! Location count: {locations.Count}");
        foreach (var location in locations) LogVerbose($"  → Provider: {location.ResourceType}, Path: {location.InternalId}");
        return true;
    }

    public void DebugSceneStatusReport(IReadOnlyList<string> sceneAddresses)
    {
        Log.Info("========== SCENE STATUS REPORT ==========");
        Log.Info($"Platform: {CurrentPlatform}");
        Log.Info($"Scenes to check: {sceneAddresses.Count}");
        foreach (var address in sceneAddresses)
        {
            // The cache is asked about only for known keys. That answer comes by callback, so a
            // room's line may appear after the closing rule of the report.
            if (CheckIfKeyExists(address)) IsSceneCached(address, cached => LogStatus(address, cached));
            else Log.Warning($"  ❌ '{address}' — Key NOT FOUND in catalog!");
        }
        Log.Info(new string('=', 42));
    }

    /// <summary>
    /// False also comes from a failed check, so the size is asked for separately; if that fails
    /// too, the line shows "Unknown".
    /// </summary>
    private void LogStatus(string address, bool cached)
    {
        if (cached) Log.Info($"  ✅ '{address}' — Valid key, CACHED (no download needed)");
        else GetDownloadSize(address, size => Log.Info($"  📦 '{address}' — Valid key, NOT cached (download: {FormatBytes(size)})"));
    }

    /// <summary>Asks for all at the same time, and answers once.</summary>
    private static void AskForEach<T>(IReadOnlyList<string> addresses, Action<string, Action<T>> ask, Action<Dictionary<string, T>> onAll)
    {
        // The counter holds the full number before the first question, so answers that come at
        // once cannot bring it to 0 early. It relies on ask answering exactly once for each
        // address.
        var (answers, open) = (new Dictionary<string, T>(), addresses.Count);
        // With no addresses no answer would ever bring the counter to 0, so the empty result is
        // given here and the loop does nothing.
        if (open == 0) Tell(onAll, answers);
        foreach (var address in addresses)
            ask(address, answer =>
            {
                // An address listed twice is asked twice and lowers the counter twice, but has one
                // entry, which keeps the later answer.
                answers[address] = answer;
                if (--open == 0) onAll(answers);
            });
    }
}
