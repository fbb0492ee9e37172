using System.Runtime.CompilerServices;
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Tests.Transport;

[assembly: Xunit.v3.Parallelization(Mode = Xunit.Sdk.ParallelMode.None)] // Worlds are stepped by hand, one at a time.

namespace Kovra.Tests.Netcode;

/// <summary>
/// A server and some clients in this process, each with a world of its own, stepped in turn. An error in the log fails
/// the test that did not announce it.
/// </summary>
public sealed class TestPeers : ISceneSource, IDisposable
{
    private readonly LocalNetwork _inside = new();
    private readonly TestNetwork? _network;
    private readonly Action<byte[], Channel>? _onSend;
    private readonly Action<SceneObject>? _prepareManager;
    private readonly LogWatcher _log = new();

    /// <param name="scene">What stands in the room's scene, on every peer.</param>
    /// <param name="network">Carries real packets; without it, messages go straight from one to the other.</param>
    public TestPeers(int clients = 0, Action? scene = null, Action<SceneObject>? prepareManager = null, bool asHost = false,
        TestNetwork? network = null, Action<byte[], Channel>? onSend = null)
    {
        _network = network;
        _onSend = onSend;
        Scene = scene;
        _prepareManager = prepareManager;
        Server = new Peer(this);
        Server.Do(asHost ? Server.Manager.StartHost : Server.Manager.StartServer);
        for (var i = 0; i < clients; i++) Join();
        if (clients > 0) Frames(5);
    }

    public Action? Scene { get; }
    public Peer Server { get; }
    public List<Peer> Clients { get; } = [];
    public IReadOnlyList<string> Logged => _log.Lines;

    public Peer Join()
    {
        var peer = new Peer(this);
        Clients.Add(peer);
        peer.Do(() => peer.Manager.StartClient());
        return peer;
    }

    public IClientTransport NewClient()
    {
        if (_network != null) return new ClientTransport(_network.Open, _network);
        return _onSend == null ? _inside.NewClient() : new ListeningTransport(_inside.NewClient(), _onSend);
    }

    public Lamp SpawnLamp(string name = "Lamp", NetworkConnection? owner = null) => Server.Do(() =>
    {
        var thing = Templates.Lamp.Instantiate();
        thing.Name = name;
        NetworkServer.Spawn(thing, owner);
        return thing.Find<Lamp>()!;
    });

    public void ExpectError(string part) => _log.ExpectError(part);
    public void ForgiveErrors(string part) => _log.AllowError(part);

    public void Frames(int count = 1)
    {
        for (var i = 0; i < count; i++)
        {
            _network?.Step();
            Server.World.Step(0.02f);
            foreach (var client in Clients) client.World.Step(0.02f);
        }
    }

    public void Seconds(float seconds) => Frames((int)MathF.Round(seconds / 0.02f));

    /// <summary>For what other threads help with, such as loading a scene: steps until it is so, and gives up after a minute.</summary>
    public void Until(Func<bool> condition, [CallerArgumentExpression(nameof(condition))] string what = "") =>
        Patience.Until(condition, () => Frames(), what, _log.Tail);

    /// <summary>Every scene of the room holds the same.</summary>
    Task<Action<Scene>> ISceneSource.Prepare(string name, IProgress<float> progress, CancellationToken cancellation) =>
        Task.FromResult<Action<Scene>>(_ => Make());

    private void Make()
    {
        var place = new SceneObject("Manager");
        place.Add<TestManager>(manager =>
        {
            manager.NewServerTransport = () => _network == null ? _inside.Server : new ServerTransport(_network.Open, _network);
            manager.NewClientTransport = NewClient;
            manager.NetworkAddress = "127.0.0.1"; // A name would be looked up in real time.
            manager.PlayerTemplate = Templates.Guest;
            manager.SpawnableTemplates = [Templates.Lamp];
        });
        _prepareManager?.Invoke(place);
        Scene?.Invoke();
    }

    public void Dispose()
    {
        foreach (var client in Clients) client.World.Dispose();
        Server.World.Dispose();
        _log.Dispose();
    }

    /// <summary>One process, as it were.</summary>
    public sealed class Peer
    {
        public Peer(TestPeers room)
        {
            World = new World();
            World.Scenes.Source = room;
            World.Scenes.LoadNow("Room", _ => room.Make());
            Manager = (TestManager)NetworkManager.singleton!;
        }

        public World World { get; }
        public TestManager Manager { get; } = null!;
        public NetworkObject? Player => Do(() => NetworkClient.LocalPlayer);

        public void Do(Action action)
        {
            World.Enter();
            action();
        }

        public T Do<T>(Func<T> question)
        {
            World.Enter();
            return question();
        }

        /// <summary>This peer's copy of an object of another peer, or none.</summary>
        public T? Copy<T>(T original) where T : NetworkComponent =>
            Do(() => NetworkObject.Find(original.NetworkObject!.NetworkId))?.SceneObject.Find<T>();
    }
}

/// <summary>Notes what it is told, and gives everybody a player.</summary>
public sealed class TestManager : NetworkManager
{
    public List<string> Notices { get; } = [];

    public event Action<DisconnectReason>? Failed;

    public override void OnStartServer() => Notices.Add("server started");
    public override void OnStopServer() => Notices.Add("server stopped");

    public override void OnServerConnect(NetworkConnection connection) => Notices.Add($"{connection} let in");

    public override void OnServerReady(NetworkConnection connection)
    {
        Notices.Add($"{connection} ready");
        base.OnServerReady(connection);
    }

    public override void OnServerAddPlayer(NetworkConnection connection)
    {
        Notices.Add($"{connection} wants a player");
        base.OnServerAddPlayer(connection);
    }

    public override void OnServerDisconnect(NetworkConnection connection)
    {
        Notices.Add($"{connection} left {NetworkServer.Connections.Count}");
        base.OnServerDisconnect(connection);
    }

    public override void OnStartClient() => Notices.Add("client started");
    public override void OnStopClient() => Notices.Add("client stopped");

    public override void OnClientConnect()
    {
        Notices.Add("connected");
        base.OnClientConnect();
    }

    public override void OnClientDisconnect() => Notices.Add("disconnected");
    public override void OnClientError(DisconnectReason error, string message) => Failed?.Invoke(error);
}

/// <summary>Shows a test what a client sends.</summary>
public sealed class ListeningTransport(IClientTransport inner, Action<byte[], Channel> onSend) : PassingTransport(inner)
{
    public override void Send(ReadOnlySpan<byte> message, Channel channel)
    {
        onSend(message.ToArray(), channel);
        base.Send(message, channel);
    }
}
