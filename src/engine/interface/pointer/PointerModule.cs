using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// Tells the event system on the same object where its pointers are. Exchange them to change what works the interface:
/// <see cref="ScreenPointers"/> for mouse and fingers, another for the rays of a headset.
/// </summary>
[Requires(typeof(EventSystem))]
public abstract class PointerModule : Behaviour
{
    /// <summary>Called once a frame, before anything else ticks.</summary>
    protected internal abstract void Feed(EventSystem events);
}

/// <summary>One pointer as it is in this frame.</summary>
public readonly record struct PointerState(int Id)
{
    public Vector2 ScreenPosition { get; init; }

    /// <summary>Set for a pointer that does not point at the screen.</summary>
    public Ray? Ray { get; init; }

    /// <summary>Metres along the ray until something solid stops it.</summary>
    public float? Reach { get; init; }
    public bool WentDown { get; init; }
    public bool WentUp { get; init; }
    public Vector2 Scroll { get; init; }

    /// <summary>The finger was lifted or the hand was lost: it is over nothing from now on.</summary>
    public bool IsGone { get; init; }

    /// <summary>The press ends without a click.</summary>
    public bool IsCancelled { get; init; }
}

/// <summary>Mouse and touch screen.</summary>
public sealed class ScreenPointers : PointerModule
{
    private bool _hasMouse;

    protected internal override void Feed(EventSystem events)
    {
        var input = SceneObject.World.Input;
        // By index: an enumerator would be garbage in every frame in which a thumb rests on the screen.
        for (var i = 0; i < input.Touches.Count; i++)
        {
            var touch = input.Touches[i];
            events.Point(new PointerState(touch.FingerId)
            {
                ScreenPosition = touch.Position,
                WentDown = touch.Phase == TouchPhase.Began,
                WentUp = touch.Phase is TouchPhase.Ended or TouchPhase.Canceled,
                IsCancelled = touch.Phase == TouchPhase.Canceled,
                IsGone = touch.Phase is TouchPhase.Ended or TouchPhase.Canceled,
            });
        }
        // A server, or a phone without a mouse, has nothing to look for under it.
        _hasMouse |= input.MousePosition != default || input.IsMouseHeld(0);
        if (!_hasMouse) return;
        events.Point(new PointerState(PointerEvent.Mouse)
        {
            ScreenPosition = input.MousePosition,
            WentDown = input.MouseWentDown(0),
            WentUp = input.MouseWentUp(0),
            Scroll = input.Wheel,
            // Without focus the release came from losing the window, not from the user.
            IsCancelled = !input.HasFocus,
        });
    }
}
