/*
 * Moves the head and hands of a simulated headset and works the controls in the hands. Each
 * command starts from the pose fed last, lets Changed replace the parts that were given, feeds the
 * result and waits some frames so that the world can react. Hands travel through Glide, at once or
 * over some seconds; the head jumps. Poses are relative to the play area, which is why Locate
 * converts the place of an object before it is used.
 */
using System.Numerics;

namespace Kovra.Engine;

/// <summary>Head and hands of the simulated headset. What a command leaves out stays as it is.</summary>
internal sealed class PilotHeadset(Pilot pilot)
{
    private sealed record HeadMove(float[]? Position, float[]? Rotation, string? LookAt);

    /// <summary>
    /// Touch wins over Position, and PointAt over Rotation, when both are given.
    /// </summary>
    private sealed record HandMove(
        float[]? Position, float[]? Rotation, string? Touch, string? PointAt, float? Trigger, float? Grip, bool? Primary, float[]? Stick,
        bool? Tracked, bool? Fingers, HandSide Side = HandSide.Right, float Seconds = 0);

    private sealed record RayClick(string Object, HandSide Side = HandSide.Right);

    /// <summary>
    /// Looked up anew at each use, so a command also fails when the headset stops being active
    /// while it runs.
    /// </summary>
    private Headset Headset => Headset.Of(pilot.World) is { IsActive: true } headset
        ? headset
        : throw new PilotException("No headset is worn. Start with KOVRA_DEVICE=Headset.");

    public static void AddTo(Pilot pilot)
    {
        var headset = new PilotHeadset(pilot);
        pilot.Add<HeadMove>("head", headset.MoveHead);
        pilot.Add<HandMove>("hand", headset.MoveHand);
        pilot.Add<RayClick>("rayClick", headset.Click);
    }

    private async Task<object?> MoveHead(HeadMove move)
    {
        Headset.Simulator.MoveHead(Changed(Headset.Head.FedPose, Point(move.Position), move.Rotation, move.LookAt));
        await Pilot.Frames(2);
        return null;
    }

    /// <summary>The buttons change when the hand has arrived. Only the grip opens while it still moves, which throws.</summary>
    private async Task<object?> MoveHand(HandMove move)
    {
        var hand = Headset[move.Side];
        // Stick and target are worked out before anything is fed, so a wrong argument leaves the
        // hand as it was.
        var stick = move.Stick == null ? hand.FedStick : new Vector2(Numbers(move.Stick, 2));
        var position = move.Touch == null ? Point(move.Position) : Locate(move.Touch);
        await Glide(hand, Changed(hand.FedPose, position, move.Rotation, move.PointAt), move.Seconds, move.Grip);
        hand.FedTrigger = move.Trigger ?? hand.FedTrigger;
        // Needed even though Glide got the grip: it only opens it, and only on a timed move.
        hand.FedGrip = move.Grip ?? hand.FedGrip;
        hand.FedPrimary = move.Primary ?? hand.FedPrimary;
        hand.FedStick = stick;
        hand.FedIsTracked = move.Tracked ?? hand.FedIsTracked;
        hand.Hand.FedIsTracked = move.Fingers ?? hand.Hand.FedIsTracked;
        await Pilot.Frames(3);
        return null;
    }

    private async Task<object?> Click(RayClick click)
    {
        var hand = Headset[click.Side];
        // A command that leaves the object out gives null here, whatever the declared type says.
        var target = click.Object ?? throw new PilotException("""Say what: "object" with a name.""");
        // The hand stays in its place and only turns. Glide waits a frame after turning, so the
        // ray points at the target before the trigger is pulled.
        await Glide(hand, Changed(hand.FedPose, null, null, target), 0);
        hand.FedTrigger = 1;
        await Pilot.Frames(2);
        hand.FedTrigger = 0;
        await Pilot.Frames(2);
        return null;
    }

    private async Task Glide(Controller hand, TrackedPose to, float seconds, float? grip = null)
    {
        var from = hand.FedPose;
        if (from == to) return;
        Headset.Simulator.LeaveHands();
        // Starts with one frame's time, so the first step already moves. With 0.5 s and frames of
        // 0.125 s the shares are 0.25, 0.5 and 0.75, and the line after the loop feeds the end
        // itself. With 0 s the loop is skipped, and nothing is divided by zero.
        for (var passed = pilot.World.Clock.UnscaledDelta; passed < seconds; passed += pilot.World.Clock.UnscaledDelta)
        {
            var share = passed / seconds;
            hand.FedPose = new TrackedPose(
                Vectors.Lerp(from.Position, to.Position, share), Rotation.Slerp(from.Rotation, to.Rotation, share));
            await Pilot.Frames(1);
        }
        hand.FedPose = to;
        // A grip left out is null, and the comparison is then false. This comes before the last
        // frame is awaited, so the hand opens in the same frame as its last step.
        if (seconds > 0 && grip < hand.FedGrip) hand.FedGrip = grip.Value;
        await Pilot.Frames(1);
    }

    private static TrackedPose Changed(TrackedPose pose, Vector3? position, float[]? angles, string? facing)
    {
        var place = position ?? pose.Position;
        // The direction is taken from the new place, not the old one, so a hand that moves and
        // points at once still points at the object when it arrives.
        if (facing != null) return new TrackedPose(place, Rotation.Looking(Locate(facing) - place));
        return new TrackedPose(place, Point(angles) is { } degrees ? Rotation.FromAngles(degrees) : pose.Rotation);
    }

    /// <summary>The middle of an object, in the play area.</summary>
    private static Vector3 Locate(string name)
    {
        var thing = PilotEyes.Find(name);
        if (!thing.Active) throw new PilotException($"{thing.Path} is not active.");
        var middle = thing.Find<Collider>()?.Bounds.Center ?? thing.Transform.Position;
        if (thing.Transform is RectTransform rect)
        {
            // Without this the rectangle could still have the size from before the latest change,
            // and its centre would be off.
            rect.LayOutNow();
            middle = rect.ToWorldPoint(new Vector3(rect.Rect.Center, 0));
        }
        return Search.First<PlayArea>()?.Transform.ToLocalPoint(middle) ?? throw new PilotException("The scene has no headset rig.");
    }

    private static Vector3? Point(float[]? numbers) => numbers == null ? null : new Vector3(Numbers(numbers, 3));

    /// <summary>
    /// The count has to match exactly: [1, 2] is refused as a position, and so is [1, 2, 3, 4],
    /// whose last number the vector would otherwise silently drop.
    /// </summary>
    private static float[] Numbers(float[] numbers, int count) =>
        numbers.Length == count ? numbers : throw new PilotException($"[{string.Join(", ", numbers)}] should be {count} numbers.");
}
