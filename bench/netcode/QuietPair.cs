using System.Net;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Bench;

/// <summary>A server and its client, both without a window and in this process. Time passes in each only when it is stepped.</summary>
internal sealed class QuietPair : IDisposable
{
    /// <param name="addScene">Makes the same room in both worlds, with a network manager in it.</param>
    public QuietPair(string folder, Action addScene)
    {
        var transport = new ServerTransport { BindAddress = IPAddress.Loopback };
        Server = Open(Path.Combine(folder, "server"), addScene);
        var manager = NetworkManager.singleton!;
        manager.NewServerTransport = () => transport;
        manager.Port = 0;
        manager.StartServer();
        Client = Open(Path.Combine(folder, "client"), addScene);
        manager = NetworkManager.singleton!;
        manager.NetworkAddress = "127.0.0.1";
        manager.Port = transport.Port;
        manager.StartClient();
    }

    public World Server { get; }
    public World Client { get; }

    public void Dispose()
    {
        Client.Dispose();
        Server.Dispose();
    }

    private static World Open(string dataFolder, Action addScene)
    {
        var world = new World(new LaunchSettings { Display = DisplayKind.None, DataFolder = dataFolder });
        ProgramStart.Prepare(world);
        world.Scenes.LoadNow("Room", _ => addScene());
        return world;
    }
}
