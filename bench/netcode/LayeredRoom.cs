using System.Net;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Bench;

/// <summary>All that a room server runs for its people: the whole layer, and the shipped player for each of them.</summary>
sealed class LayeredRoom : IRoom
{
    private readonly World _world = NewWorld();
    private readonly ServerTransport _server = new() { BindAddress = IPAddress.Loopback };

    public LayeredRoom(int people)
    {
        var manager = new SceneObject("Manager").Add<NetworkManager>();
        manager.PlayerTemplate = Player;
        manager.NewServerTransport = () => _server;
        manager.MaxConnections = people;
        manager.Port = 0;
        manager.StartServer();
        Player.Instantiate().DestroyNow(); // The first one takes long, which the arrivals should not wait for.
    }

    public string Kind => "layered";
    public ushort Port => _server.Port;
    public int People => NetworkServer.Spawned.Count;
    public int? LongestQueue => NetworkServer.Connections.Max(static connection => connection.Quality.BytesWaiting);

    private static Template Player => Resources.Shipped.Load<Template>("DesktopPlayer")!;

    /// <summary>How commands name the components of the player, for people who have no world.</summary>
    public static (uint Body, uint Voice) ComponentNumbers()
    {
        using var world = NewWorld();
        var parts = Player.Instantiate().FindAllInChildren<NetworkComponent>(alsoInactive: true);
        return ((uint)parts.FindIndex(part => part is NetworkBasePlayer), (uint)parts.FindIndex(part => part is NetworkVoiceChat));
    }

    public void Tick(float seconds) => _world.Step(seconds);
    public void Dispose() => _world.Dispose();

    private static World NewWorld()
    {
        var world = new World(new LaunchSettings { Device = DeviceKind.Server, Display = DisplayKind.None });
        ProgramStart.Prepare(world);
        return world;
    }
}
