/*
 * Ties transports, manager and message handlers together for one world. TryStart subscribes to the
 * transports' events and to two steps of the frame. In Receive, bytes pass through Read and the
 * connection's inbox to Handle, which runs the handler; in Send, changes, poses and streams are
 * gathered at the send rate, and the outbox is flushed every frame. A connection enters through
 * Open, is let in by Accept and leaves the lists in Forget, while Close asks its transport to end
 * it. Manager is set from TryStart to the end of Stop, and the callbacks in between rely on it.
 */
using Kovra.Engine;

namespace Kovra.Netcode;

/// <summary>The server of one world: who is connected, and what becomes of what they send.</summary>
internal sealed class ServerSession : IDisposable
{
    private readonly World _world;
    private readonly List<IServerTransport> _transports = [];
    /// <summary>
    /// The transport is part of the key, so two transports may use the same number.
    /// </summary>
    private readonly Dictionary<(IServerTransport, int), NetworkConnection> _byNumber = [];
    private readonly List<IDisposable> _undo = [];
    private readonly Crew<UpdateWriter> _updates;

    // Not given out again in this frame, whose messages may still be addressed to those who have just left.
    private readonly HashSet<int> _placesLeft = [];

    // One quota for all of them: with its own, a stranger would only have to connect again to get a new one.
    private readonly LogQuota _strangersLog = new("connections that are not let in", linesAtOnce: 3000, linesPerSecond: 5);

    // Nobody is forgotten while the server runs: what they have brought into the room stays, too.
    private readonly Dictionary<string, NetworkGuest> _knownGuests = [];
    /// <summary>
    /// Forget puts in known guests whose line broke, and Accept counts these places before it lets
    /// somebody in.
    /// </summary>
    private readonly KeptPlaces _keptPlaces;
    private long _bytesSent;
    /// <summary>
    /// Counts on when the server is stopped and started again, so ids do not repeat within a
    /// session.
    /// </summary>
    private int _lastConnection;
    private ulong _run;
    private double _nextTick;
    /// <summary>
    /// Null unless a scene change is under way; then it holds the requests that EndSceneChange will
    /// run.
    /// </summary>
    private List<Action>? _requestsForNewScene;

    private ServerSession(World world)
    {
        _world = world;
        Clock = SessionClock.Of(world);
        _keptPlaces = new KeptPlaces(Clock);
        Outbox = new Outbox(this);
        Visibility = new Visibility(this);
        Objects = new ServerObjects(this);
        Poses = new ServerPoses(this, world);
        Streams = new ServerStreams(this);
        _updates = new Crew<UpdateWriter>(() => new UpdateWriter(Clock), SendUpdates);
        SetLayerHandlers();
    }

    /// <summary>
    /// Interlocked, so that calls from several threads at once lose nothing.
    /// </summary>
    public void CountSent(int bytes) => Interlocked.Add(ref _bytesSent, bytes);

    public static ServerSession Of(World world) => world.Service(static world => new ServerSession(world));

    public NetworkManager? Manager { get; private set; }
    public bool IsActive => Manager != null;
    public List<NetworkConnection> Connections { get; } = [];
    public MessageHandlers Handlers { get; } = new();
    public Outbox Outbox { get; }
    public Visibility Visibility { get; }
    public ServerObjects Objects { get; }
    public ServerPoses Poses { get; }
    public ServerStreams Streams { get; }

    public long BytesSent => Interlocked.Read(ref _bytesSent);

    /// <summary>
    /// Without a running server, or on a host, the value is merely stored; TryStart applies it
    /// through SetPace. The initial 60 goes straight to the field and does not run the setter.
    /// </summary>
    public int TickRate
    {
        get;
        set
        {
            field = value;
            SetPace();
        }
    } = 60;

    public SessionClock Clock { get; }
    public double Now => Clock.Local;

    private bool IsHost => _transports.Exists(static transport => transport is LocalServerTransport { IsHost: true });

    /// <summary>The scene that the server went to while it ran; empty before the first change.</summary>
    public string Scene { get; set; } = "";

