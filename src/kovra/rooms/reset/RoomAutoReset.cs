using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra;

/// <summary>Stops the TVs when the last person has left, so that the next meeting does not find the slides of this one.</summary>
public sealed class RoomAutoReset : Behaviour
{
    private MultiPlatformNetworkManager? _manager;

    protected override void OnStarted()
    {
        _manager = MultiPlatformNetworkManager.singleton;
        _manager?.OnServerDisconnectAction += OnServerDisconnect;
    }

    protected override void OnDestroyed() => _manager?.OnServerDisconnectAction -= OnServerDisconnect;

    private void OnServerDisconnect(NetworkConnection connection)
    {
        // Somebody may stand at the door for hours and never be let in.
        var remaining = NetworkServer.Connections.Count(other => other != connection && other.IsAuthenticated);
        Log.Info($"[RoomAutoReset] Client Disconnecting. Remaining connections will be: {remaining}");
        if (remaining > 0) return;
        Log.Info("[RoomAutoReset] Room empty. Resetting presentation state.");
        RoomTvCastHelper.ResetAllPresentationOnServer();
    }
}
