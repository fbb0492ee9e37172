using System.Security.Cryptography;
using System.Text;
using Kovra.Engine;

namespace Kovra.API;

// Bundles that are known by their web address alone. Rooms come through a catalog; see AddressableSceneLoader.
public sealed partial class ApiEngineRunner
{
    private const long BundleSizeLimit = 2L << 30;
    private static readonly TimeSpan BundleTimeLimit = TimeSpan.FromSeconds(300);

    /// <summary>Fetched once for each version. Gives a bundle that the caller disposes, or none when it cannot be had.</summary>
    public void DownloadAssetBundle(string? url, uint cacheVersion, Action<Bundle?>? onComplete, Action<float>? onProgress = null)
    {
        onComplete ??= static bundle => bundle?.Dispose();
        if (MediaUrlUtility.NormalizeMediaUrl(url) is not { } address) onComplete(null);
        else StartRoutine(DownloadAssetBundleRoutine(address, cacheVersion, onComplete, onProgress));
    }

    private static IEnumerator<Wait> DownloadAssetBundleRoutine(
        string address, uint cacheVersion, Action<Bundle?> onComplete, Action<float>? onProgress)
    {
        var cache = RemoteContent.Current.Caches.Current;
        while (!cache.IsValid) yield return Wait.Frame;

        Log.Info($"[{nameof(ApiEngineRunner)}] Downloading asset bundle: {address}");
        var name = Convert.ToHexStringLower(SHA256.HashData(Encoding.UTF8.GetBytes($"{cacheVersion} {address}")));
        var path = Path.Combine(cache.Path, $"{name}.bundle");
        var error = "";
        if (!File.Exists(path))
        {
            var transfer = Http.Send(new HttpRequest("GET", address)
            {
                SaveTo = path,
                TimeLimit = BundleTimeLimit,
                SizeLimit = BundleSizeLimit,
                CertificateHandler = Certificates,
            });
            while (!transfer.IsDone)
            {
                onProgress?.Invoke(transfer.Progress);
                yield return Wait.Frame;
            }
            error = transfer.Answer.Result.Error;
        }
        var bundle = error == "" ? OpenBundle(path, out error) : null;
        if (bundle == null) Log.Error($"[{nameof(ApiEngineRunner)}] AssetBundle download failed: {error}");
        onComplete(bundle);
    }

    private static Bundle? OpenBundle(string path, out string error)
    {
        error = "";
        try { return new Bundle(path, checksum: null); }
        catch (Exception failure) when (failure is InvalidDataException or IOException)
        {
            // Or it would stand in for the right one for ever.
            File.Delete(path);
            error = failure.Message;
            return null;
        }
    }
}
