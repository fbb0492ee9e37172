using Kovra.API;
using Kovra.Engine;

/// <summary>
/// Turns the address of an avatar's model into objects: from memory, else from the disk, else from the network. Files are read
/// and models decoded on other threads; every step resumes on the main loop.
/// </summary>
public static class ServerAvatarLoader
{
    public const int RefreshRetryLimit = 1;

    private const string CacheFolder = "Avatars", DefaultExtension = ".glb";
    private const int NotFound = 404;

    /// <summary>One avatar at a time: a full room dresses over several frames, and who comes second finds the model of the first.</summary>
    private static SemaphoreSlim LoadGate => World.Current.Service(static _ => new SemaphoreSlim(1, 1));

    /// <summary>The normalised model as an active object that belongs to the caller. None after a failure; the log says why.</summary>
    public static async Task<SceneObject?> LoadAvatarRootAsync(int avatarId, string? modelUrl, CancellationToken ct = default)
    {
        if (avatarId <= 0 || MediaUrlUtility.NormalizeMediaUrl(modelUrl) is not { } url)
        {
            Log.Warning("[ServerAvatarLoader] Invalid avatar id or model URL.");
            return null;
        }
        var (gate, shared) = (LoadGate, World.Current.Service<SharedAvatarModels>());
        await gate.WaitAsync(ct);
        try
        {
            var root = shared.Find(avatarId, url)?.Instantiate() ?? await FetchAndImportAsync(avatarId, url, ct);
            if (root == null) return null;
            shared.Remember(avatarId, url, root);
            HalfBodyAvatarNormalizer.Normalize(root);
            root.Name = $"ServerAvatar_{avatarId}";
            root.ActivateHierarchy();
            return root;
        }
        finally { gate.Release(); }
    }

    /// <summary>Makes sure that the model is on disk, so that a room can show it without a download.</summary>
    public static async Task PrepareCachedGlbAsync(int avatarId, string? modelUrl, CancellationToken ct = default)
    {
        if (avatarId > 0 && MediaUrlUtility.NormalizeMediaUrl(modelUrl) is { } url)
            await GetOrDownloadBytesAsync(avatarId, url, GetCachePath(avatarId, url, GetExtensionFromUrl(url)), ct);
    }

    public static string GetCachePath(int avatarId, string modelUrl, string? extension)
    {
        var hash = AvatarFiles.StableHash(modelUrl);
        var name = FormattableString.Invariant($"{avatarId}_{(hash == int.MinValue ? hash : Math.Abs(hash))}{extension}");
        return Path.Combine(World.Current.Data.Path, CacheFolder, name);
    }

    /// <summary>With its dot and in small letters. It never holds a separator of paths.</summary>
    public static string? GetExtensionFromUrl(string? url)
    {
        if (string.IsNullOrEmpty(url)) return null;
        var path = url.Split('?')[0];
        var name = path[(path.LastIndexOfAny(['/', '\\']) + 1)..];
        var dot = name.LastIndexOf('.');
        return dot < 0 || dot == name.Length - 1 ? DefaultExtension : name[dot..].ToLowerInvariant();
    }

    public static bool IsGltfExtension(string? extension) => extension is ".glb" or ".gltf";

    public static async Task<byte[]?> GetOrDownloadBytesAsync(int avatarId, string url, string cachePath, CancellationToken ct = default)
    {
        if (await AvatarFiles.ReadAsync(cachePath, url, ct) is { Length: > 0 } cached) return cached;
        if (await DownloadBytesWithRefreshAsync(avatarId, url, ct) is not { } downloaded) return null;
        // Under the address that was asked for, even if another one delivered: it is the one that will be asked for again.
        await AvatarFiles.WriteAsync(cachePath, url, downloaded);
        return downloaded;
    }

