using System.Globalization;
using Kovra.API;
using Kovra.Engine;

// What is kept from one run to the next: one value of the save store that holds all picture files.
public sealed partial class SpriteCache
{
    public const string CACHE_KEY = "SpriteCacheData";

    /// <summary>A JPEG or PNG file, where it came from, and when it was asked for.</summary>
    public sealed record SpriteData(string roomId, string? url, long cachedAtUtcTicks, byte[]? imageData)
    {
        internal bool IsJpeg => imageData is [0xFF, 0xD8, 0xFF, ..];

        internal bool IsFrom(string address) => MediaUrlUtility.NormalizeMediaUrl(url) == address;
    }

    public sealed record CacheCollection(List<SpriteData?>? entries);

    /// <summary>By key, in the order in which they first came.</summary>
    private readonly OrderedDictionary<string, SpriteData> _cacheIndex = [];

    private SaveStore Saves => SceneObject.World.Data.Saves;

    /// <summary>Pictures that are on their way still arrive, and are kept.</summary>
    public void ClearCache()
    {
        Log.Info("[SpriteCache] Clearing cache...");
        if (Saves.Exists(CACHE_KEY))
        {
            Saves.Delete(CACHE_KEY);
            Log.Info("[SpriteCache] Cache cleared");
        }
        _cacheIndex.Clear();
        _runtimeSprites.Clear();
    }

    public void ClearCacheForRoom(string roomId)
    {
        var key = SanitizeRoomId(roomId);
        if (!_cacheIndex.Remove(key))
        {
            Log.Warning($"[SpriteCache] No cache found for room '{roomId}'");
            return;
        }
        _runtimeSprites.Remove(key);
        SaveCache();
        Log.Info($"[SpriteCache] Cleared cache for room '{roomId}'");
    }

    public int GetCachedSpriteCount() => _cacheIndex.Count;

    /// <summary>In bytes.</summary>
    public long GetCacheSize() => _cacheIndex.Values.Sum(entry => entry.imageData?.LongLength ?? 0);

    public string GetCacheSizeFormatted()
    {
        string[] units = ["B", "KB", "MB", "GB"];
        var (size, unit) = ((double)GetCacheSize(), 0);
        while (size >= 1024 && unit < units.Length - 1) (size, unit) = (size / 1024, unit + 1);
        return string.Create(CultureInfo.InvariantCulture, $"{size:0.##} {units[unit]}");
    }

    public void LogCacheInfo()
    {
        Log.Info("[SpriteCache] Cache Info:");
        Log.Info($"  - Cached sprites: {GetCachedSpriteCount()}");
        Log.Info($"  - Total size: {GetCacheSizeFormatted()}");
        Log.Info($"  - JPG quality: {jpgQuality}");
        Log.Info($"  - TTL: {CacheTtlHours} hours");
        Log.Info("  - Storage: one file, that of the save store");
    }

    private SpriteData? FindEntry(string key) => _cacheIndex.GetValueOrDefault(key);

    private void UpsertCacheEntry(SpriteData entry) => _cacheIndex[entry.roomId] = entry;

    private void LoadCache()
    {
        // The store warns of a value that it cannot read, and gives none.
        if (Saves.Load<CacheCollection>(CACHE_KEY) is not { } stored)
        {
            Log.Info("[SpriteCache] No existing cache found, starting fresh");
            return;
        }
        foreach (var entry in stored.entries ?? [])
            if (!string.IsNullOrEmpty(entry?.roomId)) UpsertCacheEntry(entry);
        Log.Info($"[SpriteCache] Loaded {_cacheIndex.Count} cached sprites");
    }

    private void SaveCache()
    {
        Saves.Save(CACHE_KEY, new CacheCollection([.. _cacheIndex.Values]));
        Log.Info($"[SpriteCache] Saved cache with {_cacheIndex.Count} sprites");
    }
}
