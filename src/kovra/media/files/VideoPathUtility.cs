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

    public static string ToFileUrl(string fullPath) =>
        string.IsNullOrWhiteSpace(fullPath) ? fullPath : new Uri(Path.GetFullPath(fullPath)).AbsoluteUri;
}
