/*
 * Runs the client's connection from Start through authentication to play, and hands what arrives
 * to handlers. Start hooks Receive and Flush into the world's frame; Receive lets the transport
 * raise events that lead to BeginAuthentication, Read or Lose. Connected takes two consents in
 * either order, the authenticator's Accept and the server's Accepted message, and
 * TryBecomeConnected looks for both. Reliable messages gather in _outgoing until Flush, others go
 * to the transport at once. Stop removes the objects and the hooks, while Lose leaves them for a
 * later Start.
 */
using Kovra.Engine;

namespace Kovra.Netcode;

/// <summary>
/// Start leads to Connecting from whichever state it finds. Lost can follow Connecting,
/// Authenticating and Connected, and Stop leads from there to Off.
/// </summary>
internal enum ClientState
{
    Off,
    Connecting,
    /// <summary>The server knows us and the authenticators talk.</summary>
    Authenticating,
    Connected,
    /// <summary>The link is gone, the client was not stopped: its objects stand still until it starts again.</summary>
    Lost,
}

/// <summary>The client of one world: its way to the server, and what becomes of what the server sends.</summary>
internal sealed class ClientSession : IDisposable
{
    private const double SecondsBetweenPings = 0.5;

    private readonly World _world;
    /// <summary>
    /// Reliable messages, framed one by one so that the receiver can take them apart. Flush or
    /// CloseTransport sends them as one.
    /// </summary>
    private readonly MessageWriter _outgoing = new();
    private readonly List<IDisposable> _undo = [];
    /// <summary>
    /// Kinds already warned about. The set outlives Stop, so a kind that keeps coming gets one line
    /// in the log.
    /// </summary>
    private readonly HashSet<ushort> _unknown = [];
    private IClientTransport? _transport;
    private Accepted? _welcome;
    private bool _authenticatorAccepts;
    private bool _hasNotedUnchecked;
    private double _nextPing;

    private ClientSession(World world)
    {
        _world = world;
        Clock = SessionClock.Of(world);
        // ClientObjects gets a session that is still half built; it stores it and asks for Poses
        // later. SetLayerHandlers comes last, since it binds methods of Objects and Poses.
        Objects = new ClientObjects(this);
        Poses = new ClientPoses(this, Clock);
        SetLayerHandlers();
    }

    public static ClientSession Of(World world) => world.Service(static world => new ClientSession(world));

    public NetworkManager? Manager { get; private set; }
    public ClientState State { get; private set; }
    public bool IsActive => State is ClientState.Connecting or ClientState.Authenticating or ClientState.Connected;
    public bool IsConnected => State == ClientState.Connected;
    public bool IsReady { get; private set; }
    public SceneEvent OnConnected { get; } = new();

    /// <summary>The number that the server gave us; -1 while there is none.</summary>
    public int ConnectionId => _welcome?.connection ?? -1;

    /// <summary>Of the server that has let us in last.</summary>
    public ulong ServerRun { get; private set; }

    public MessageHandlers Handlers { get; } = new();
    public ClientObjects Objects { get; }
    public ClientPoses Poses { get; }
    public SessionClock Clock { get; }
    public long BytesReceived { get; private set; }
    public string TransportName => _transport?.GetType().Name ?? "";
    public ConnectionQuality Quality => _transport?.Quality ?? default;

    /// <param name="moving">How many objects move at this moment.</param>
    public Viewpoint ViewOf(int moving) => Viewpoint.Of(Objects.LocalPlayer, Manager?.NearDistance ?? 0, moving);

    public void Start(NetworkManager manager, IClientTransport transport)
    {
        CloseTransport();
        Objects.Clear();
        Manager = manager;
        State = ClientState.Connecting;
        _transport = transport;
        // The clock belongs to the world, not to this client, so it keeps its time while a server
        // is active there.
        if (!ServerSession.Of(_world).IsActive) Clock.Reset();
        if (transport is ClientTransport { ServerPublicKey: "" }) NoteUncheckedServer();
        transport.Connected += () => Guard(BeginAuthentication);
        transport.MessageReceived += (bytes, channel) =>
        {
            BytesReceived += bytes.Length;
            // Reliable bytes are a row of framed messages; on other channels they are one bare
            // message.
            if (channel == Channel.Reliable) ReadAll(bytes);
            else Read(new MessageReader(bytes));
        };
        transport.Disconnected += reason => Guard(() => Lose(transport, reason));
        // After a loss the hooks are still in place, as Stop alone removes them. A second pair
        // would run Receive and Flush twice per frame.
        if (_undo.Count == 0)
        {
            _undo.Add(_world.On(FrameStep.Receive, Receive));
            _undo.Add(_world.On(FrameStep.Send, Flush));
        }
        transport.Connect(manager.NetworkAddress, manager.Port);
    }

