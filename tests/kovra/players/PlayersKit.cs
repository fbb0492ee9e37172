/*
 * Runs a server and several desktop players in one process, each in a World of its own, joined by
 * a LocalNetwork. TestFloor opens the worlds, steps them in turn and collects the log, which
 * Dispose checks at the end. Enter connects one more client and returns a Person, which feeds
 * input to that client and finds its player's copies in the other worlds. Statics such as
 * NetworkManager.singleton belong to the current world, so code has to enter or step the right
 * world before it uses them. Near holds the comparisons with a tolerance.
 */
using System.Diagnostics;
using System.Numerics;
using System.Runtime.CompilerServices;
using Kovra.API.Models;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests.Players;

/// <summary>
/// A bare floor with a server and some people on it, each in a world of its own and with the shipped desktop player.
/// An error in the log fails the test that did not announce it.
/// </summary>
public sealed class TestFloor : IDisposable
{
    /// <summary>
    /// Port 1 on this machine stands in wherever a test needs no backend or content, so that no
    /// request leaves the machine.
    /// </summary>
    private const string Nowhere = "http://127.0.0.1:1";

    private readonly LocalNetwork _network = new();
    private readonly DirectoryInfo _folder = Directory.CreateTempSubdirectory("kovra-players-");
    private readonly List<World> _worlds = [];
    private readonly List<(LogLevel Level, string Text)> _log = [];
    private readonly List<string> _expected = [];
    private readonly float _frame;
    private readonly float _startYaw;
    private readonly string? _backend;

    /// <param name="backend">With one, people need a token to come in.</param>
    public TestFloor(int framesPerSecond = 60, float startYaw = 0, string? backend = null)
    {
        (_frame, _startYaw, _backend) = (1f / framesPerSecond, startYaw, backend);
        // Listening starts before the first world opens, so errors while the server starts count
        // as well.
        Log.Written += Note;
        Server = Open();
        NetworkManager.singleton!.StartServer();
    }

    public World Server { get; }

    /// <summary>While it is set, nothing arrives that clients send unreliably.</summary>
    public bool LosesPackets { get; set; }

    /// <param name="before">Runs in the person's world before it connects.</param>
    public Person Enter(string name = "Mina", int avatar = 0, string token = "any", Action? before = null)
    {
        // Open leaves the new world current, so the session, the avatar and the manager below are
        // those of this client and not of the server.
        var world = Open();
        ClientSessionManager.CurrentUser = new User { token = token, first_name = name };
        ClientSessionManager.SelectedAvatarId = avatar;
        before?.Invoke();
        NetworkManager.singleton!.StartClient();
        // The last world is the one that was stepped last, and so the current one.
        Until(() => NetworkClient.LocalPlayer != null);
        var person = new Person(this, world, NetworkClient.LocalPlayer!.Find<Windows_NetworkCharacterController>()!);
        Seconds(0.5f);
        return person;
    }

    public void Frames(int count = 1)
    {
        // Within a frame the server goes first, then the clients in the order they came.
        // Afterwards the world of the latest client is the current one.
        for (var i = 0; i < count; i++)
            foreach (var world in _worlds) world.Step(_frame);
    }

    /// <summary>
    /// Rounds to whole frames: at 60 a second, 0.5 becomes 30 frames, and at 12 a second, 0.2
    /// becomes 2. Zero seconds step nothing.
    /// </summary>
    public void Seconds(float seconds) => Frames((int)MathF.Round(seconds / _frame));

    /// <summary>
    /// Waits in real time, for up to 60 seconds, while game time all but stands still: a thousand
    /// rounds add up to 0.1 seconds. A condition that holds already costs no step. Its source text
    /// goes into the message of a failure.
    /// </summary>
    public void Until(Func<bool> condition, [CallerArgumentExpression(nameof(condition))] string what = "")
    {
        for (var patience = Stopwatch.StartNew(); !condition(); Thread.Sleep(1))
        {
            Assert.True(patience.Elapsed < TimeSpan.FromSeconds(60), $"It never came to this: {what}");
            foreach (var world in _worlds) world.Step(0.0001f);
        }
    }

