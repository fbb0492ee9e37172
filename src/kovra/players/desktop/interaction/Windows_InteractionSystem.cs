using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// The hand of a desktop user, who aims with the middle of the view: a left click uses a thing, picks it up or drops it, and
/// the delete key removes it for everybody.
/// </summary>
public sealed partial class Windows_InteractionSystem : NetworkComponent
{
    private const int LeftButton = 0;

    /// <summary>The server refuses a grab without a word. Seconds to wait for a thing that is free, and for one that is taken.</summary>
    private const float PatienceWhileFree = 5, PatienceWhileTaken = 0.5f;

    /// <summary>Metres. The wheel moves a held thing farther away than it can be taken from.</summary>
    private const float FarthestHold = 10;

    /// <summary>Metres.</summary>
    public float interactionDistance = 3;
    public List<string> interactLayers = [ProjectLayers.Interactable];
    public List<string> grabLayers = [ProjectLayers.Grabbable];
    public Template? destroyEffectTemplate;

    private readonly RayHit[] _hits = new RayHit[32];
    private int combinedLayerMask;
    private SceneObject? currentInteractableObject;
    private SceneObject? currentGrabbableObject;
    private DrawLineController? _pen;
    private double _grabTime;
    private bool _wasHandedOver;

    public readonly record struct RaycastTarget(RayHit hit, Windows_IInteractable? interactable, Windows_IGrabbable? grabbable)
    {
        public bool hasHit => interactable != null || grabbable != null;
    }

    [NotInScenes] public Windows_NetworkCharacterController? characterController { get; private set; }

    /// <summary>What the user aims at. A thing that somebody holds is no grabbable.</summary>
    [NotInScenes] public Windows_IInteractable? currentInteractable { get; private set; }
    [NotInScenes] public Windows_IGrabbable? currentGrabbable { get; private set; }
    internal Windows_IGrabbable? activeGrabbedObject { get; private set; }

    public bool IsHoldingObject => activeGrabbedObject != null;

    /// <summary>The left button then draws. It would also pick up the stroke before, which hangs within reach.</summary>
    public bool HasPenOut => _pen is { IsDrawingModeEnabled: true };
    public Template? DestroyEffectTemplate => destroyEffectTemplate;

    [Command] public partial void CmdDestroyObject(NetworkObject? target);
    [ClientCall] public partial void RpcPlayDestroyEffect(Vector3 position, Quaternion rotation);

    public Camera? GetPlayerCamera() => characterController?.playerCamera;

    public void UnlockCursorForGizmo()
    {
        if (characterController != null) characterController.SetGizmoEditingActive(true);
        else (Screen.Current.CursorLocked, Screen.Current.CursorVisible) = (false, true);
    }

    public void SetGrabArmPose(bool grabbing) => characterController?.SetGrabPose(grabbing);

    public bool IsGizmoDragging() => activeGrabbedObject is IGrabbableWithGizmos { IsGizmoDragging: true };

    public bool IsAnyGizmoActive() =>
        IsGizmoDragging() || activeGrabbedObject is IGrabbableWithGizmos { IsRotationGizmoVisible: true } or
            IGrabbableWithGizmos { IsScaleGizmoVisible: true };

    public bool IsGizmoBlockingClick() => IsAnyGizmoActive();

    public bool ShouldReleaseGrabOnClick() =>
        Input.IsMouseHeld(Windows_NetworkCharacterController.RightButton) || IsRaycastHittingGrabbedObject();

    /// <summary>Also when something else is before it, such as a seat: while a thing is held, a click is for that.</summary>
    public bool IsRaycastHittingGrabbedObject()
    {
        if (activeGrabbedObject is not Component held) return false;
        foreach (var hit in LookAhead(FarthestHold))
            if (hit.Transform == held.Transform || hit.Transform.IsBelow(held.Transform)) return true;
        return false;
    }

