/*
 * Runs the server's side of the manager: it opens a headless server from the command line and
 * follows each client from its connection to its end, raising an event at each step. A client's
 * NetworkPlatformMessage puts its kind into connectionPlatforms, and OnServerAddPlayer reads it
 * there to choose the player's template. The entry lasts until the client disconnects or the
 * server stops, so it outlives a change of scene. The message handler has to be registered before
 * the first report arrives.
 */
using Kovra.Engine;
using Kovra.Netcode;

public partial class MultiPlatformNetworkManager
{
    /// <summary>On the server: the kind of device that each client has reported.</summary>
    [NotInScenes] public Dictionary<NetworkConnection, CustomRuntimePlatform> connectionPlatforms { get; } = [];

    public event Action? OnStartServerAction;
    public event Action? OnStopServerAction;
    public event Action<NetworkConnection>? OnServerConnectAction;
    public event Action<NetworkConnection>? OnServerReadyAction;
    /// <summary>
    /// Raised before a template is chosen, so the connection has no new player yet, and gets none
    /// if its kind has no template.
    /// </summary>
    public event Action<NetworkConnection>? OnServerAddPlayerAction;

    /// <summary>The connection's kind and token are forgotten; its player is still there.</summary>
    public event Action<NetworkConnection>? OnServerDisconnectAction;
    /// <summary>
    /// Raised before the base class begins the change, while OnServerChangeSceneAction comes from
    /// the hook of that name.
    /// </summary>
    public event Action<string>? ServerChangeSceneAction;
    public event Action<string>? OnServerChangeSceneAction;
    public event Action<string>? OnServerSceneChangedAction;
    public event Action<NetworkConnection, DisconnectReason, string>? OnServerErrorAction;
    public event Action<NetworkConnection?, Exception>? OnServerTransportExceptionAction;

    public override void OnStartServer()
    {
        // Comes before the event, so that the handler is in place when listeners learn of the
        // start.
        ListenForPlatforms();
        OnStartServerAction?.Invoke();
    }

    public override void OnStopServer()
    {
        // The keys are connections of the run that ends here; the manager may start again and must
        // not keep them.
        connectionPlatforms.Clear();
        NetworkServer.UnregisterHandler<NetworkPlatformMessage>();
        OnStopServerAction?.Invoke();
    }

    public override void OnServerConnect(NetworkConnection connection)
    {
        Log.Info($"[MMPM] OnServerConnect: connId={connection.Id}");
        OnServerConnectAction?.Invoke(connection);
    }

    public override void OnServerReady(NetworkConnection connection)
    {
        Log.Info($"[MMPM] OnServerReady: connId={connection.Id}");
        OnServerReadyAction?.Invoke(connection);
        base.OnServerReady(connection);
    }

    public override void OnServerAddPlayer(NetworkConnection connection)
    {
        Log.Info($"[MMPM] OnServerAddPlayer: connId={connection.Id}");
        OnServerAddPlayerAction?.Invoke(connection);
        var platform = PlatformOf(connection);
        // Only the first row of the kind counts: if that row has no template, a later one is not
        // tried. The client then stays connected without a player.
        if (runtimePlatforms.Find(row => row.runtimePlatform == platform)?.playerTemplate is not { } template)
        {
            Log.Error($"No player template exists for platform: {platform}");
            return;
        }
        // This is the manager's own property, so it changes with each arrival and afterwards holds
        // the template of the latest one.
        PlayerTemplate = template;
        // Without a start position the player appears where the template itself puts it.
        var player = NextStartPosition() is { } start ? template.Instantiate(start.Position, start.WorldRotation) : template.Instantiate();
        player.Name = $"{template.Name} [connId={connection.Id}] [Platform={platform}]";
        NetworkServer.AddPlayer(connection, player);
        Log.Info($"[MMPM] Player spawned for connId={connection.Id}");
    }

    public override void OnServerDisconnect(NetworkConnection connection)
    {
        Log.Info($"[MMPM] OnServerDisconnect: connId={connection.Id}");
        connectionPlatforms.Remove(connection);
        // The base call comes last, so that listeners can still reach the player. The
        // authenticator is optional, and a scene without one skips this step.
        Find<TokenAuthenticator>()?.OnServerDisconnect(connection);
        // A listener that fails must not leave the player standing in the room for ever.
        try { OnServerDisconnectAction?.Invoke(connection); }
        finally { base.OnServerDisconnect(connection); }
    }