    public bool Logged(string part)
    {
        // The lock is shared with Note, as lines may be written from another thread while a test
        // reads.
        lock (_log) return _log.Exists(line => line.Text.Contains(part));
    }

    /// <summary>
    /// One announcement covers all errors that contain the part, but at least one has to come
    /// before the end. Two parts that fit the same single error fail, because the first one uses it
    /// up.
    /// </summary>
    public void ExpectError(string part) => _expected.Add(part);

    public void Dispose()
    {
        // Clients close before the server, which was opened first. The log is still listened to
        // meanwhile, so an error during shutdown fails the test too, and the folder goes only
        // after the worlds that were given it.
        foreach (var world in Enumerable.Reverse(_worlds)) world.Dispose();
        Log.Written -= Note;
        _folder.Delete(recursive: true);
        var errors = _log.Where(line => line.Level == LogLevel.Error).Select(line => line.Text).ToList();
        foreach (var part in _expected)
            Assert.True(errors.RemoveAll(error => error.Contains(part)) > 0, $"The expected error never came: {part}");
        Assert.True(errors.Count == 0, string.Join('\n', errors));
    }

    /// <summary>
    /// Each world gets its own data folder, named by its place in the list: 0 for the server, 1 for
    /// the first person. Otherwise the clients would share what they store.
    /// </summary>
    private World Open()
    {
        var folder = Path.Combine(_folder.FullName, $"{_worlds.Count}");
        var world = new World(new LaunchSettings { Backend = _backend ?? Nowhere, Content = Nowhere, DataFolder = folder });
        _worlds.Add(world);
        ProgramStart.Prepare(world);
        world.Scenes.LoadNow("Floor", _ => Furnish());
        world.Step(_frame);
        return world;
    }

    /// <summary>
    /// Runs in the server's world and in each client's, so that all have the same floor and
    /// manager. The box is 2 high with its centre at -1, which puts its upper side at height 0,
    /// just below the entrance at 0.05.
    /// </summary>
    private void Furnish()
    {
        new SceneObject("Floor").Add<BoxCollider>(box => (box.Size, box.Center) = (new(200, 2, 200), -Vector3.UnitY));
        new SceneObject("Entrance").Add<StartPosition>().Transform.SetPose(new(0, 0.05f, 0), Rotation.FromAngles(0, _startYaw, 0));
        var session = new SceneObject("Session");
        session.Add<SimpleNetworkManager>(manager =>
        {
            manager.NetworkAddress = "127.0.0.1";
            // All worlds share one network: the server takes its one server end, and each client
            // gets a new end, wrapped so that it can lose messages.
            manager.NewServerTransport = () => _network.Server;
            manager.NewClientTransport = () => new LosingTransport(_network.NewClient(), this);
            var player = Resources.Shipped.Load<Template>("DesktopPlayer");
            manager.runtimePlatforms = [new() { runtimePlatform = CustomRuntimePlatform.WindowsPlayer, playerTemplate = player }];
        });
        // Without a backend there is nobody to check a token, so no authenticator is added and any
        // token will do.
        if (_backend != null) session.Add<TokenAuthenticator>();
    }

    private void Note(LogLevel level, string text)
    {
        lock (_log) _log.Add((level, text));
    }

    /// <summary>
    /// Passes everything on to the inner transport except unreliable messages sent while
    /// LosesPackets is set. It wraps the clients' ends alone, so what the server sends still
    /// arrives.
    /// </summary>
    private sealed class LosingTransport(IClientTransport inner, TestFloor floor) : IClientTransport
    {
        public event Action? Connected { add => inner.Connected += value; remove => inner.Connected -= value; }
        public event ClientMessageHandler? MessageReceived { add => inner.MessageReceived += value; remove => inner.MessageReceived -= value; }
        public event Action<DisconnectReason>? Disconnected { add => inner.Disconnected += value; remove => inner.Disconnected -= value; }
        public ConnectionQuality Quality => inner.Quality;

        public void Send(ReadOnlySpan<byte> message, Channel channel)
        {
            if (channel == Channel.Reliable || !floor.LosesPackets) inner.Send(message, channel);
        }