    /// <summary>False when the port cannot be had; nothing has begun then.</summary>
    public bool TryStart(NetworkManager manager, IEnumerable<IServerTransport> transports)
    {
        // Set before the transports start, because Open and Accept use it as soon as somebody
        // connects.
        Manager = manager;
        Scene = "";
        _run = (ulong)Random.Shared.NextInt64();
        _requestsForNewScene = null;
        foreach (var transport in transports)
        {
            transport.Connected += number => Guard(() => Open(transport, number));
            // Not wrapped in Guard like its neighbours: the bytes are a span, which a lambda
            // cannot capture. Handle catches what a handler throws.
            transport.MessageReceived += (number, bytes, channel) => Read(transport, number, bytes, channel);
            transport.Disconnected += (number, reason) => Guard(() => Forget(transport, number, reason));
            _transports.Add(transport);
        }
        try
        {
            // Starts after all transports are in the list, so that Stop disposes of every one of
            // them when a later one fails.
            foreach (var transport in _transports) transport.Start(manager.Port, manager.MaxConnections);
        }
        catch (IOException failure)
        {
            // Stop sets Manager to null, so the failure is reported through the parameter.
            Stop();
            manager.OnServerTransportException(null, failure);
            return false;
        }
        // Needs the filled transport list, from which IsHost is worked out.
        SetPace();
        _undo.Add(_world.On(FrameStep.Receive, Receive, order: -10));
        _undo.Add(_world.On(FrameStep.Send, Send, order: -10));
        return true;
    }

    public void Stop()
    {
        // Comes first, while transports and Manager are still there for the last flush and for
        // Forget. The loop runs over a copy because closing can remove entries from Connections.
        foreach (var connection in Connections.ToArray()) Close(connection, DisconnectReason.ClosedByUs);
        Objects.Clear();
        foreach (var undo in _undo) undo.Dispose();
        _undo.Clear();
        foreach (var transport in _transports) transport.Dispose();
        _transports.Clear();
        _knownGuests.Clear();
        _keptPlaces.Clear();
        Manager = null;
    }

    public void Dispose() => Stop();

    public void Identify(NetworkConnection connection, string who)
    {
        // Somebody who connects again gets the same guest object, and with it the budget and log
        // quota already used up.
        if (!_knownGuests.TryGetValue(who, out var guest)) _knownGuests.Add(who, guest = new NetworkGuest(who, isKnown: true));
        // Takes the lowest slot that no connection of this guest holds: with 0 and 2 in use, the
        // next one gets 1.
        var slot = 0;
        while (Connections.Exists(other => other.Guest == guest && other.Slot == slot)) slot++;
        (connection.Guest, connection.Slot) = (guest, slot);
    }

    public void Accept(NetworkConnection connection)
    {
        if (!connection.IsOpen || connection.IsAuthenticated) return;
        // The transport decides, and is told how many places are being kept, as counted for this
        // guest.
        if (!connection.Transport.TryAdmit(connection.Number, _keptPlaces.CountFor(connection.Guest)))
        {
            Close(connection, DisconnectReason.Full);
            return;
        }
        // Comes after admission, so a guest who is turned away as Full does not give up a kept
        // place.
        _keptPlaces.GiveBack(connection.Guest);
        // Has to precede ApplyLogQuota, which chooses between the guest's quota and the strangers'
        // by this flag.
        connection.IsAuthenticated = true;
        using var quota = ApplyLogQuota(connection);
        // Sent before the manager is told, so it is ahead of anything that OnServerConnect sends.
        connection.Send(new Accepted { connection = connection.Id, scene = Scene, time = Now, run = _run });
        Manager!.OnServerConnect(connection);
    }

    public void Close(NetworkConnection connection, DisconnectReason reason)
    {
        if (!connection.IsOpen) return;
        // What was queued in this frame would otherwise be lost, such as a message that explains
        // the refusal. IsOpen turns false in Forget, not here.
        Outbox.Flush(connection, isLast: true);
        connection.Transport.Disconnect(connection.Number, reason);
    }

