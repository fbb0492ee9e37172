using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;
using static System.FormattableString;

/// <summary>
/// A thing that a headset can throw. Let go slowly, it stays where it is. Thrown, it flies on the server, is frozen after a while,
/// and then stays, goes or returns. A grabbable beside it makes the thrower its owner.
/// </summary>
[Requires(typeof(HandGrip)), OpenToScripts, OpenToPacks]
public sealed partial class NetworkThrowableObject : NetworkComponent, IGripListener
{
    // Metres and radians a second. No arm does more, and physics would not survive every number.
    private const float FastestThrow = 100;
    private const float FastestSpin = 200;

    // Seconds in which the effect's call gets ahead of the removal.
    private const float DestroyDelay = 0.2f;
    private const float DeactivateDelay = 0.05f;

    /// <summary>Metres a second. High, so that carrying or stretching a thing does not throw it.</summary>
    public float throwSpeedThreshold = 5;
    public float throwForceMultiplier = 1.5f;
    public float angularForceMultiplier = 1;

    /// <summary>Seconds from the throw until it is frozen.</summary>
    public float kinematicDelay = 0.5f;

    /// <summary>Seconds from then until the removal.</summary>
    public float removeDelay;
    public RemovalMode removalMode = RemovalMode.Destroy;
    public Template? destroyEffectTemplate;
    public int velocitySampleCount = 8;

    /// <summary>So many samples have to be fast by themselves, so that one jump of the tracking is no throw.</summary>
    public int minFastSamplesForThrow = 3;

    private readonly MotionSamples _samples = new();
    private Vector3 startPosition;
    private Quaternion startRotation;
    private bool usedMultiHandThisGrab;
    private Routine? postThrowRoutine;

    /// <summary>The numbers travel, and are not those of a local throwable.</summary>
    public enum RemovalMode { Nothing, Destroy, Deactivate, ReturnToStart }

    [Synced(Hook = nameof(OnActiveStateChanged))] public partial bool syncedActive { get; private set; } = true;
    [Synced(Hook = nameof(OnKinematicChanged))] public partial bool syncedKinematic { get; private set; }

    /// <summary>By a hand of this client.</summary>
    [NotInScenes] public bool IsGrabbed { get; private set; }
    [NotInScenes] public bool WasThrown { get; private set; }
    public RemovalMode CurrentMode => removalMode;

    /// <summary>On the thrower's client, with the hand's speed.</summary>
    public SceneEvent<NetworkThrowableObject, float> OnObjectThrown { get; } = new();
    public SceneEvent<NetworkThrowableObject> OnObjectDropped { get; } = new();

    GripStep IGripListener.Step => GripStep.Throw;

    private SharedBody Body => Find<SharedBody>()!;
    private HandGrip Grip => Find<HandGrip>()!;
    private int Hands => Grip.Interactable?.Selectors.Count ?? 0;

    [Command] public partial void CmdGrabbed();

    // On a slow line a hold can be over before its client knows that the thing is its own. The server knows by then.
    [Command(FromAnyone = true)] public partial void CmdThrown(Vector3 velocity, Vector3 angularVelocity);
    [Command(FromAnyone = true)] public partial void CmdDropped();
    [ClientCall] public partial void RpcGrabbed();
    [ClientCall] public partial void RpcThrown(Vector3 velocity, Vector3 angularVelocity);
    [ClientCall] public partial void RpcDropped();
    [ClientCall] public partial void RpcMakeKinematic();
    [ClientCall] public partial void RpcReturnToStart(Vector3 position, Quaternion rotation);
    [ClientCall] public partial void RpcDeactivate();
    [ClientCall] public partial void RpcReactivate(Vector3 position, Quaternion rotation);
    [ClientCall] public partial void RpcPlayDestroyEffect(Vector3 position, Quaternion rotation);

    /// <summary>On this peer alone; the server's counts.</summary>
    public void SetRemovalMode(RemovalMode mode) => removalMode = mode;

    public void ServerReactivate()
    {
        if (!NetworkServer.RunsFor(typeof(NetworkThrowableObject))) return;
        StopRoutine(postThrowRoutine);
        // Whoever holds it would else carry it on, and leave it hanging in the air.
        if (Owner != null) NetworkObject!.TakeBack();
        syncedActive = true;
        SceneObject.ActiveSelf = true;
        Find<Collider>()?.Enabled = !Body.IsLocked;
        ServerPutAtStart();
        RpcReactivate(startPosition, startRotation);
    }

