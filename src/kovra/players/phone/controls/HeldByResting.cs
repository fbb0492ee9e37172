using System.Numerics;
using Kovra.Engine;

/// <summary>
/// A long press, for a button in the room that has to be held, such as that of a character. A finger that rests on it holds it. One
/// that moves on at once turns the view, as it does beside the button. Mouse and rays hold it from the press on.
/// </summary>
[Order(BeforeCards), Requires(typeof(Button))]
public sealed class HeldByResting : Behaviour, IPressable
{
    private const int BeforeCards = -2;
    private const float SecondsOfRest = 0.15f;

    /// <summary>The share of the screen's height that a resting thumb may slip.</summary>
    private const float WidestSlip = 0.03f;

    private enum Press { None, Undecided, Held, Swipe }

    private Press _press;
    private (int Finger, Vector2 Place, double Time) _began;

    [NotInScenes] public bool IsHeld => _press == Press.Held;

    void IPressable.PointerPressed(PointerEvent pointer)
    {
        if (Find<Button>() is not { IsInteractable: true }) return;
        _press = pointer.PointerId is >= 0 and < PointerEvent.FirstRay ? Press.Undecided : Press.Held;
        _began = (pointer.PointerId, pointer.ScreenPosition, Time.UnscaledNow);
    }

    void IPressable.PointerReleased(PointerEvent pointer) { }

    protected override void Tick()
    {
        var isDown = Find<Button>() is { IsPressed: true };
        if (_press != Press.Undecided)
        {
            if (!isDown) _press = Press.None;
        }
        else if (HasMovedOn()) _press = Press.Swipe;
        // A tap holds it for a frame, so that the character can say that this was too short.
        else if (!isDown || Time.UnscaledNow - _began.Time > SecondsOfRest) _press = Press.Held;
    }

    protected override void OnDisabled() => _press = Press.None;

    private bool HasMovedOn()
    {
        var touches = Input.Touches;
        for (var i = 0; i < touches.Count; i++)
            if (touches[i].FingerId == _began.Finger)
                return Vector2.Distance(touches[i].Position, _began.Place) > WidestSlip * Screen.Current.Height;
        return false;
    }
}