    public override void ServerChangeScene(string name)
    {
        ServerChangeSceneAction?.Invoke(name);
        base.ServerChangeScene(name);
    }

    public override void OnServerChangeScene(string name) => OnServerChangeSceneAction?.Invoke(name);

    public override void OnServerSceneChanged(string name)
    {
        Log.Info($"[MMPM] OnServerSceneChanged: '{name}'");
        // Registers the handler again for the new scene, before listeners hear of it. The kinds
        // already reported are kept, so clients need not send theirs twice.
        ListenForPlatforms();
        Log.Info($"[MMPM] Re-registered NetworkPlatformMessage. Connections: {NetworkServer.Connections.Count}");
        OnServerSceneChangedAction?.Invoke(name);
    }

    public override void OnServerError(NetworkConnection connection, DisconnectReason error, string message) =>
        OnServerErrorAction?.Invoke(connection, error, message);

    public override void OnServerTransportException(NetworkConnection? connection, Exception exception)
    {
        Log.Error($"The server's transport failed. {exception.Message}");
        OnServerTransportExceptionAction?.Invoke(connection, exception);
    }

    private void ListenForPlatforms() => NetworkServer.RegisterHandler<NetworkPlatformMessage>(OnServerReceivePlatform);

    /// <summary>
    /// A second report replaces the first, but only a player created afterwards is affected.
    /// </summary>
    private void OnServerReceivePlatform(NetworkConnection connection, NetworkPlatformMessage message)
    {
        Log.Info($"Client {connection.Id} connected from platform: {message.platform}");
        connectionPlatforms[connection] = message.platform;
    }

    /// <summary>
    /// The client sends its kind before it asks for a player, so the entry is normally there. If it
    /// is missing, the server's own kind is used instead of turning the client away.
    /// </summary>
    private CustomRuntimePlatform PlatformOf(NetworkConnection connection)
    {
        if (connectionPlatforms.TryGetValue(connection, out var reported))
        {
            Log.Info($"Spawning player for platform: {reported}");
            return reported;
        }
        Log.Warning($"Platform info not found for connection {connection.Id}, using default platform");
        return runtimePlatform;
    }

    /// <summary>
    /// Both failures end the process with exit code 1: bad arguments after a pause for reading the
    /// message, a server that did not start at once. The arguments have to be taken before
    /// StartServer, since they set its port and its number of places.
    /// </summary>
    private void StartHeadlessServer()
    {
        var world = SceneObject.World;
        if (!TakeArguments(world.Settings.Arguments))
        {
            WriteInColour(ConsoleColor.Red, "Invalid args: appname -port -maxplayer");
            StartRoutine(QuitWhenRead());
            return;
        }
        WriteInColour(ConsoleColor.Green, $"Max Players: {MaxConnections}");
        StartServer();
        if (NetworkServer.Active) Log.Info($"{world.Scenes.Active.Name} is open on port {Port}.");
        else world.MainLoop.Quit(1);
    }

    /// <summary>Exactly two arguments are the port and the most players; with any other number the scene's values stay.</summary>
    private bool TakeArguments(IReadOnlyList<string> arguments)
    {
        if (arguments is not [var portText, var playersText]) return true;
        // Both must be whole numbers from 0 to 65535, and both are parsed before either is
        // assigned. With "7777 70000" the result is false and the port stays as it was, while
        // "7777 40" sets both.
        if (!ushort.TryParse(portText, out var port) || !ushort.TryParse(playersText, out var players)) return false;
        (Port, MaxConnections) = (port, players);
        return true;
    }

    /// <summary>The line has to be read in a window that closes with the program.</summary>
    private IEnumerator<Wait> QuitWhenRead()
    {
        yield return Wait.RealSeconds(5);
        SceneObject.World.MainLoop.Quit(1);
    }

    private static void WriteInColour(ConsoleColor colour, string line)
    {
        // Log lines still waiting go out first and so keep their place before this one. The colour
        // holds for the whole console and is reset afterwards.
        Log.Flush();
#pragma warning disable RS0030 // These two lines answer the operator's command line; they are no part of the log.
        Console.ForegroundColor = colour;
        Console.WriteLine(line);
        Console.ResetColor();
#pragma warning restore RS0030
    }
}
