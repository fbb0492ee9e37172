using System.Diagnostics.CodeAnalysis;
using Kovra.Engine;

namespace Kovra.API;

/// <summary>
/// Where pictures and files of the backend lie, and what their bytes are. The backend writes its own ones as a path
/// without a host.
/// </summary>
public static class MediaUrlUtility
{
    /// <summary>The whole address; none for a blank one.</summary>
    public static string? NormalizeMediaUrl(string? url)
    {
        if (string.IsNullOrWhiteSpace(url)) return null;
        url = url.Trim();
        if (url.StartsWith("http://", StringComparison.OrdinalIgnoreCase) || url.StartsWith("https://", StringComparison.OrdinalIgnoreCase))
            return url;
        return url.StartsWith('/') ? ApiConfig.BASE_URL + url : $"{ApiConfig.BASE_URL}/{url}";
    }

    /// <summary>The same; a file without an address of its own is asked for by its number.</summary>
    public static string? ResolveDownloadUrl(string? url, int fileId) =>
        NormalizeMediaUrl(url) ?? (fileId > 0 ? $"{ApiConfig.BASE_URL}{ApiConfig.V1}/userFile/{fileId}" : null);

    public static bool IsWebPUrl(string? url) => url != null && url.Split('?')[0].EndsWith(".webp", StringComparison.OrdinalIgnoreCase);

    public static bool IsWebPData(ReadOnlySpan<byte> bytes) =>
        bytes.Length >= 12 && bytes.StartsWith("RIFF"u8) && bytes[8..].StartsWith("WEBP"u8);

    /// <summary>Shows the backend who asks. Nobody else ever sees the token, however much an address looks like the backend's.</summary>
    public static void ApplyAuthHeaderIfNeeded(HttpRequest request, string? url)
    {
        if (!Uri.TryCreate(url, UriKind.Absolute, out var address)) return;
        if (!Uri.TryCreate(ApiConfig.BASE_URL, UriKind.Absolute, out var backend)) return;
        var isBackend =
            Uri.Compare(address, backend, UriComponents.SchemeAndServer, UriFormat.SafeUnescaped, StringComparison.OrdinalIgnoreCase) == 0;
        if (isBackend && ApiClient.GetSessionToken() is { Length: > 0 } token) request.Headers["Authorization"] = $"Token {token}";
    }

    /// <summary>From PNG, JPEG or WebP. May run on any thread.</summary>
    public static bool TryCreateTexture(byte[]? bytes, [NotNullWhen(true)] out Picture? texture)
    {
        texture = null;
        if (bytes is null or []) return false;
        if (PictureFile.TryDecode(bytes, out texture, out var trouble)) return true;
        if (IsWebPData(bytes)) Log.Warning($"[MediaUrlUtility] WebP decode failed: {trouble}");
        return false;
    }
}
