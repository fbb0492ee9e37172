using System.Reflection;
using System.Runtime.CompilerServices;
using Kovra.Engine;

namespace Kovra.Netcode;

/// <summary>The server of the current world, for everybody who wants to know or do something there.</summary>
public static class NetworkServer
{
    public static bool Active => World.Exists && Session.IsActive;

    /// <summary>Handed to the transport since the server was first started, to all clients together.</summary>
    public static long BytesSent => Session.BytesSent;

    /// <summary>
    /// Frames a second of a server that has no client in its process, 1 to 120. It can send no more often than that, so it is
    /// set together with the manager's send rate.
    /// </summary>
    public static int TickRate
    {
        get => Session.TickRate;
        set => Session.TickRate = Math.Clamp(value, 1, 120);
    }

    /// <summary>Everybody who is connected, the host's own client included.</summary>
    public static IReadOnlyList<NetworkConnection> Connections => Session.Connections;

    /// <summary>The host's own client.</summary>
    public static NetworkConnection? LocalConnection => Connections.FirstOrDefault(static connection => connection.IsLocal);

    /// <summary>By network id, the oldest first.</summary>
    public static IReadOnlyDictionary<uint, NetworkObject> Spawned => Session.Objects.Spawned;

    /// <summary>Lets the object appear on the server and on all clients that may see it.</summary>
    public static void Spawn(SceneObject thing, NetworkConnection? owner = null)
    {
        if (!Expected()) return;
        if (Identity(thing) is { } networked) Session.Objects.Spawn(networked, owner);
    }

    /// <summary>Spawns the object as the one that stands for the person behind this connection.</summary>
    public static void AddPlayer(NetworkConnection connection, SceneObject player)
    {
        if (!Expected()) return;
        if (connection.Player != null || !connection.IsOpen)
            Log.Warning($"{connection} {(connection.IsOpen ? "has a player already" : "is closed")}; {player} was not spawned.");
        else if (Identity(player) is { } networked) Session.Objects.Spawn(networked, connection, asPlayer: true);
    }

    /// <summary>Destroys the object here and on all clients.</summary>
    public static void Destroy(NetworkObject thing)
    {
        if (!Expected()) return;
        Session.Objects.Destroy(thing);
        thing.SceneObject.Destroy();
    }

    /// <summary>Looks at once for everybody who shall see the object. Nothing happens to one that is not spawned.</summary>
    public static void RebuildObservers(NetworkObject thing) => Session.Visibility.Rebuild(thing);

    /// <param name="handler">Takes the place of an earlier handler for the same message.</param>
    /// <param name="needsAuthentication">A connection that sends it without having been let in is closed.</param>
    public static void RegisterHandler<T>(Action<NetworkConnection, T> handler, bool needsAuthentication = true)
        where T : struct, INetworkMessage<T> =>
        Session.Handlers.Set<T>((from, message) => handler(from!, message), needsAuthentication);

    public static void UnregisterHandler<T>() where T : struct, INetworkMessage<T> => Session.Handlers.Remove(T.WireId);

    /// <summary>
    /// The first line of an operation that only a server can do: <c>if (!NetworkServer.RunsFor(typeof(Seats))) return;</c>
    /// Where no server runs it logs which operation was called.
    /// </summary>
    public static bool RunsFor(Type caller, [CallerMemberName] string operation = "")
    {
        if (Active) return true;
        var method = caller.GetMethods(BindingFlags.Instance | BindingFlags.Static | BindingFlags.Public | BindingFlags.NonPublic)
            .FirstOrDefault(method => method.Name == operation);
        Log.Warning($"[Server] function '{(method == null ? operation : SignatureText.Of(method))}' called when server was not active");
        return false;
    }

    private static ServerSession Session => ServerSession.Of(World.Current);

    private static bool Expected([CallerMemberName] string operation = "") => RunsFor(typeof(NetworkServer), operation);

    private static NetworkObject? Identity(SceneObject thing)
    {
        var networked = thing.Find<NetworkObject>();
        if (networked == null) Log.Error($"{thing} cannot be spawned: it has no NetworkObject. Add one to its template.");
        return networked;
    }
}