    public void Stop()
    {
        if (State == ClientState.Off) return;
        State = ClientState.Off;
        CloseTransport();
        Objects.Clear();
        foreach (var undo in _undo) undo.Dispose();
        _undo.Clear();
        Manager = null;
    }

    public void Dispose() => Stop();

    /// <summary>
    /// Takes a whole message, wire id included. Without an active connection it is dropped
    /// silently.
    /// </summary>
    public void Send(ReadOnlySpan<byte> message, Channel channel)
    {
        if (!IsActive || _transport == null) return;
        // Holds for the single message, not for the bundle in _outgoing. A message of exactly this
        // length still passes.
        if (message.Length > MessageLimits.LongestFromClient)
        {
            Log.Error($"A message of {message.Length} bytes was not sent: a server takes {MessageLimits.LongestFromClient} at most. "
                + "Send large things in parts, or as files.");
        }
        else if (channel == Channel.Reliable) Outbox.Frame(_outgoing, message);
        else _transport.Send(message, channel);
    }

    public void Send<T>(T message, Channel channel = Channel.Reliable) where T : struct, INetworkMessage<T>
    {
        using var writer = MessageWriter.Rent();
        writer.WriteUShort(T.WireId);
        message.Write(writer);
        Send(writer.Written, channel);
    }

    /// <summary>The authenticator is content with the server; the server's own word may still be under way.</summary>
    public void Accept()
    {
        _authenticatorAccepts = true;
        TryBecomeConnected();
    }

    public void Disconnect() => _transport?.Disconnect();

    public void GetReady()
    {
        if (!IsConnected || IsReady) return;
        IsReady = true;
        Send(default(ReadyMessage));
    }

    private void NoteUncheckedServer()
    {
        if (!_hasNotedUnchecked) Log.Info("The server is not checked: without KOVRA_SERVER_PUBLIC_KEY, whoever answers is trusted.");
        _hasNotedUnchecked = true;
    }

    private void BeginAuthentication()
    {
        // Set before the authenticator is asked: it may accept within the call, and
        // TryBecomeConnected turns back in other states.
        State = ClientState.Authenticating;
        if (Manager!.Authenticator is { } authenticator) authenticator.OnClientAuthenticate();
        else Accept();
    }

    /// <summary>
    /// Called at either consent. If the authenticator accepts while _welcome is null, nothing
    /// happens; the Accepted message calls again and finds both. The check of State keeps a
    /// repeated call from announcing the connection twice.
    /// </summary>
    private void TryBecomeConnected()
    {
        if (State != ClientState.Authenticating || !_authenticatorAccepts || _welcome is not { } welcome) return;
        State = ClientState.Connected;
        OnConnected.Invoke();
        // A server that has moved on since its start takes newcomers along before they get ready.
        if (welcome.scene.Length > 0 && !ServerSession.Of(_world).IsActive && welcome.scene != _world.Scenes.Active.Name)
            ChangeScene(welcome.scene);
        Manager!.OnClientConnect();
    }

    private void ChangeScene(string name)
    {
        // Taken back so that GetReady, which does nothing while IsReady is set, can report the
        // next scene.
        if (IsReady)
        {
            IsReady = false;
            Manager!.OnClientNotReady();
        }
        Objects.Clear();
        Manager!.FollowToScene(name);
    }

    private void Lose(IClientTransport transport, DisconnectReason reason)
    {
        // A transport that we closed ourselves, or replaced, has nothing more to say.
        if (transport != _transport || !IsActive) return;
        Log.Info($"The connection to the server ended: {reason}.");
        State = ClientState.Lost;
        CloseTransport();
        // An end that one side asked for is no error: after ClosedByPeer the manager gets
        // OnClientDisconnect alone, after Unreachable OnClientError comes first.
        if (reason is not (DisconnectReason.ClosedByUs or DisconnectReason.ClosedByPeer)) Manager!.OnClientError(reason, reason.ToString());
        Manager!.OnClientDisconnect();
    }

