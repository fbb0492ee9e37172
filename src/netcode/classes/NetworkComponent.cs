using System.ComponentModel;
using Kovra.Engine;

namespace Kovra.Netcode;

/// <summary>
/// Base of all components that live on the server and on clients at once. It sits on a <see cref="Netcode.NetworkObject"/>
/// or below one. Mark members with <see cref="SyncedAttribute"/>, <see cref="CommandAttribute"/>,
/// <see cref="ClientCallAttribute"/> and <see cref="TargetCallAttribute"/>.
/// </summary>
public abstract class NetworkComponent : Behaviour
{
    private ulong _unsent;
    private ulong _untold;
    private bool _isReading;

    /// <summary>The object that this component belongs to; null while there is none above it.</summary>
    [NotInScenes]
    public NetworkObject? NetworkObject
    {
        get => field ??= SceneObject?.FindInParents<NetworkObject>(alsoInactive: true);
        internal set;
    }

    /// <summary>This copy lives on a server.</summary>
    [NotInScenes] public bool IsServer => NetworkObject is { IsServer: true };

    /// <summary>This copy lives on a client; in a host it is the server's at the same time.</summary>
    [NotInScenes] public bool IsClient => NetworkObject is { IsClient: true };

    /// <summary>The object is the player of this client.</summary>
    [NotInScenes] public bool IsLocalPlayer => NetworkObject is { IsLocalPlayer: true };

    /// <summary>This client owns the object: it may command it, and it moves it.</summary>
    [NotInScenes] public bool IsOwned => NetworkObject is { IsOwned: true };

    /// <summary>On the server: whose object it is, if anybody's.</summary>
    [NotInScenes] public NetworkConnection? Owner => NetworkObject?.Owner;

    /// <summary>Inside a command: who asked for it.</summary>
    [NotInScenes] public NetworkConnection? Sender { get; private set; }

    /// <summary>The object is about to appear to clients. What is set here is in the first state that they get.</summary>
    protected virtual void OnStartServer() { }
    protected virtual void OnStopServer() { }

    /// <summary>On the server: the object was given to a client or taken back, also because its owner has left.</summary>
    protected virtual void OnOwnerChanged() { }

    /// <summary>The object appeared on this client, with all its values. Runs again whenever it comes back into view.</summary>
    protected virtual void OnStartClient() { }
    protected virtual void OnStopClient() { }
    protected virtual void OnStartLocalPlayer() { }
    protected virtual void OnStopLocalPlayer() { }

    /// <summary>This client got the object into its hands.</summary>
    protected virtual void OnStartAuthority() { }
    protected virtual void OnStopAuthority() { }

    /// <summary>On the server: people far away see what the streamed values do as well as those near by.</summary>
    protected virtual bool StreamsFar => false;

    // ---- between this class and the generated half of its descendants ----

    [EditorBrowsable(EditorBrowsableState.Never)] protected const int SyncedCount = 0;
    [EditorBrowsable(EditorBrowsableState.Never)] protected virtual void WriteAll(MessageWriter writer) { }
    [EditorBrowsable(EditorBrowsableState.Never)] protected virtual void ReadAll(ref MessageReader reader) { }
    [EditorBrowsable(EditorBrowsableState.Never)] protected virtual void WriteChanges(MessageWriter writer, ulong changed) { }
    [EditorBrowsable(EditorBrowsableState.Never)] protected virtual void ReadChanges(ref MessageReader reader) { }
    [EditorBrowsable(EditorBrowsableState.Never)] protected virtual ulong StreamedBits => 0;
    [EditorBrowsable(EditorBrowsableState.Never)] protected virtual void WriteStream(MessageWriter writer) { }
    [EditorBrowsable(EditorBrowsableState.Never)] protected virtual void ReadStream(ref MessageReader reader) { }
    [EditorBrowsable(EditorBrowsableState.Never)] protected virtual void RunHooks(ulong changed) { }
    [EditorBrowsable(EditorBrowsableState.Never)] protected virtual CallRule? FindCall(ushort id) => null;

    /// <summary>False when the bytes are not what this call takes.</summary>
    [EditorBrowsable(EditorBrowsableState.Never)] protected virtual bool RunCall(ushort id, ref MessageReader reader) => false;

    /// <summary>Arrays are compared by what is in them.</summary>
    [EditorBrowsable(EditorBrowsableState.Never)]
    protected static bool Same<T>(T one, T other) => EqualityComparer<T>.Default.Equals(one, other);

    [EditorBrowsable(EditorBrowsableState.Never)]
    protected static bool Same<T>(T[]? one, T[]? other) =>
        ReferenceEquals(one, other) || one != null && other != null && one.AsSpan().SequenceEqual(other);

