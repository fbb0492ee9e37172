/*
 * Binds to the local player in each frame, casts rays from the middle of its camera, and derives
 * the visible buttons from what they hit and from the player's seat, tablet and held thing. Clicks
 * act on the targets that the last Tick left in the fields. A grab goes through two stages: the
 * click notes the thing in grabbedObject and asks for it, and NotifyLocalGrabbed confirms it by
 * setting isHoldingObject. Order matters in Tick: the tablet and stale grabs are settled before
 * the rays, and the buttons come last.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// Finds the seat, the screen and the loose thing in the middle of a phone's view, and offers the buttons that fit. Which
/// buttons show is worked out anew in every frame, so none can be left behind.
/// </summary>
[Order(AfterThePlayer)]
public sealed class Android_Raycast : Behaviour
{
    private const int AfterThePlayer = 110;

    private static readonly Vector2 ScreenCenter = new(0.5f);

    /// <summary>Metres.</summary>
    public float seatRaycastDistance = 5, tvRaycastDistance = 30, grabbableDistance = 10;
    /// <summary>
    /// A mask of 0 holds no layer, so no screen is detected until tvLayerMask is set.
    /// </summary>
    public LayerMask seatLayerMask = Layers.All, tvLayerMask = 0, grabbableLayerMask = Layers.All;

    /// <summary>What is shown and hidden. A button or text that is not named is the first one on or below its container.</summary>
    public SceneObject? tvFullscreenButtonContainer, sitButtonContainer, cinema360ButtonContainer, grabButtonObject, jumpButtonContainer;
    public Button? tvFullscreenButton, sitButton, cinema360Button, grabButton, jumpButton;
    public Label? sitButtonText, cinema360ButtonText, grabButtonText;
    public Image? sitButtonIcon, cinema360ButtonIcon;
    public Picture? sitIcon, standUpIcon, cinema360Icon;
    public string sitLabel = "Sit", standUpLabel = "Stand Up";
    public string cinema360Label = "360", exit360Label = "Exit 360";
    public string grabLabel = "Grab", dropLabel = "Drop";
    public bool hideJoystickWhenSitting = true;

    /// <summary>The dot that one aims with.</summary>
    public SceneObject? aimMark;

    /// <summary>Seconds for which a tap lasts at most, and pixels that a finger may slip meanwhile.</summary>
    private const float LongestTap = 0.3f, WidestTap = 12;

    private readonly RayHit[] _hits = new RayHit[16];
    private readonly Listening _clicks = new();
    private Android_NetworkCharacterController? androidController;
    private Android_GrabbableObject? lookedAtGrabbable;

    /// <summary>Held, or asked for in this frame.</summary>
    private Android_GrabbableObject? grabbedObject;
    private NetworkSit? currentTargetSeat;
    /// <summary>
    /// True only once the grab is confirmed, while grabbedObject is set from the click on.
    /// </summary>
    private bool isHoldingObject;
    private bool isTVDetected;
    private bool isTabletOpen;
    private (Vector2 Place, double Time) _touched;

    public bool IsHoldingObject => isHoldingObject;
    public bool CanShowInteractionButtons => !isTabletOpen;

    /// <summary>
    /// Null without a player or while its camera is inactive. TryBindLocalPlayer takes this as its
    /// test, so after it returns true both the controller and the camera can be used without a
    /// check.
    /// </summary>
    private Camera? playerCamera => androidController?.playerCamera is { SceneObject.Active: true } camera ? camera : null;
    private NetworkSit? OwnSeat => androidController?.networkSit;
    private bool IsIn360View => androidController?.View360 is { isActive: true };
    private bool CanOffer => !isTabletOpen && playerCamera != null;

    public NetworkSit? GetDetectedSeat() => currentTargetSeat;

    public bool HasDetectedSeat() => currentTargetSeat != null;

    public void NotifyLocalGrabbed(Android_GrabbableObject? grabbable)
    {
        // Null is ignored here, so it cannot end a hold; that is left to NotifyLocalReleased.
        if (grabbable != null) Hold(grabbable);
    }

    public void NotifyLocalReleased() => Hold(null);

    public void ReleaseHeldObject()
    {
        grabbedObject.OrNone()?.Release();
        NotifyLocalReleased();
    }

    public void OnGrabButtonClicked()
    {
        if (!TryBindLocalPlayer())
        {
            Log.Warning("[Android_Raycast] Grab clicked but local player is not ready yet.");
            return;
        }
        // This also holds for a grab that is not yet confirmed: a second press then releases it
        // instead of asking again.
        if (grabbedObject != null) ReleaseHeldObject();
        else if (lookedAtGrabbable.Exists())
        {
            grabbedObject = lookedAtGrabbable;
            lookedAtGrabbable = null;
            grabbedObject.Grab(playerCamera);
        }
    }

    public void OnCinema360ButtonClicked()
    {
        if (TryBindLocalPlayer()) androidController!.TryToggle360ViewFromSeat();
    }

    protected override void OnCreated()
    {
        // Only what was left unnamed is looked up. OnEnabled relies on these buttons to attach its
        // clicks.
        tvFullscreenButton ??= Within<Button>(tvFullscreenButtonContainer);
        sitButton ??= Within<Button>(sitButtonContainer);
        cinema360Button ??= Within<Button>(cinema360ButtonContainer);
        grabButton ??= Within<Button>(grabButtonObject);
        jumpButton ??= Within<Button>(jumpButtonContainer);
        sitButtonText ??= Within<Label>(sitButtonContainer);
        cinema360ButtonText ??= Within<Label>(cinema360ButtonContainer);
        grabButtonText ??= Within<Label>(grabButtonObject);
    }

    protected override void OnEnabled()
    {
        _clicks.To(tvFullscreenButton?.Clicked, static () => Log.Info("[Android_Raycast] TV fullscreen button clicked."));
        _clicks.To(sitButton?.Clicked, OnSitButtonClicked);
        _clicks.To(cinema360Button?.Clicked, OnCinema360ButtonClicked);
        _clicks.To(grabButton?.Clicked, OnGrabButtonClicked);
        _clicks.To(jumpButton?.Clicked, () => androidController?.RequestJump());
        ShowButtons();
    }

    protected override void OnDisabled()
    {
        _clicks.End();
        // The gate outlives the room, which is mostly left with the tablet open.
        Android_TabletModifyGate.IsBlocking = false;
    }

    protected override void Tick()
    {
        // Bound anew in each frame, because the local player may come late, go or be replaced.
        var isBound = TryBindLocalPlayer();
        isTabletOpen = isBound && androidController!.IsTabletVisible;
        Android_TabletModifyGate.SetBlocking(isTabletOpen);
        // A held thing may be destroyed without a release. Clearing it here also ends the grab
        // pose and lets the rays look for things again.
        if (isHoldingObject && !grabbedObject.Exists()) NotifyLocalReleased();
        // A request that has not brought ownership by now is dropped, or it would keep CastRays
        // from looking for another thing. If the grab is confirmed later, Hold sets the field
        // again.
        if (!isHoldingObject && grabbedObject is { IsOwned: false }) grabbedObject = null;
        if (isBound)
        {
            var aim = playerCamera!.ViewportRay(ScreenCenter);
            CastRays(aim);
            AdviseAfterTap(aim);
        }
        ShowButtons();
    }

    private static T? Within<T>(SceneObject? container) where T : class => container?.FindInChildren<T>(alsoInactive: true);

    private static void Offer(SceneObject? container, bool isShown, Label? text = null, string label = "")
    {
        // A hidden container keeps its old text, which is written afresh when it is next shown.
        container?.ActiveSelf = isShown;
        if (isShown) text?.Text = Texts.Of(label);
    }

    private bool TryBindLocalPlayer()
    {
        androidController = NetworkClient.LocalPlayer?.Find<Android_NetworkCharacterController>();
        return playerCamera != null;
    }

    private void Hold(Android_GrabbableObject? thing)
    {
        // The two fields change together here, and the avatar's pose follows them. The target is
        // cleared because CastRays does not renew it while something is held.
        grabbedObject = thing;
        isHoldingObject = thing != null;
        lookedAtGrabbable = null;
        androidController.OrNone()?.SetGrabPose(isHoldingObject);
    }

    private void CastRays(Ray ray)
    {
        // A seat that has an owner counts as none, and the search does not go on to a free one
        // behind it.
        currentTargetSeat = FindAlong<NetworkSit>(ray, seatRaycastDistance, seatLayerMask) is { HasOwner: false } seat ? seat : null;
        isTVDetected = Physics.RayCast(ray, out _, tvRaycastDistance, tvLayerMask);
        if (grabbedObject != null) return;
        var thing = FindAlong<Android_GrabbableObject>(ray, grabbableDistance, grabbableLayerMask);
        // A taken thing is still offered to the player who owns it. Null fits neither pattern and
        // stays null.
        lookedAtGrabbable = thing is { isTaken: false } or { IsOwned: true } ? thing : null;
    }

    // The back of a seat is a trigger and counts; other triggers, such as a talking circle, hide nothing.
    private T? FindAlong<T>(Ray ray, float distance, LayerMask layers) where T : class
    {
        // The walk needs the hits from near to far, and at most 16 fit the buffer. With a talking
        // circle at 1 metre, a wall at 2 and a seat at 3, it passes the circle and ends at the
        // wall without a seat.
        foreach (var hit in _hits.AsSpan(0, Physics.RayCastAll(ray, _hits, distance, layers, alsoTriggers: true)))
        {
            // Asked before the check for a trigger, so that a solid seat is found before its own
            // collider ends the walk.
            if (hit.SceneObject.FindInParents<T>() is { } found) return found;
            if (!hit.Collider.IsTrigger) break;
        }
        return null;
    }

    /// <summary>Who taps a chair or a vase wants to use it, but only the buttons do that.</summary>
    private void AdviseAfterTap(Ray aim)
    {
        // Exactly one finger counts, so no advice comes while another finger is on the joystick.
        if (Input.Touches is not [var touch]) return;
        if (touch.Phase == TouchPhase.Began) _touched = (touch.Position, Time.UnscaledNow);
        // The place and time noted at the start of the touch are compared at its end: 0.2 seconds
        // and a slip of 5 pixels make a tap, 0.4 seconds do not.
        if (touch.Phase != TouchPhase.Ended || Time.UnscaledNow - _touched.Time > LongestTap) return;
        if (Vector2.Distance(touch.Position, _touched.Place) > WidestTap || isHoldingObject || isTabletOpen) return;
        if (androidController!.IsInterface(EventSystem.Current?.ObjectAt(touch.Position))) return;
        // The reach follows what is in the middle of the view: by default 10 metres if a loose
        // thing is there, otherwise 5.
        UseAdvice.Give(playerCamera!.ScreenRay(touch.Position), aim, lookedAtGrabbable != null ? grabbableDistance : seatRaycastDistance);
    }

    private void ShowButtons()
    {
        var canOffer = CanOffer;
        var seat = OwnSeat;
        // Another free seat in view goes before standing up: a seated player who looks at one is
        // offered "Sit", and "Stand Up" again after looking away. OnSitButtonClicked must keep the
        // same order, or the button would do something other than it says.
        var sits = currentTargetSeat != null && currentTargetSeat != seat;
        var standsUp = NetworkSitsManager.Instance?.CanPlayerStandUp(androidController) == true && !androidController!.IsHeldByView360;
        Offer(sitButtonContainer, canOffer && (sits || standsUp), sitButtonText, sits ? sitLabel : standUpLabel);
        if ((sits ? sitIcon : standUpIcon) is { } icon) sitButtonIcon?.Picture = icon;

        var is360Seat = seat is { Is360Seat: true };
        Offer(cinema360ButtonContainer, canOffer && is360Seat, cinema360ButtonText, IsIn360View ? exit360Label : cinema360Label);
        if (cinema360Icon != null) cinema360ButtonIcon?.Picture = cinema360Icon;

        // A held thing keeps the button for dropping it, although no ray looks for things
        // meanwhile.
        var canGrab = isHoldingObject || lookedAtGrabbable != null;
        Offer(grabButtonObject, canOffer && canGrab, grabButtonText, isHoldingObject ? dropLabel : grabLabel);
        // CanOffer implies a camera and thus a controller, which is why the controller is not
        // checked again here.
        Offer(jumpButtonContainer, canOffer && seat == null && androidController!.MayJump);
        Offer(tvFullscreenButtonContainer, canOffer && isTVDetected);
        Offer(aimMark, canOffer && !isHoldingObject && !IsIn360View);
        if (hideJoystickWhenSitting) androidController?.SetMovementJoystickVisible(seat == null);
    }

    private void OnSitButtonClicked()
    {
        if (!TryBindLocalPlayer()) Log.Warning("[Android_Raycast] Sit clicked but local player is not ready yet.");
        else if (currentTargetSeat.Exists() && currentTargetSeat != OwnSeat) currentTargetSeat.Sit();
        else if (OwnSeat is not { } own) Log.Warning("[Android_Raycast] Sit clicked but no seat is targeted.");
        else if (!own.TryStandUp(androidController)) own.Release();
    }
}
