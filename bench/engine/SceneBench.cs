using System.Diagnostics;
using Kovra.Engine;

namespace Kovra.Bench;

/// <summary>What the loop and the searches cost beside the work itself, in numbers that hold on a busy machine.</summary>
internal static class SceneBench
{
    private const int Objects = 10_000;

    public static void Run()
    {
        CompareTicks();
        CompareSearches();
        CountGarbage();
    }

    private static void CompareTicks()
    {
        using var world = new World();
        Fill(world, Objects);
        var bareThings = new Counter[Objects];
        for (var i = 0; i < Objects; i++) bareThings[i] = i % 2 == 0 ? new UpCounter() : new DownCounter();

        var bare = Fastest(() =>
        {
            foreach (var thing in bareThings) thing.Turn();
        });
        var frame = Fastest(() => world.Step(0.001f));
        Console.WriteLine($"{Objects:N0} ticking components: {frame / bare:F1} times a bare loop over as many virtual calls (at most 3; "
            + $"{frame:F0} and {bare:F0} µs)");
    }

    private static void CompareSearches()
    {
        var times = new Dictionary<int, double>();
        foreach (var count in new[] { 100, Objects, 100, Objects }) // The first round only warms up.
        {
            using var world = new World();
            Fill(world, count);
            new SceneObject("Door").Add<Door>();
            times[count] = Fastest(() =>
            {
                for (var i = 0; i < 1000; i++) _ = Search.First<Door>() ?? throw new InvalidOperationException("The door is gone.");
            });
        }
        Console.WriteLine($"Finding by type among {Objects:N0} objects: "
            + $"{times[Objects] / times[100]:F1} times as long as among 100 ({times[Objects]:F0} ns each)");
    }

    private static void CountGarbage()
    {
        using var world = new World();
        Fill(world, Objects);
        for (var i = 0; i < 100; i++) world.Step(0.02f);
        var before = GC.GetAllocatedBytesForCurrentThread();
        for (var i = 0; i < 100; i++) world.Step(0.02f);
        Console.WriteLine($"Allocated in 100 steady frames: {GC.GetAllocatedBytesForCurrentThread() - before} bytes (none)");
    }

    private static void Fill(World world, int count) => world.MakeTogether(() =>
    {
        for (var i = 0; i < count; i++)
        {
            var thing = new SceneObject("Thing");
            if (i % 2 == 0) thing.Add<Spinner>();
            else thing.Add<Blinker>();
        }
    });

    /// <summary>Microseconds of the best of many rounds: other programs on the machine only ever add to them.</summary>
    private static double Fastest(Action work)
    {
        var best = double.MaxValue;
        for (var i = 0; i < 2000; i++)
        {
            var start = Stopwatch.GetTimestamp();
            work();
            best = Math.Min(best, Stopwatch.GetElapsedTime(start).TotalMicroseconds);
        }
        return best;
    }

    private abstract class Counter
    {
        private protected int Turns;
        public abstract void Turn();
    }

    private sealed class UpCounter : Counter
    {
        public override void Turn() => Turns++;
    }

    private sealed class DownCounter : Counter
    {
        public override void Turn() => Turns--;
    }

    private sealed class Spinner : Component
    {
        private int _turns;
        protected override void Tick() => _turns++;
    }

    private sealed class Blinker : Component
    {
        private int _turns;
        protected override void Tick() => _turns--;
    }

    private sealed class Door : Component;
}