    public void ReleaseGrab()
    {
        if (activeGrabbedObject is not { } held) return;
        Log.Info("[Grab] Releasing object");
        EndHold();
        held.OnGrabEnd(this);
    }

    public void OnInteractableExit() => (currentInteractable, currentInteractableObject) = (null, null);

    public void OnGrabbableExit() => (currentGrabbable, currentGrabbableObject) = (null, null);

    protected override void OnStarted()
    {
        // Other copies only carry out the command and play the effect, which needs no tick.
        Enabled = IsLocalPlayer;
        if (!IsLocalPlayer) return;
        characterController = SceneObject.FindInChildren<Windows_NetworkCharacterController>();
        if (characterController == null)
        {
            Log.Error("[InteractionSystem] Player Camera not found!");
            Enabled = false;
            return;
        }
        _pen = SceneObject.FindInChildren<DrawLineController>();
        CalculateLayerMasks();
        ObjectDestroyVfx.Register(destroyEffectTemplate);
    }

    protected override void Tick()
    {
        if (!IsLocalPlayer) return;
        EndHoldIfLost();
        if (!Input.HasFocus) return;
        if (activeGrabbedObject is { } held)
        {
            Hold(held);
            return;
        }
        Hover(RaycastBestTarget());
        if (WindowsInputGate.IsWorldInputBlocked(characterController)) return;
        if (Input.MouseWentDown(LeftButton) && !HasPenOut)
        {
            var hasInteracted = TryInteract();
            if (!TryGrab() && !hasInteracted) Advise();
        }
        if (Input.WentDown(Config.deleteKey)) TryDelete();
    }

    private void CalculateLayerMasks() =>
        combinedLayerMask = NamedLayerMask.Of(interactLayers, "Interact") | NamedLayerMask.Of(grabLayers, "Grab");

    // ---- aiming and clicking ----

    /// <summary>All that lies under the dot, nearest first.</summary>
    private ReadOnlySpan<RayHit> LookAhead(float distance) => GetPlayerCamera() is { } eyes
        ? _hits.AsSpan(0, Physics.RayCastAll(Ahead(eyes), _hits, distance, combinedLayerMask, alsoTriggers: true))
        : default;

    private static Ray Ahead(Camera eyes) => new(eyes.Transform.Position, eyes.Transform.Forward);

    private RaycastTarget RaycastBestTarget()
    {
        foreach (var hit in LookAhead(interactionDistance))
        {
            var thing = hit.SceneObject;
            var target = new RaycastTarget(hit, thing.FindInParents<Windows_IInteractable>(), thing.FindInParents<Windows_IGrabbable>());
            if (target.hasHit) return target;
        }
        return default;
    }

    private void Advise()
    {
        if (GetPlayerCamera() is not { } eyes) return;
        var pointer = Screen.Current.CursorLocked ? Ahead(eyes) : eyes.ScreenRay(Input.MousePosition);
        UseAdvice.Give(pointer, Ahead(eyes), interactionDistance);
    }

    private void Hover(RaycastTarget target)
    {
        var thing = target.hasHit ? target.hit.SceneObject : null;
        if (target.grabbable is { HasOwner: false })
        {
            if (thing != currentGrabbableObject) Log.Info($"<color=cyan>[GRAB]</color> Can grab: {thing!.Name} (Click LMB)");
            (currentGrabbable, currentGrabbableObject) = (target.grabbable, thing);
        }
        else OnGrabbableExit();

        if (target.interactable is { } interactable)
        {
            if (thing != currentInteractableObject)
                Log.Info($"<color=green>[INTERACT]</color> Looking at: {interactable.GetInteractionPrompt()} ({thing!.Name})");
            (currentInteractable, currentInteractableObject) = (interactable, thing);
        }
        else OnInteractableExit();
    }