    public void BroadcastDestroyEffect(Vector3 position, Quaternion rotation)
    {
        if (!NetworkServer.RunsFor(typeof(NetworkThrowableObject))) return;
        ObjectDestroyVfx.Register(destroyEffectTemplate);
        if (NetworkThrowableManager.Instance is { } manager) manager.ServerPlayDestroyEffect(position, rotation);
        else RpcPlayDestroyEffect(position, rotation);
    }

    // ---- in the hand ----

    void IGripListener.OnGrab(InteractionEvent happened)
    {
        usedMultiHandThisGrab = Hands > 1 || IsGrabbed && usedMultiHandThisGrab;
        IsGrabbed = true;
        WasThrown = false;
        _samples.Restart(Grip.ThrowingPart);
        // A free thing is not this client's yet; the server then takes the hand-over for the grab.
        if (IsOwned && this.CanCommand()) CmdGrabbed();
    }

    void IGripListener.OnRelease(InteractionEvent happened)
    {
        if (Hands > 0)
        {
            usedMultiHandThisGrab = true;
            _samples.Restart(Grip.ThrowingPart);
            Log.Info($"[Throw] {Name} | two-hand release (still selected) → no throw");
            return;
        }
        IsGrabbed = false;
        var (linear, angular) = _samples.Mean;
        var fast = _samples.CountAtLeast(throwSpeedThreshold);
        // On a slow machine a hand can swing and open within one frame, before the thing has followed it.
        var isLongFrame = Time.Delta > minFastSamplesForThrow * Time.FixedDelta;
        if (isLongFrame && happened.Interactor.Hand?.Speeds is var (swing, spin) && swing.Length() > linear.Length())
            (linear, angular, fast) = (swing, spin, minFastSamplesForThrow);
        var isFast = linear.Length() >= throwSpeedThreshold && fast >= Math.Min(minFastSamplesForThrow, Math.Max(_samples.Count, 1));
        if (isFast && !usedMultiHandThisGrab && !happened.IsCancelled) Throw(linear, angular, fast);
        else Place(linear.Length());
    }

    protected override void OnCreated()
    {
        startPosition = Transform.Position;
        startRotation = Transform.WorldRotation;
        ObjectDestroyVfx.Register(destroyEffectTemplate);
    }

    protected override void OnStarted() => Find<GrabInteractable>()?.ThrowsOnRelease = false;

    protected override void OnStartClient()
    {
        ObjectDestroyVfx.Register(destroyEffectTemplate);
        SceneObject.ActiveSelf = syncedActive;
    }

    protected override void FixedTick()
    {
        if (!IsGrabbed) return;
        if (Hands > 1) _samples.Restart(Grip.ThrowingPart);
        else _samples.Add(Grip.ThrowingPart, velocitySampleCount);
    }

    private void Throw(Vector3 linear, Vector3 angular, int fastSamples)
    {
        WasThrown = true;
        Find<NetworkGrabbableObject>()?.changeKinematic();
        var velocity = Vectors.Towards(default, linear * throwForceMultiplier, FastestThrow - 1);
        var angularVelocity = Vectors.Towards(default, angular * angularForceMultiplier, FastestSpin - 1);
        Body.Launch(velocity, angularVelocity);
        if (this.CanCommand()) CmdThrown(velocity, angularVelocity);
        OnObjectThrown.Invoke(this, linear.Length());
        Log.Info(Invariant($"[Throw] {Name} | speed={linear.Length():F2} fastSamples={fastSamples} → THROWN (one-hand)"));
    }

    private void Place(float speed)
    {
        Body.IsPlaced = true;
        if (this.CanCommand()) CmdDropped();
        OnObjectDropped.Invoke(this);
        var reason = usedMultiHandThisGrab ? "two-hand grab — no throw" : Invariant($"below {throwSpeedThreshold:F1}");
        Log.Info(Invariant($"[Throw] {Name} | speed={speed:F2} → PLACED kinematic ({reason})"));
    }

    // ---- on the server ----

    // Whoever takes it, on any device, saves it from its removal.
    protected override void OnOwnerChanged()
    {
        if (Owner != null) RunCmdGrabbed();
    }

    private void RunCmdGrabbed()
    {
        if (!ThingRequests.MayTell(Sender)) return;
        StopRoutine(postThrowRoutine);
        syncedKinematic = false;
        Body.PickUp();
        RpcGrabbed();
    }

