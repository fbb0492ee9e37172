/*
 * Times World.Step at a fixed sixtieth of a second, first in a world without scripts and then with
 * one script at a time. Measure makes a new world for each case; Load puts the script into a
 * temporary folder and steps the world until the script engine has loaded, so loading is not
 * timed. Run takes the bare time first, because Report subtracts it from each later time. Garbage
 * is printed as measured, with nothing subtracted.
 */
using System.Diagnostics;
using Kovra.Engine;

namespace Kovra.Bench;

/// <summary>What a frame costs more with scripts than without.</summary>
internal static class ScriptsBench
{
    /// <summary>
    /// The objects are made while the script loads, so the timed frames only move them.
    /// </summary>
    private const string Movers = """
        local things = {}
        for i = 1, 1000 do things[i] = CreateEmpty("Mover") end
        function Update()
          local time = Time.time
          for i = 1, #things do things[i]:SetPos(i, Sin(time + i), 0) end
        end
        """;

    public static void Run()
    {
        var bare = Measure(null, frames: 20_000).Microseconds;
        Console.WriteLine($"A frame without scripts: {bare:F2} µs");
        Report("An empty Update (at most 2 µs)", Measure("function Update() end", frames: 20_000));
        // A round should stay short, so that many fit into the three seconds: 50 frames of 1,000
        // µs take 50 ms, about as long as 20,000 frames of 2 µs.
        Report("1,000 objects moved (at most 1,000 µs)", Measure(Movers, frames: 50));
        Report("A component's number read and written by name", Measure("""
            self:AddComp("Light")
            local lamp = self:GetComp("Light")
            function Update() lamp.intensity = 2 - lamp.intensity end
            """, frames: 20_000));

        void Report(string what, (double Microseconds, long Bytes) frame) =>
            Console.WriteLine($"{what}: {frame.Microseconds - bare:F2} µs more, {frame.Bytes} bytes of garbage");
    }

    /// <summary>Of one frame, in the fastest of many rounds.</summary>
    private static (double Microseconds, long Bytes) Measure(string? script, int frames)
    {
        var folder = Directory.CreateTempSubdirectory("kovra-bench-");
        using var world = new World(new LaunchSettings { ScriptFolder = folder.FullName });
        if (script != null) Load(world, folder.CreateSubdirectory("Stage").FullName, script);
        // Possible this early because Load returns only once the script is loaded.
        folder.Delete(recursive: true);

        var fastest = double.MaxValue;
        var least = long.MaxValue;
        // The time is looked at only between rounds, so at least one round runs, and the last one
        // is finished even past three seconds.
        for (var all = Stopwatch.StartNew(); all.Elapsed.TotalSeconds < 3;)
        {
            var allocated = GC.GetAllocatedBytesForCurrentThread();
            var start = Stopwatch.GetTimestamp();
            for (var i = 0; i < frames; i++) world.Step(1 / 60f);
            fastest = Math.Min(fastest, Stopwatch.GetElapsedTime(start).TotalMicroseconds / frames);
            // Counts this thread alone, and divides whole numbers: 19,999 bytes over 20,000 frames
            // give 0. The least garbage and the fastest time may come from different rounds.
            least = Math.Min(least, (GC.GetAllocatedBytesForCurrentThread() - allocated) / frames);
        }
        return (fastest, least);
    }

    private static void Load(World world, string folder, string script)
    {
        File.WriteAllText(Path.Combine(folder, "manifest.json"), """{ "scripts": ["bench.lua"] }""");
        File.WriteAllText(Path.Combine(folder, "bench.lua"), script);
        world.Scenes.LoadNow("Stage", _ => new SceneObject("Scripts").Add<LuaEngine>());
        while (!Search.First<LuaEngine>()!.isLoaded) world.Step(0.1f);
    }
}
