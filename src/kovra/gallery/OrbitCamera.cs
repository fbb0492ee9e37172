/*
 * Places its object on an orbit around a focus and lets it glide towards Goal, which others may
 * set at any time. Each LateTick first works the mouse into Goal, then moves the shown view a
 * share of the way there and sets the pose from it.
 */
using System.Numerics;
using Kovra.Engine;

/// <summary>A look at a point: from so many degrees around and above it, and so many metres away.</summary>
public readonly record struct OrbitView(Vector3 Focus, float Yaw, float Pitch, float Distance)
{
    /// <summary>
    /// Yaw is not a plain Lerp because angles repeat: 350 and 10 degrees lie 20 apart, not 340.
    /// </summary>
    public OrbitView Towards(OrbitView goal, float share) => new(
        Vector3.Lerp(Focus, goal.Focus, share),
        Yaw + Rotation.Difference(Yaw, goal.Yaw) * share,
        Scalars.Lerp(Pitch, goal.Pitch, share),
        Scalars.Lerp(Distance, goal.Distance, share));
}

/// <summary>Glides to a view. Dragging beside the widgets goes round its focus, and the wheel comes nearer.</summary>
public sealed class OrbitCamera : Behaviour
{
    private const float DegreesPerPixel = 0.25f, SteepestPitch = 80;
    private const float NearerPerNotch = 0.88f, Nearest = 1.2f, Farthest = 36;
    private const float GlideSeconds = 0.3f, DragSeconds = 0.05f;

    private OrbitView? _shown;
    private bool _isDragged;

    [NotInScenes] public OrbitView Goal { get; set; }

    protected override void LateTick()
    {
        FollowMouse();
        // With nothing shown yet, the first frame jumps straight to Goal. Unscaled time keeps the
        // glide going while the scene is paused.
        var view = _shown?.Towards(Goal, Scalars.SmoothingShare(Time.UnscaledDelta, _isDragged ? DragSeconds : GlideSeconds)) ?? Goal;
        var rotation = Rotation.FromAngles(view.Pitch, view.Yaw, 0);
        Transform.SetPose(view.Focus - Vector3.Transform(Vector3.UnitZ, rotation) * view.Distance, rotation);
        _shown = view;
    }

    private void FollowMouse()
    {
        var isFree = EventSystem.Current?.IsPointerOver() != true;
        // Read before _isDragged is renewed, so movement in the frame of the press does not count.
        var drag = _isDragged ? Input.MouseMovement * DegreesPerPixel : default;
        // Only a press beside the widgets begins a drag, which then lasts until release, even
        // across widgets.
        _isDragged = Input.MouseWentDown(0) ? isFree : _isDragged && Input.IsMouseHeld(0);
        Goal = Goal with
        {
            Yaw = Goal.Yaw + drag.X,
            Pitch = Math.Clamp(Goal.Pitch - drag.Y, 0, SteepestPitch),
            Distance = Math.Clamp(Goal.Distance * MathF.Pow(NearerPerNotch, isFree ? Input.Wheel.Y : 0), Nearest, Farthest),
        };
    }
}