    /// <summary>When a model has moved, the backend is asked once where it is now.</summary>
    public static async Task<byte[]?> DownloadBytesWithRefreshAsync(int avatarId, string url, CancellationToken ct = default)
    {
        for (var refreshes = 0; ; refreshes++)
        {
            var (bytes, status, error) = await DownloadBytesOnceAsync(url, ct);
            if (bytes is { Length: > 0 }) return bytes;
            var fresh = status == NotFound && refreshes < RefreshRetryLimit ? await TryRefreshAvatarUrlAsync(avatarId, ct) : null;
            if (fresh == null || fresh == url)
            {
                Log.Error($"[ServerAvatarLoader] Download failed: {url} — {error} (HTTP {status})");
                return null;
            }
            Log.Warning($"[ServerAvatarLoader] Avatar {avatarId} URL 404; refreshed URL and retrying.");
            url = fresh;
        }
    }

    /// <summary>The status is 0 when no answer came.</summary>
    public static async Task<(byte[]? Bytes, long Status, string? Error)> DownloadBytesOnceAsync(string url, CancellationToken ct = default)
    {
        // The usual time limit holds for the whole file: a very slow server would hold up the sign-in and all other avatars.
        var answer = await Http.Get(url, ct);
        ct.ThrowIfCancellationRequested();
        return answer.Succeeded ? (answer.Bytes, answer.Status, null) : (null, answer.Status, answer.Error);
    }

    public static async Task<string?> TryRefreshAvatarUrlAsync(int avatarId, CancellationToken ct = default)
    {
        if (avatarId < 1) return null;
        try
        {
            return MediaUrlUtility.NormalizeMediaUrl((await KovraApiManager.Instance.FetchAvatarUrlEntryAsync(avatarId, ct))?.ModelUrl);
        }
        catch (Exception failure)
        {
            Log.Warning($"[ServerAvatarLoader] Avatar URL refresh failed: {failure.Message}");
            return null;
        }
    }

    public static async Task<SceneObject?> ImportGltfAsync(byte[] bytes, int avatarId, CancellationToken ct = default)
    {
        var model = await Model.Read(bytes, $"avatar {avatarId}{DefaultExtension}", ct);
        ct.ThrowIfCancellationRequested();
        if (model == null) Log.Error($"[ServerAvatarLoader] glTF import failed for avatar {avatarId}");
        return model?.Template.Instantiate();
    }

    /// <exception cref="InvalidOperationException">The file holds no model.</exception>
    public static async Task<SceneObject> ImportModelFromFileAsync(string cachePath, CancellationToken ct = default)
    {
        // From its bytes, so that it cannot take in the files that lie beside it.
        var model = await Model.Read(await File.ReadAllBytesAsync(cachePath, ct), Path.GetFileName(cachePath), ct);
        ct.ThrowIfCancellationRequested();
        return model?.Template.Instantiate() ?? throw new InvalidOperationException($"Model import failed to load {cachePath}");
    }

    private static async Task<SceneObject?> FetchAndImportAsync(int avatarId, string url, CancellationToken ct)
    {
        var extension = GetExtensionFromUrl(url);
        var cachePath = GetCachePath(avatarId, url, extension);
        if (await GetOrDownloadBytesAsync(avatarId, url, cachePath, ct) is not { } bytes) return null;

        var root = IsGltfExtension(extension) ? await ImportGltfAsync(bytes, avatarId, ct) : await TryImportFileAsync(cachePath, ct);
        if (root != null) return root;
        Log.Error($"[ServerAvatarLoader] Failed to import model for avatar {avatarId} ({extension})");
        // An error page or a damaged transfer would otherwise be this avatar for good.
        await AvatarFiles.DeleteAsync(cachePath);
        return null;
    }

    private static async Task<SceneObject?> TryImportFileAsync(string cachePath, CancellationToken ct)
    {
        try { return await ImportModelFromFileAsync(cachePath, ct); }
        catch (Exception failure) when (failure is InvalidOperationException or IOException or UnauthorizedAccessException)
        {
            Log.Warning($"[ServerAvatarLoader] {failure.Message}");
            return null;
        }
    }
}
