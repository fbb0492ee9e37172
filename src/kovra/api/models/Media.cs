namespace Kovra.API.Models;

/// <summary>An avatar of the catalogue. Which of its many links are filled depends on the age of the entry.</summary>
public sealed class AvatarUrlEntry
{
    public int id;
    public string? name;
    public string? gender;
    public string? url;
    public string? content;
    public string? thumbnail;
    public string? image_url;
    public string? img;
    public string? glb_url;
    public string? file_url;
    public string? avatar_url;

    public string? GlbUrl => FirstOf(glb_url, file_url, avatar_url, IsModelUrl(url) ? url : null);
    public string? ModelUrl => GlbUrl;
    public bool HasGlb => GlbUrl != null;

    public string? ContentImageUrl => FirstOf(content, image_url, img, IsImageUrl(url) ? url : null);
    public string? ImageUrl => FirstOf(thumbnail, ContentImageUrl);
    public string? ThumbnailImageUrl => thumbnail;

    public static bool IsModelUrl(string? url) => EndsWithAny(url, ".glb", ".gltf", ".fbx");
    public static bool IsImageUrl(string? url) => EndsWithAny(url, ".png", ".jpg", ".jpeg", ".webp");

    private static string? FirstOf(params ReadOnlySpan<string?> links)
    {
        foreach (var link in links)
            if (!string.IsNullOrEmpty(link)) return link;
        return null;
    }

    private static bool EndsWithAny(string? url, params ReadOnlySpan<string> endings)
    {
        foreach (var ending in endings)
            if (url?.EndsWith(ending, StringComparison.OrdinalIgnoreCase) == true) return true;
        return false;
    }
}

/// <summary>A file of the user's library.</summary>
public sealed class FileData
{
    public int id;
    public string? name;
    public string? type;
    public string? mime_type;
    public string? thumbnail;
    public string? url;
    public string? created_at;

    public string? GetDownloadUrl() => MediaUrlUtility.ResolveDownloadUrl(url, id);

    /// <summary>A small picture of it. WebP comes last, since not everything that shows pictures knows it.</summary>
    public string? GetImagePreviewUrl()
    {
        string?[] links = [MediaUrlUtility.NormalizeMediaUrl(thumbnail), MediaUrlUtility.NormalizeMediaUrl(url)];
        return Array.Find(links, link => link != null && !MediaUrlUtility.IsWebPUrl(link))
            ?? Array.Find(links, link => link != null)
            ?? GetDownloadUrl();
    }
}

/// <summary>A package of this program that can be downloaded.</summary>
public sealed class LatestDownloadEntry
{
    public int id;
    public string? name;
    public string? packageName;
    public string? description;
    public string? thumbnail;
    public string? version;
    public string? file;
    public string? accessLevel;
    public string? createdAt;
}
