using System.Numerics;
using System.Runtime.CompilerServices;
using Kovra.API.Models;
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Tests.Transport;

namespace Kovra.Tests;

/// <summary>
/// A room server and the people in it, each in a world of its own and stepped in turn. They run the shipped RoomSession
/// and players, and exchange real packets in memory. An error in the log fails the test that did not announce it.
/// </summary>
public sealed class TestRoom : IDisposable
{
    private const string Nowhere = "http://127.0.0.1:1";

    // In the program these two are warnings; in a test they mean that it acted on the wrong copy and so proves nothing.
    private readonly LogWatcher _log = new("called when server was not active", " was not sent, ");
    private readonly TestNetwork _network = new();
    private readonly TestAccounts _accounts = new();
    private readonly DirectoryInfo _folder = Directory.CreateTempSubdirectory("kovra-room-");
    private readonly List<RoomPeer> _peers = [];
    private readonly Action? _scene;
    private readonly string? _room;
    private readonly Func<Template[]>? _spawnable;
    private readonly Func<LaunchSettings, LaunchSettings> _settings;
    private readonly float _frame;
    private readonly float _startYaw;
    private readonly string _backend;
    private int _opened;

    /// <param name="scene">Adds to the scene of every peer. Networked objects are told apart by their names.</param>
    /// <param name="room">A packed room such as "Atrium", or a shipped scene, in place of the bare floor.</param>
    /// <param name="spawnable">What the server may spawn besides that which RoomSession lists. Asked in each world.</param>
    /// <param name="backend">The address of a real one; people then need its tokens. Without it, everybody is let in.</param>
    /// <param name="settings">Changes those of the server and of everybody who enters.</param>
    public TestRoom(Action? scene = null, string? room = null, Func<Template[]>? spawnable = null, string? backend = null,
        Func<LaunchSettings, LaunchSettings>? settings = null, int framesPerSecond = 60, float startYaw = 0)
    {
        _scene = scene;
        _room = room;
        _spawnable = spawnable;
        _backend = backend ?? _accounts.Address;
        _frame = 1f / framesPerSecond;
        _startYaw = startYaw;
        _settings = settings ?? (usual => usual);

        Server = new RoomPeer(this, Open(DeviceKind.Server, null));
        Server.Manager.NewServerTransport = () => new ServerTransport(_network.Open, _network);
        _peers.Add(Server);
        Frames();
    }

    public RoomPeer Server { get; }

    /// <summary>Returns when the person has the player that RoomSession names for the device, and everybody knows.</summary>
    /// <param name="settings">Such as <c>usual => usual with { Microphones = "Desk=440", Sound = "heard.wav" }</c>.</param>
    /// <param name="token">Of the real backend, which then decides who is an admin.</param>
    /// <param name="before">Runs in the person's world, after the room has loaded and before it connects.</param>
    public Person Enter(string name = "Mina", DeviceKind device = DeviceKind.Desktop, bool admin = false,
        Func<LaunchSettings, LaunchSettings>? settings = null, int avatar = 0, string? token = null, Action? before = null) =>
        Enter<NetworkBasePlayer>(name, device, admin, settings, avatar, token, before);

    /// <summary>The same, for a test that needs what only one kind of player has.</summary>
    public Person<TPlayer> Enter<TPlayer>(string name = "Mina", DeviceKind device = DeviceKind.Desktop, bool admin = false,
        Func<LaunchSettings, LaunchSettings>? settings = null, int avatar = 0, string? token = null, Action? before = null)
        where TPlayer : NetworkBasePlayer
    {
        var person = new Person<TPlayer>(this, Open(device, settings), new TestLink(_network, (ushort)(50_000 + _opened)));
        _peers.Add(person);
        var roles = TestAccounts.RolesOf(admin);
        ClientSessionManager.CurrentUser = new User { token = token ?? _accounts.Add(name, roles), first_name = name, roles = roles };
        ClientSessionManager.SelectedAvatarId = avatar;
        ClientSessionManager.SceneIP = "127.0.0.1";
        person.Manager.NewClientTransport = person.Link.NewTransport;
        person.Step(_frame);
        before?.Invoke();
        person.Manager.ConnectSessionClient();
        Await(() => person.IsIn, $"{name} has a player");
        SettleIn();
        person.World.Enter();
        return person;
    }

    public Person<Windows_NetworkCharacterController> EnterDesktop(string name = "Mina", bool admin = false,
        Func<LaunchSettings, LaunchSettings>? settings = null, int avatar = 0, string? token = null, Action? before = null) =>
        Enter<Windows_NetworkCharacterController>(name, DeviceKind.Desktop, admin, settings, avatar, token, before);

    public (Person<Android_NetworkCharacterController> Person, Thumbs Thumbs) EnterPhone(string name = "Mina", bool admin = false,
        Func<LaunchSettings, LaunchSettings>? settings = null, int avatar = 0)
    {
        var person = Enter<Android_NetworkCharacterController>(name, DeviceKind.Phone, admin, settings, avatar);
        return (person, new Thumbs(this, person));
    }

    /// <summary>For <c>before:</c> of somebody who is the server of a room of their own.</summary>
    public static void BecomeHost()
    {
        SimpleNetworkManager.singleton!.useSessionConnection = false;
        SimpleNetworkManager.singleton.NewServerTransport = () => new LocalNetwork().Server;
    }

