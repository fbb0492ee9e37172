/*
 * Moves a piece that was let go into a matching zone and carries that state to the other copies. A
 * release that is no throw finds a zone and reaches ServerSnap, directly or by command; the server
 * snaps its own copy, calls the clients and then sets the synced pair, from which late joiners
 * catch up. LocalSnap sets a target, and Tick glides towards it. A grab runs the other way,
 * through ServerUnsnap and LocalUnsnap to LeaveZone. CurrentZone here and OccupiedBy in the zone
 * are two ends of one link, which LocalSnap makes and LeaveZone undoes.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// A piece that glides into an <see cref="XRSnapZone"/> of its id when it is let go there. The server decides; without a server
/// and a client it all happens here.
/// </summary>
[Requires(typeof(HandGrip)), OpenToScripts, OpenToPacks]
public sealed partial class XRSnapPlaceable : NetworkComponent, IGripListener
{
    private const float ArrivalMetres = 0.01f;
    private const float ArrivalDegrees = 1;

    private static readonly NetworkPlatformCheck IsHeadset = CustomRuntimePlatform.Headset;

    public string snapId = "slot_a";

    /// <summary>The share of the remaining way that it glides in a second.</summary>
    public float snapSpeed = 12;
    public bool useSmoothing = true;
    public bool parentToZone;
    public bool makeKinematicWhenSnapped = true;

    /// <summary>Let go at this many metres a second, it is thrown and does not snap.</summary>
    public float throwSpeedThreshold = 5;
    public int velocitySampleCount = 8;

    private readonly MotionSamples _samples = new();
    /// <summary>
    /// A candidate from the trigger events; FindTargetZone tests it again before it is used.
    /// </summary>
    private XRSnapZone? overlappingZone;
    private Transform? _firstParent;
    /// <summary>
    /// While set, Tick glides and SnapAsOnServer keeps its hands off the target.
    /// </summary>
    private bool isSnapping;
    private Vector3 _targetPosition;
    private Quaternion _targetRotation;
    private bool _isTracking;
    /// <summary>
    /// Kept from one owner change to the next, so that the server still knows, when the owner is
    /// gone, that it was no headset.
    /// </summary>
    private bool _isHeldWithoutHands;

    [Synced(Hook = nameof(OnSnappedStateChanged))] public partial bool syncedSnapped { get; private set; }
    [Synced] public partial uint syncedZoneNetId { get; private set; }

    public SceneEvent<XRSnapZone?> OnSnapped { get; } = new();
    public SceneEvent OnUnsnapped { get; } = new();

    [NotInScenes] public XRSnapZone? CurrentZone { get => field.OrNone(); private set; }

    /// <summary>
    /// Either sign is enough: the synced flag can be there before this copy has found the zone.
    /// </summary>
    public bool IsSnapped => CurrentZone != null || syncedSnapped;
    public string SnapId => snapId;

    GripStep IGripListener.Step => GripStep.Snap;

    private SharedBody Body => Find<SharedBody>()!;
    private Collider? OwnCollider => SceneObject.FindInChildren<Collider>(alsoInactive: true);

    /// <summary>
    /// The server takes the pose from the zone it settles on; the position and rotation sent here
    /// do not enter into it.
    /// </summary>
    [ClosedToScripts, Command(FromAnyone = true)] public partial void CmdRequestSnap(uint zoneNetId, Vector3 position, Quaternion rotation);
    [ClosedToScripts, Command(FromAnyone = true)] public partial void CmdUnsnap();
    [ClosedToScripts, ClientCall] public partial void RpcApplySnap(Vector3 position, Quaternion rotation, uint zoneNetId);
    [ClosedToScripts, ClientCall] public partial void RpcApplyUnsnap();

    public static void ResetAllForRoom()
    {
        // Pieces go first. Each one frees its zone, so the zones' own reset raises OnFreed just
        // for occupants that are still left.
        foreach (var placeable in Search.All<XRSnapPlaceable>(alsoInactive: true)) placeable.ResetForRoom();
        XRSnapZone.ResetAllForRoom();
    }

    public bool TryGetStartPose(out Vector3 position, out Quaternion rotation)
    {
        // Both need a value beforehand, since the call below is skipped when there is no snapshot.
        position = default;
        rotation = default;
        return Find<GrabbableSpawnSnapshot>()?.TryGetSpawnTransform(out position, out rotation) == true;
    }

    public void ResetForRoom()
    {
        // Leaving comes before the move, so that the first parent is back when the start pose is
        // set. Without a start pose the piece stays where it is, and OnUnsnapped is raised even if
        // it was not snapped.
        LeaveZone();
        if (TryGetStartPose(out var position, out var rotation)) Body.ResetTo(position, rotation);
        if (IsServer) ShareZone(isSnapped: false, 0);
        OnUnsnapped.Invoke();
    }

    // ---- in the hand ----

    void IGripListener.OnGrab(InteractionEvent happened)
    {
        if (!IsActive) return;
        // Stops the glide at once, or it would pull against the hand until the server's answer
        // arrives.
        isSnapping = false;
        _isTracking = true;
        _samples.Restart(Transform);
        if (IsServer) ServerUnsnap();
        else if (this.CanCommand()) CmdUnsnap();
        else LocalUnsnap();
    }

    void IGripListener.OnRelease(InteractionEvent happened)
    {
        // With a second hand still on the piece, this is no release yet, and tracking goes on.
        if (Find<HandGrip>()!.IsSelected) return;
        _isTracking = false;
        // The mean over the last samples counts, not the last one alone. At a threshold of 5, a
        // mean of 5.0 is a throw and 4.9 may snap.
        var isThrown = Find<NetworkThrowableObject>() is { WasThrown: true } || _samples.Mean.Linear.Length() >= throwSpeedThreshold;
        if (!IsActive || happened.IsCancelled || isThrown || FindTargetZone() is not { } zone) return;
        if (IsServer) ServerSnap(zone);
        else if (this.CanCommand()) CmdRequestSnap(NetIdOf(zone), zone.SnapPosition, zone.SnapRotation);
        else LocalSnap(zone, zone.SnapPosition, zone.SnapRotation);
    }

    protected override void OnCreated()
    {
        _firstParent = Transform.Parent;
        SceneObject.FindOrAdd<GrabbableSpawnSnapshot>().RecordSnapshot();
        // The copies do not change their parent in the same moment.
        if (parentToZone) Find<NetworkTransform>()?.Space = PoseSpace.World;
    }

    protected override void OnDisabled() => CurrentZone?.Release(this);

    protected override void FixedTick()
    {
        if (_isTracking) _samples.Add(Transform, velocitySampleCount);
    }

    protected override void Tick()
    {
        // Matters without smoothing too: on a server that could not move the piece yet, isSnapping
        // stays set, and a share of 1 finishes in one step.
        if (isSnapping) Glide(useSmoothing ? Time.Delta * snapSpeed : 1);
    }

    protected override void OnTriggerEntered(Collider other) => OnTriggerStayed(other);

    protected override void OnTriggerStayed(Collider other)
    {
        // Repeated while the piece stays inside, so a zone that becomes free meanwhile is still
        // noticed. Of several, the last one reported wins.
        if (other.SceneObject.FindInParents<XRSnapZone>() is { } zone && zone.CanAccept(this)) overlappingZone = zone;
    }

    protected override void OnTriggerLeft(Collider other)
    {
        // Leaving another zone must not clear the candidate. Inactive zones are searched as well,
        // because a zone may have hidden itself.
        if (other.SceneObject.FindInParents<XRSnapZone>(alsoInactive: true) == overlappingZone) overlappingZone = null;
    }

    // ---- on the server ----

    // Desktops and phones have no hands that would ask, so the server looks for them.
    protected override void OnOwnerChanged()
    {
        if (Owner != null) ServerUnsnap();
        else if (_isHeldWithoutHands && IsActive && FindTargetZone() is { } zone) ServerSnap(FindZone(NetIdOf(zone)) ?? zone);
        // Set last, as the branch above needs the answer for the former owner.
        _isHeldWithoutHands = Owner != null && !IsHeadset[Owner];
    }

    private void RunCmdRequestSnap(uint zoneNetId, Vector3 position, Quaternion rotation)
    {
        // If the id yields no open zone, the server falls back on what its own copy overlaps; if
        // that fails too, nothing happens.
        if (ThingRequests.MayHandle(NetworkObject, Sender) && (FindZone(zoneNetId) ?? FindTargetZone()) is { } zone) ServerSnap(zone);
    }

    private void RunCmdUnsnap()
    {
        if (ThingRequests.MayHandle(NetworkObject, Sender)) ServerUnsnap();
    }

    private void ServerSnap(XRSnapZone zone)
    {
        // Asking again for a piece that lies there already would tell everybody, and the room's scripts, of another snap.
        if (syncedSnapped && zone == CurrentZone) return;
        LocalSnap(zone, zone.SnapPosition, zone.SnapRotation);
        // The call goes first: it knows the very socket, while the hook has to guess it from where the piece is shown.
        RpcApplySnap(zone.SnapPosition, zone.SnapRotation, NetIdOf(zone));
        ShareZone(isSnapped: true, NetIdOf(zone));
    }

    private void ServerUnsnap()
    {
        // Each grab comes through here, so this keeps a loose piece from sending calls and events.
        if (!IsSnapped) return;
        LocalUnsnap();
        ShareZone(isSnapped: false, 0);
        RpcApplyUnsnap();
    }

    private void ShareZone(bool isSnapped, uint zoneNetId)
    {
        syncedSnapped = isSnapped;
        syncedZoneNetId = zoneNetId;
    }

    // ---- on the clients ----

    protected override void OnStartClient() => SnapAsOnServer();

    protected override void OnStopClient()
    {
        // On a server the zone stays taken, because its state does not depend on the client part.
        if (!IsServer) LeaveZone();
    }

    /// <summary>
    /// Deals with snapping alone; a change to false returns early there, and the unsnapping comes
    /// by RpcApplyUnsnap.
    /// </summary>
    private void OnSnappedStateChanged(bool before, bool now) => SnapAsOnServer();

    private void SnapAsOnServer()
    {
        // A target that the call has already set is exact and must not be replaced by the guess
        // below.
        if (!syncedSnapped || isSnapping || CurrentZone != null) return;
        if ((FindNearest(ZonesOf(syncedZoneNetId), Transform.Position) ?? FindTargetZone()) is { } zone)
            LocalSnap(zone, zone.SnapPosition, zone.SnapRotation);
    }

    private void RunRpcApplySnap(Vector3 position, Quaternion rotation, uint zoneNetId)
    {
        // The server has done its own snap before calling.
        if (IsServer) return;
        // An id of 0 stands for a zone without a NetworkObject, so the enabled zones with this
        // piece's snapId are searched instead.
        var zones = zoneNetId == 0 ? XRSnapZone.GetZones(snapId) : ZonesOf(zoneNetId);
        // If no zone accepts the piece, null is passed on, and it still glides to the pose that
        // was sent.
        LocalSnap(FindNearest(zones, position), position, rotation);
    }

    private void RunRpcApplyUnsnap()
    {
        if (!IsServer) LocalUnsnap();
    }

    // ---- on every copy ----

    private void LocalSnap(XRSnapZone? zone, Vector3 position, Quaternion rotation)
    {
        if (zone != null)
        {
            // When a piece goes straight from one zone to another, the old one has to be freed
            // here, since no unsnap comes between.
            if (CurrentZone != zone) CurrentZone?.Release(this);
            zone.TryOccupy(this);
            CurrentZone = zone;
            // Below a zone that has just hidden itself, the piece would be hidden too.
            if (parentToZone) Transform.SetParent(zone.SnapPoint.SceneObject.Active ? zone.SnapPoint : zone.Transform.Parent);
        }
        _targetPosition = position;
        _targetRotation = rotation;
        // Holds for the whole glide, whatever makeKinematicWhenSnapped says; that setting is
        // applied on arrival.
        Body.IsSnapped = true;
        isSnapping = true;
        if (!useSmoothing) Glide(1);
        // With smoothing, listeners hear of the snap as the glide begins, not when it ends.
        OnSnapped.Invoke(zone);
    }

    private void Glide(float share)
    {
        // Another machine moves the piece. A client gives up the glide, while the server keeps it
        // pending and tries again at each tick.
        if (!Body.IsMovedHere)
        {
            // The server's turn comes when the holder gives the piece back.
            isSnapping = IsServer;
            if (!isSnapping) Body.IsSnapped = makeKinematicWhenSnapped;
            return;
        }
        var position = Vectors.Lerp(Transform.Position, _targetPosition, share);
        var rotation = Rotation.Lerp(Transform.WorldRotation, _targetRotation, share);
        // Measured after the step, and both limits must be met. With a share of 0.2, 0.05 m
        // shrinks to 0.04 and the glide goes on; 0.012 m shrinks to 0.0096 and, if the angle is
        // below 1 degree, the piece arrives.
        isSnapping = Vector3.Distance(position, _targetPosition) >= ArrivalMetres
            || Rotation.Angle(rotation, _targetRotation) >= ArrivalDegrees;
        if (isSnapping)
        {
            Transform.SetPose(position, rotation);
            return;
        }
        // The shrinking steps alone would never quite reach the target, so the last one lands on
        // it exactly.
        Transform.SetPose(_targetPosition, _targetRotation);
        Body.IsSnapped = makeKinematicWhenSnapped;
    }

    private void LocalUnsnap()
    {
        // The body is asked too, because a client may have snapped without finding a zone.
        if (CurrentZone == null && !Body.IsSnapped) return;
        LeaveZone();
        if (makeKinematicWhenSnapped) Find<RigidBody>()?.UsesGravity = true;
        OnUnsnapped.Invoke();
    }

    private void LeaveZone()
    {
        isSnapping = false;
        // Must come before CurrentZone is cleared, or the zone would keep its occupant and stay
        // hidden.
        CurrentZone?.Release(this);
        CurrentZone = null;
        overlappingZone = null;
        if (parentToZone && !SceneObject.IsBeingDestroyed) Transform.SetParent(_firstParent.OrNone());
        Body.IsSnapped = false;
    }

    // ---- which zone ----

    private static uint NetIdOf(XRSnapZone zone) => zone.SceneObject.FindInParents<NetworkObject>(alsoInactive: true)?.NetworkId ?? 0;

    /// <summary>
    /// Includes inactive zones, since an occupied one may have hidden itself. An unknown id gives
    /// an empty list.
    /// </summary>
    private static List<XRSnapZone> ZonesOf(uint netId) =>
        NetworkObject.Find(netId)?.SceneObject.FindAllInChildren<XRSnapZone>(alsoInactive: true) ?? [];

    // Triggers tell of the last physics step, and the piece may have been carried on since.
    private XRSnapZone? FindTargetZone() => overlappingZone.OrNone() is { } zone && zone.CanAccept(this) && zone.Overlaps(this, OwnCollider)
        ? zone
        : XRSnapZone.FindMatchingOverlap(this, OwnCollider);

    /// <summary>Of a board's sockets, one that the piece touches. Where its pose is not shared, the server cannot know which.</summary>
    private XRSnapZone? FindZone(uint netId)
    {
        var knowsPose = Find<NetworkTransform>() != null;
        // Hidden sockets drop out, except the one in which this piece lies. On a board of three
        // with one filled by another piece and hidden, two remain.
        var open = ZonesOf(netId).Where(zone => zone.IsActive || zone == CurrentZone);
        return FindNearest(open.Where(zone => !knowsPose || zone.Overlaps(this, OwnCollider)), Transform.Position);
    }

    /// <summary>
    /// Null when no zone accepts the piece. Squared distances give the same order as real ones.
    /// </summary>
    private XRSnapZone? FindNearest(IEnumerable<XRSnapZone> zones, Vector3 place) =>
        zones.Where(zone => zone.CanAccept(this)).MinBy(zone => Vector3.DistanceSquared(zone.SnapPosition, place));
}
