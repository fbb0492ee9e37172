/*
 * Carries one networked thing for a phone user, from the request to the release. Grab stores the
 * camera and sends CmdGrab; the server hands over ownership, and OnStartAuthority then prepares
 * the gizmos, the button panel and the distance on the holder's phone. While it is owned, Tick
 * reads the finger and LateTick places the thing before the camera. OnStopAuthority undoes the
 * setup, whether the holder let go or the server took the thing back. Gizmo modes from the panel
 * and from HideControls both pass through OnGizmoModeChanged.
 */
using Kovra.Engine;
using Kovra.Netcode;
using GizmoMode = Android_GizmoUI.GizmoMode;

/// <summary>
/// A thing that phones pick up. It floats before the holder's eyes, and the buttons of <see cref="Android_GizmoUI"/> choose
/// whether a finger turns it, scales it or moves it away.
/// </summary>
[Order(NetworkGrabbableObject.AfterPlayers), Requires(typeof(SharedBody)), OpenToScripts, OpenToPacks]
public sealed partial class Android_GrabbableObject : NetworkComponent
{
    private const float RequestDistance = 0.8f;

    private static readonly NetworkPlatformCheck IsAndroid = CustomRuntimePlatform.Android;

    public bool canScale = true;

    /// <summary>Metres before the eyes.</summary>
    public float minDistance = 0.6f;
    public float maxDistance = 8;

    /// <summary>Metres for each pixel that a finger moves upwards.</summary>
    public float pinchSensitivity = 0.01f;

    private readonly Listening _whileHeld = new();
    private Android_NetworkCharacterController? _localPlayerController;
    private RotationGizmo? _rotationGizmo;
    private ScaleGizmo? _scaleGizmo;
    private DistanceGizmo? _distanceGizmo;
    private Android_GizmoUI? _gizmoUI;
    /// <summary>
    /// The block for this thing alone. IsBlocked joins it with the gate that
    /// Android_TabletModifyGate keeps.
    /// </summary>
    private bool tabletModifyBlocked;
    private Camera? _currentCam;
    private HeldPlace? _place;
    private bool _isDistanceModeActive;

    /// <summary>Somebody holds it, on whichever kind of device.</summary>
    [Synced(Hook = nameof(OnTakenChanged))] public partial bool isTaken { get; private set; }

    private static Android_Raycast? Hud => Search.First<Android_Raycast>();

    /// <summary>A desktop or headset owns the thing too, when it holds it by its other grabbable.</summary>
    private bool IsHeldHere => IsOwned && IsAndroid;
    private bool IsBlocked => tabletModifyBlocked || Android_TabletModifyGate.IsBlocking;
    private SharedBody Body => Find<SharedBody>()!;
    /// <summary>
    /// Made at first use and dropped in OnStopAuthority, so a later hold does not start from the
    /// old one's state.
    /// </summary>
    private HeldPlace Place => _place ??= new HeldPlace(Transform);

    [Command(FromAnyone = true)] public partial void CmdGrab();
    [Command(FromAnyone = true)] public partial void CmdRelease();

    public void Grab(Camera? camera)
    {
        if (!IsAndroid || !RoomPermissionHelper.LocalUserCanGrabItems()) return;
        // Kept before the server has answered, because OnStartAuthority aims the gizmos with it.
        // Without a camera, LateTick leaves the thing where it is.
        _currentCam = camera;
        SetDistance(RequestDistance);
        CmdGrab();
    }

    public void Release()
    {
        if (IsHeldHere) CmdRelease();
    }

    public void ServerForceRelease()
    {
        if (NetworkServer.RunsFor(typeof(Android_GrabbableObject))) NetworkObject!.TakeBack();
    }

    public void SetTabletBlocked(bool blocked)
    {
        // The flag has to change first: HideControls and ShowPanel both read it through IsBlocked.
        tabletModifyBlocked = blocked;
        if (blocked) HideControls();
        else if (IsHeldHere) ShowPanel();
    }

    public void OnGizmoModeChanged(GizmoMode mode)
    {
        // A mode that arrives when the thing is not held here, or while it is blocked, counts as
        // None and so switches the gizmos off.
        if (!IsHeldHere || IsBlocked) mode = GizmoMode.None;
        _rotationGizmo?.SetActive(mode == GizmoMode.Rotate);
        _scaleGizmo?.SetActive(mode == GizmoMode.Scale && canScale);
        _distanceGizmo?.SetActive(mode == GizmoMode.Distance);
        // Measures the distance anew on entering or leaving distance mode, but not between, say,
        // Rotate and Scale. It compares with the old mode, so it must come before the field is
        // updated.
        if (_isDistanceModeActive != (mode == GizmoMode.Distance)) KeepPresentDistance();
        _isDistanceModeActive = mode == GizmoMode.Distance;
    }

    // On the server as well, since that is where the room is reset.
    protected override void OnCreated() => SceneObject.FindOrAdd<GrabbableSpawnSnapshot>();

