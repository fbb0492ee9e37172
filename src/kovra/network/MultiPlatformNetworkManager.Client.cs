using Kovra.Engine;
using Kovra.Netcode;

public partial class MultiPlatformNetworkManager
{
    public event Action? OnStartClientAction;
    public event Action? OnStopClientAction;

    /// <summary>The server let us in.</summary>
    public event Action? OnClientConnectAction;

    /// <summary>The connection was lost, refused or closed. The client can start again with the same address.</summary>
    public event Action? OnClientDisconnectAction;
    public event Action? OnClientNotReadyAction;

    /// <summary>With the scene, how it is loaded, and whether the listener has to load it itself.</summary>
    public event Action<string, SceneLoadMode, bool>? OnClientChangeSceneAction;
    public event Action? OnClientSceneChangedAction;
    public event Action<DisconnectReason, string>? OnClientErrorAction;
    public event Action<Exception>? OnClientTransportExceptionAction;

    /// <summary>Connects to the room server that the lobby has noted.</summary>
    public void ConnectSessionClient()
    {
        if (IsHeadless) return;
        if (!useSessionConnection)
        {
            StartLocalHost();
            return;
        }
        var address = ClientSessionManager.SceneIP;
        if (string.IsNullOrEmpty(address))
        {
            Log.Warning("[MultiPlatformNetworkManager] ConnectSessionClient: SceneIP is empty.");
            return;
        }
        (NetworkAddress, Port) = (address, ClientSessionManager.ScenePort);
        if (NetworkClient.Active)
        {
            Log.Info("[MultiPlatformNetworkManager] Stopping previous client before reconnect.");
            StopClient();
        }
        Log.Info($"[MultiPlatformNetworkManager] ConnectSessionClient → {NetworkAddress}:{Port}");
        StartClient();
    }

    public override void OnClientConnect()
    {
        OnClientConnectAction?.Invoke();
        // Before the request for a player, and on the same channel: the server knows our kind when it chooses one.
        NetworkClient.Send(new NetworkPlatformMessage { platform = runtimePlatform });
        base.OnClientConnect();
    }

    public override void OnClientSceneChanged()
    {
        Log.Info("[MMPM] OnClientSceneChanged — calling base");
        OnClientSceneChangedAction?.Invoke();
        base.OnClientSceneChanged();
        Log.Info($"[MMPM] OnClientSceneChanged — done, ready={NetworkClient.Ready}");
    }

    public override void OnClientTransportException(Exception exception)
    {
        base.OnClientTransportException(exception);
        OnClientTransportExceptionAction?.Invoke(exception);
    }

    public override void OnStartClient() => OnStartClientAction?.Invoke();
    public override void OnStopClient() => OnStopClientAction?.Invoke();
    public override void OnClientDisconnect() => OnClientDisconnectAction?.Invoke();
    public override void OnClientNotReady() => OnClientNotReadyAction?.Invoke();
    public override void OnClientChangeScene(string name) => OnClientChangeSceneAction?.Invoke(name, SceneLoadMode.ReplaceAll, false);
    public override void OnClientError(DisconnectReason error, string message) => OnClientErrorAction?.Invoke(error, message);
}
