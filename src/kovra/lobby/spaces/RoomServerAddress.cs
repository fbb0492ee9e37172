using System.Globalization;
using Kovra.API.Models;
using Kovra.Engine;

/// <summary>Tells the session where to connect once the room has loaded.</summary>
internal static class RoomServerAddress
{
    /// <summary>
    /// Without a port the stored one stays. With one that is no number nothing is stored: the new address with the old port
    /// would lead to somebody else's room.
    /// </summary>
    public static bool TryStore(Server server, string? portText, string caller)
    {
        var port = ClientSessionManager.ScenePort;
        if (!string.IsNullOrEmpty(portText) && !ushort.TryParse(portText, CultureInfo.InvariantCulture, out port))
        {
            Log.Error($"[{caller}] The port '{portText}' of server {server.ip} is no number from 0 to 65535.");
            return false;
        }
        ClientSessionManager.SceneIP = server.ip ?? "";
        if (!string.IsNullOrEmpty(portText)) ClientSessionManager.ScenePort = port;
        Log.Info($"[{caller}] Server set to {server.ip}:{portText}");
        return true;
    }
}
