/*
 * Carries a hand-held tool from grab to release, then to a drop or a throw and what follows. Grabs
 * and releases arrive through the GrabInteractable's events or by direct calls, and a release
 * starts one routine, DropOrThrow, which waits for physics and then decides. A drop ends at once,
 * while a throw flies, freezes and finishes in EndThrow. IsThrown and _isReturning guard these
 * steps: while either is set, new grabs are ignored. A tool that was deactivated after its throw
 * comes back through Reactivate.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// A tool that a headset's hand picks up, and then either leaves hanging in the air or throws away. It sends nothing itself:
/// whoever owns the tool listens to its events and tells the server.
/// </summary>
[OnlyOne]
public sealed class LocalThrowableObject : Behaviour
{
    public enum PostThrowAction { Nothing = 0, Deactivate = 1, Destroy = 2, ReturnToStart = 3 }

    private const float UsualThrowSpeed = 1.5f, UsualFlightSeconds = 0.4f;

    /// <summary>A hand slows down as it opens. This share of the threshold is enough when the tool itself is fast.</summary>
    private const float SlowHandShare = 0.45f;

    /// <summary>Metres a second.</summary>
    public float throwSpeedThreshold = UsualThrowSpeed;
    /// <summary>
    /// The scales act in two places: HookGrab gives them to the interactable, and DropOrThrow
    /// multiplies the hand's velocities by them. With a scale of 1.5, a hand at 2 metres a second
    /// throws at 3.
    /// </summary>
    public float xrThrowSmoothingDuration = 0.25f, xrThrowVelocityScale = 1.5f, xrThrowAngularVelocityScale = 1;

    /// <summary>Seconds of flight, and then of standing still before the action.</summary>
    public float kinematicDelay = UsualFlightSeconds, postThrowActionDelay;
    public PostThrowAction postThrowAction = PostThrowAction.Deactivate;
    public bool snapBackOnDrop;
    public float returnDuration = 0.5f;

    private TrackedPose _startPose;
    /// <summary>
    /// _startParent stays as it was at creation. _recallParent begins as the same parent, and
    /// ConfigureAsRecallableTool or Reactivate may replace it.
    /// </summary>
    private Transform? _startParent, _recallParent;
    private GrabInteractable? _hookedGrab;
    /// <summary>
    /// The one routine between a release and the end of its throw. An accepted grab or a new
    /// release stops it first, so that two of them never move the tool together.
    /// </summary>
    private Routine? _afterRelease;
    private bool _isReturning;

    /// <summary>Whether it may switch the object's <see cref="NetworkTransform"/> off while it is held or flies.</summary>
    public bool ManageNetworkTransform { get; set; } = true;

    public SceneEvent OnDeactivated { get; } = new();
    public SceneEvent OnReactivated { get; } = new();
    public SceneEvent OnDropped { get; } = new();

    /// <summary>With the velocity that it leaves at.</summary>
    public SceneEvent<Vector3> OnThrown { get; } = new();

    [NotInScenes] public bool IsGrabbed { get; private set; }
    /// <summary>
    /// Not yet set during the short wait after a release, so a new grab can still catch the tool
    /// then.
    /// </summary>
    [NotInScenes] public bool IsThrown { get; private set; }
    [NotInScenes] public Vector3 OriginalLocalScale { get; private set; }
    public float ThrowSpeedThreshold => throwSpeedThreshold;
    public PostThrowAction CurrentPostThrowAction => postThrowAction;

    private RigidBody? Body => Find<RigidBody>();

    public static LocalThrowableObject? EnsureOn(SceneObject? target, Transform? recallParent)
    {
        var throwable = target.OrNone()?.FindOrAdd<LocalThrowableObject>();
        throwable?.ConfigureAsRecallableTool(recallParent, UsualThrowSpeed);
        return throwable;
    }

    public void ConfigureAsRecallableTool(Transform? preferredRecallParent, float threshold)
    {
        throwSpeedThreshold = threshold;
        kinematicDelay = UsualFlightSeconds;
        postThrowAction = PostThrowAction.Deactivate;
        snapBackOnDrop = false;
        _recallParent = preferredRecallParent.OrNone() ?? _recallParent;
        HookGrab();
    }

    public void OnXrGrab(InteractionEvent happened) => OnGrab();

    /// <summary>
    /// A cancelled release, or a hand without known speeds, counts as a hand at rest, and so ends
    /// in a drop as long as the threshold is above 0.
    /// </summary>
    public void OnXrRelease(InteractionEvent happened)
    {
        // A grab in flight was ignored, and its end must not begin a second throw.
        if (IsThrown || _isReturning) return;
        // One hand let go while another still holds the tool, so it stays grabbed.
        if (happened.Interactable.IsSelected) IsGrabbed = true;
        else if (happened is { IsCancelled: false, Interactor.Hand.Speeds: var (linear, angular) }) Release(linear, angular);
        else Release(default, default);
    }

    public void OnGrab()
    {
        if (IsThrown || _isReturning) return;
        IsGrabbed = true;
        StopRoutine(_afterRelease);
        SwitchSync(false);
        _hookedGrab?.KeepsParent = false;
        Detach();
        Freeze();
    }

    public void OnRelease() => OnRelease(default, default);

    public void OnRelease(Vector3 controllerVelocity, Vector3 controllerAngularVelocity)
    {
        // Ignores a release without a grab, such as the end of one that OnGrab refused.
        if (IsGrabbed) Release(controllerVelocity, controllerAngularVelocity);
    }

    /// <summary>Brings back a tool that was thrown away. The tablet's markers are no parents: they come and go with it.</summary>
    public void Reactivate(Transform? spawnPoint = null)
    {
        var isNewHome = spawnPoint.Exists() && !HeadsetToolSpawnResolver.IsTabletLocationMarker(spawnPoint);
        if (isNewHome) _recallParent = spawnPoint;
        SceneObject.ActiveSelf = true;
        ClearThrownStateForManualShow();
        if (isNewHome || snapBackOnDrop) SnapToRecallParent();
        OnReactivated.Invoke();
    }

    public void ClearThrownStateForManualShow()
    {
        // A routine that is stopped midway leaves its flags set, for instance when the object is
        // disabled in flight. They would block later grabs, so they are cleared here.
        _isReturning = IsGrabbed = IsThrown = false;
        StopRoutine(_afterRelease);
        Freeze();
        Body?.UsesGravity = false;
        RestoreOriginalScale();
        SwitchSync(true);
    }

    public void RestoreOriginalScale()
    {
        if (IsSet(OriginalLocalScale)) Transform.LocalScale = OriginalLocalScale;
    }

    public void CaptureCurrentScaleAsOriginal() => OriginalLocalScale = Transform.LocalScale;

    public void EnableNetworkTransformSync() => SwitchSync(true);

    public void ForceDeactivate()
    {
        IsGrabbed = IsThrown = false;
        Freeze();
        SceneObject.ActiveSelf = false;
        OnDeactivated.Invoke();
    }

    protected override void OnCreated()
    {
        _startPose = TrackedPose.Of(Transform);
        _recallParent = _startParent = Transform.Parent;
        CaptureCurrentScaleAsOriginal();
        HookGrab();
    }

    protected override void OnEnabled() => HookGrab();

    protected override void OnDisabled() => StopRoutine(_afterRelease);

    protected override void OnDestroyed()
    {
        _hookedGrab?.SelectEntered.RemoveListener(OnXrGrab);
        _hookedGrab?.SelectExited.RemoveListener(OnXrRelease);
    }

    /// <summary>
    /// True above a length of about 0.01, since the square is compared. It keeps a scale that was
    /// never captured, or one shrunk to almost nothing, from being applied.
    /// </summary>
    private static bool IsSet(Vector3 value) => value.LengthSquared() > 0.0001f;

    private void HookGrab()
    {
        if (Find<GrabInteractable>() is not { } grab) return;
        grab.ThrowsOnRelease = true;
        grab.ThrowSmoothingSeconds = xrThrowSmoothingDuration;
        grab.ThrowVelocityScale = xrThrowVelocityScale;
        grab.ThrowAngularVelocityScale = xrThrowAngularVelocityScale;
        grab.GravityOnRelease = true;
        grab.KeepsParent = false;
        // The settings above are written at each call, but listeners are added only when the
        // interactable is not the one hooked last. Otherwise creating and then enabling the tool
        // would hook it twice, and each release would be handled twice.
        if (_hookedGrab == grab) return;
        _hookedGrab = grab;
        grab.SelectEntered.AddListener(OnXrGrab);
        grab.SelectExited.AddListener(OnXrRelease);
    }

    private void Release(Vector3 handVelocity, Vector3 handSpin)
    {
        // Cleared before the check below, so that a tool put away in the hand does not count as
        // held when it comes back.
        IsGrabbed = false;
        // A tool that is put away in the hand is let go too, but neither drops nor flies.
        if (!SceneObject.Active || !IsActive) return;
        Detach();
        StopRoutine(_afterRelease);
        _afterRelease = StartRoutine(DropOrThrow(handVelocity, handSpin));
    }

    private IEnumerator<Wait> DropOrThrow(Vector3 handVelocity, Vector3 handSpin)
    {
        // Until the grab's own throw has reached the body.
        yield return Wait.FixedStep;
        yield return Wait.Frame;
        // With the threshold at 1.5, a hand at 0.5 always drops the tool, as it is below 0.675. At
        // 0.8 the tool's own speed decides: 1.6 throws, 1.2 drops. From 1.5 up the hand alone is
        // enough.
        var (handSpeed, ownSpeed) = (handVelocity.Length(), Body?.Velocity.Length() ?? 0);
        if (handSpeed < throwSpeedThreshold && (handSpeed < SlowHandShare * throwSpeedThreshold || ownSpeed < throwSpeedThreshold))
        {
            Drop();
            yield break;
        }
        Throw(handVelocity * xrThrowVelocityScale, handSpin * xrThrowAngularVelocityScale);
        yield return Wait.Seconds(kinematicDelay);
        // The flight is cut off here, wherever the tool is, and it hangs still during the second
        // delay.
        Freeze();
        if (postThrowActionDelay > 0) yield return Wait.Seconds(postThrowActionDelay);
        if (postThrowAction == PostThrowAction.ReturnToStart) yield return Wait.For(GlideBack());
        EndThrow();
    }

    private void Drop()
    {
        Freeze();
        Body?.UsesGravity = false;
        if (snapBackOnDrop) SnapToRecallParent();
        SwitchSync(true);
        OnDropped.Invoke();
    }

    private void Throw(Vector3 velocity, Vector3 spin)
    {
        IsThrown = true;
        Detach();
        SwitchSync(false);
        if (Body is { } body)
        {
            body.IsKinematic = false;
            body.UsesGravity = true;
            body.Velocity = velocity;
            if (IsSet(spin)) body.AngularVelocity = spin;
        }
        OnThrown.Invoke(velocity);
    }

    private IEnumerator<Wait> GlideBack()
    {
        _isReturning = true;
        var from = TrackedPose.Of(Transform);
        // A returnDuration of 0 skips the loop, so nothing is divided by it and the tool jumps
        // straight to its start.
        for (var elapsed = 0f; elapsed < returnDuration;)
        {
            elapsed += Time.Delta;
            var share = Scalars.SmoothStep(Math.Min(elapsed / returnDuration, 1));
            Transform.Position = Vector3.Lerp(from.Position, _startPose.Position, share);
            Transform.WorldRotation = Rotation.Slerp(from.Rotation, _startPose.Rotation, share);
            yield return Wait.Frame;
        }
        Transform.SetPose(_startPose.Position, _startPose.Rotation);
        RestoreOriginalScale();
        Transform.SetParent(_startParent.OrNone());
        _isReturning = false;
    }

    private void EndThrow()
    {
        switch (postThrowAction)
        {
            case PostThrowAction.Deactivate:
                ForceDeactivate();
                break;
            case PostThrowAction.Destroy:
                OnDeactivated.Invoke();
                SceneObject.Destroy();
                break;
            default:
                IsThrown = false;
                SwitchSync(true);
                break;
        }
    }

    private void SnapToRecallParent()
    {
        // Falls back from the recall parent to the first parent. With neither, the tool stays
        // where it is.
        if ((_recallParent.OrNone() ?? _startParent.OrNone()) is not { } parent) return;
        Transform.SetParent(parent, keepWorldPose: false);
        Transform.LocalPosition = Vector3.Zero;
        Transform.LocalRotation = Quaternion.Identity;
        Transform.LocalScale = IsSet(OriginalLocalScale) ? OriginalLocalScale : Vector3.One;
    }

    private void Detach()
    {
        // Leaving a scaled parent may rewrite the local scale. Writing the old numbers back keeps
        // them: a scale of 1 under a parent of 2 is still 1 when the tool is free.
        var scale = Transform.LocalScale;
        if (Transform.Parent != null) Transform.SetParent(null);
        if (IsSet(scale)) Transform.LocalScale = scale;
    }

    private void Freeze()
    {
        if (Body is not { } body) return;
        body.Velocity = body.AngularVelocity = Vector3.Zero;
        body.IsKinematic = true;
    }

    private void SwitchSync(bool isOn)
    {
        // When the owner manages the NetworkTransform itself, calls from here change nothing,
        // EnableNetworkTransformSync included.
        if (ManageNetworkTransform) Find<NetworkTransform>()?.Enabled = isOn;
    }
}
