/*
 * Holds the steps that PeerProcess calls by name in a peer, with the scene they work on. Serve,
 * Host or Join comes first: it loads the room, sets the port and starts the network. The others
 * act on the manager, player and lamp that are found at that moment. Answers are strings that a
 * test compares literally, and steps without a result are answered by the caller. Server and
 * _cable are static, so they outlast a change of scene.
 */
using System.Net;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests.Netcode.Processes;

/// <summary>What a test can ask of another process.</summary>
public static class PeerSteps
{
    private static readonly ServerTransport Server = new() { BindAddress = IPAddress.Loopback };
    /// <summary>
    /// Set whenever the client transport opens a port. A reconnect therefore gets a new cable that
    /// is not cut, and CutLink acts on the latest one.
    /// </summary>
    private static Cable? _cable;
    private static NetworkManager Manager => NetworkManager.singleton!;
    private static Guest Self => NetworkClient.LocalPlayer!.SceneObject.Find<Guest>()!;
    private static Lamp Lamp => Search.First<Lamp>()!;

    private sealed class Scenes : ISceneSource
    {
        /// <summary>
        /// The name is not looked at: whatever scene is asked for gets the same content, as
        /// "Garden" does.
        /// </summary>
        public Task<Action<Scene>> Prepare(string name, IProgress<float> progress, CancellationToken cancellation) =>
            Task.FromResult<Action<Scene>>(_ => MakeScene());
    }

    /// <summary>A real socket whose plug can be pulled.</summary>
    private sealed class Cable(IDatagramPort socket) : IDatagramPort
    {
        public bool IsCut { get; set; }
        public IPEndPoint Address => socket.Address;
        public SocketAddress From => socket.From;
        public bool CanSendFromManyThreads => socket.CanSendFromManyThreads;
        public SocketAddress Reach(IPEndPoint peer) => socket.Reach(peer);
        /// <summary>
        /// The socket is read even while the cable is cut, and the packet is then dropped.
        /// Otherwise packets would pile up in the socket and arrive late once it was whole again.
        /// </summary>
        public bool TryReceive(out Span<byte> packet) => socket.TryReceive(out packet) && !IsCut;
        public void Dispose() => socket.Dispose();

        public void Send(SocketAddress to, ReadOnlySpan<byte> packets)
        {
            if (!IsCut) socket.Send(to, packets);
        }
    }

    private sealed class ByName : InterestManagement
    {
        /// <summary>
        /// Goes by the name the server's object has right now, so a new name takes effect when
        /// observers are next worked out.
        /// </summary>
        public override bool CanObserve(NetworkObject thing, NetworkConnection connection) => thing.Name != "Hidden";

        public override void FindObservers(NetworkObject thing, ICollection<NetworkConnection> observers)
        {
            // Asks CanObserve for each connection, so that the two ways of finding observers
            // cannot disagree.
            foreach (var connection in NetworkServer.Connections)
                if (CanObserve(thing, connection)) observers.Add(connection);
        }
    }

    private static void MakeScene()
    {
        var place = new SceneObject("Manager");
        var manager = place.Add<NetworkManager>();
        manager.PlayerTemplate = Templates.Guest;
        // Hands out the same transport for each scene's manager, so Serve and Host can read the
        // port from it.
        manager.NewServerTransport = static () => Server;
        manager.NewClientTransport = static () =>
            new ClientTransport(static (address, port) => _cable = new Cable(new UdpPort(address, port)), TimeProvider.System);
        manager.NetworkAddress = "127.0.0.1";
        // Sits on the manager's object and decides there who sees which thing.
        place.Add<ByName>();
        var thing = new SceneObject("Lamp");
        thing.Add<NetworkObject>();
        thing.Add<Lamp>();
    }

    /// <summary>
    /// Sets the source for later scene changes, but loads the first room at once. The port comes
    /// last, because the manager is made by that load.
    /// </summary>
    private static void Enter(string port)
    {
        World.Current.Scenes.Source = new Scenes();
        World.Current.Scenes.LoadNow("Room", static _ => MakeScene());
        Manager.Port = ushort.Parse(port);
    }

    public static string Serve()
    {
        // Port 0 lets the system pick a free one, so that tests do not collide. The real number is
        // known after the start and is the answer.
        Enter("0");
        Manager.StartServer();
        return $"{Server.Port}";
    }

    public static string Host()
    {
        Enter("0");
        Manager.StartHost();
        return $"{Server.Port}";
    }

    public static void Join(string port)
    {
        Enter(port);
        Manager.StartClient();
    }

    public static void Leave() => Manager.StopClient();
    public static void CutLink() => _cable!.IsCut = true;
    public static string IsConnected() => $"{NetworkClient.Connected}";
    /// <summary>
    /// Uses the address and port that Join has set, so it needs a Join before it.
    /// </summary>
    public static void Return() => Manager.StartClient();
    /// <summary>
    /// Sorted, so that the answer does not depend on the order of the search. Empty names stay in:
    /// one nameless guest beside Jonas and Mina gives " Jonas Mina".
    /// </summary>
    public static string People() => string.Join(' ', Search.All<Guest>().Select(static guest => guest.guestName).Order());
    public static string IsIn() => $"{NetworkClient.LocalPlayer != null} in {World.Current.Scenes.Active}";
    public static void Rename(string name) => Self.CmdSetName(name);
    public static void Switch() => Lamp.CmdSwitch(true);
    /// <summary>
    /// Without a user the name is empty, which gives "False by "; a process that has no lamp at all
    /// answers "none".
    /// </summary>
    public static string Light() =>
        Search.First<Lamp>() is { } lamp ? $"{lamp.lit} by {lamp.user?.SceneObject.Find<Guest>()?.guestName}" : "none";
    public static void WaveToAll() => Search.All<Guest>().ForEach(static guest => guest.RpcWave(2));
    /// <summary>
    /// Counts just the text "wave 2", so other things the guest was told do not matter.
    /// </summary>
    public static string Waves() => $"{Self.Told.Count(static told => told == "wave 2")}";
    /// <summary>
    /// A server's step. The guest has to exist under that name already, since a missing one ends in
    /// an exception.
    /// </summary>
    public static void GiveLampTo(string name) =>
        Lamp.NetworkObject!.GiveTo(Search.All<Guest>().Find(guest => guest.guestName == name)!.Owner!);
    public static string HasLamp() => $"{Lamp.IsOwned}";

    public static void ShowLamp(string name)
    {
        Lamp.Name = name;
        // The new name alone changes nothing for clients; the rebuild makes the server ask ByName
        // again.
        NetworkServer.RebuildObservers(Lamp.NetworkObject!);
    }

    public static void GoTo(string scene) => Manager.ServerChangeScene(scene);
}
