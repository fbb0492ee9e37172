using System.Globalization;
using System.Text.RegularExpressions;

/// <summary>Tells which of two versions is newer, however people wrote them: "1.4.10", "v1.4.2", "2.0-beta 3".</summary>
public static partial class AppVersionComparer
{
    public static bool IsRemoteNewer(string? currentVersion, string? remoteVersion) => Compare(currentVersion, remoteVersion) < 0;

    /// <summary>Below 0 when the remote version is newer. A version with more parts is newer than the same without them.</summary>
    public static int Compare(string? currentVersion, string? remoteVersion)
    {
        var (noCurrent, noRemote) = (string.IsNullOrWhiteSpace(currentVersion), string.IsNullOrWhiteSpace(remoteVersion));
        if (noCurrent || noRemote) return noRemote.CompareTo(noCurrent);

        if (Version.TryParse(Normalize(currentVersion), out var current) && Version.TryParse(Normalize(remoteVersion), out var remote))
            return current.CompareTo(remote);
        var (currentParts, remoteParts) = (ExtractNumericParts(currentVersion!), ExtractNumericParts(remoteVersion!));
        for (var i = 0; i < Math.Max(currentParts.Length, remoteParts.Length); i++)
            if (currentParts.ElementAtOrDefault(i).CompareTo(remoteParts.ElementAtOrDefault(i)) is not 0 and var difference)
                return difference;
        return Math.Sign(string.Compare(currentVersion!.Trim(), remoteVersion!.Trim(), StringComparison.OrdinalIgnoreCase));
    }

    /// <summary>Without blanks around it and without a "v" in front.</summary>
    public static string Normalize(string? version)
    {
        if (string.IsNullOrWhiteSpace(version)) return "0.0.0";
        version = version.Trim();
        return version[0] is 'v' or 'V' ? version[1..] : version;
    }

    /// <summary>Each run of digits; one that is too long for a number counts as 0.</summary>
    public static int[] ExtractNumericParts(string version) =>
        [.. Digits().Matches(version).Select(run => int.TryParse(run.ValueSpan, CultureInfo.InvariantCulture, out var part) ? part : 0)];

    [GeneratedRegex("[0-9]+")]
    private static partial Regex Digits();
}
