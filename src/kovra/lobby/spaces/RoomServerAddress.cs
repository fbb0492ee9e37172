using System.Globalization;
using Kovra.API.Models;
using Kovra.Engine;

/// <summary>Tells the session where to connect once the room has loaded.</summary>
internal static class RoomServerAddress
{
    /// <summary>
    /// False before the first visit to any room. A client without an address never connects: its user would stand in the room
    /// without a player or a tablet, and nothing would take them back.
    /// </summary>
    public static bool IsStored => ClientSessionManager.SceneIP != "";

    /// <summary>
    /// Without a port the stored one stays. With one that is no number, or without an address, nothing is stored: half of the
    /// new and half of the old would lead to somebody else's room.
    /// </summary>
    public static bool TryStore(Server server, string? portText, string caller)
    {
        var port = ClientSessionManager.ScenePort;
        if (!string.IsNullOrEmpty(portText) && !ushort.TryParse(portText, CultureInfo.InvariantCulture, out port))
        {
            Log.Error($"[{caller}] The port '{portText}' of server {server.ip} is no number from 0 to 65535.");
            return false;
        }
        if (string.IsNullOrWhiteSpace(server.ip))
        {
            Log.Error($"[{caller}] The server of this room has no address.");
            return false;
        }
        ClientSessionManager.SceneIP = server.ip;
        if (!string.IsNullOrEmpty(portText)) ClientSessionManager.ScenePort = port;
        Log.Info($"[{caller}] Server set to {server.ip}:{portText}");
        return true;
    }
}
