using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// A thing that desktops and headsets pick up. The server gives it to the first who asks. At a desktop it then floats before the
/// eyes, and keys and gizmos change it; in a headset its <see cref="GrabInteractable"/> moves it.
/// </summary>
[Order(AfterPlayers), Requires(typeof(HandGrip)), OpenToScripts, OpenToPacks]
public sealed partial class NetworkGrabbableObject : NetworkComponent, Windows_IGrabbable, IGrabbableWithGizmos, IGripListener
{
    /// <summary>What follows a camera has to be placed after it.</summary>
    internal const int AfterPlayers = 175;

    private static readonly NetworkPlatformCheck IsHeadset = CustomRuntimePlatform.Headset;

    public Transform? grabPoint;

    /// <summary>Metres before a desktop's eyes.</summary>
    public float initialGrabDistance = 2;
    public bool canChangeDistance = true;
    public float minDistance = 1;
    public float maxDistance = 5;
    public float distanceChangeSpeed = 2;
    public bool canRotate = true;
    public bool canScale = true;
    public float scaleSpeed = 0.5f;
    public float minScale = 0.5f;
    public float maxScale = 3;

    /// <summary>It stays in the air where it is let go.</summary>
    public bool alwaysKinematicOnRelease;

    private DesktopHold? _hold;
    private bool _hasDesktopAsked;

    /// <summary>Somebody holds it, on whichever kind of device.</summary>
    [Synced] public partial bool isTaken { get; private set; }

    public Transform GrabPoint => grabPoint.OrNone() ?? Transform;
    public bool HasOwner => isTaken;

    public bool IsGizmoDragging => _hold is { IsDragging: true };
    public bool IsRotationGizmoVisible => _hold is { ShowsRotationGizmo: true };
    public bool IsScaleGizmoVisible => _hold is { ShowsScaleGizmo: true };
    public bool IsAnyGizmoVisible => IsRotationGizmoVisible || IsScaleGizmoVisible;

    GripStep IGripListener.Step => GripStep.Authority;

    private SharedBody Body => Find<SharedBody>()!;
    private HandGrip Grip => Find<HandGrip>()!;

    [ClosedToScripts, Command(FromAnyone = true)] public partial void CmdGrab();
    [ClosedToScripts, Command(FromAnyone = true)] public partial void CmdRelease();
    [ClosedToScripts, ClientCall(ExceptOwner = true)] public partial void RpcOnGrabStart(uint grabberNetId);
    [ClosedToScripts, TargetCall] public partial void TargetRpcOnGrabStart();
    [ClosedToScripts, ClientCall] public partial void RpcOnGrabEnd();

    public void ServerForceRelease()
    {
        if (!NetworkServer.RunsFor(typeof(NetworkGrabbableObject))) return;
        if (Owner != null) NetworkObject!.TakeBack();
        else AnnounceRelease();
    }

    public void changeKinematic() => alwaysKinematicOnRelease = false;

    // ---- at a desktop ----

    [ClosedToScripts]
    public void OnGrabStart(Windows_InteractionSystem interactor)
    {
        if (isTaken || IsHeadset || !RoomPermissionHelper.LocalUserCanGrabItems()) return;
        CleanupGrabVisuals();
        _hold = new DesktopHold(this, interactor);
        _hasDesktopAsked = true;
        CmdGrab();
    }

    [ClosedToScripts]
    public void OnGrabUpdate(Windows_InteractionSystem interactor)
    {
        if (IsOwned && _hold?.Grabber == interactor) _hold.ReadInput();
    }

    [ClosedToScripts]
    public void OnGrabEnd(Windows_InteractionSystem interactor)
    {
        if (_hold?.Grabber != interactor) return;
        SendRelease();
        CleanupGrabVisuals();
    }

    // ---- in a headset ----

    void IGripListener.OnGrab(InteractionEvent happened)
    {
        if (!this.CanCommand()) return;
        Grip.NoteRequest();
        CmdGrab();
    }

    void IGripListener.OnRelease(InteractionEvent happened)
    {
        if (!Grip.IsSelected) SendRelease();
    }

    protected override void OnCreated() => SceneObject.FindOrAdd<GrabbableSpawnSnapshot>();

    protected override void OnStarted()
    {
        if (!IsHeadset || Grip.Interactable is not { } interactable) return;
        interactable.TracksRotation = canRotate;
        interactable.TracksScale = canScale;
        if (!canScale || Find<GrabScaler>() is not { } scaler) return;
        scaler.MinimumRatio = minScale;
        scaler.MaximumRatio = maxScale;
    }

    protected override void LateTick()
    {
        if (!IsOwned) return;
        _hold?.ApplyGrabFollowTransform();
        Body.LimitScale();
    }

    protected override void OnDestroyed() => CleanupGrabVisuals();

    protected override void OnStartServer() => Find<NetworkTransform>()?.OwnerMayScale |= canScale;

    // Not in the commands: a phone's grab, and a holder who leaves, change the owner as well.
    protected override void OnOwnerChanged()
    {
        if (Owner == null)
        {
            AnnounceRelease();
            return;
        }
        isTaken = true;
        RpcOnGrabStart(Owner.Player?.NetworkId ?? 0);
        TargetRpcOnGrabStart();
    }

    protected override void OnStartClient() => SetReachable(!isTaken || IsOwned);

    protected override void OnStartAuthority()
    {
        // After three quick clicks a grant comes for a hold that is over. Nobody would ever give the thing back.
        if (_hasDesktopAsked && _hold == null) SendRelease();
    }

    protected override void OnStopAuthority() => CleanupGrabVisuals();

    private void RunCmdGrab()
    {
        if (Owner == null && !isTaken && ThingRequests.MayGrab(NetworkObject, Sender)) NetworkObject!.GiveTo(Sender!);
    }

    private void RunCmdRelease()
    {
        if (Sender == Owner) ServerForceRelease();
    }

    private void AnnounceRelease()
    {
        isTaken = false;
        Body.Floats = alwaysKinematicOnRelease;
        RpcOnGrabEnd();
    }

    private void RunRpcOnGrabStart(uint grabberNetId)
    {
        Grip.Drop();
        SetReachable(false);
        Log.Info($"[Grab] Object grabbed by NetId: {grabberNetId}");
    }

    private void RunTargetRpcOnGrabStart()
    {
        Body.IsCarried = true;
        // A desktop lets go by a click on it.
        SetReachable(true);
    }

    private void RunRpcOnGrabEnd()
    {
        Body.Floats = alwaysKinematicOnRelease;
        SetReachable(true);
        Log.Info("[Grab] Object released");
    }

    private void SetReachable(bool reachable) => Find<Collider>()?.Enabled = reachable && !Body.IsLocked;

    private void SendRelease()
    {
        if (this.CanCommand()) CmdRelease();
    }

    private void CleanupGrabVisuals()
    {
        _hold?.End();
        _hold = null;
    }
}