    /// <summary>For what no honest client sends: one line in the log, and it is gone.</summary>
    public void CloseForBadData(NetworkConnection connection, string what)
    {
        // Close checks this too; here it keeps a connection that is already gone out of the log.
        if (!connection.IsOpen) return;
        Log.Warning($"{connection} sent {what}; connection closed.");
        Close(connection, DisconnectReason.BadData);
    }

    /// <summary>Clients forget what they saw and load the scene; what they ask for meanwhile waits until it stands here.</summary>
    public void BeginSceneChange(string name)
    {
        Scene = name;
        // A new list also drops requests still waiting for an earlier change, since they were
        // meant for a scene that is being left.
        _requestsForNewScene = [];
        foreach (var connection in Connections)
        {
            // Those not yet let in learn the scene's name from Accepted.
            if (!connection.IsAuthenticated) continue;
            Visibility.End(connection);
            // Counts scene messages not yet confirmed. After two quick changes it is 2, and
            // requests are ignored until two SceneHeard have brought it back to 0.
            connection.ScenesBehind++;
            connection.Send(new SceneMessage { name = name });
        }
    }

    public void EndSceneChange()
    {
        var requests = _requestsForNewScene ?? [];
        // Cleared before the requests run, so that one of them may begin another scene change
        // without disturbing this loop.
        _requestsForNewScene = null;
        foreach (var request in requests) Guard(request);
    }

    // A host runs at the frame rate of its screen.
    private void SetPace()
    {
        if (IsActive && !IsHost) _world.MainLoop.FrameRate = TickRate;
    }

    private void Receive()
    {
        // Covers what is logged outside a narrower scope; Handle, Accept and Forget put the
        // connection's own quota over it.
        using var quota = _strangersLog.Apply(Now);
        // Runs backwards because Close can take the entry out of the list.
        for (var i = Connections.Count - 1; i >= 0; i--)
            if (Connections[i].DeferredMessages.IsHopeless) Close(Connections[i], DisconnectReason.TooSlow);
        // Older messages go before those that the transports are about to bring.
        ReadQueued();
        // A message can stop the server.
        for (var i = 0; i < _transports.Count; i++)
        {
            // Stop empties the list, which would break a foreach, and sets Manager to null, hence
            // the question mark. One failing transport does not keep the next from being read.
            try { _transports[i].Receive(); }
            catch (Exception failure) { Guard(() => Manager?.OnServerTransportException(null, failure)); }
        }
        // The host's own client reads next: its player has to be known as its own before anything on that starts.
        if (IsHost) Outbox.Flush();
    }

    private void ReadQueued()
    {
        // A message can close connections, which shortens the list. Whoever is left out for that has its turn in the next frame.
        for (var i = 0; i < Connections.Count; i++)
        {
            var connection = Connections[i];
            // Ends when the inbox gives out nothing more or a message has closed the connection;
            // what is left waits for a later frame.
            if (connection.Inbox.IsEmpty) continue;
            while (connection.IsOpen && connection.Inbox.TryTake(out var message)) Handle(connection, message);
        }
    }

    /// <summary>
    /// No limit for the host's own client, the guest's quota for those let in, and the shared one
    /// for strangers. The caller has to dispose of the scope, or the quota stays applied.
    /// </summary>
    private LogQuota.Scope ApplyLogQuota(NetworkConnection connection) =>
        connection.IsLocal ? LogQuota.Lift() : (connection.IsAuthenticated ? connection.Guest.LogQuota : _strangersLog).Apply(Now);

