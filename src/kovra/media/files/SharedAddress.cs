using Kovra.API;
using Kovra.Engine;

namespace Kovra.Network;

/// <summary>The rules for an address that one guest names and all others open.</summary>
public static class SharedAddress
{
    /// <summary>Characters. Signed links of storage services take about half of it.</summary>
    public const int Longest = 2048;

    /// <summary>
    /// As it may travel: of a path or a file address only the name, which means the shipped file on every machine. Null for
    /// what is empty, too long or more than one line.
    /// </summary>
    public static string? ForOthers(string? address)
    {
        if (string.IsNullOrWhiteSpace(address) || address.Length > Longest || address.Any(char.IsControl)) return null;
        address = address.Trim();
        var shared = IsRemote(address) ? address : NameOf(address);
        return shared == "" || shared.Any(char.IsControl) ? null : shared;
    }

    /// <summary>It has a scheme other than "file". Whether that one is fetched, <see cref="Http"/> decides.</summary>
    public static bool IsRemote(string address) => Uri.TryCreate(address, UriKind.Absolute, out var uri) && !uri.IsFile;

    /// <summary>The path of the shipped media file with the name that the address ends in; null when there is none.</summary>
    public static string? FindShippedFile(string address) =>
        ShippedContent.Folders("resources").Select(folder => Path.Join(folder, "media", NameOf(address))).FirstOrDefault(File.Exists);

    /// <summary>
    /// The backend gets the user's token for its files alone. It also sends text messages on a GET, and a guest could pass
    /// that address off as a picture.
    /// </summary>
    public static void AddTokenForBackendFile(HttpRequest request)
    {
        if (!Uri.TryCreate(request.Address, UriKind.Absolute, out var uri)) return;
        var path = uri.AbsolutePath;
        var userFile = $"{ApiConfig.V1}/userFile/";
        var isFile = path.StartsWith(userFile, StringComparison.Ordinal)
            ? path[userFile.Length..].All(char.IsAsciiDigit)
            : path.StartsWith("/media/", StringComparison.Ordinal) && !Uri.UnescapeDataString(path).Contains("..");
        if (isFile) MediaUrlUtility.ApplyAuthHeaderIfNeeded(request, request.Address);
    }

    private static string NameOf(string address) =>
        (Uri.TryCreate(address, UriKind.Absolute, out var uri) ? uri.LocalPath : address).Split('/', '\\')[^1];
}
