/*
 * Fills a world with people whose chains of bones are moved by clips, and times single steps of
 * that world. Run makes two clips, shares them among 2, 30 and 200 people, and measures each crowd
 * twice: before a fade is started and during it. Clips and bones fit together by name alone, so
 * MakePerson and MakeClip must both use "Bone 0" to "Bone 64".
 */
using System.Diagnostics;
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Bench;

/// <summary>What it costs to move the bones of everybody in a room, on one core. A frame lasts 16 ms.</summary>
internal static class WalkersBench
{
    private const int Bones = 65;

    public static void Run()
    {
        var (walk, idle) = (MakeClip("Walk", 30), MakeClip("Idle", 10));
        foreach (var people in new[] { 2, 30, 200 })
        {
            using var world = new World();
            var players = new List<ClipPlayer>();
            for (var i = 0; i < people; i++) players.Add(MakePerson(walk, idle));
            var walking = FrameTime(world);
            // A fade of a million seconds lasts over eleven days. The 3000 steps of 0.01 s that
            // follow cover 30 seconds, so both clips stay in the blend throughout.
            foreach (var player in players) player.Play("Idle", fadeSeconds: 1e6f);
            Console.WriteLine($"{people,4} people of {Bones} bones: {walking,5:F0} µs a frame while they walk, "
                + $"{FrameTime(world),5:F0} µs while one clip fades into another");
        }
    }

    private static ClipPlayer MakePerson(AnimationClip walk, AnimationClip idle)
    {
        var person = new SceneObject("Person");
        var bone = person.Transform;
        // Every eighth bone starts a new chain at the person and the others hang from the bone
        // before. 65 bones give eight chains of eight and a single one, number 64.
        for (var i = 0; i < Bones; i++) bone = new SceneObject($"Bone {i}", i % 8 == 0 ? person.Transform : bone).Transform;
        var player = person.Add<ClipPlayer>();
        // The clips last one second and are stepped for much longer, so both have to loop.
        player.Add(walk).Loop = player.Add(idle).Loop = true;
        return player;
    }

    private static AnimationClip MakeClip(string name, float degrees)
    {
        // 31 keys at 30 a second run from 0 to exactly 1 s. The sine is at zero at both ends, so
        // the loop closes without a jump.
        float[] times = [.. Enumerable.Range(0, 31).Select(key => key / 30f)];
        Vector4[] turns = [.. times.Select(time => Rotation.FromAngles(MathF.Sin(time * MathF.Tau) * degrees, 0, 0).AsVector4())];
        // All tracks share the same two arrays, so a change to one array would move every bone.
        return new AnimationClip(
            name, [.. Enumerable.Range(0, Bones).Select(i => new AnimationTrack($"Bone {i}", Moves.Rotation, times, turns))]);
    }

    /// <summary>Microseconds of the best of many frames: other programs on the machine only ever add to them.</summary>
    private static double FrameTime(World world)
    {
        var best = double.MaxValue;
        for (var i = 0; i < 3000; i++)
        {
            var start = Stopwatch.GetTimestamp();
            world.Step(0.01f);
            best = Math.Min(best, Stopwatch.GetElapsedTime(start).TotalMicroseconds);
        }
        return best;
    }
}
