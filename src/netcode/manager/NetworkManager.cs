using System.Numerics;
using Kovra.Engine;

namespace Kovra.Netcode;

/// <summary>
/// Starts and stops the server, the client, or both as a host, and is told of everything that happens to them. Derive
/// from it and override what the program wants to do; call the base step where it says that it does something.
/// </summary>
[OnlyOne]
public class NetworkManager : Behaviour
{
    private SceneChange? _sceneChange;
    private int _nextStart;

    /// <summary>The manager of the current world, or null.</summary>
    public static NetworkManager? singleton
    {
        get => World.Exists ? World.Current.Service<Current>().Manager.OrNone() : null;
        private set => World.Current.Service<Current>().Manager = value;
    }

    public string NetworkAddress { get; set; } = "localhost";
    public ushort Port { get; set; } = 7777;
    public int MaxConnections { get; set; } = 100;

    /// <summary>How many clients the server has now. The launcher reads it through the pilot, to end a room that stays empty.</summary>
    [NotInScenes] public int ConnectionCount => Server.Connections.Count;

    /// <summary>What exists here, for comparing the copies of a room through the pilot.</summary>
    [NotInScenes]
    public IEnumerable<string> Inventory => Netcode.Inventory.Of(Server.IsActive ? Server.Objects.Spawned : Client.Objects.Spawned);

    /// <summary>Clients ask for their player as soon as they are ready.</summary>
    public bool AutoCreatePlayer { get; set; } = true;

    /// <summary>What <see cref="OnServerAddPlayer"/> makes players from.</summary>
    public Template? PlayerTemplate { get; set; }

    /// <summary>What the server may spawn besides players. The list may grow while client and server run.</summary>
    public List<Template> SpawnableTemplates { get; set; } = [];

    /// <summary>How often a second the server sends new values and poses, 1 to 120.</summary>
    [OpenToPacks] public int SendRate { get; set => field = Math.Clamp(value, 1, 120); } = 30;

    /// <summary>
    /// People and things further away than so many metres are shown moving half as often, from twice as far a quarter as
    /// often, and in a crowd still less. 0 shows everything with every tick.
    /// </summary>
    public float NearDistance { get; set => field = Math.Max(0, value); }

    /// <summary>The one on the manager's object; without one, everybody is let in.</summary>
    [NotInScenes] public NetworkAuthenticator? Authenticator => SceneObject.Find<NetworkAuthenticator>();

    /// <summary>Where connections come from, besides the host's own client.</summary>
    [NotInScenes] public Func<IServerTransport> NewServerTransport { get; set; } = static () => new ServerTransport(World.Current.Settings);
    [NotInScenes] public Func<IClientTransport> NewClientTransport { get; set; } = static () => new ClientTransport(World.Current.Settings);

    public void StartServer()
    {
        if (Server.IsActive)
        {
            Log.Warning("The server runs already.");
            return;
        }
        TryStartServer([NewServerTransport()]);
    }

    public void StartClient()
    {
        if (Client.IsActive)
        {
            Log.Warning(Client.IsConnected ? "The client is connected already. Stop it first." : "The client is still connecting.");
            return;
        }
        StartClient(NewClientTransport());
    }

    /// <summary>Server and client in one: the client talks to the server without a network.</summary>
    public void StartHost()
    {
        if (Server.IsActive || Client.IsActive)
        {
            Log.Warning("A host needs both parts for itself. Stop the server and the client first.");
            return;
        }
        var inside = LocalNetwork.OfHost();
        if (!TryStartServer([NewServerTransport(), inside.Server])) return;
        Tell(OnStartHost);
        StartClient(inside.NewClient());
    }

    public void StopServer()
    {
        if (!Server.IsActive) return;
        Server.Stop();
        Tell(() => Authenticator?.OnStopServer());
        Tell(OnStopServer);
    }

    public void StopClient()
    {
        if (Client.State == ClientState.Off) return;
        var wasActive = Client.IsActive;
        Client.Stop();
        Tell(() => Authenticator?.OnStopClient());
        if (wasActive) Tell(OnClientDisconnect);
        Tell(OnStopClient);
    }

