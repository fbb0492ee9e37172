using System.Numerics;

namespace Kovra.Engine;

/// <summary>Keys, mouse and fingers. All of it goes through the input of the world, as what comes from a window does.</summary>
internal sealed class PilotHands
{
    private readonly Pilot _pilot;
    private readonly InputState _input;

    private PilotHands(Pilot pilot) => (_pilot, _input) = (pilot, pilot.World.Input);

    private sealed record KeyName(string Key, float Seconds = 0);
    private sealed record Words(string Text);
    private sealed record Turn(float X = 0, float Y = 0);

    /// <summary>A named object, or pixels from the lower left corner.</summary>
    private record Place(string? Object, float? X, float? Y);
    private sealed record MousePress(string? Object, float? X, float? Y, int Button = 0) : Place(Object, X, Y);
    private sealed record FingerMove(string? Object, float? X, float? Y, TouchPhase? Phase, int Finger = 0) : Place(Object, X, Y);

    public static void AddTo(Pilot pilot)
    {
        var hands = new PilotHands(pilot);
        pilot.Add<KeyName>("press", name => hands.MoveKey(name.Key, true));
        pilot.Add<KeyName>("release", name => hands.MoveKey(name.Key, false));
        pilot.Add<KeyName>("tap", hands.Tap);
        pilot.Add<Words>("type", hands.Type);
        pilot.Add<Place>("point", hands.Point);
        pilot.Add<MousePress>("click", hands.Click);
        pilot.Add<MousePress>("mouseDown", press => hands.MoveButton(press, true));
        pilot.Add<MousePress>("mouseUp", press => hands.MoveButton(press, false));
        pilot.Add<Turn>("look", hands.Look);
        pilot.Add<Turn>("scroll", hands.Scroll);
        pilot.Add<FingerMove>("touch", hands.Touch);
    }

    private async Task<object?> MoveKey(string key, bool down)
    {
        _input.FeedKey(FindKey(key), down);
        await Pilot.Frames(2);
        return null;
    }

    /// <summary>Presses the key, holds it for some time, and lets it go.</summary>
    private async Task<object?> Tap(KeyName name)
    {
        _input.FeedKey(FindKey(name.Key), true);
        await Pilot.Frames(1);
        // This frame has the key down already. With another one too many, people on a slow machine walk twice as far.
        await _pilot.Seconds(name.Seconds - _pilot.World.Clock.Delta);
        return await MoveKey(name.Key, false);
    }

    private async Task<object?> Type(Words words)
    {
        _input.FeedText(words.Text);
        await Pilot.Frames(2);
        return null;
    }

    private async Task<object?> Point(Place place)
    {
        var point = Find(place);
        _input.FeedMouse(point, point - _input.MousePosition);
        await Pilot.Frames(2);
        return point;
    }

    private async Task<object?> Click(MousePress press)
    {
        await MoveButton(press, true);
        _input.FeedMouseButton(press.Button, false);
        await Pilot.Frames(2);
        return null;
    }

    /// <summary>The pointer arrives a frame before the press, as a hand's does: a button shows that it is hovered first.</summary>
    private async Task<object?> MoveButton(MousePress press, bool down)
    {
        if (press is not { Object: null, X: null, Y: null }) await Point(press);
        // A click brings a window to the front.
        _input.FeedFocus(true);
        _input.FeedMouseButton(press.Button, down);
        await Pilot.Frames(2);
        return null;
    }

    /// <summary>Movement alone, as with a locked cursor.</summary>
    private async Task<object?> Look(Turn turn)
    {
        _input.FeedMouse(_input.MousePosition, new Vector2(turn.X, turn.Y));
        await Pilot.Frames(2);
        return null;
    }

    private async Task<object?> Scroll(Turn notches)
    {
        _input.FeedWheel(new Vector2(notches.X, notches.Y));
        await Pilot.Frames(2);
        return null;
    }

    /// <summary>Without a phase, the finger comes down and leaves again.</summary>
    private async Task<object?> Touch(FingerMove move)
    {
        var point = Find(move);
        _input.FeedTouch(move.Finger, point, move.Phase ?? TouchPhase.Began);
        await Pilot.Frames(2);
        if (move.Phase != null) return null;
        _input.FeedTouch(move.Finger, point, TouchPhase.Ended);
        await Pilot.Frames(2);
        return null;
    }

    private static Key FindKey(string name)
    {
        if (name.Length == 1 && char.IsAsciiDigit(name[0])) name = $"Digit{name}";
        return Enum.TryParse<Key>(name, ignoreCase: true, out var key) && Enum.IsDefined(key)
            ? key
            : throw new PilotException($"There is no key \"{name}\".{NearestName.Hint(name, Enum.GetNames<Key>())}");
    }

    private static Vector2 Find(Place place)
    {
        if (place is { Object: null, X: { } x, Y: { } y }) return new Vector2(x, y);
        if (place.Object == null)
            throw new PilotException("""Say where: "object" with a name, or "x" and "y" in pixels from the lower left corner.""");
        var thing = PilotEyes.Find(place.Object);
        if (!thing.Active) throw new PilotException($"{thing.Path} is not active.");
        return thing.Find<IOnScreen>()?.ScreenPoint ?? FindInView(thing)
            ?? throw new PilotException($"{thing.Path} is nowhere on the screen.");
    }

    /// <summary>Where the user's eyes see a thing of the room, whatever may stand before it.</summary>
    private static Vector2? FindInView(SceneObject thing)
    {
        if (Camera.Main is not { } camera) return null;
        var seen = camera.ToScreen(thing.Find<Renderer>()?.Bounds.Center ?? thing.Transform.Position);
        var isInView = seen.Z > 0 && seen.X >= 0 && seen.Y >= 0 && seen.X < Screen.Current.Width && seen.Y < Screen.Current.Height;
        return isInView ? new Vector2(seen.X, seen.Y) : null;
    }
}
