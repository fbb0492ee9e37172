using System.Text.RegularExpressions;
using Kovra.Engine;

namespace Kovra.Npc;

/// <summary>
/// Where a service is, and the key for it. The two are chosen together: the user's own key never goes to an address that
/// a room names, because anybody can make a room.
/// </summary>
public readonly partial struct ServiceAccess(string address, string key)
{
    public const string KeyPrefix = "sk-", PlaceholderPrefix = KeyPrefix + "REPLACE";
    public const string UsualRealtimeAddress = "wss://api.openai.com";

    /// <summary>Of the right form, and good for nothing else: the stand-ins take any key.</summary>
    private const string StandInKey = KeyPrefix + "for-the-local-stand-ins";

    /// <summary>Some services answer with a whole web page when they refuse.</summary>
    private const int LongestQuote = 1000;

    public string Address { get; } = address;
    [Secret] public string Key { get; } = key;

    private static LaunchSettings Settings => World.Current.Settings;
    private static string StandIns => Settings.StandIns.TrimEnd('/');

    private static bool HasOwnGateway => Settings.Gateway != "" || Settings.GatewayKey != "";

    public static ServiceAccess ToGateway(string sceneAddress, string sceneKey)
    {
        if (HasOwnGateway) return new(Settings.Gateway, Settings.GatewayKey);
        if (IsKey(sceneKey) || StandIns == "") return new(IsElsewhere(sceneAddress) ? sceneAddress.Trim() : "", sceneKey);
        return new($"{StandIns}/v1", StandInKey);
    }

    /// <param name="sceneGatewayKey">With a gateway of its own, a room would be told what it finds in the user's database.</param>
    /// <param name="scenePaths">Those of the requests. One that is a whole address would take the key along.</param>
    public static ServiceAccess ToVectorDb(string sceneAddress, string? sceneKey, string sceneGatewayKey, params string[] scenePaths)
    {
        var addresses = scenePaths.Where(path => path.TrimmedOr("").StartsWith("http", StringComparison.OrdinalIgnoreCase)).ToList();
        var staysWithUser = addresses.Count == 0 && (HasOwnGateway || !IsKey(sceneGatewayKey));
        if (Settings.VectorDb != "" && staysWithUser) return new(Settings.VectorDb, Settings.VectorDbKey);
        if (!sceneAddress.IsBlank()) addresses.Add(sceneAddress);
        if (!addresses.All(IsElsewhere)) return new("", "");
        return sceneAddress.IsBlank() ? new(StandIns, "") : new(sceneAddress.Trim(), sceneKey ?? "");
    }

    public static ServiceAccess ToRealtime(string sceneKey)
    {
        if (Settings.Realtime != "" || Settings.RealtimeKey != "")
            return new(Settings.Realtime.TrimmedOr(UsualRealtimeAddress), Settings.RealtimeKey);
        if (IsKey(sceneKey) || StandIns == "") return new(UsualRealtimeAddress, sceneKey);
        return new(HttpScheme().Replace(StandIns, "ws"), StandInKey);
    }

    /// <summary>Neither blank nor the placeholder. Whether it is good, the service decides.</summary>
    public static bool IsKey(string? key) =>
        !key.IsBlank() && !key.AsSpan().Trim().StartsWith(PlaceholderPrefix, StringComparison.OrdinalIgnoreCase);

    /// <summary>For what a service says, before it is shown or logged: they like to repeat a key that they refuse.</summary>
    public static string Quote(string text, string? key) =>
        AnyKey().Replace(key.IsBlank() ? text : text.Replace(key.Trim(), "***"), "***").Truncate(LongestQuote);

    /// <summary>A room must not make its visitors' machines send requests to the services that run on them.</summary>
    private static bool IsElsewhere(string sceneAddress) =>
        Uri.TryCreate(sceneAddress.Trim(), UriKind.Absolute, out var address) && address is { Scheme: "https", IsLoopback: false };

    [GeneratedRegex(@"\b" + KeyPrefix + @"[\w*-]+", RegexOptions.IgnoreCase)] private static partial Regex AnyKey();
    [GeneratedRegex("^http")] private static partial Regex HttpScheme();
}
