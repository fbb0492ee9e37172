/*
 * Moves a head and two hands along a fixed path and times how long a BodySolver takes to follow.
 * Run builds one avatar in a world of its own and hands the same solver to Measure twice, first
 * standing and then with a seat. Each call replays the same motion, so the two printed lines
 * differ only by what the seat changes.
 */
using System.Diagnostics;
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Bench;

/// <summary>What it costs to pose the body of a headset from its head and hands, while all three move.</summary>
internal static class BodySolverBench
{
    /// <summary>
    /// A round is 2000 frames of 1/90 s, about 22 seconds of motion.
    /// </summary>
    private const int Frames = 2000, Rounds = 100;
    private const float Frame = 1 / 90f;

    public static void Run()
    {
        using var world = new World();
        var solver = Resources.Shipped.Load<Template>("HeadsetAvatar")!.Instantiate().Add<BodySolver>();
        solver.Head = new SceneObject("Head").Transform;
        solver.LeftHand = new SceneObject("Left").Transform;
        solver.RightHand = new SceneObject("Right").Transform;
        Measure(solver, "walking and crouching");
        // Set only after the first measurement, since the solver keeps it from then on.
        solver.SitPoint = new SceneObject("Seat").Transform;
        Measure(solver, "sitting");
    }

    /// <summary>The mean of the best round: other programs on the machine only ever add to it.</summary>
    private static void Measure(BodySolver solver, string doing)
    {
        // The time is the best of all rounds, but the bytes are overwritten each round. What is
        // printed belongs to the last one, when one-time allocations are over.
        var (best, bytes) = (double.MaxValue, 0L);
        for (var round = 0; round < Rounds; round++)
        {
            var (start, allocated) = (Stopwatch.GetTimestamp(), GC.GetAllocatedBytesForCurrentThread());
            for (var frame = 0; frame < Frames; frame++)
            {
                var (sine, cosine) = MathF.SinCos(frame * Frame);
                var head = solver.Head!;
                // The head's height swings between 1.2 and 1.6, while it nods by 30 degrees and
                // turns by 90 either way.
                head.SetPose(new Vector3(sine, 1.4f + 0.2f * cosine, cosine), Rotation.FromAngles(30 * sine, 90 * cosine, 0));
                // The hands are placed in the head's own space, so they follow its turns and stay
                // within a plausible reach.
                solver.LeftHand!.SetPose(head.ToWorldPoint(new(-0.2f, -0.4f * sine, 0.3f)), head.WorldRotation);
                solver.RightHand!.SetPose(head.ToWorldPoint(new(0.3f * cosine, -0.4f, 0.4f)), head.WorldRotation);
                solver.Solve(Frame);
            }
            best = Math.Min(best, Stopwatch.GetElapsedTime(start).TotalMicroseconds / Frames);
            bytes = GC.GetAllocatedBytesForCurrentThread() - allocated;
        }
        Console.WriteLine($"{doing,-22} {best,5:F1} µs a solving, {bytes} bytes in {Frames} of them");
    }
}