    private void RunCmdThrown(Vector3 velocity, Vector3 angularVelocity)
    {
        if (Sender != Owner || !ThingRequests.MayTell(Sender)) return;
        if (!(velocity.Length() <= FastestThrow && angularVelocity.Length() <= FastestSpin)) return;
        syncedKinematic = false;
        Body.Launch(velocity, angularVelocity);
        RpcThrown(velocity, angularVelocity);
        StopRoutine(postThrowRoutine);
        postThrowRoutine = StartRoutine(ServerPostThrow());
    }

    private void RunCmdDropped()
    {
        if (Sender != Owner || !ThingRequests.MayTell(Sender)) return;
        ServerFreeze();
        RpcDropped();
    }

    private IEnumerator<Wait> ServerPostThrow()
    {
        yield return Wait.Seconds(kinematicDelay);
        ServerFreeze();
        RpcMakeKinematic();
        if (removeDelay > 0) yield return Wait.Seconds(removeDelay);
        switch (removalMode)
        {
            case RemovalMode.Nothing:
                Log.Info($"[Server] {Name} → Kept as kinematic");
                break;
            case RemovalMode.Destroy:
                Log.Info($"[Server] {Name} → Delete effect, then destroyed for all");
                BroadcastDestroyEffect(Transform.Position, Transform.WorldRotation);
                yield return Wait.Seconds(DestroyDelay);
                NetworkServer.Destroy(NetworkObject!);
                break;
            case RemovalMode.Deactivate:
                // On a host the object goes off at once, and its own routines end with it.
                postThrowRoutine = NetworkManager.singleton!.StartRoutine(ServerDeactivate());
                break;
            case RemovalMode.ReturnToStart:
                ServerPutAtStart();
                RpcReturnToStart(startPosition, startRotation);
                Log.Info($"[Server] {Name} → Returned to start for all");
                break;
        }
    }

    private IEnumerator<Wait> ServerDeactivate()
    {
        syncedActive = false;
        // A room server's own copy stays where it is, and would stop all that is thrown after it.
        Find<Collider>()?.Enabled = false;
        BroadcastDestroyEffect(Transform.Position, Transform.WorldRotation);
        yield return Wait.Seconds(DeactivateDelay);
        if (!IsServer) yield break;
        RpcDeactivate();
        Log.Info($"[Server] {Name} → Deactivated for all");
    }

    private void ServerFreeze()
    {
        syncedKinematic = true;
        Body.IsPlaced = true;
    }

    private void ServerPutAtStart()
    {
        ServerFreeze();
        Body.PutAt(startPosition, startRotation);
    }

    // ---- on the clients, whose copies follow the poses of the server ----

    private void OnActiveStateChanged(bool before, bool now) => SceneObject.ActiveSelf = now;

    private void OnKinematicChanged(bool before, bool now) => Body.IsPlaced = now;

    private void RunRpcGrabbed()
    {
        if (!IsOwned) WasThrown = false;
    }

    private void RunRpcThrown(Vector3 velocity, Vector3 angularVelocity)
    {
        if (IsOwned || IsServer) return;
        WasThrown = true;
        Body.Launch(velocity, angularVelocity);
    }

    private void RunRpcDropped()
    {
        Body.IsPlaced = true;
        WasThrown = false;
    }

    private void RunRpcMakeKinematic()
    {
        Body.IsPlaced = true;
        Log.Info($"[All Clients] {Name} → KINEMATIC");
    }

    private void RunRpcReturnToStart(Vector3 position, Quaternion rotation)
    {
        RestAt(position, rotation);
        Log.Info($"[All Clients] {Name} → RETURNED to start");
    }

    private void RunRpcDeactivate()
    {
        SceneObject.ActiveSelf = false;
        Log.Info($"[All Clients] {Name} → DEACTIVATED");
    }

    private void RunRpcReactivate(Vector3 position, Quaternion rotation)
    {
        SceneObject.ActiveSelf = true;
        Grip.Drop();
        RestAt(position, rotation);
        Log.Info($"[All Clients] {Name} → REACTIVATED");
    }

    private void RunRpcPlayDestroyEffect(Vector3 position, Quaternion rotation)
    {
        ObjectDestroyVfx.Register(destroyEffectTemplate);
        ObjectDestroyVfx.Play(position, rotation);
    }

    private void RestAt(Vector3 position, Quaternion rotation)
    {
        WasThrown = false;
        Body.IsPlaced = true;
        Body.PutAt(position, rotation);
    }
}
