using Kovra.Netcode;

/// <summary>What a client tells the server about itself, before it asks for its player.</summary>
[NetworkMessage]
public partial struct NetworkPlatformMessage
{
    public CustomRuntimePlatform platform;
}

/// <summary>
/// Asks for one kind of device: <c>if (IsAndroid)</c> about this process, <c>if (IsAndroid[connection])</c> on the server
/// about a client.
/// </summary>
public sealed class NetworkPlatformCheck(CustomRuntimePlatform platform)
{
    public CustomRuntimePlatform targetPlatform { get; } = platform;

    /// <summary>False for a client that has not said what it is.</summary>
    public bool this[NetworkConnection? connection] =>
        connection != null
        && MultiPlatformNetworkManager.singleton is { } manager
        && manager.connectionPlatforms.TryGetValue(connection, out var reported)
        && MatchesPlatform(reported, targetPlatform);

    public static implicit operator NetworkPlatformCheck(CustomRuntimePlatform platform) => new(platform);

    public static implicit operator bool(NetworkPlatformCheck check) =>
        MatchesPlatform(Config.currentRuntimePlatform, check.targetPlatform);

    /// <summary>An editor counts as the desktop that it runs on, but not the other way round.</summary>
    public static bool MatchesPlatform(CustomRuntimePlatform current, CustomRuntimePlatform target) =>
        current == target || (current, target)
            is (CustomRuntimePlatform.OSXEditor, CustomRuntimePlatform.OSXPlayer)
            or (CustomRuntimePlatform.WindowsEditor, CustomRuntimePlatform.WindowsPlayer)
            or (CustomRuntimePlatform.LinuxEditor, CustomRuntimePlatform.LinuxPlayer);
}