    private void Send()
    {
        // With 20 sends a second and a tick due at 10.00, running at 10.01 sets the next to 10.05,
        // which keeps the rhythm. Running at 11.00 after a stall gives max(10.00, 10.95) + 0.05 =
        // 11.00, so the missed ticks are skipped.
        if (Clock.IsDue(_nextTick))
        {
            // After a stall ticks go on from now instead of making up for the lost ones.
            _nextTick = Math.Max(_nextTick, Now - 1.0 / Manager!.SendRate) + 1.0 / Manager.SendRate;
            Objects.SendChanges();
            Poses.Collect();
            Streams.Collect();
            // Views are chosen here on one thread, before the workers read them; SendUpdates
            // passes over a connection whose view is null.
            foreach (var connection in Connections) connection.View = connection.Turns.Next(connection, Manager.NearDistance, Now);
            _updates.Work(Connections.Count);
        }
        Outbox.Flush();
        // Waits for the flush, after which no shared message is left that could reach the wrong
        // connection through a reused place.
        _placesLeft.Clear();
        foreach (var transport in _transports) transport.Flush();
    }

    // On several threads at once.
    private void SendUpdates(UpdateWriter writer, int client)
    {
        // The writer is the thread's own, while Connections is shared without a lock and must not
        // change during the work.
        if (Connections[client] is not { IsReady: true, IsLocal: false, View: { } view } connection) return;
        Poses.Send(connection, view, writer);
        Streams.Send(connection, view, writer);
    }

    private void Open(IServerTransport transport, int number)
    {
        // Lowest free place: with 0, 1 and 3 held and 2 left in this frame, the newcomer gets 4.
        // After the next Send, 2 can be used again.
        var place = 0;
        while (_placesLeft.Contains(place) || Connections.Exists(other => other.Place == place)) place++;
        // The host's own client is number 0 and exists once.
        var id = transport is LocalServerTransport { IsHost: true } ? 0 : ++_lastConnection;
        var connection = new NetworkConnection(this, transport, number, id, place);
        // Registered before authentication, which may close the connection at once; Forget finds
        // it by this entry.
        _byNumber.Add((transport, number), connection);
        Connections.Add(connection);
        if (Manager!.Authenticator is { } authenticator) authenticator.OnServerAuthenticate(connection);
        else Accept(connection);
    }

    private void Forget(IServerTransport transport, int number, DisconnectReason reason)
    {
        // A second report of the same end finds nothing and is ignored.
        if (!_byNumber.Remove((transport, number), out var connection)) return;
        Connections.Remove(connection);
        _placesLeft.Add(connection.Place);
        connection.IsOpen = false;
        Visibility.End(connection);
        using var quota = ApplyLogQuota(connection);
        // Objects are released after the manager has been told, so OnServerDisconnect still finds
        // them owned, and also when it throws. Guard logs the exception.
        try
        {
            // These four are deliberate ends or have been logged where they arose. Any other, such
            // as TooSlow, is logged and reported as an error before OnServerDisconnect.
            if (reason is not (DisconnectReason.ClosedByUs or DisconnectReason.ClosedByPeer or DisconnectReason.BadData
                or DisconnectReason.Flooding))
            {
                Log.Info($"{connection} ended: {reason}.");
                // Strangers get no kept place, as they could not be recognised when they return.
                if (connection is { IsAuthenticated: true, Guest.IsKnown: true }) _keptPlaces.Keep(connection.Guest);
                Manager!.OnServerError(connection, reason, reason.ToString());
            }
            Manager!.OnServerDisconnect(connection);
        }
        finally { Objects.ReleaseAll(connection); }
    }

    private void Read(IServerTransport transport, int number, ReadOnlySpan<byte> bytes, Channel channel)
    {
        // Bytes that arrive after Forget has removed the connection are dropped.
        if (!_byNumber.TryGetValue((transport, number), out var connection)) return;
        if (channel == Channel.Unreliable)
        {
            Read(connection, bytes);
            return;
        }
        // Reliable packets hold several messages, each with its length in front, as Outbox.Frame
        // writes them. The rest is dropped once one of them closes the connection.
        for (var rest = new MessageReader(bytes); rest.Remaining > 0 && connection.IsOpen;)
        {
            var message = rest.ReadBlock();
            if (rest.Failed) CloseForBadData(connection, "a broken message");
            else Read(connection, message.ReadRaw(message.Remaining));
        }
    }

