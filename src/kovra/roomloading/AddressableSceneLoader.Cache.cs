using System.Globalization;
using Kovra.Engine;

// The folder on this device that keeps the bundles: setting it up, repairing it, emptying it.
public sealed partial class AddressableSceneLoader
{
    private const string UsualCacheFolderName = "AddressablesCache";
    private const string CacheSetupFailed = "Addressables cache setup failed. Cannot download remote bundles.";
    private const long Kilobyte = 1 << 10, Megabyte = 1 << 20, Gigabyte = 1 << 30;

    private bool isCacheConfigured;

    private string DataFolder => SceneObject.World.Data.Path;

    /// <summary>A repair deletes this folder, so its name must not lead to the data folder itself or out of it.</summary>
    private string CacheFolder => Path.Combine(DataFolder, IsPlainName(cacheFolderName) ? cacheFolderName : UsualCacheFolderName);

    /// <summary>Works while a room is loaded. The answer is false when no usable cache is left.</summary>
    public void ClearAllCache(Action<bool>? onComplete = null)
    {
        LogVerbose("Clearing all cached bundles...");
        var cleared = TryRecoverLocalCacheFolders();
        if (cleared) LogVerbose("✅ All cache cleared successfully.");
        else LogWarning("⚠️ Cache clear failed. Bundles may be in use.");
        Tell(onComplete, cleared);
    }

    /// <summary>Concerns the engine's default cache alone, not the loader's own folder.</summary>
    public void ClearOldCache(int olderThanSeconds, Action<bool>? onComplete = null)
    {
        LogVerbose($"Clearing cache older than {olderThanSeconds} seconds...");
        var cleared = Content.Caches.Default.ClearOlderThan(olderThanSeconds);
        if (cleared) LogVerbose($"✅ Old cache cleared (older than {olderThanSeconds}s).");
        else LogWarning("⚠️ Old cache clear failed.");
        Tell(onComplete, cleared);
    }

    public static string FormatBytes(long bytes) => bytes switch
    {
        < 0 => "Unknown",
        0 => "0 B (cached)",
        < Kilobyte => $"{bytes} B",
        < Megabyte => string.Create(CultureInfo.InvariantCulture, $"{bytes / (float)Kilobyte:F1} KB"),
        < Gigabyte => string.Create(CultureInfo.InvariantCulture, $"{bytes / (float)Megabyte:F2} MB"),
        _ => string.Create(CultureInfo.InvariantCulture, $"{bytes / (float)Gigabyte:F2} GB"),
    };

    private bool EnsureAddressablesCache()
    {
        if (isCacheConfigured) return true;
        try
        {
            if (!EnsureDirectoryWritable(DataFolder)) return false;
            if (SetupWritableBundleCache() is not { } cache)
            {
                LogError($"No valid AssetBundle cache available.\n{GetCacheTroubleshootingHint()}");
                return false;
            }
            if (cache.MaximumBytes is > 0 and < 512 * Megabyte) cache.MaximumBytes = Gigabyte;
            Content.Caches.Current = cache;
            LogVerbose($"Bundle cache ready — write cache: {cache.Path} (platform: {CurrentPlatform})");
            return isCacheConfigured = true;
        }
        catch (Exception failure)
        {
            LogError($"Cache setup exception: {failure.Message}\n{GetCacheTroubleshootingHint()}");
            return false;
        }
    }

    private BundleCache? SetupWritableBundleCache()
    {
        var path = CacheFolder;
        try
        {
            Directory.CreateDirectory(path);
            if (Content.Caches.Add(path) is { IsValid: true } own) return own;
        }
        catch (Exception failure) when (failure is IOException or UnauthorizedAccessException)
        {
            LogWarning($"Custom cache at '{path}' failed: {failure.Message}");
        }
        if (Content.Caches.Default is not { IsValid: true } usual) return null;
        LogWarning($"Using the default bundle cache at '{usual.Path}'.");
        return usual;
    }

    private static bool EnsureDirectoryWritable(string path)
    {
        try
        {
            var probe = Path.Combine(Directory.CreateDirectory(path).FullName, ".write_test");
            // Nothing is written: on a full disk the rooms that are kept can be entered all the same, or give way to another.
            File.Create(probe).Dispose();
            File.Delete(probe);
            return true;
        }
        catch (Exception failure) when (failure is IOException or UnauthorizedAccessException)
        {
            LogError($"Required cache path not writable: '{path}' — {failure.Message}");
            return false;
        }
    }

    private bool TryRecoverLocalCacheFolders()
    {
        isCacheConfigured = false;
        try
        {
            Content.Caches.ClearAll();
            DeleteCacheFolder();
            return EnsureAddressablesCache();
        }
        catch (Exception failure)
        {
            LogError($"Cache recovery failed: {failure.Message}");
            return false;
        }
    }

    private void DeleteCacheFolder()
    {
        var path = CacheFolder;
        try
        {
            if (Directory.Exists(path)) Directory.Delete(path, recursive: true);
        }
        catch (Exception failure) when (failure is IOException or UnauthorizedAccessException)
        {
            LogWarning($"Could not delete custom cache folder '{path}': {failure.Message}");
        }
    }

    // Some systems drop dots and blanks at the end of a name.
    private static bool IsPlainName(string? name) =>
        name != null && name.Trim().TrimEnd('.', ' ') != "" && name.IndexOfAny(['/', '\\', ':', '\0']) < 0;

    // From the settings: the hint is also needed when the data folder could not be opened.
    private string GetCacheTroubleshootingHint() => $"""
          → Quest/Android: free storage on headset, reinstall app, or clear app data in device settings.
          → Cache path should be under: {SceneObject.World.Settings.DataFolder}
        """;
}
