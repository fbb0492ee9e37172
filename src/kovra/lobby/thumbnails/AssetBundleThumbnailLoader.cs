using Kovra.API;
using Kovra.API.Models;
using Kovra.Engine;

/// <summary>Keeps the backend's room templates for a day and gets their pictures, so that a form opens with everything in place.</summary>
public static class AssetBundleThumbnailLoader
{
    public const string RoomsCacheStorageKey = "AssetBundleRoomsListCache";
    public const float ThumbnailRevealIntervalSeconds = 0.05f;
    public const float ItemRevealIntervalSeconds = 0.06f;

    private const double RoomsCacheTtlHours = 24;

    public sealed class PersistedRoomsCache
    {
        public long cachedAtUtcTicks;
        public List<AssetBundleRoom> rooms = [];
    }

    /// <summary>Empty before there are any.</summary>
    public static IReadOnlyList<AssetBundleRoom> CachedRooms => Cache.rooms;

    public static bool HasCachedRooms => CachedRooms.Count > 0;

    /// <summary>Read from the save store when it is first asked for.</summary>
    private static PersistedRoomsCache Cache => World.Current.Service(LoadPersistedCache);

    public static bool IsRoomsCacheFresh() => HasCachedRooms && !CacheAge.IsExpired(Cache.cachedAtUtcTicks, RoomsCacheTtlHours);

    /// <summary>An empty list is not written: the next run begins with the last one that held something.</summary>
    public static void CacheRooms(IEnumerable<AssetBundleRoom>? rooms)
    {
        Cache.rooms = [.. rooms ?? []];
        if (!HasCachedRooms) return;
        Cache.cachedAtUtcTicks = CacheAge.Now;
        World.Current.Data.Saves.Save(RoomsCacheStorageKey, Cache);
    }

    /// <summary>Answers whether there are templates to show, be they old ones.</summary>
    public static async Task<bool> PreloadForCreatePanelAsync(CancellationToken ct = default)
    {
        if (!IsRoomsCacheFresh())
        {
            var rooms = await KovraApiManager.Instance.LoadAssetBundleRoomsAsync(ct);
            if (rooms is null or []) return HasCachedRooms;
            CacheRooms(rooms);
        }
        await PreloadThumbnailsAsync(ct);
        return HasCachedRooms;
    }

    public static Task<bool> PreloadRoomsFromApiAsync(CancellationToken ct = default) => PreloadForCreatePanelAsync(ct);

    /// <summary>All at once. What has begun when it is cancelled still ends in the cache.</summary>
    public static async Task PreloadThumbnailsAsync(CancellationToken ct = default)
    {
        var thumbnails = new List<Task<Picture?>>();
        foreach (var room in CachedRooms)
        {
            ct.ThrowIfCancellationRequested();
            if (GetImageUrl(room) != null) thumbnails.Add(GetThumbnail(room));
        }
        await Task.WhenAll(thumbnails).WaitAsync(ct);
    }

    public static bool AreAllThumbnailsReady() => HasCachedRooms && !CachedRooms.Any(NeedsThumbnailDownload);

    public static bool NeedsThumbnailDownload(AssetBundleRoom? room) => room != null && !TryGetThumbnail(room, out _);

    /// <summary>The same for lists of the same templates, in whatever order.</summary>
    public static string GetRoomListSignature(IEnumerable<AssetBundleRoom>? rooms) =>
        string.Join(',', (rooms ?? []).Select(room => room.id).Order());

    public static bool AreRoomListsEquivalent(IEnumerable<AssetBundleRoom>? a, IEnumerable<AssetBundleRoom>? b) =>
        GetRoomListSignature(a) == GetRoomListSignature(b);

    /// <summary>False leaves the row as it is: its picture has to be loaded.</summary>
    public static bool TryApplyCachedThumbnail(AssetBundleRoom? room, AssetBundleListItem? item)
    {
        if (room == null || !item.Exists()) return true;
        if (!TryGetThumbnail(room, out var sprite)) return false;
        item.SetSprite(sprite);
        return true;
    }

    public static IEnumerator<Wait> LoadThumbnailsSequentially(IReadOnlyList<(AssetBundleRoom? Room, AssetBundleListItem? Item)>? entries)
    {
        foreach (var (room, item) in entries ?? [])
        {
            if (room == null || !item.Exists()) continue;
            yield return Wait.For(LoadSingleThumbnail(room, item));
            yield return Wait.RealSeconds(ThumbnailRevealIntervalSeconds);
        }
    }

    public static IEnumerator<Wait> LoadSingleThumbnail(AssetBundleRoom? room, AssetBundleListItem? item)
    {
        if (room == null || TryApplyCachedThumbnail(room, item)) yield break;
        var thumbnail = GetThumbnail(room);
        yield return Wait.Until(() => thumbnail.IsCompleted);
        item.OrNone()?.SetSprite(thumbnail.Result);
    }

    public static string? GetImageUrl(AssetBundleRoom? room) => string.IsNullOrWhiteSpace(room?.img) ? null : room.img.Trim();

    private static Task<Picture?> GetThumbnail(AssetBundleRoom room) =>
        SpriteCache.Instance.GetOrDownloadSprite(GetImageUrl(room), ThumbnailKeys.Of(room));

    /// <summary>True also for a template that has no picture: there is nothing to wait for.</summary>
    private static bool TryGetThumbnail(AssetBundleRoom room, out Picture? sprite)
    {
        sprite = null;
        return GetImageUrl(room) is not { } url || SpriteCache.Instance.TryGetCachedSprite(url, ThumbnailKeys.Of(room), out sprite);
    }

    private static PersistedRoomsCache LoadPersistedCache(World world)
    {
        var stored = world.Data.Saves.Load<PersistedRoomsCache>(RoomsCacheStorageKey);
        if (stored?.rooms == null || CacheAge.IsExpired(stored.cachedAtUtcTicks, RoomsCacheTtlHours)) return new PersistedRoomsCache();
        stored.rooms.RemoveAll(room => room == null);
        return stored;
    }
}
