using System.Globalization;
using Kovra.API.Models;
using Kovra.Engine;

/// <summary>Tells the session where to connect once the room has loaded.</summary>
internal static class RoomServerAddress
{
    /// <summary>
    /// False where the address or the port is missing or wrong. Nobody may enter then: what the last visit has left would lead
    /// into somebody else's room.
    /// </summary>
    public static bool TryStore(Server server, string? portText, string caller)
    {
        if (!ushort.TryParse(portText, CultureInfo.InvariantCulture, out var port) || port == 0)
        {
            Log.Error($"[{caller}] The port '{portText}' of server {server.ip} is no number from 1 to 65535.");
            return false;
        }
        if (string.IsNullOrWhiteSpace(server.ip))
        {
            Log.Error($"[{caller}] The server of this room has no address.");
            return false;
        }
        (ClientSessionManager.SceneIP, ClientSessionManager.ScenePort) = (server.ip, port);
        Log.Info($"[{caller}] Server set to {server.ip}:{portText}");
        return true;
    }
}
