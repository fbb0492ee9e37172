/*
 * Runs the desktop side of one hold, from its creation in NetworkGrabbableObject.OnGrabStart until
 * End. ReadInput turns keys and wheel into a new distance, a new scale or a gizmo switched on or
 * off. ApplyGrabFollowTransform then places the thing before the camera, using the distance in
 * _place and the turn in _rotationOffset. End has to be called, since the gizmos are scene objects
 * of their own that would outlive the hold.
 */
using System.Numerics;
using Kovra.Engine;

/// <summary>One hold of a <see cref="NetworkGrabbableObject"/> at a desktop: its place before the eyes, its keys and its gizmos.</summary>
internal sealed class DesktopHold
{
    // A notch of the wheel counts a tenth. These make it a noticeable step.
    private const float WheelToDistance = 5;
    private const float WheelToScale = 3;

    private readonly NetworkGrabbableObject _thing;
    private readonly RotationGizmo? _rotationGizmo;
    private readonly ScaleGizmo? _scaleGizmo;
    private readonly HeldPlace _place;
    /// <summary>
    /// The thing's rotation as seen by the viewer. With both turned about the same axis, a viewer
    /// at 30 degrees and a thing at 50 give 20; when the viewer turns to 90, the thing goes to 110.
    /// </summary>
    private Quaternion _rotationOffset;

    public DesktopHold(NetworkGrabbableObject thing, Windows_InteractionSystem grabber)
    {
        _thing = thing;
        Grabber = grabber;
        _place = new HeldPlace(thing.Transform) { Distance = thing.initialGrabDistance };
        _rotationOffset = RotationSeenFrom(grabber.Transform);
        if (thing.canRotate) _rotationGizmo = MakeGizmo<RotationGizmo>();
        if (thing.canScale) _scaleGizmo = MakeGizmo<ScaleGizmo>();
    }

    public Windows_InteractionSystem Grabber { get; }

    public bool IsDragging => _rotationGizmo is { IsDragging: true } || _scaleGizmo is { IsDragging: true };
    public bool ShowsRotationGizmo => _rotationGizmo is { IsActive: true };
    public bool ShowsScaleGizmo => _scaleGizmo is { IsActive: true };

    private static float Wheel => Input.Axis(NamedInput.MouseWheel);
    private static bool WheelScales => Input.IsHeld(Key.LeftControl);

    public void ReadInput()
    {
        if (Grabber.characterController is { IsTabletVisible: true })
        {
            // Over its buttons, they would take the mouse.
            _rotationGizmo?.SetActive(false);
            // Nothing here brings a gizmo back when the tablet goes; that takes another key press,
            // through Toggle.
            _scaleGizmo?.SetActive(false);
            return;
        }
        // The letters of a note are no orders.
        if (WindowsInputGate.IsTypingInUI()) return;
        if (_thing.canChangeDistance) ChangeDistance();
        if (Input.WentDown(Config.rotateKey)) Toggle(_rotationGizmo, other: _scaleGizmo);
        if (Input.WentDown(Config.scaleGizmoKey)) Toggle(_scaleGizmo, other: _rotationGizmo);
        // Keys and wheel rest while the scale gizmo is shown, so that two inputs do not change the
        // scale together.
        if (_thing.canScale && !ShowsScaleGizmo) ChangeScale();
    }

    public void ApplyGrabFollowTransform()
    {
        var aim = GetGrabAimTransform();
        var isBeingTurned = _rotationGizmo is { IsDragging: true };
        // Read again during the drag, so that the thing keeps its new turn once the gizmo is
        // hidden.
        if (isBeingTurned) _rotationOffset = RotationSeenFrom(aim);
        // A rotation is passed on just when there is a rotation gizmo and it is hidden. With the
        // gizmo shown, or with canRotate false, the argument is null.
        _place.Follow(aim, isBeingTurned, _rotationGizmo is { IsActive: false } ? aim.WorldRotation * _rotationOffset : null);
    }

    public void End()
    {
        _rotationGizmo.OrNone()?.SceneObject.Destroy();
        _scaleGizmo.OrNone()?.SceneObject.Destroy();
    }

    private Transform GetGrabAimTransform() => Grabber.GetPlayerCamera()?.Transform ?? Grabber.Transform;

    private Quaternion RotationSeenFrom(Transform viewer) => Quaternion.Inverse(viewer.WorldRotation) * _thing.Transform.WorldRotation;

    private T MakeGizmo<T>() where T : HandleGizmo, new()
    {
        var gizmo = new SceneObject(typeof(T).Name).Add<T>();
        gizmo.SetTarget(_thing.Transform, Grabber.GetPlayerCamera());
        return gizmo;
    }

    private void Toggle(HandleGizmo? gizmo, HandleGizmo? other)
    {
        // Stops for a missing gizmo, which means the thing does not allow that change, and for one
        // in the middle of a drag.
        if (gizmo is not { IsDragging: false }) return;
        gizmo.SetActive(!gizmo.IsActive);
        gizmo.SetTarget(_thing.Transform, Grabber.GetPlayerCamera());
        if (!gizmo.IsActive) return;
        other?.SetActive(false);
        Grabber.UnlockCursorForGizmo();
    }

    private void ChangeDistance()
    {
        var keys = Input.IsHeld(Config.moveCloserKey) ? -1 : Input.IsHeld(Config.moveFartherKey) ? 1 : 0;
        var wheel = WheelScales ? 0 : Wheel * WheelToDistance;
        // Keys count by time and the wheel by notches, so only the keys are multiplied by
        // Time.Delta. At the default speed of 2, a held key moves 2 metres a second and a notch
        // 0.1 * 5 * 2 = 1 metre.
        var change = (keys * Time.Delta + wheel) * _thing.distanceChangeSpeed;
        if (change != 0) _place.Distance = Math.Clamp(_place.Distance + change, _thing.minDistance, _thing.maxDistance);
    }

    private void ChangeScale()
    {
        var keys = Input.IsHeld(Config.scaleUpKey) ? 1 : Input.IsHeld(Config.scaleDownKey) ? -1 : 0;
        var wheel = WheelScales ? Wheel * WheelToScale : 0;
        var change = (keys * Time.Delta + wheel) * _thing.scaleSpeed;
        if (change == 0) return;
        var scale = _thing.Transform.LocalScale;
        // A flat thing, or one that a gizmo has shrunk, may be past a limit already. It must not jump there.
        var (least, most) = (Vector3.Min(scale, new Vector3(_thing.minScale)), Vector3.Max(scale, new Vector3(_thing.maxScale)));
        // With minScale 0.5, a scale of (1, 0.1, 1) and a change of -0.15, the result is (0.85,
        // 0.1, 0.85): the flat side stays as it is.
        _thing.Transform.LocalScale = Vector3.Clamp(scale + new Vector3(change), least, most);
    }
}