    private void CloseTransport()
    {
        var transport = _transport;
        // Emptied before Dispose, because a transport may raise Disconnected from there, as
        // LocalClientTransport does. Lose then sees that it is not the current one and returns.
        _transport = null;
        // A message sent just before Stop is still in _outgoing, and would be lost with the Clear
        // below.
        if (transport != null && _outgoing.Length > 0) transport.Send(_outgoing.Written, Channel.Reliable);
        transport?.Dispose();
        _outgoing.Clear();
        _welcome = null;
        _authenticatorAccepts = false;
        IsReady = false;
    }

    private void Receive()
    {
        try { _transport?.Receive(); }
        catch (Exception failure) { TellOf(failure); }
    }

    // A method of its own, or what the lambda holds would be allocated in every frame.
    private void TellOf(Exception failure) => Guard(() => Manager!.OnClientTransportException(failure));

    private void Flush()
    {
        if (_transport == null) return;
        if (IsConnected)
        {
            Poses.Send();
            AskForTime();
        }
        // What was said before there was anybody to hear it waits.
        if (State != ClientState.Connecting)
        {
            if (_outgoing.Length > 0) _transport.Send(_outgoing.Written, Channel.Reliable);
            _outgoing.Clear();
        }
        _transport.Flush();
    }

    /// <summary>
    /// Counts from the last ping: one at 10.0 sets 10.5, a frame at 10.52 sends the next and sets
    /// 11.02. Nothing is stored per ping, since the answer brings clientTime back, so a lost one
    /// needs no care.
    /// </summary>
    private void AskForTime()
    {
        if (Clock.Local < _nextPing) return;
        _nextPing = Clock.Local + SecondsBetweenPings;
        Send(new PingMessage { clientTime = Clock.Local }, Channel.Unreliable);
    }

    private void ReadAll(ReadOnlySpan<byte> messages)
    {
        // IsActive is asked before each message, since a handler may stop the client or a broken
        // message end the connection. The rest of the bundle is dropped then.
        var rest = new MessageReader(messages);
        while (rest.Remaining > 0 && IsActive) Read(rest.ReadBlock());
    }

    private void Read(MessageReader message)
    {
        var id = message.ReadUShort();
        // Also turns away a known message that comes too early for its handler. It is skipped, and
        // the connection goes on.
        if (message.Failed || Handlers.Find(id) is not { } handler || handler.NeedsAuthentication && !IsConnected)
        {
            // A program may have a part on the server that this client lacks.
            if (_unknown.Add(id)) Log.Warning($"The server sends messages of a kind that this client does not know ({id:X4}).");
            return;
        }
        // An exception in the handler is logged and the connection lives on. Bytes that could not
        // be read as expected end it: the handler shares this reader by reference, so Failed shows
        // them afterwards.
        try { handler.Run(null, ref message); }
        catch (Exception failure) { Log.Error($"Handling {handler.Name} failed. {failure}"); }
        if (!message.Failed) return;
        Log.Warning($"The server sent a broken {handler.Name}; connection closed.");
        _transport?.Disconnect();
    }

    private void SetLayerHandlers()
    {
        // Needs no authentication, because Read turns other handlers away until Connected, and
        // this message is what leads there.
        Handlers.Set<Accepted>((_, welcome) =>
        {
            _welcome = welcome;
            ServerRun = welcome.run;
            Clock.Set(welcome.time);
            TryBecomeConnected();
        }, needsAuthentication: false);
        Handlers.Set<SceneMessage>((_, scene) =>
        {
            Send(default(SceneHeard));
            ChangeScene(scene.name);
        });
        Handlers.Set<PongMessage>((_, pong) => Clock.TakeAnswer(pong.clientTime, pong.serverTime));
        Objects.SetHandlers(Handlers);
        Handlers.Set("Poses", MessageKind.Poses, Poses.Read);
        Handlers.Set("ExactPose", MessageKind.ExactPose, Poses.ReadExact);
        var streams = new ClientStreams(Objects, Clock);
        Handlers.Set("Stream", MessageKind.Stream, streams.Read);
        Handlers.Set("StreamRests", MessageKind.StreamRests, streams.ReadRest);
        Handlers.Set("Call", MessageKind.Call, (_, ref reader) => Calls.RunOnClient(this, ref reader));
    }

    private static void Guard(Action action)
    {
        try { action(); }
        catch (Exception failure) { Log.Error($"The client failed over its connection. {failure}"); }
    }
}