        public void Connect(string address, ushort port) => inner.Connect(address, port);
        public void Disconnect() => inner.Disconnect();
        public void Receive() => inner.Receive();
        public void Flush() => inner.Flush();
        public void Dispose() => inner.Dispose();
    }
}

/// <summary>Somebody at a desktop. Asking for a player also enters the world in which that copy lives.</summary>
public sealed class Person(TestFloor floor, World world, Windows_NetworkCharacterController own)
{
    public const int RightButton = 1;

    /// <summary>
    /// The network id is the same in every world, which makes it the key for finding this player's
    /// copies.
    /// </summary>
    private readonly uint _id = own.NetworkObject!.NetworkId;

    public World World => world;
    public InputState Input => world.Input;
    public Windows_NetworkCharacterController Player => CopyIn(world);
    public Windows_NetworkCharacterController OnServer => CopyIn(floor.Server);
    public Vector3 Position => own.Transform.Position;

    public bool HasCursor
    {
        get
        {
            // Screen.Current is that of the current world, which may be somebody else's by now.
            world.Enter();
            return Screen.Current is { CursorLocked: false, CursorVisible: true };
        }
    }

    public Windows_NetworkCharacterController SeenBy(Person other) => CopyIn(other.World);

    /// <summary>Holds the keys, and then waits until the player has come to rest and everybody knows.</summary>
    public void Hold(float seconds, params Key[] keys)
    {
        foreach (var key in keys) Input.FeedKey(key, true);
        floor.Seconds(seconds);
        // The first key is the one that moves. Modifiers such as Shift stay down until the player
        // rests, so they apply to the whole way. At least one key is required, or this index
        // fails.
        Input.FeedKey(keys[0], false);
        floor.Seconds(0.6f);
        foreach (var key in keys) Input.FeedKey(key, false);
    }

    /// <summary>
    /// With zero seconds, no frame passes between press and release, so the game has to notice a
    /// key that is already up again.
    /// </summary>
    public void Tap(Key key) => Hold(0, key);

    public void Click(Button button)
    {
        world.Enter();
        Input.FeedMouse(((RectTransform)button.Transform).ScreenPoint!.Value, default);
        // The first frame, with the button up, lets the pointer arrive before the press. Press and
        // release then get a frame each.
        foreach (var isDown in (bool[])[false, true, false])
        {
            Input.FeedMouseButton(0, isDown);
            floor.Frames();
        }
    }

    /// <summary>With the right mouse button held, by degrees: down and to the right.</summary>
    public void Turn(float pitch, float yaw)
    {
        Input.FeedMouseButton(RightButton, true);
        // Five units of mouse movement make one degree. Mouse movement counts upwards and pitch
        // downwards, hence the minus: a pitch of 40 is a movement of -200. The button goes down
        // first, as the view ignores the mouse without it.
        Input.FeedMouse(Input.MousePosition, new Vector2(yaw, -pitch) * 5);
        floor.Frames();
        Input.FeedMouseButton(RightButton, false);
        floor.Frames();
    }

    private Windows_NetworkCharacterController CopyIn(World place)
    {
        // The world stays entered after the return, so statics used next are those of this copy's
        // world. If the copy does not exist there, the next line throws.
        place.Enter();
        return NetworkObject.Find(_id)!.Find<Windows_NetworkCharacterController>()!;
    }
}

internal static class Near
{
    public static void Equal(Vector3 expected, Vector3 actual, float metres = 0.02f) =>
        Assert.True(Vector3.Distance(expected, actual) <= metres, $"Expected {expected}, but it is {actual}.");

    /// <summary>
    /// Measures the one angle between two whole rotations, so a yaw of 400 equals one of 40, and a
    /// roll counts as a deviation too.
    /// </summary>
    public static void Faces(float pitch, float yaw, Transform part, float degrees = 0.5f) =>
        Assert.True(Rotation.Angle(Rotation.FromAngles(pitch, yaw, 0), part.WorldRotation) <= degrees,
            $"{part.Name} should face ({pitch}, {yaw}), but its angles are {part.Angles}.");
}
