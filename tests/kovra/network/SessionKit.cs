using System.Diagnostics;
using System.Runtime.CompilerServices;
using System.Text.Json.Nodes;
using Kovra.API.Models;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests.Network;

/// <summary>A room server and its clients in this process, each with a world of its own, against the real backend.</summary>
public sealed class TestSession : IDisposable
{
    public const string Mina = "09123456789", Jonas = "09120000002", Sara = "09120000003";

    private readonly LocalNetwork _network = new();
    private readonly DirectoryInfo _folder = Directory.CreateTempSubdirectory("kovra-session-");
    private readonly List<Peer> _peers = [];
    private readonly List<string> _log = [];
    private readonly string _backend;

    public TestSession(string backend)
    {
        _backend = backend;
        Log.Written += Note;
        Server = Add(DeviceKind.Server);
        Frames();
    }

    public Peer Server { get; }

    /// <summary>Of all peers together.</summary>
    public string LogText
    {
        get { lock (_log) return string.Join('\n', _log); }
    }

    public int Logged(string part)
    {
        lock (_log) return _log.Count(line => line.Contains(part));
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
        var world = new World(new LaunchSettings { Device = device, Backend = _backend, DataFolder = Path.Combine(_folder.FullName, $"{_peers.Count}") });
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
    public void Until(Func<bool> condition, [CallerArgumentExpression(nameof(condition))] string what = "")
    {
        for (var patience = Stopwatch.StartNew(); !condition(); Thread.Sleep(1))
        {
            if (patience.Elapsed.TotalMinutes > 1) Assert.Fail($"It never came to this: {what}\n{LogText}");
            foreach (var peer in _peers) peer.World.Step(0);
        }
    }

    public void Dispose()
    {
        foreach (var peer in Enumerable.Reverse(_peers)) peer.World.Dispose();
        Log.Written -= Note;
        _folder.Delete(recursive: true);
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
        return new() { runtimePlatform = kind, playerTemplate = new Template(player), platformObjects = new SceneObject($"For {name}", active: false) };
    }

    private void Note(LogLevel level, string text)
    {
        lock (_log) _log.Add(text);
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
        public Task<Action<Scene>> Prepare(string name, IProgress<float> progress, CancellationToken cancellation) => Task.FromResult<Action<Scene>>(_ => { });
    }
}

/// <summary>One backend for all tests of a class.</summary>
public sealed class BackendFixture : IDisposable
{
    public LocalBackend Backend { get; } = new();

    public void Dispose() => Backend.Dispose();
}