    private void Read(NetworkConnection connection, ReadOnlySpan<byte> message)
    {
        // The host's own client has no budget to keep. For others, a message that may not pass yet
        // is left to ReadQueued, unless the inbox counts as flooded.
        if (connection.IsLocal || connection.Inbox.TryPass(message)) Handle(connection, message);
        else if (connection.Inbox.IsFlooded)
        {
            Log.Audit($"{connection} sent far more than its budget; connection closed.");
            Close(connection, DisconnectReason.Flooding);
        }
    }

    private void Handle(NetworkConnection connection, ReadOnlySpan<byte> bytes)
    {
        using var quota = ApplyLogQuota(connection);
        var message = new MessageReader(bytes) { OnlyFinite = true };
        var id = message.ReadUShort();
        if (message.Failed) CloseForBadData(connection, "a broken message");
        else if (Handlers.Find(id) is not { } handler)
        {
            // A room may do without a part of the program that the client has.
            if (connection.IsAuthenticated) connection.NoteRefusal($"a message of the unknown kind {id:X4}");
            else CloseForBadData(connection, $"a message of the unknown kind {id:X4}");
        }
        else if (handler.NeedsAuthentication && !connection.IsAuthenticated)
            CloseForBadData(connection, $"{handler.Name} without having been let in");
        else
        {
            // An exception in a handler is logged and the connection stays open, since the fault
            // need not be the sender's.
            try { handler.Run(connection, ref message); }
            catch (Exception failure) { Log.Error($"Handling {handler.Name} from {connection} failed. {failure}"); }
            // Asked before Failed, so that a bad number is noted as a refusal and does not close
            // the connection as other broken content does.
            if (message.FailedByNumber) connection.NoteRefusal($"{handler.Name} with a number that is none");
            else if (message.Failed) CloseForBadData(connection, $"a broken {handler.Name}");
        }
    }

    /// <summary>
    /// Runs in the constructor, before there is a Manager; the lambdas look it up when a message
    /// arrives.
    /// </summary>
    private void SetLayerHandlers()
    {
        Handlers.Set<ReadyMessage>((from, _) => WhenSceneStands(from!, () => Manager!.OnServerReady(from!)));
        Handlers.Set<AddPlayerMessage>((from, _) => WhenSceneStands(from!, () => AddPlayer(from!)));
        // Takes back one step of what BeginSceneChange added.
        Handlers.Set<SceneHeard>(static (from, _) => from!.ScenesBehind--);
        Handlers.Set<PingMessage>((from, ping) =>
            from!.Send(new PongMessage { clientTime = ping.clientTime, serverTime = Now }, Channel.Unreliable));
        Handlers.Set("Poses", MessageKind.Poses, (from, ref reader) => Poses.Read(from!, ref reader));
        Handlers.Set("ExactPose", MessageKind.ExactPose, (from, ref reader) => Poses.ReadExact(from!, ref reader));
        Handlers.Set("Call", MessageKind.Call, (from, ref reader) => Calls.RunOnServer(this, from!, ref reader));
    }

    private void WhenSceneStands(NetworkConnection from, Action request)
    {
        // It was meant for the former scene. The client asks again when it stands in the new one.
        if (from.ScenesBehind > 0) return;
        if (_requestsForNewScene == null) request();
        else _requestsForNewScene.Add(request);
    }

    private void AddPlayer(NetworkConnection connection)
    {
        // The request may have waited for a scene change, during which the connection can have
        // closed.
        if (!connection.IsOpen) return;
        if (connection.Player != null) connection.NoteRefusal("a second player for the same connection");
        else if (!connection.IsReady) connection.NoteRefusal("a player before it was ready");
        else Manager!.OnServerAddPlayer(connection);
    }

    private static void Guard(Action action)
    {
        // Keeps a failure over one connection from reaching the transport that raised the event,
        // or from stopping the requests still to run.
        try { action(); }
        catch (Exception failure) { Log.Error($"The server failed over a connection. {failure}"); }
    }
}
