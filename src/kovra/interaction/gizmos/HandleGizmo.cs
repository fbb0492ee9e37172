/*
 * Tracks which handle is hovered or dragged and leaves shape, picking and the effect of a drag to
 * the derived gizmo. Each Refresh draws the handles, follows the mouse or a finger, and recolours
 * last, so the highlight shows this frame's input. A drag starts when Pick returns a handle at a
 * press, passes through BeginDrag and ContinueDrag, and ends on release or when the gizmo is
 * hidden.
 */
using System.Numerics;
using Kovra.Engine;

/// <summary>A gizmo with handles that the mouse or one finger drags. Handles are numbered: 0 is none, 1 to 3 are the axes.</summary>
public abstract class HandleGizmo : Gizmo
{
    private const int LeftButton = 0;
    private const int NoTouch = -1;

    public Color colorX = new(1, 0.3f, 0.35f, 0.92f);
    public Color colorY = new(0.35f, 1, 0.45f, 0.92f);
    public Color colorZ = new(0.4f, 0.7f, 1, 0.92f);

    /// <summary>Of the handle that is pointed at or dragged.</summary>
    public Color colorActive = new(1, 0.95f, 0.3f, 1);

    private float _baseRadius;
    private int _hovered;
    private int _dragged;
    private bool _usesTouch;
    /// <summary>
    /// Says which finger owns the drag; it stays NoTouch while the mouse drags.
    /// </summary>
    private int _activeTouchId = NoTouch;

    public bool IsDragging => _dragged != 0;

    public void SetInputMode(bool useTouch) => _usesTouch = useTouch;

    public override void SetTarget(Transform? target, Camera? camera)
    {
        base.SetTarget(target, camera);
        // Measured here and not each frame, so a thing that is scaled while held keeps its
        // handles' base size until the target is set again.
        _baseRadius = GizmoSizeHelper.ComputeLocalBoundsRadius(target);
    }

    public override void SetActive(bool value)
    {
        base.SetActive(value);
        if (value) return;
        _hovered = 0;
        EndDrag();
    }

    protected static Vector3 LocalAxis(int handle) => handle switch
    {
        1 => Vector3.UnitX,
        2 => Vector3.UnitY,
        _ => Vector3.UnitZ,
    };

    protected abstract void Draw(Transform target);
    protected abstract void Recolor();

    /// <summary>The best handle at a place on the screen, or 0.</summary>
    protected abstract int Pick(Transform target, Camera camera, Vector2 pointer);
    /// <summary>
    /// Called once per drag, before the first ContinueDrag; what the drag is measured from must be
    /// stored here.
    /// </summary>
    protected abstract void BeginDrag(Transform target, Camera camera, int handle, Vector2 pointer);
    protected abstract void ContinueDrag(Transform target, int handle, Vector2 pointer);

    /// <summary>
    /// Needs a target, which Refresh guarantees. ClampRadius applies the screen's limit before min,
    /// so min wins when the two conflict.
    /// </summary>
    protected float Size(float multiplier, float min, float max) =>
        GizmoSizeHelper.ClampRadius(MathF.Max(_baseRadius * multiplier, 0.01f), Camera, Target!.Position, min, max);

    /// <summary>
    /// During a drag the dragged handle counts, even when the pointer has moved over another one.
    /// </summary>
    protected bool IsHighlighted(int handle) => handle == (IsDragging ? _dragged : _hovered);

    protected void PaintAxes(LineRenderer[] lines, float width, float activeWidth)
    {
        ReadOnlySpan<Color> colors = [colorX, colorY, colorZ];
        for (var i = 0; i < lines.Length; i++)
        {
            if (IsHighlighted(i + 1)) Paint(lines[i], colorActive, activeWidth, activeWidth);
            else Paint(lines[i], colors[i], width, width);
        }
    }

    protected sealed override void Refresh(Transform target)
    {
        Draw(target);
        // Without a camera the handles are still drawn and coloured, but input is not read.
        if (Camera is { } camera)
        {
            if (_usesTouch) FollowFinger(target, camera);
            else FollowMouse(target, camera);
        }
        Recolor();
    }

    private void FollowMouse(Transform target, Camera camera)
    {
        if (Input.MouseWentDown(LeftButton)) TryBeginDrag(target, camera, Input.MousePosition);
        if (IsDragging && Input.IsMouseHeld(LeftButton)) ContinueDrag(target, _dragged, Input.MousePosition);
        if (Input.MouseWentUp(LeftButton)) EndDrag();
        // Comes after the release, so the handle under the pointer is highlighted in the same
        // frame in which a drag ends.
        if (!IsDragging) _hovered = Pick(target, camera, Input.MousePosition);
    }

    private void FollowFinger(Transform target, Camera camera)
    {
        var touches = Input.Touches;
        for (var i = 0; i < touches.Count; i++)
        {
            var touch = touches[i];
            // Fingers that land during a drag are passed over, as is one that lands on no handle.
            if (!IsDragging && touch.Phase == TouchPhase.Began && TryBeginDrag(target, camera, touch.Position))
                _activeTouchId = touch.FingerId;
            if (touch.FingerId != _activeTouchId) continue;
            // A finger in its Began phase has just gone through BeginDrag, so it moves nothing
            // yet.
            if (touch.Phase is TouchPhase.Ended or TouchPhase.Canceled) EndDrag();
            else if (touch.Phase != TouchPhase.Began) ContinueDrag(target, _dragged, touch.Position);
            return;
        }
        // Reached when no touch in the list owns the drag; it frees a drag whose finger has
        // vanished without an end phase.
        EndDrag();
    }

    private bool TryBeginDrag(Transform target, Camera camera, Vector2 pointer)
    {
        var handle = Pick(target, camera, pointer);
        if (handle == 0) return false;
        _hovered = handle;
        _dragged = handle;
        BeginDrag(target, camera, handle, pointer);
        return true;
    }

    private void EndDrag()
    {
        _dragged = 0;
        _activeTouchId = NoTouch;
    }
}
