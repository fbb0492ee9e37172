using Kovra.Engine;

namespace Kovra.Netcode;

/// <summary>The client of the current world, for everybody who wants to know or do something there.</summary>
public static class NetworkClient
{
    /// <summary>Not stopped since it was started, whatever became of its connection.</summary>
    public static bool Started => World.Exists && Session.State != ClientState.Off;

    /// <summary>Connecting or connected.</summary>
    public static bool Active => World.Exists && Session.IsActive;

    /// <summary>The server has answered, and finds out whether it may let us in.</summary>
    public static bool Authenticating => World.Exists && Session.State == ClientState.Authenticating;

    /// <summary>The server let us in.</summary>
    public static bool Connected => World.Exists && Session.IsConnected;

    /// <summary>
    /// The server has let us in, and has not shown anything yet. For components; the manager has
    /// <see cref="NetworkManager.OnClientConnect"/>, which follows.
    /// </summary>
    public static SceneEvent OnConnected => Session.OnConnected;

    /// <summary>The server shows us what is in the scene.</summary>
    public static bool Ready => World.Exists && Session.IsReady;

    /// <summary>Another number after each start of the server, also when the line to it is gone.</summary>
    public static ulong ServerRun => Session.ServerRun;

    /// <summary>On the way to the server's scene; the client gets ready when it stands there.</summary>
    public static bool IsLoadingScene => Session.Manager is { IsLoadingScene: true };

    /// <summary>The object that stands for the person at this client.</summary>
    public static NetworkObject? LocalPlayer => World.Exists ? Session.Objects.LocalPlayer : null;

    /// <summary>By network id, the oldest first.</summary>
    public static IReadOnlyDictionary<uint, NetworkObject> Spawned => Session.Objects.Spawned;

    public static ConnectionQuality Quality => Session.Quality;
    public static long BytesReceived => Session.BytesReceived;

    /// <summary>Empty without a connection.</summary>
    public static string TransportName => Session.TransportName;

    /// <summary>Poses that have arrived and wait to be shown, for the moving object that has most of them.</summary>
    public static int BufferedSnapshots => PosePlayer.Of(World.Current).MostBuffered;

    /// <summary>Tells the server that the scene stands here.</summary>
    public static void GetReady() => Session.GetReady();

    public static void AddPlayer() => Session.Send(default(AddPlayerMessage));

    public static void Send<T>(T message, Channel channel = Channel.Reliable) where T : struct, INetworkMessage<T> =>
        Session.Send(message, channel);

    /// <param name="handler">Takes the place of an earlier handler for the same message.</param>
    /// <param name="needsAuthentication">Without it, the message is read before the server has let us in.</param>
    public static void RegisterHandler<T>(Action<T> handler, bool needsAuthentication = true) where T : struct, INetworkMessage<T> =>
        Session.Handlers.Set<T>((_, message) => handler(message), needsAuthentication);

    public static void UnregisterHandler<T>() where T : struct, INetworkMessage<T> => Session.Handlers.Remove(T.WireId);

    /// <summary>Lets the server spawn objects of this template here. Those in the manager's lists are known without it.</summary>
    public static void RegisterTemplate(Template template) => Session.Objects.SetTemplate(template);

    /// <summary>
    /// Replaces how objects of one template are made and put away, for example by a pool. The second step takes objects
    /// that left the view, that the server destroyed, and all that are left when the client stops.
    /// </summary>
    public static void RegisterSpawnHandler(uint assetId, Func<SpawnMessage, SceneObject?> spawn, Action<SceneObject> unspawn) =>
        Session.Objects.SetSpawnHandler(assetId, new SpawnHandler(spawn, unspawn));

    public static void UnregisterSpawnHandler(uint assetId) => Session.Objects.RemoveSpawnHandler(assetId);

    private static ClientSession Session => ClientSession.Of(World.Current);
}
