using System.Net;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Bench;

/// <summary>The whole of the layer, as a room server runs it: a world with a networked object for each person.</summary>
sealed class LayeredRoom : IRoom
{
    private readonly World _world = new();
    private readonly ServerTransport _server = new() { BindAddress = IPAddress.Loopback };

    public LayeredRoom(int people)
    {
        var plan = new ObjectPlan("Person");
        plan.Add<NetworkObject>();
        plan.Add<NetworkTransform>();
        plan.Add<Voice>();
        var manager = new SceneObject("Manager").Add<NetworkManager>();
        manager.PlayerTemplate = new Template(plan);
        manager.NewServerTransport = () => _server;
        manager.MaxConnections = people;
        manager.Port = 0;
        manager.StartServer();
    }

    public string Kind => "layered";
    public ushort Port => _server.Port;
    public int People => NetworkServer.Spawned.Count;
    public long BytesSent => NetworkServer.Connections.Sum(static connection => connection.Quality.BytesSent);
    public int LongestQueue => NetworkServer.Connections.Max(static connection => connection.Quality.BytesWaiting);
    public void Tick(float seconds) => _world.Step(seconds);
    public void Dispose() => _world.Dispose();
}

/// <summary>Passes on what its owner says.</summary>
public partial class Voice : NetworkComponent
{
    [Command] public partial void CmdSpeak(ReadOnlySpan<byte> words);
    private void RunCmdSpeak(ReadOnlySpan<byte> words) => RpcHear(words);

    [ClientCall(ExceptOwner = true)] public partial void RpcHear(ReadOnlySpan<byte> words);
    private void RunRpcHear(ReadOnlySpan<byte> words) { }
}