    public void StopHost()
    {
        Tell(OnStopHost);
        StopClient();
        StopServer();
    }

    /// <summary>Takes the server to another scene, and all clients with it. Connections stay.</summary>
    public virtual void ServerChangeScene(string name)
    {
        if (!Server.IsActive)
        {
            Log.Warning($"The scene {name} was not loaded: no server runs here.");
            return;
        }
        Tell(() => OnServerChangeScene(name));
        Server.BeginSceneChange(name);
        _ = Load(new SceneChange(name, IsServer: true));
    }

    // ---- what the layer tells; on the server ----

    public virtual void OnStartServer() { }
    public virtual void OnStopServer() { }

    /// <summary>A connection was let in.</summary>
    public virtual void OnServerConnect(NetworkConnection connection) { }

    /// <summary>The client wants to see the scene; the base step shows it.</summary>
    public virtual void OnServerReady(NetworkConnection connection) => Server.Visibility.Begin(connection);

    /// <summary>
    /// The client asks for its player. The base step makes one from <see cref="PlayerTemplate"/> at the next start position;
    /// whoever overrides it hands a player of its own to <see cref="NetworkServer.AddPlayer"/>.
    /// </summary>
    public virtual void OnServerAddPlayer(NetworkConnection connection)
    {
        if (PlayerTemplate == null)
        {
            Log.Error("Nobody gets a player: the network manager has no player template.");
            return;
        }
        NetworkServer.AddPlayer(connection, NextStartPosition() is { } start
            ? PlayerTemplate.Instantiate(start.Position, start.WorldRotation)
            : PlayerTemplate.Instantiate());
    }

    /// <summary>
    /// The place of the next <see cref="StartPosition"/> in the scene, by turns; null where the scene has none. One on which
    /// somebody stands is passed over, as long as another is free.
    /// </summary>
    public Transform? NextStartPosition()
    {
        var positions = Search.All<StartPosition>();
        positions.Sort(static (one, other) => one.InstanceId.CompareTo(other.InstanceId));
        if (positions.Count == 0) return null;
        for (var passed = 0; passed < positions.Count && IsTaken(positions[_nextStart % positions.Count]); passed++) _nextStart++;
        return positions[_nextStart++ % positions.Count].Transform;

        bool IsTaken(StartPosition start) => Server.Connections.Exists(other =>
            other.Player is { } player && Vector3.Distance(player.Transform.Position, start.Transform.Position) < StartPosition.Elbowroom);
    }

    /// <summary>The connection is closed and out of the table; the base step destroys its player.</summary>
    public virtual void OnServerDisconnect(NetworkConnection connection)
    {
        if (connection.Player is { } player) NetworkServer.Destroy(player);
    }

    /// <summary>A connection ends for a reason that neither side chose; its disconnect follows.</summary>
    public virtual void OnServerError(NetworkConnection connection, DisconnectReason error, string message) { }
    public virtual void OnServerTransportException(NetworkConnection? connection, Exception exception) =>
        Log.Error($"The server's transport failed. {exception}");
    public virtual void OnServerChangeScene(string name) { }
    public virtual void OnServerSceneChanged(string name) { }

    // ---- what the layer tells; on the client ----

    public virtual void OnStartClient() { }
    public virtual void OnStopClient() { }

    /// <summary>The server let us in. The base step gets ready and asks for the player, unless a scene is loading first.</summary>
    public virtual void OnClientConnect()
    {
        if (!NetworkClient.IsLoadingScene) GetReady();
    }

    /// <summary>
    /// The connection was lost, refused, never came about, or was ended by <see cref="StopClient"/>: once for each start.
    /// This does not stop the client, and it can be started again.
    /// </summary>
    public virtual void OnClientDisconnect() { }
    public virtual void OnClientError(DisconnectReason error, string message) { }
    public virtual void OnClientTransportException(Exception exception) => Log.Error($"The client's transport failed. {exception}");
    public virtual void OnClientNotReady() { }
    public virtual void OnClientChangeScene(string name) { }

