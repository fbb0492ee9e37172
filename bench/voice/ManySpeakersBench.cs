/*
 * Measures one client twice in the same crowded room, first while the others are silent and then
 * while they talk. Run enters the room, starts a second process for the speakers and waits until
 * they are dressed. Measure reads running totals before and after the given seconds and prints the
 * differences, so the first line is what the second is to be compared with.
 */
using System.Diagnostics;
using Kovra.Engine;
using Kovra.Launcher;

namespace Kovra.Bench;

/// <summary>What a client spends on a room in which everybody talks at once: the whole process, with its sound thread.</summary>
internal static class ManySpeakersBench
{
    private const string Words = "Good morning. Before we begin, let us go once round the table, so that everybody knows who is here.";

    public static void Run(Servers servers, string folder, int seconds, int speakers, bool isClass = false)
    {
        var speech = Path.Combine(folder, "speech.wav");
        Speech.Make(Words, speech);
        using var stage = new VoiceStage(servers, folder);
        var world = stage.Enter(DemoPerson.Mina);
        Sound.Open();
        var talkers = stage.Start("talkers", Programs.Bench, "talkers", $"{speakers}", $"{stage.Port}", speech, $"{isClass}");
        // More than the number of speakers, because this client's own player is among those found.
        stage.RunUntil(() => Search.All<NetworkBasePlayer>().Count(FullRoomBench.IsDressed) > speakers);

        Console.WriteLine("speakers heard   words lost   client CPU   garbage   collections   longest pause   longest frame   gaps");
        Measure(stage, world, seconds);
        // The talkers stay silent until they read a line, so the silent measurement has to come
        // first.
        talkers.Ask("speak");
        Measure(stage, world, seconds);
    }

    private static void Measure(VoiceStage stage, World world, int seconds)
    {
        stage.Run(5); // Until the last of the code is compiled.
        var voices = Search.All<NetworkVoiceChat>();
        var frame = new Stopwatch();
        var paused = GC.GetTotalPauseDuration();
        double longestPause = 0, longestFrame = 0;
        // The lowest order comes first in Receive and the highest last in Draw, so the stopwatch
        // covers the work of all the handlers between them.
        using var begin = world.On(FrameStep.Receive, frame.Restart, order: int.MinValue);
        using var end = world.On(FrameStep.Draw, () =>
        {
            longestFrame = Math.Max(longestFrame, frame.Elapsed.TotalMilliseconds);
            // The runtime gives only a running total. The difference is taken once a frame, so two
            // pauses within one frame count as one long one.
            longestPause = Math.Max(longestPause, (GC.GetTotalPauseDuration() - paused).TotalMilliseconds);
            paused = GC.GetTotalPauseDuration();
        }, order: int.MaxValue);

        var before = voices.ToDictionary(voice => voice, voice => voice.PacketsReceived);
        var gaps = voices.Sum(voice => voice.Underruns);
        var processor = Environment.CpuUsage.TotalTime;
        var bytes = GC.GetTotalAllocatedBytes();
        var collections = GC.CollectionCount(0);
        stage.Run(seconds);
        // At 50 packets a second, 1470 packets in 30 s are a share of 0.98, or 2 % lost. Voices
        // that sent nothing are left out, and the line shows the worst of the others; if nobody
        // was heard, the 1 put in their place gives a loss of 0.
        var heard = voices.ConvertAll(voice => (voice.PacketsReceived - before[voice]) / 50.0 / seconds).FindAll(share => share > 0);
        Console.WriteLine($"{heard.Count,14}  {1 - heard.DefaultIfEmpty(1).Min(),11:P1}"
            + $"  {(Environment.CpuUsage.TotalTime - processor).TotalSeconds / seconds,11:P1}"
            + $"  {(GC.GetTotalAllocatedBytes() - bytes) / 1e6 / seconds,3:F0} MB/s  {GC.CollectionCount(0) - collections,12}"
            + $"  {longestPause,11:F1} ms  {longestFrame,11:F1} ms  {voices.Sum(voice => voice.Underruns) - gaps,5}");
    }
}