    private bool TryInteract()
    {
        if (currentInteractable?.CanInteract(SceneObject) != true) return false;
        Log.Info($"[Interact] Interacting with {currentInteractableObject!.Name}");
        currentInteractable.Interact(NetworkObject);
        return true;
    }

    // ---- holding ----

    private bool TryGrab()
    {
        if (currentGrabbable is not { HasOwner: false } thing || !RoomPermissionHelper.LocalUserCanGrabItems()) return false;
        Log.Info($"[Grab] Grabbing {currentGrabbableObject!.Name}");
        activeGrabbedObject = thing;
        _grabTime = Time.Now;
        _wasHandedOver = false;
        thing.OnGrabStart(this);
        SetGrabArmPose(true);
        OnInteractableExit();
        OnGrabbableExit();
        return true;
    }

    private void Hold(Windows_IGrabbable held)
    {
        held.OnGrabUpdate(this);
        LetGizmoHaveMouse(IsAnyGizmoActive());
        var clicks = Input.MouseWentDown(LeftButton) && !WindowsInputGate.IsWorldInputBlocked(characterController);
        if (clicks && !IsGizmoBlockingClick() && ShouldReleaseGrabOnClick()) ReleaseGrab();
        // In a text the key deletes a letter. The thing would be gone for everybody.
        if (Input.WentDown(Config.deleteKey) && !WindowsInputGate.IsTypingInUI()) TryDelete();
    }

    /// <summary>An admin may delete the thing or reset the room, and somebody else may have been quicker.</summary>
    private void EndHoldIfLost()
    {
        // A script of the room that has hidden it may show it again. It would then hang before these eyes, and nobody could take it.
        if (activeGrabbedObject is NetworkComponent { IsClient: true, SceneObject.Active: false }) ReleaseGrab();
        if (activeGrabbedObject is Component { IsDestroyed: true } or Component { SceneObject.Active: false }) EndHold();
        if (activeGrabbedObject is not NetworkComponent { NetworkObject: { } thing }) return;
        if (thing.IsOwned) _wasHandedOver = true;
        else if (_wasHandedOver) EndHold();
        else if (Time.Now - _grabTime > (activeGrabbedObject.HasOwner ? PatienceWhileTaken : PatienceWhileFree)) ReleaseGrab();
    }

    private void EndHold()
    {
        activeGrabbedObject = null;
        SetGrabArmPose(false);
        LetGizmoHaveMouse(false);
    }

    private void LetGizmoHaveMouse(bool isActive)
    {
        characterController!.canRotateCamera = !isActive;
        characterController.SetGizmoEditingActive(isActive);
    }

    // ---- deleting ----

    private void TryDelete()
    {
        Log.Info("[TryDelete] Attempting delete...");
        var (part, kind) = activeGrabbedObject is Component held ? (held, "grabbed object")
            : currentInteractable is Component interactable ? (interactable, "interactable")
            : (currentGrabbable as Component, "hovered grabbable");
        if (part == null)
        {
            Log.Info("[TryDelete] No target found.");
            Advise();
            return;
        }
        Log.Info($"[TryDelete] Targeted {kind}: {part.Name}");
        var target = part.Find<NetworkObject>();
        if (!GrabbableDeletion.IsDeletable(target))
        {
            Log.Warning($"[TryDelete] Object {part.Name} has no NetworkIdentity!");
            // The key still empties the hand, and the server has to hear of that.
            ReleaseGrab();
            return;
        }
        if (IsHoldingObject) EndHold();
        Log.Info($"[TryDelete] Requesting destruction of {part.Name} (NetID: {target.NetworkId})");
        CmdDestroyObject(target);
    }

    private void RunCmdDestroyObject(NetworkObject? target) =>
        GrabbableDeletion.Destroy(target, Sender, "object", RpcPlayDestroyEffect);

    private void RunRpcPlayDestroyEffect(Vector3 position, Quaternion rotation) =>
        GrabbableDeletion.PlayEffect(destroyEffectTemplate, position, rotation);
}
