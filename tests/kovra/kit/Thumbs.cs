using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

/// <summary>What somebody with a phone does in a <see cref="TestRoom"/>, with nothing but touches.</summary>
public sealed class Thumbs(TestRoom room, Person person)
{
    private const int Left = 1, Right = 2;

    private Vector2 _right;

    private Vector2 Window => person.Input.WindowSize;

    /// <summary>Whether a button of the phone's controls is there to be pressed.</summary>
    public bool Sees(string button) => person.Do(() => person.Find<Button>(button).Rect.ScreenPoint != null);

    public string LabelOf(string button) => person.Find<Button>(button).SceneObject.FindInChildren<Label>(alsoInactive: true)!.Text;

    /// <summary>Taps it, and waits until everybody knows what came of it.</summary>
    public void Tap(string button)
    {
        Press(button);
        Lift();
        room.Seconds(0.5f);
    }

    /// <summary>The right thumb stays on it until <see cref="Lift"/>.</summary>
    public void Press(string button)
    {
        Assert.True(Sees(button), $"{button} is hidden.");
        Touch(Right, MiddleOf(person.Find<Button>(button)), TouchPhase.Began);
    }

    public void Lift() => Touch(Right, _right, TouchPhase.Ended);

    /// <summary>The left thumb tilts the joystick, to the right and forward, until <see cref="ReleaseStick"/>.</summary>
    public void PushStick(float right, float forward)
    {
        var stick = person.Find<Joystick>();
        var middle = MiddleOf(stick);
        Touch(Left, middle, TouchPhase.Began);
        Touch(Left, middle + new Vector2(right, forward) * stick.Range * stick.Canvas!.ScaleFactor, TouchPhase.Moved);
    }

    public void ReleaseStick() => Touch(Left, default, TouchPhase.Ended);

    /// <summary>Swipes until the look has turned by so many degrees: down and to the right.</summary>
    public void Turn(float pitch, float yaw)
    {
        const int Swipes = 10;
        var degreesPerPixel = ((Android_NetworkCharacterController)person.Player).cameraSensitivity / 60;
        for (var i = 0; i < Swipes; i++) Swipe(Window * new Vector2(0.7f, 0.6f), new Vector2(yaw, -pitch) / degreesPerPixel / Swipes);
    }

    /// <summary>With the right thumb, in pixels.</summary>
    public void Swipe(Vector2 from, Vector2 way)
    {
        Touch(Right, from, TouchPhase.Began);
        Touch(Right, from + way, TouchPhase.Moved);
        Lift();
    }

    private Vector2 MiddleOf(Graphic widget) => person.Do(() => widget.Rect.ScreenPoint)!.Value;

    private void Touch(int finger, Vector2 place, TouchPhase phase)
    {
        if (finger == Right) _right = place;
        person.Input.FeedTouch(finger, place, phase);
        room.Frames();
    }
}