    /// <summary>Gives the server's copy, a moment after the clients have got theirs.</summary>
    public T Spawn<T>(string template, Vector3 position = default) where T : class
    {
        Server.World.Enter();
        var plan = Server.Manager.SpawnableTemplates.Find(one => one.Name == template);
        Assert.True(plan != null, $"Clients cannot make {template}. List it in RoomSession, or give it to the room as spawnable.");
        var thing = plan.Instantiate(position, Quaternion.Identity);
        NetworkServer.Spawn(thing);
        Seconds(0.2f);
        return thing.FindInChildren<T>(alsoInactive: true)!;
    }

    /// <summary>Afterwards the current world is the same as before.</summary>
    public void Frames(int count = 1)
    {
        for (var i = 0; i < count; i++) Step(_frame);
    }

    public void Seconds(float seconds) => Frames((int)MathF.Round(seconds / _frame));

    /// <summary>Lets game time pass until it is so. For what other threads do, such as downloads, use <see cref="Await"/>.</summary>
    public void Until(Func<bool> condition, float mostSeconds = 30, [CallerArgumentExpression(nameof(condition))] string what = "")
    {
        for (var frames = 0; !condition(); frames++)
        {
            if (frames * _frame > mostSeconds) Assert.Fail($"It did not come to this in {mostSeconds} s: {what}\n{_log.Tail()}");
            if (IsAnybodyAtTheDoor()) Await(() => !IsAnybodyAtTheDoor());
            Frames();
        }
    }

    /// <summary>Waits for other threads. Game time only creeps meanwhile, so that no timeout runs out on a busy machine.</summary>
    public void Await(Func<bool> condition, [CallerArgumentExpression(nameof(condition))] string what = "") =>
        Patience.Until(condition, () => Step(0.0001f), what, _log.Tail);

    /// <summary>By any peer.</summary>
    public bool Logged(string part) => CountLogged(part) > 0;

    public int CountLogged(string part) => _log.Count(part);

    public void ExpectError(string part) => _log.ExpectError(part);

    public void Dispose()
    {
        foreach (var peer in Enumerable.Reverse(_peers)) peer.World.Dispose();
        _accounts.Dispose();
        Patience.Until(IsFolderDeleted, _folder.FullName);
        _log.Dispose();
    }

    internal void Remove(RoomPeer peer)
    {
        _peers.Remove(peer);
        peer.World.Dispose();
        Server.World.Enter();
    }

    /// <summary>Another thread may still be clearing up after a download that ended with its peer.</summary>
    private bool IsFolderDeleted()
    {
        try { _folder.Delete(recursive: true); }
        catch (IOException) { return false; }
        return true;
    }

    /// <summary>Ends at a whole half second. However long the backend took, all that moves is then where it always is.</summary>
    private void SettleIn()
    {
        const double Least = 0.3, Beat = 0.5;
        var left = Math.Ceiling((_network.Now + Least) / Beat) * Beat - _network.Now;
        Step((float)(left % _frame));
        Seconds((float)(left - left % _frame));
    }

    /// <summary>The backend is asked about them on another thread. After 15 s of game time they would return to the lobby.</summary>
    private bool IsAnybodyAtTheDoor() => _peers.Exists(static peer => ClientSession.Of(peer.World).State == ClientState.Authenticating);

    private void Step(float seconds)
    {
        var current = World.Exists ? World.Current : Server.World;
        _network.Advance(TimeSpan.FromSeconds(seconds));
        foreach (var peer in _peers) peer.Step(seconds);
        current.Enter();
    }

    private World Open(DeviceKind device, Func<LaunchSettings, LaunchSettings>? settings)
    {
        var usual = _settings(new LaunchSettings
        {
            Device = device,
            Display = DisplayKind.None,
            Sound = "",
            Microphones = "none",
            Backend = _backend,
            Content = Nowhere,
            Room = _room ?? "",
            ScriptFolder = _room == null ? "" : ShippedContent.Folders("served/Lua")[1],
            DataFolder = Path.Combine(_folder.FullName, $"{_opened++}"),
        });
        var world = new World(settings?.Invoke(usual) ?? usual) { Random = new Random(_opened) };
        // Mixing costs much, so only who names an output is heard.
        if (device != DeviceKind.Server && world.Settings.Sound != "") Sound.Open();
        ProgramStart.Prepare(world);
        // In the program, the lobby has done so.
        if (world.Settings.Language != InterfaceLanguage.English) LocalizationManager.Load(ClientSessionManager.LanguageCode);
        LoadScene(world);
        Assert.True(NetworkManager.singleton != null, $"The room has no RoomSession.\n{_log.Tail()}");
        NetworkManager.singleton.SpawnableTemplates.AddRange(_spawnable?.Invoke() ?? []);
        return world;
    }

    private void LoadScene(World world)
    {
        if (_room == null)
        {
            world.Scenes.LoadNow("Floor", _ => MakeFloor());
            return;
        }
        if (Resources.Shipped.Has<SceneDocument>(_room)) ProgramStart.Open(world, _room);
        else RoomServerStart.Open(world);
        if (_scene != null) world.Scenes.LoadNow("Additions", _ => _scene(), SceneLoadMode.Add);
    }

    private void MakeFloor()
    {
        Resources.Shipped.Load<Template>("RoomSession")!.Instantiate();
        new SceneObject("Floor").Add<BoxCollider>(box => (box.Size, box.Center) = (new(200, 2, 200), -Vector3.UnitY));
        new SceneObject("Entrance").Add<StartPosition>().Transform.SetPose(new(0, 0.05f, 0), Rotation.FromAngles(0, _startYaw, 0));
        _scene?.Invoke();
    }
}
