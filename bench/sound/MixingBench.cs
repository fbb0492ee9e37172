/*
 * Builds rooms with 4, 64 and 200 looping sources and times the sound work of each. Every round
 * steps the world by the length of one block and then mixes one block by hand, so that game time
 * and sound time advance together. The two timings are kept apart, and their medians are printed.
 */
using System.Diagnostics;
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Bench;

/// <summary>How much of one core the sound of a room takes, of which about half are people who talk.</summary>
internal static class MixingBench
{
    /// <summary>
    /// A mixer that needed this long for a block would fill a whole core, so a median divided by it
    /// is the share of a core.
    /// </summary>
    private const double BlockMilliseconds = 1000.0 * Sound.BlockFrames / Sound.Rate;

    public static void Run()
    {
        Console.WriteLine("sources  streamed  sound thread  main thread per frame");
        foreach (var (sources, streamed) in new[] { (4, 2), (64, 30), (200, 30) })
        {
            using var world = new World();
            var mixer = Sound.MixByHand();
            new SceneObject("Ear").Add<SoundListener>();
            for (var i = 0; i < sources; i++) AddSource(i, isStreamed: i < streamed);

            var block = new float[2 * Sound.BlockFrames];
            var (mixing, frames) = (new List<double>(), new List<double>());
            for (var i = 0; i < 2000; i++)
            {
                frames.Add(Milliseconds(() => world.Step((float)BlockMilliseconds / 1000)));
                mixing.Add(Milliseconds(() => mixer.Mix(block)));
            }
            Console.WriteLine($"{sources,7}  {streamed,8}  {Median(mixing) / BlockMilliseconds,8:P1} of a core  {Median(frames):F3} ms");
        }
    }

    private static void AddSource(int number, bool isStreamed)
    {
        var source = new SceneObject("Source").Add<SoundSource>();
        // Places lie on an 8 by 8 grid from -4 to 3 on both axes: number 13 gets x 1 and z -3.
        // From number 64 on they repeat.
        source.Transform.Position = new Vector3(number % 8 - 4, 0, number / 8 % 8 - 4);
        source.SpatialBlend = 1;
        source.Loop = true;
        var noise = Enumerable.Range(0, Sound.Rate).Select(_ => Random.Shared.NextSingle() * 0.1f).ToArray();
        // The streamed clip hands out the start of the same noise at each request, so a request
        // may not exceed the Sound.Rate samples that the array holds.
        source.Clip = isStreamed
            ? SoundClip.Streamed("Voice", Sound.Rate, 1, Sound.Rate, samples => noise.AsSpan(0, samples.Length).CopyTo(samples))
            : new SoundClip("Noise", noise, 1 + number % 2, 44_100);
        source.Play();
    }

    private static double Milliseconds(Action work)
    {
        var start = Stopwatch.GetTimestamp();
        work();
        return Stopwatch.GetElapsedTime(start).TotalMilliseconds;
    }

    // Other programs on the machine make some rounds slower, never faster: the middle one is fair.
    private static double Median(List<double> times) => times.Order().ElementAt(times.Count / 2);
}
