/*
 * Builds a walled room in a fresh world for each mix of boxes, people and floor, runs 1000 fixed
 * steps in it and prints one line of times and allocations. Box, Person and Hills fill the scene,
 * with Place spreading boxes and people over a grid. The time of a step covers the walkers' moves
 * as well as the world's own step, but not the toss before them.
 */
using System.Diagnostics;
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Bench;

/// <summary>What a physics step of a lively room costs on one core. A step lasts 20 ms; it should take less than 4.</summary>
internal static class PhysicsBench
{
    private const float Step = 0.02f;

    public static void Run()
    {
        Console.WriteLine("boxes  people  floor    per step  worst of 100  allocated");
        foreach (var (boxes, people, floor) in new[] { (200, 0, "plain"), (0, 50, "plain"), (200, 50, "plain"), (200, 50, "mesh") })
        {
            using var world = new World();
            if (floor == "mesh") Hills();
            else Box(new Vector3(0, -0.5f, 0), new Vector3(60, 1, 60));
            foreach (var side in new[] { -12, 12 })
            {
                Box(new Vector3(side, 2, 0), new Vector3(1, 6, 24));
                Box(new Vector3(0, 2, side), new Vector3(24, 6, 1));
            }

            // Tossed up again and again, so that none of them falls asleep.
            var tossed = Enumerable.Range(0, boxes).Select(i => Box(Place(i, 3), new Vector3(0.5f)).SceneObject.Add<RigidBody>()).ToArray();
            var walkers = Enumerable.Range(0, people).Select(i => Person(Place(i, 1))).ToArray();
            var times = new List<double>(capacity: 1000);
            var allocated = 0L;
            for (var step = 0; step < 1000; step++)
            {
                // One box per step: with 200 boxes each is tossed every 200 steps, or 4 s of
                // simulated time. Without boxes the remainder would divide by zero.
                if (boxes > 0) tossed[step % boxes].Velocity = new Vector3(step % 5 - 2, 6, step % 7 - 3);
                var before = GC.GetAllocatedBytesForCurrentThread();
                var start = Stopwatch.GetTimestamp();
                for (var i = 0; i < people; i++)
                    walkers[i].Move(Vector3.Transform(new Vector3(5, -6, 0), Rotation.FromAngles(0, i * 37 + step / 2, 0)) * Step);
                world.Step(Step);
                times.Add(Stopwatch.GetElapsedTime(start).TotalMilliseconds);
                if (step >= 500) allocated += GC.GetAllocatedBytesForCurrentThread() - before;
            }
            // The first 200 steps do not count. Of the other 800, sorted, index 400 is the median
            // and index 792 has only 7 after it.
            var sorted = times.Skip(200).Order().ToArray();
            Console.WriteLine($"{boxes,5}  {people,6}  {floor,-5}  {sorted[sorted.Length / 2],6:F2} ms  "
                + $"{sorted[sorted.Length * 99 / 100],9:F2} ms  {allocated / 500,7} bytes");
        }
    }

    /// <summary>
    /// The integer divisions give column, row and layer: number 170 at height 3 is column 5, row
    /// 11, layer 1, so (-3, 4, 5.4).
    /// </summary>
    private static Vector3 Place(int number, float height) =>
        new(number % 15 * 1.4f - 10, height + number / 150, number / 15 % 15 * 1.4f - 10);

    private static BoxCollider Box(Vector3 center, Vector3 size)
    {
        var thing = new SceneObject("Box");
        thing.Transform.Position = center;
        return thing.Add<BoxCollider>(box => box.Size = size);
    }

    private static CharacterController Person(Vector3 feet)
    {
        var thing = new SceneObject("Person");
        thing.Transform.Position = feet;
        return thing.Add<CharacterController>(person => (person.Center, person.Radius) = (Vector3.UnitY, 0.35f));
    }

    /// <summary>Gentle ground of 20,000 faces.</summary>
    private static void Hills()
    {
        // 100 squares a side need 101 points, so the next row begins side + 1 further on. The
        // square at x = 2, z = 1 has a = 103 and the faces 103, 204, 104 and 104, 204, 205.
        const int side = 100;
        var mesh = new Mesh
        {
            Positions = [.. from z in Enumerable.Range(0, side + 1) from x in Enumerable.Range(0, side + 1)
                select new Vector3(x * 0.3f - 15, 0.3f * MathF.Sin(x * 0.2f) * MathF.Cos(z * 0.2f), z * 0.3f - 15)],
            Triangles = [[.. from z in Enumerable.Range(0, side) from x in Enumerable.Range(0, side) let a = z * (side + 1) + x
                from i in (int[])[a, a + side + 1, a + 1, a + 1, a + side + 1, a + side + 2] select i]],
        };
        new SceneObject("Hills").Add<MeshCollider>(hills => hills.Mesh = mesh);
    }
}
