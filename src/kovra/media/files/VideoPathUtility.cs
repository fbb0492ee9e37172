using Kovra.Engine;
using Kovra.Network;

/// <summary>Makes an address of what a room or the program names. What another guest names goes by <see cref="SharedAddress"/>.</summary>
public static class VideoPathUtility
{
    private static readonly string[] Schemes = ["http://", "https://", "file://"];

    /// <summary>An address as it is; else the file at that path, among the shipped media or in the data folder, if there is one.</summary>
    public static string ResolvePlaybackUrl(string urlOrPath)
    {
        if (string.IsNullOrWhiteSpace(urlOrPath)) return urlOrPath;
        var text = urlOrPath.Trim();
        // Windows would look for "\\host\film.mp4" on that host, and sign the user in there.
        var isOnOtherMachine = text is ['/' or '\\', '/' or '\\', ..];
        if (isOnOtherMachine || Schemes.Any(scheme => text.StartsWith(scheme, StringComparison.OrdinalIgnoreCase))) return text;
        string?[] paths = [text, SharedAddress.FindShippedFile(text), Path.Join(World.Current.Settings.DataFolder, text)];
        return paths.FirstOrDefault(File.Exists) is { } path ? ToFileUrl(path) : text;
    }

    /// <summary>
    /// For an address that the room itself names: a film that was put into the data folder of this machine beforehand. All else
    /// on the disk stays closed to rooms.
    /// </summary>
    public static VideoClip? FindFilmInDataFolder(string resolvedUrl)
    {
        if (!Uri.TryCreate(resolvedUrl, UriKind.Absolute, out var uri) || !uri.IsFile || uri.IsUnc) return null;
        var (path, folder) = (Path.GetFullPath(uri.LocalPath), World.Current.Settings.DataFolder);
        var isInside = folder != "" && path.StartsWith(Path.GetFullPath(folder) + Path.DirectorySeparatorChar, StringComparison.Ordinal);
        return isInside && File.Exists(path) ? new VideoClip(path) : null;
    }

    public static string ToFileUrl(string fullPath) =>
        string.IsNullOrWhiteSpace(fullPath) ? fullPath : new Uri(Path.GetFullPath(fullPath)).AbsoluteUri;
}
