using System.Runtime.CompilerServices;
using System.Text.Json.Nodes;
using Kovra.API.Models;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests.Network;

/// <summary>
/// For the way into a room: a server and clients with bare players, against the real backend, and each step by hand. What
/// happens inside a room is tested with <see cref="TestRoom"/>. An error in the log fails the test that did not announce it.
/// </summary>
public sealed class TestSession : IDisposable
{
    public const string Mina = "09123456789", Jonas = "09120000002", Sara = "09120000003", Arash = "09120000004";

    private readonly LocalNetwork _network = new();
    private readonly DirectoryInfo _folder = Directory.CreateTempSubdirectory("kovra-session-");
    private readonly List<Peer> _peers = [];
    private readonly LogWatcher _log = new();
    private readonly string _backend;

    public TestSession(string backend)
    {
        _backend = backend;
        Server = Add(DeviceKind.Server);
        Frames();
    }

    public Peer Server { get; }

    /// <summary>Of all peers together.</summary>
    public string LogText => string.Join('\n', _log.Lines);

    public int Logged(string part) => _log.Count(part);

    public void ExpectError(string part) => _log.ExpectError(part);

    /// <summary>Both sides log a refusal at the door as errors, in several lines.</summary>
    public void ExpectRefusal(string reason)
    {
        _log.ExpectError($"Failure reason: {reason}");
        _log.AllowError("[TokenAuthenticator-");
        _log.AllowError("[API ");
    }

    public static string TokenOf(LocalBackend backend, string number)
    {
        using var http = new HttpClient();
        using var form = new FormUrlEncodedContent([new("mobileNumber", number), new("password", "kovra-demo")]);
        var answer = http.PostAsync($"{backend.Address}/api/v1/login", form).Result.Content.ReadAsStringAsync().Result;
        return (string)JsonNode.Parse(answer)!["data"]!["token"]!;
    }

    /// <summary>The way to the server, for a client in a world of the test's own.</summary>
    public IClientTransport NewTransport() => _network.NewClient();

    /// <summary>A client that has its room and has not connected yet.</summary>
    public Peer Add(DeviceKind device = DeviceKind.Desktop, string? token = null, string name = "Guest")
    {
        var folder = Path.Combine(_folder.FullName, $"{_peers.Count}");
        var world = new World(new LaunchSettings { Device = device, Backend = _backend, DataFolder = folder });
        if (token != null) ClientSessionManager.CurrentUser = new User { token = token, first_name = name };
        ClientSessionManager.SceneIP = "127.0.0.1";
        world.Scenes.Source = new EmptyScenes();
        world.Scenes.LoadNow("Room", _ => MakeRoom());
        _peers.Add(new Peer(world, SimpleNetworkManager.singleton!));
        return _peers[^1];
    }

    public Peer Join(string? token, DeviceKind device = DeviceKind.Desktop, string name = "Guest")
    {
        var peer = Add(device, token, name);
        peer.World.Step(0.02f);
        peer.Manager.ConnectSessionClient();
        return peer;
    }

    /// <summary>Waits until the client has its player.</summary>
    public Peer Enter(string token, DeviceKind device = DeviceKind.Desktop)
    {
        var peer = Join(token, device);
        Until(() => peer.IsIn);
        return peer;
    }

    public void Frames(int count = 1)
    {
        for (var i = 0; i < count; i++)
            foreach (var peer in _peers) peer.World.Step(0.02f);
    }

    /// <summary>Frames in which no time passes, so that no countdown runs out while a slow backend answers.</summary>
    public void Until(Func<bool> condition, [CallerArgumentExpression(nameof(condition))] string what = "") =>
        Patience.Until(condition, () => _peers.ForEach(peer => peer.World.Step(0)), what, _log.Tail);

    public void Dispose()
    {
        foreach (var peer in Enumerable.Reverse(_peers)) peer.World.Dispose();
        _folder.Delete(recursive: true);
        _log.Dispose();
    }

    private void MakeRoom()
    {
        new SceneObject("Entrance").Add<StartPosition>().Transform.Position = new(1, 0, 2);
        new SceneObject("Session").Add<SimpleNetworkManager>(manager =>
        {
            manager.NewServerTransport = () => _network.Server;
            manager.NewClientTransport = NewTransport;
            manager.runtimePlatforms = [Row(CustomRuntimePlatform.WindowsPlayer, "Desk"), Row(CustomRuntimePlatform.Headset, "Rig")];
        }).SceneObject.Add<TokenAuthenticator>();
    }

    private static MultiPlatformNetworkManager.PlatformPlayerTemplate Row(CustomRuntimePlatform kind, string name)
    {
        var player = new ObjectPlan(name);
        player.Add<NetworkObject>();
        var objects = new SceneObject($"For {name}", active: false);
        return new() { runtimePlatform = kind, playerTemplate = new Template(player), platformObjects = objects };
    }

    /// <summary>One process, as it were.</summary>
    public sealed class Peer
    {
        public Peer(World world, SimpleNetworkManager manager)
        {
            (World, Manager) = (world, manager);
            manager.OnClientDisconnectAction += () => Losses++;
        }

        public World World { get; }
        public SimpleNetworkManager Manager { get; }
        public TokenAuthenticator Authenticator => Manager.Find<TokenAuthenticator>()!;
        public bool IsIn => Do(() => NetworkClient.Connected && NetworkClient.LocalPlayer != null);
        public int Losses { get; private set; }

        public T Do<T>(Func<T> question)
        {
            World.Enter();
            return question();
        }

        public void Do(Action action)
        {
            World.Enter();
            action();
        }
    }

    public sealed class EmptyScenes : ISceneSource
    {
        public Task<Action<Scene>> Prepare(string name, IProgress<float> progress, CancellationToken cancellation) =>
            Task.FromResult<Action<Scene>>(_ => { });
    }
}

/// <summary>One backend for all tests of a class.</summary>
public sealed class BackendFixture : IDisposable
{
    public LocalBackend Backend { get; } = new();

    public void Dispose() => Backend.Dispose();
}
