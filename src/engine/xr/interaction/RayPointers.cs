/*
 * Turns the free ray of each hand into one pointer for the event system. Each feed gathers the
 * rays anew, picks at most one for each hand and reports its trigger and stick. A hand that has
 * lost its ray is reported once more, as cancelled and gone.
 */
using System.Numerics;

namespace Kovra.Engine;

/// <summary>The rays of a headset's hands, for canvases in the world: the trigger presses and the stick scrolls.</summary>
public sealed class RayPointers : PointerModule
{
    /// <summary>
    /// At full stick; half a stick over 0.02 seconds scrolls 0.5 * 12 * 0.02 = 0.12 notches.
    /// </summary>
    private const float NotchesASecond = 12;

    private readonly List<RayInteractor> _rays = [];
    /// <summary>
    /// By hand side; null where the last feed found no ray, so that there is no pointer to take
    /// back.
    /// </summary>
    private readonly Ray?[] _lastRays = new Ray?[2];

    /// <summary>The number under which the event system knows a hand.</summary>
    public static int PointerOf(HandSide side) => PointerEvent.FirstRay + (int)side;

    protected internal override void Feed(EventSystem events)
    {
        _rays.Clear();
        Search.All(_rays);
        Feed(events, HandSide.Left);
        Feed(events, HandSide.Right);
    }

    private void Feed(EventSystem events, HandSide side)
    {
        var interactor = FindRay(side);
        var before = _lastRays[(int)side];
        // Stored before the early return, so that the farewell below goes out only once.
        _lastRays[(int)side] = interactor?.Ray;
        if (interactor == null)
        {
            if (before == null) return;
            events.Point(new PointerState(PointerOf(side)) { Ray = before, WentUp = true, IsCancelled = true, IsGone = true });
            return;
        }
        var (world, device) = (SceneObject.World, interactor.Hand!.Device);
        events.Point(new PointerState(PointerOf(side))
        {
            Ray = interactor.Ray,
            Reach = interactor.InterfaceReach,
            WentDown = device.Trigger.WentDown,
            WentUp = device.Trigger.WentUp,
            Scroll = new Vector2(0, device.Stick.Y * NotchesASecond * world.Clock.UnscaledDelta)
                + Headset.Of(world).Simulator.WheelOf(side),
        });
    }

    private RayInteractor? FindRay(HandSide side)
    {
        // The first match wins. A ray that is free to press has a tracked hand, so Hand is not
        // null here.
        foreach (var ray in _rays)
            if (ray.IsFreeToPress && ray.Hand!.Side == side) return ray;
        return null;
    }
}
