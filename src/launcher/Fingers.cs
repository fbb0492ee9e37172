using System.Numerics;

namespace Kovra.Launcher;

/// <summary>The steps of a visitor with a phone, made of nothing but touches.</summary>
public sealed class Fingers(Visitor visitor)
{
    public const string Player = "PhonePlayer";

    private const int LeftThumb = 1, RightThumb = 2;

    /// <summary>Pixels on the screen held sideways: a free place on its right half, and the way of the stick to full tilt.</summary>
    private static readonly Vector2 LookPad = new(560, 230);
    private const float StickRange = 56;

    public void Tap(string thing)
    {
        visitor.WaitFor(thing);
        visitor.Do("touch", new { @object = thing, finger = RightThumb });
    }

    /// <summary>Key by key, and so only what the first page of the keyboard has.</summary>
    public void Fill(string field, string text)
    {
        Tap(field);
        foreach (var sign in text) Tap($"Key {sign}");
    }

    /// <summary>The right thumb rests on a button meanwhile.</summary>
    public void Hold(string button, Action meanwhile)
    {
        visitor.Do("touch", new { @object = button, finger = RightThumb, phase = "Began" });
        meanwhile();
        visitor.Do("touch", new { @object = button, finger = RightThumb, phase = "Ended" });
    }

    /// <summary>The left thumb tilts the stick forward meanwhile, by 0 to 1.</summary>
    public void Walk(float tilt, Action meanwhile)
    {
        var place = visitor.Do("point", new { @object = "Joystick" })!;
        var tilted = new Vector2((float)place["x"]!, (float)place["y"]! + tilt * StickRange);
        Touch(LeftThumb, tilted, "Began");
        meanwhile();
        Touch(LeftThumb, tilted, "Ended");
    }

    /// <summary>One swipe that brings a place of the room nearer to the middle. Answers how many degrees it was off.</summary>
    public float SwipeTowards(Vector3 place)
    {
        const float DegreesPerPixel = 0.2f, LongestSwipe = 120;
        const string Eyes = $"{Player}/CameraHolder/Camera";
        var way = Vector3.Normalize(place - visitor.PlaceOf(Eyes));
        var look = visitor.Do("read", new { @object = Eyes, member = "Transform.Angles" })!;
        var right = MathF.IEEERemainder(float.RadiansToDegrees(MathF.Atan2(way.X, way.Z)) - (float)look["y"]!, 360);
        var up = MathF.IEEERemainder(float.RadiansToDegrees(MathF.Asin(way.Y)) + (float)look["x"]!, 360);
        var off = new Vector2(right, up);
        var end = LookPad + Vector2.Clamp(off / DegreesPerPixel, new Vector2(-LongestSwipe), new Vector2(LongestSwipe));
        Touch(RightThumb, LookPad, "Began");
        Touch(RightThumb, end, "Moved");
        Touch(RightThumb, end, "Ended");
        return off.Length();
    }

    public void LookAt(Vector3 place)
    {
        for (var swipes = 0; SwipeTowards(place) > 2; swipes++)
            if (swipes > 50) throw visitor.Process.Failure($"cannot turn towards {place}");
    }

    private void Touch(int finger, Vector2 place, string phase) => visitor.Do("touch", new { x = place.X, y = place.Y, finger, phase });
}