    /// <summary>Whether the hook will want to know the value that goes now. Of several changes it is told as one.</summary>
    [EditorBrowsable(EditorBrowsableState.Never)]
    protected bool KeepsFormer(ulong bit) => (_untold & bit) == 0 && (_isReading || ServerRuns);

    [EditorBrowsable(EditorBrowsableState.Never)]
    protected internal void NoteChange(ulong bit)
    {
        if (_isReading)
        {
            _untold |= bit;
            return;
        }
        NetworkObject?.RequireOwnWorld();
        if (!ServerRuns) return;
        _untold |= bit;
        if (IsServer && (bit & StreamedBits) != 0) ServerSession.Of(SceneObject.World).Streams.NoteChange(this);
        else if (IsServer)
        {
            if (_unsent == 0) NetworkObject!.NoteChange();
            _unsent |= bit;
        }
        if (IsClient) TellHooks();
    }

    [EditorBrowsable(EditorBrowsableState.Never)]
    protected internal void NoteFailure(Exception failure) => Log.Error($"{this}: what listens to a change failed. {failure}");

    [EditorBrowsable(EditorBrowsableState.Never)]
    protected MessageWriter? BeginCall(CallRule rule, NetworkConnection? target = null) => Calls.Begin(this, rule, target);

    [EditorBrowsable(EditorBrowsableState.Never)]
    protected void SendCall(CallRule rule, MessageWriter writer, NetworkConnection? target = null) =>
        Calls.Send(this, rule, writer, target);

    // ---- between this class and the layer ----

    /// <summary>Place among the networked components of the object, the same on all copies; -1 outside an object.</summary>
    internal int Number { get; set; } = -1;
    internal bool HasUnsent => _unsent != 0;

    /// <summary>On the server: a streamed value has changed a moment ago, and clients do not have it exactly yet.</summary>
    internal bool IsStreaming { get; set; }

    /// <summary>When a streamed value changed last; on a client, when the server sent what it has.</summary>
    internal double StreamedAt { get; set; }
    internal long StreamedTick { get; set; }

    internal void WriteState(MessageWriter writer) => WriteAll(writer);

    internal void WriteUnsent(MessageWriter writer)
    {
        var changed = _unsent;
        _unsent = 0;
        WriteChanges(writer, changed);
    }

    internal bool IsStreamedFar => StreamsFar;

    internal void WriteStreamed(MessageWriter writer, bool exactly)
    {
        if (exactly) WriteChanges(writer, StreamedBits);
        else WriteStream(writer);
    }

    /// <summary>Hooks run after all values were read: they find the component as the server had it.</summary>
    internal void ReadState(ref MessageReader reader, StateForm form)
    {
        _isReading = true;
        try
        {
            if (form == StateForm.Whole) ReadAll(ref reader);
            else if (form == StateForm.Changes) ReadChanges(ref reader);
            else ReadStream(ref reader);
        }
        finally { _isReading = false; }
        TellHooks();
    }

    internal void TellHooks()
    {
        if (_untold == 0) return;
        var changed = _untold;
        _untold = 0;
        RunHooks(changed);
    }

    internal CallRule? RuleOf(ushort id) => FindCall(id);

    internal bool Run(ushort id, ref MessageReader reader, NetworkConnection? sender)
    {
        Sender = sender;
        try { return RunCall(id, ref reader); }
        finally { Sender = null; }
    }

    internal void Notify(LifecycleStep step)
    {
        try
        {
            switch (step)
            {
                case LifecycleStep.StartServer: OnStartServer(); break;
                case LifecycleStep.StopServer: OnStopServer(); break;
                case LifecycleStep.OwnerChanged: OnOwnerChanged(); break;
                case LifecycleStep.StartClient: OnStartClient(); break;
                case LifecycleStep.StopClient: OnStopClient(); break;
                case LifecycleStep.StartLocalPlayer: OnStartLocalPlayer(); break;
                case LifecycleStep.StopLocalPlayer: OnStopLocalPlayer(); break;
                case LifecycleStep.StartAuthority: OnStartAuthority(); break;
                case LifecycleStep.StopAuthority: OnStopAuthority(); break;
            }
        }
        catch (Exception failure) { Log.Error($"{this}: On{step} failed. {failure}"); }
    }

    private bool ServerRuns => SceneObject is { } thing && ServerSession.Of(thing.World).IsActive;
}

/// <summary>In which a component's values travel: all of them, those that have changed, or the streamed ones in short.</summary>
internal enum StateForm { Whole, Changes, Stream }

internal enum LifecycleStep
{
    StartServer, StopServer, OwnerChanged,
    StartClient, StopClient, StartLocalPlayer, StopLocalPlayer, StartAuthority, StopAuthority,
}