    /// <summary>The base step gets ready and asks for the player.</summary>
    public virtual void OnClientSceneChanged() => GetReady();

    public virtual void OnStartHost() { }
    public virtual void OnStopHost() { }

    /// <summary>
    /// This manager came with a new scene while another one runs the session. It hands over what the new scene needs, and
    /// is destroyed after it.
    /// </summary>
    protected virtual void OnHandOver(NetworkManager running) { }

    /// <summary>The program ends. The base step says goodbye while all objects are still there.</summary>
    protected virtual void OnApplicationQuit()
    {
        StopClient();
        StopServer();
    }

    protected override void OnCreated()
    {
        if (singleton is { } running && running != this)
        {
            OnHandOver(running);
            SceneObject.Destroy();
            return;
        }
        singleton = this;
        SceneObject.World.Scenes.SceneLoaded += NoteScene;
        SceneObject.World.Quitting += Quit;
    }

    protected override void OnDestroyed()
    {
        SceneObject.World.Scenes.SceneLoaded -= NoteScene;
        SceneObject.World.Quitting -= Quit;
        if (singleton != this) return;
        StopClient();
        StopServer();
        singleton = null;
    }

    internal IEnumerable<Template> AllTemplates => PlayerTemplate == null ? SpawnableTemplates : SpawnableTemplates.Prepend(PlayerTemplate);

    internal bool IsLoadingScene => _sceneChange != null;

    /// <summary>The server is on its way to another scene, or there already.</summary>
    internal void FollowToScene(string name)
    {
        Tell(() => OnClientChangeScene(name));
        // In a host the server's own change of the scene is the client's as well.
        if (_sceneChange is { IsServer: true }) return;
        _ = Load(new SceneChange(name, IsServer: false));
    }

    private ServerSession Server => ServerSession.Of(SceneObject.World);
    private ClientSession Client => ClientSession.Of(SceneObject.World);

    private bool TryStartServer(IServerTransport[] transports)
    {
        if (!Server.TryStart(this, transports)) return false;
        Tell(() => Authenticator?.OnStartServer());
        Tell(OnStartServer);
        SceneObjects.SpawnWaiting(SceneObject.World, Server.Objects);
        return true;
    }

    private void StartClient(IClientTransport transport)
    {
        Client.Start(this, transport);
        Tell(() => Authenticator?.OnStartClient());
        Tell(OnStartClient);
    }

    private void Quit() => Tell(OnApplicationQuit);

    private void GetReady()
    {
        NetworkClient.GetReady();
        if (AutoCreatePlayer) NetworkClient.AddPlayer();
    }

    private async Task Load(SceneChange change)
    {
        _sceneChange = change;
        // The session hangs on this object; it has to outlive the scene that it came with.
        SceneObject.KeepAcrossScenes();
        var load = SceneObject.World.Scenes.BeginLoad(change.Name);
        try { await load.Done; }
        catch (Exception) { /* The loader has said what is wrong with the scene. */ }
        // Where it could not be loaded, the server goes on in the old one.
        if (_sceneChange == change) EndSceneChange(change);
    }

    private void NoteScene(Scene scene, SceneLoadMode mode)
    {
        SceneObjects.SetAside(scene);
        if (_sceneChange is not { } change || scene.Name != change.Name) return;
        EndSceneChange(change);
        if (Client.IsConnected) Tell(OnClientSceneChanged);
    }

    private void EndSceneChange(SceneChange change)
    {
        _sceneChange = null;
        if (!change.IsServer) return;
        SceneObjects.SpawnWaiting(SceneObject.World, Server.Objects);
        Tell(() => OnServerSceneChanged(change.Name));
        Server.EndSceneChange();
    }

    /// <summary>What the program does with a notice must not stop the layer.</summary>
    private static void Tell(Action notice)
    {
        try { notice(); }
        catch (Exception failure) { Log.Error($"The network manager failed over a notice. {failure}"); }
    }

    private sealed class Current
    {
        public NetworkManager? Manager;
    }

    private sealed record SceneChange(string Name, bool IsServer);
}
