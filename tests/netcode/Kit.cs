using System.Runtime.CompilerServices;
using Kovra.Engine;
using Kovra.Netcode;

[assembly: Xunit.v3.Parallelization(Mode = Xunit.Sdk.ParallelMode.None)] // Worlds are stepped by hand, one at a time.

namespace Kovra.Tests.Netcode;

/// <summary>
/// A server and some clients in this process, each with a world of its own, stepped in turn. An error in the log fails
/// the test that did not announce it.
/// </summary>
public sealed class TestRoom : IDisposable
{
    private readonly LocalNetwork _network = new();
    private readonly Action<SceneObject>? _prepareManager;
    private readonly List<string> _log = [];
    private readonly List<string> _errors = [];
    private readonly List<string> _expected = [];

    /// <param name="scene">What stands in the room's scene, on every peer.</param>
    public TestRoom(int clients = 0, Action? scene = null, Action<SceneObject>? prepareManager = null)
    {
        Log.Written += Note;
        Scene = scene;
        _prepareManager = prepareManager;
        Server = new Peer(this);
        Server.Do(() => Server.Manager.StartServer());
        for (var i = 0; i < clients; i++) Clients.Add(Join());
        if (clients > 0) Frames(5);
    }

    public Action? Scene { get; }
    public Peer Server { get; }
    public List<Peer> Clients { get; } = [];
    public IReadOnlyList<string> Logged => _log;

    public Peer Join()
    {
        var peer = new Peer(this);
        peer.Do(() => peer.Manager.StartClient());
        return peer;
    }

    public void ExpectError(string part) => _expected.Add(part);

    public void Frames(int count = 1)
    {
        for (var i = 0; i < count; i++)
        {
            Server.World.Step(0.02f);
            foreach (var client in Clients) client.World.Step(0.02f);
        }
    }

    public void Seconds(float seconds) => Frames((int)MathF.Round(seconds / 0.02f));

    /// <summary>Steps until it is so, for at most ten seconds of the room's time.</summary>
    public void Until(Func<bool> condition, [CallerArgumentExpression(nameof(condition))] string what = "")
    {
        for (var frames = 0; !condition(); frames++)
        {
            Assert.True(frames < 500, $"It never came to this: {what}");
            Frames();
        }
    }

    public void Dispose()
    {
        foreach (var client in Clients) client.World.Dispose();
        Server.World.Dispose();
        Log.Written -= Note;
        foreach (var part in _expected)
            Assert.True(_errors.RemoveAll(error => error.Contains(part)) > 0, $"The expected error never came: {part}");
        Assert.Empty(_errors);
    }

    private void Note(LogLevel level, string text)
    {
        _log.Add(text);
        if (level == LogLevel.Error) _errors.Add(text);
    }

    /// <summary>One process, as it were.</summary>
    public sealed class Peer
    {
        public Peer(TestRoom room)
        {
            World = new World();
            World.Scenes.LoadNow("Room", _ =>
            {
                var place = new SceneObject("Manager");
                Manager = place.Add<TestManager>(manager =>
                {
                    manager.ServerTransport = () => room._network.Server;
                    manager.ClientTransport = room._network.NewClient;
                });
                room._prepareManager?.Invoke(place);
                room.Scene?.Invoke();
            });
            Do(() =>
            {
                foreach (var (id, make) in Things) NetworkClient.RegisterSpawnHandler(id, _ => make(), thing => thing.Destroy());
            });
        }

        public World World { get; }
        public TestManager Manager { get; private set; } = null!;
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

    /// <summary>Stands in for the templates of a program.</summary>
    public static Dictionary<uint, Func<SceneObject>> Things { get; } = new()
    {
        [1] = () => Make<Guest>("Guest", 1),
        [2] = () => Make<Lamp>("Lamp", 2),
    };

    private static SceneObject Make<T>(string name, uint assetId) where T : NetworkComponent, new()
    {
        var thing = new SceneObject(name);
        World.Current.MakeTogether(() =>
        {
            thing.Add<NetworkObject>(identity => identity.AssetId = assetId);
            thing.Add<T>();
        });
        return thing;
    }
}

/// <summary>Notes what it is told, and gives everybody a player.</summary>
public sealed class TestManager : NetworkManager
{
    public List<string> Notices { get; } = [];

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
        NetworkServer.AddPlayer(connection, TestRoom.Things[1]());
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
}
