/*
 * Hands out pictures from three places in turn: decoded ones in _runtimeSprites, encoded ones in
 * _cacheIndex, and the network. GetOrDownloadSprite asks TryGetCachedSprite first and calls
 * DownloadAndCacheSprite if that finds nothing, or in the background if the kept picture is too
 * old. A finished download replaces the picture in both stores and saves the whole index.
 * OnCreated loads the index, without which pictures of an earlier run are not found, and then has
 * PreWarmRuntimeSprites decode them bit by bit.
 */
using System.Diagnostics.CodeAnalysis;
using Kovra.API;
using Kovra.Engine;

/// <summary>
/// The small pictures of rooms and avatars, under keys that the callers choose. They are kept from one run to the next; an
/// old one is shown at once and renewed behind the scenes. The pictures are shared: nobody else destroys them. Survives
/// scene changes.
/// </summary>
public sealed partial class SpriteCache : Behaviour
{
    private const double CacheTtlHours = 24;

    private readonly Dictionary<string, Picture> _runtimeSprites = [];
    /// <summary>
    /// Address and format are part of the key, so that a request for a new address does not join
    /// the transfer of the old one.
    /// </summary>
    private readonly Dictionary<(string Key, string Url, bool HasAlpha), Task<Picture?>> _downloadTasks = [];

    /// <summary>1 to 100.</summary>
    public int jpgQuality = 75;

    public static SpriteCache Instance =>
        SceneSingleton.Get<SpriteCache>() ?? Search.First<SpriteCache>() ?? new SceneObject(nameof(SpriteCache)).Add<SpriteCache>();

    /// <summary>Without the network. A picture that was shown for this key before counts, whatever its address and age.</summary>
    public bool TryGetCachedSprite(string? url, string? roomId, [NotNullWhen(true)] out Picture? sprite, bool preserveAlpha = false)
    {
        sprite = null;
        if (MediaUrlUtility.NormalizeMediaUrl(url) is not { } address || string.IsNullOrEmpty(roomId)) return false;
        var key = SanitizeRoomId(roomId);
        if (_runtimeSprites.TryGetValue(key, out sprite)) return true;
        // A kept file counts only for the address it came from, and a JPEG cannot serve a caller
        // who needs alpha.
        if (FindEntry(key) is not { } entry || !entry.IsFrom(address) || preserveAlpha && entry.IsJpeg) return false;
        sprite = LoadSpriteFromData(entry);
        return sprite != null;
    }

    /// <summary>Complete at once for a picture that is kept. None when there is no picture to be had; it never fails.</summary>
    public Task<Picture?> GetOrDownloadSprite(string? url, string? roomId, bool preserveAlpha = false)
    {
        if (MediaUrlUtility.NormalizeMediaUrl(url) is not { } address) return Refuse("URL");
        if (string.IsNullOrEmpty(roomId)) return Refuse("RoomId");

        var key = SanitizeRoomId(roomId);
        var entry = FindEntry(key);
        if (!TryGetCachedSprite(address, key, out var sprite, preserveAlpha))
        {
            LogReasonForDownload(entry, address, roomId, preserveAlpha);
            return DownloadAndCacheSprite(address, key, preserveAlpha);
        }
        // The caller gets the old picture now, and later requests get the renewed one. If the
        // request fails, the entry keeps its old time, so the next call tries again.
        if (entry != null && CacheAge.IsExpired(entry.cachedAtUtcTicks, CacheTtlHours))
        {
            Log.Info($"[SpriteCache] Cache is older than {CacheTtlHours}h for room '{roomId}', refreshing in background");
            RefreshSpriteInBackground(address, key, preserveAlpha);
        }
        return Task.FromResult<Picture?>(sprite);

        static Task<Picture?> Refuse(string what)
        {
            Log.Warning($"[SpriteCache] {what} is null or empty");
            return Task.FromResult<Picture?>(null);
        }
    }

    protected override void OnCreated()
    {
        // A second instance stops here and neither loads nor decodes anything.
        if (!SceneSingleton.Register(this)) return;
        SceneObject.KeepAcrossScenes();
        LoadCache();
        StartRoutine(PreWarmRuntimeSprites());
    }

    /// <summary>
    /// "a/b:c" becomes "a_b_c". A second pass changes nothing, which lets GetOrDownloadSprite hand
    /// its finished key to TryGetCachedSprite.
    /// </summary>
    private static string SanitizeRoomId(string roomId) => roomId.Replace('/', '_').Replace('\\', '_').Replace(':', '_');

    /// <summary>One picture a frame, so that a list opens without decoding any.</summary>
    private IEnumerator<Wait> PreWarmRuntimeSprites()
    {
        // Goes through a copy of the keys, because downloads may change the index between frames,
        // and looks each entry up again in case it is gone. After a picture that cannot be
        // decoded, the next one follows in the same frame.
        foreach (var key in _cacheIndex.Keys.ToArray())
            if (!_runtimeSprites.ContainsKey(key) && FindEntry(key) is { } entry && LoadSpriteFromData(entry) != null)
                yield return Wait.Frame;
    }

