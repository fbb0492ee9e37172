using Kovra.Engine;
using Kovra.Launcher;

namespace Kovra.Bench;

/// <summary>A silent client that draws, with services and the real room server for it alone.</summary>
internal static class RoomVisit
{
    /// <param name="begin">Gets the client's world, the address of the content service and the room server's port.</param>
    public static void Run(string room, Action<World, string, ushort> begin)
    {
        var folder = Directory.CreateTempSubdirectory("kovra-bench-");
        using (var servers = new Servers(folder.FullName, throwaway: true))
        {
            var port = (ushort)Ports.FreeForRoom(0);
            var addresses = new Dictionary<string, string>(servers.Addresses) { ["KOVRA_ROOM"] = room };
            using var server = Bots.StartProcess("room", folder.FullName, addresses, Programs.RoomServer, [$"{port}", "2"]);
            server.Ask("""{"do": "wait", "seconds": 0.05}""");
            var settings = new LaunchSettings
            {
                Display = DisplayKind.Offscreen,
                DataFolder = Path.Combine(folder.FullName, "client"),
                Backend = addresses["KOVRA_BACKEND"],
                Room = room,
                Sound = "none",
                Microphones = "Quiet microphone=0",
            };
            Launch.Run("client", settings, world => begin(world, addresses["KOVRA_CONTENT"].TrimEnd('/'), port));
        }
        folder.Delete(recursive: true);
    }
}