    protected override void Tick()
    {
        // The controller is set just for the time of a hold, and OnStartAuthority makes the gizmos
        // in the same call. That is why the gizmos need no null check below.
        if (_localPlayerController == null) return;
        var usesGizmo = _rotationGizmo!.IsActive || _scaleGizmo!.IsActive || _isDistanceModeActive;
        _localPlayerController.canRotateCamera = !usesGizmo;
        // A thumb that walks would push the thing away.
        if (_isDistanceModeActive && !_localPlayerController.HasMovementInput() && Input.Touches is [{ Phase: TouchPhase.Moved } finger])
            SetDistance(Place.Distance + finger.Delta.Y * pinchSensitivity);
    }

    protected override void LateTick()
    {
        if (!IsOwned || !_currentCam.Exists()) return;
        Place.Follow(_currentCam.Transform, isBeingTurned: _rotationGizmo is { IsDragging: true });
        Body.LimitScale();
    }

    /// <summary>
    /// The |= can grant the right to scale but not take it away, so a right that another component
    /// has given stays when canScale is false.
    /// </summary>
    protected override void OnStartServer() => Find<NetworkTransform>()?.OwnerMayScale |= canScale;

    /// <summary>
    /// The commands move ownership and leave isTaken to this method, so it also follows when the
    /// server takes the thing back without a command.
    /// </summary>
    protected override void OnOwnerChanged() => isTaken = Owner != null;

    protected override void OnStartAuthority()
    {
        if (!IsAndroid) return;
        // All of it is looked for now: the things of a room are there before the player and its buttons.
        _localPlayerController = NetworkClient.LocalPlayer?.Find<Android_NetworkCharacterController>();
        _gizmoUI = Search.First<Android_GizmoUI>();
        // Ended in OnStopAuthority. Without that, a thing already let go would go on hearing the
        // mode buttons.
        _whileHeld.To(_gizmoUI?.OnModeChanged, OnGizmoModeChanged);
        Body.IsCarried = true;
        AimGizmos();
        ShowPanel();
        Hud?.NotifyLocalGrabbed(this);
        // Starts the hold from where the thing is, within the limits: at 3 metres it keeps 3, at
        // 10 metres it gets maxDistance, 8.
        KeepPresentDistance();
    }

    protected override void OnStopAuthority()
    {
        if (!IsAndroid) return;
        _localPlayerController?.canRotateCamera = true;
        // Cleared after the camera is freed, since Tick would otherwise go on writing
        // canRotateCamera from the gizmos' state.
        _localPlayerController = null;
        _place = null;
        tabletModifyBlocked = false;
        HideControls();
        _whileHeld.End();
        Hud?.NotifyLocalReleased();
    }

    private void RunCmdGrab()
    {
        // Of two phones that ask at once, the second finds an owner and its request is dropped
        // without an answer.
        if (Owner == null && !isTaken && ThingRequests.MayGrab(NetworkObject, Sender)) NetworkObject!.GiveTo(Sender!);
    }

    private void RunCmdRelease()
    {
        // A late release from somebody who is no longer the owner changes nothing.
        if (Sender == Owner) ServerForceRelease();
    }

    private void OnTakenChanged(bool before, bool now)
    {
        // OnStartAuthority reports the same hold, so NotifyLocalGrabbed may be called twice for
        // one grab.
        if (now && IsHeldHere) Hud?.NotifyLocalGrabbed(this);
    }

    // Made at the first hold: most things of a room are never taken.
    private void AimGizmos()
    {
        _rotationGizmo ??= FindOrMake<RotationGizmo>();
        _scaleGizmo ??= FindOrMake<ScaleGizmo>();
        _distanceGizmo ??= FindOrMake<DistanceGizmo>();
        _rotationGizmo.SetInputMode(useTouch: true);
        _scaleGizmo.SetInputMode(useTouch: true);
        // Aimed again at each hold, because the gizmos are kept while Grab may have brought
        // another camera.
        _rotationGizmo.SetTarget(Transform, _currentCam);
        _scaleGizmo.SetTarget(Transform, _currentCam);
        _distanceGizmo.SetTarget(Transform, _currentCam);
    }

    /// <summary>
    /// Inactive children are searched too; otherwise a hidden gizmo would be missed and a second
    /// one made.
    /// </summary>
    private T FindOrMake<T>() where T : Gizmo, new() =>
        SceneObject.FindInChildren<T>(alsoInactive: true) ?? new SceneObject(typeof(T).Name, Transform).Add<T>();

    private void ShowPanel()
    {
        if (IsBlocked || !_gizmoUI.Exists()) return;
        _gizmoUI.Show();
        _gizmoUI.SetScaleButtonInteractable(canScale);
        if (GrabbableDeletion.IsDeletable(NetworkObject)) _gizmoUI.ShowDeleteButton();
    }

    private void HideControls()
    {
        // Goes through the mode change, so that the gizmos and the distance mode end together with
        // the buttons.
        OnGizmoModeChanged(GizmoMode.None);
        _gizmoUI.OrNone()?.HideDeleteButton();
        _gizmoUI.OrNone()?.Hide();
    }

    private void KeepPresentDistance()
    {
        if (_currentCam.Exists()) SetDistance((Transform.Position - _currentCam.Transform.Position).Length());
    }

    /// <summary>
    /// With the default values, a finger that moves up 50 pixels adds 0.5 metres; from 7.8 that
    /// makes 8.3, which is cut to 8.
    /// </summary>
    private void SetDistance(float metres) => Place.Distance = Math.Clamp(metres, minDistance, maxDistance);
}
