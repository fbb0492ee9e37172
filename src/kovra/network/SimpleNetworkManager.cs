using Kovra.Netcode;

/// <summary>The network manager as it stands in every room scene.</summary>
public sealed class SimpleNetworkManager : MultiPlatformNetworkManager
{
    public static new SimpleNetworkManager? singleton => NetworkManager.singleton as SimpleNetworkManager;
}