    /// <summary>
    /// A decoded picture is put into _runtimeSprites, so that the next call returns the same one
    /// without decoding. An entry that gives no picture stays in the index.
    /// </summary>
    private Picture? LoadSpriteFromData(SpriteData entry)
    {
        if (_runtimeSprites.TryGetValue(entry.roomId, out var sprite)) return sprite;
        if (entry.imageData is null or []) Log.Error("[SpriteCache] Image data is null or empty");
        else if (PictureFile.TryDecode(entry.imageData, out sprite, out _)) return _runtimeSprites[entry.roomId] = sprite;
        else Log.Error("[SpriteCache] Failed to load texture from image data");
        return null;
    }

    /// <summary>
    /// Follows the tests of TryGetCachedSprite in their order. What is left for the last case is an
    /// entry that fits but cannot be decoded.
    /// </summary>
    private static void LogReasonForDownload(SpriteData? entry, string url, string roomId, bool preserveAlpha)
    {
        if (entry == null) Log.Info($"[SpriteCache] No cache found for room '{roomId}', will download");
        else if (!entry.IsFrom(url)) Log.Info($"[SpriteCache] Cache outdated or URL changed for room '{roomId}', will re-download");
        else if (preserveAlpha && entry.IsJpeg) Log.Info($"[SpriteCache] Cached JPEG has no alpha for '{roomId}', re-downloading as PNG");
        else Log.Warning("[SpriteCache] Failed to load cached sprite, will re-download");
    }

    private async void RefreshSpriteInBackground(string url, string key, bool preserveAlpha)
    {
        try { await DownloadAndCacheSprite(url, key, preserveAlpha); }
        catch (Exception failure) { Log.Warning($"[SpriteCache] Background refresh failed: {failure.Message}"); }
    }

    /// <summary>Whoever asks for the same meanwhile waits for the same transfer.</summary>
    private async Task<Picture?> DownloadAndCacheSprite(string url, string key, bool preserveAlpha)
    {
        var download = (key, url, preserveAlpha);
        if (_downloadTasks.TryGetValue(download, out var running)) return await running;
        // Whoever starts the transfer also takes it off the list, even after a failure, so that a
        // later request starts afresh.
        try { return await (_downloadTasks[download] = DownloadAndCacheSpriteInternal(url, key, preserveAlpha)); }
        finally { _downloadTasks.Remove(download); }
    }

    private async Task<Picture?> DownloadAndCacheSpriteInternal(string url, string key, bool preserveAlpha)
    {
        // Taken before sending, so that a slow transfer counts towards the picture's age.
        var requestedAt = CacheAge.Now;
        Log.Info($"[SpriteCache] Downloading sprite from: {url}");
        var request = new HttpRequest("GET", url);
        MediaUrlUtility.ApplyAuthHeaderIfNeeded(request, url);
        var answer = await Http.Send(request);
        if (!answer.Succeeded)
        {
            Log.Error($"[SpriteCache] Failed to download sprite: {answer.Error} (HTTP {answer.Status}) url={url}");
            // The older entry is used whatever its address or format.
            if (FindEntry(key) is not { } older) return null;
            Log.Info("[SpriteCache] Using old cached sprite as fallback");
            return LoadSpriteFromData(older);
        }

        // Decoding and encoding take longer than a frame.
        if (await Task.Run(() => MediaUrlUtility.TryCreateTexture(answer.Bytes, out var decoded) ? decoded : null) is not { } sprite)
        {
            var type = answer.Headers.GetValueOrDefault("Content-Type", "unknown");
            Log.Error($"[SpriteCache] Downloaded data is not a valid image (bytes={answer.Bytes.Length}, content-type={type}, url={url})");
            return null;
        }
        try
        {
            // The order matters if a step fails. Encoding comes first, so that a failure there
            // leaves the old entry and picture in use. The new picture enters _runtimeSprites only
            // after SaveCache, because the catch destroys it; with the old one already removed, a
            // lookup after a failed save decodes the new entry. The old picture is let go but not
            // destroyed, since rows may still show it.
            var bytes = await Task.Run(() => EncodeTexture(sprite, preserveAlpha));
            UpsertCacheEntry(new SpriteData(key, url, requestedAt, bytes));
            _runtimeSprites.Remove(key);
            SaveCache();
            Log.Info($"[SpriteCache] Cached sprite for room '{key}' ({bytes.Length} bytes, {(preserveAlpha ? "PNG" : "JPG")})");
            return _runtimeSprites[key] = sprite;
        }
        catch (Exception failure)
        {
            Log.Error($"[SpriteCache] Failed to cache sprite: {failure.Message}");
            sprite.Destroy();
            return null;
        }
    }

    /// <summary>
    /// PNG keeps the alpha that JPEG would lose. A quality of 0 is used as 1, and 150 as 100.
    /// </summary>
    private byte[] EncodeTexture(Picture sprite, bool preserveAlpha) =>
        preserveAlpha ? PictureFile.ToPng(sprite) : PictureFile.ToJpeg(sprite, Math.Clamp(jpgQuality, 1, 100));
}
