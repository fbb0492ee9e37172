using System.Diagnostics;
using System.Numerics;
using Kovra.Launcher;

namespace Kovra.Tests;

/// <summary>Each of two real clients hums a tone of its own. Recordings and logs stay in .build/results/voice-after-crash.</summary>
public sealed class VoiceAfterCrashTest
{
    private const int MinasHertz = 400, JonasHertz = 700;
    private const int BlocksPerSecond = 50;

    [Fact]
    public void After_the_server_was_killed_both_hear_each_other_again_without_doing_anything()
    {
        using var stage = new Rehearsal(Path.Combine("results", "voice-after-crash"));
        var mina = Enter(stage, DemoPerson.Mina, MinasHertz);
        var jonas = Enter(stage, DemoPerson.Jonas, JonasHertz);
        AssertHearsFromNowOn(mina, JonasHertz);
        AssertHearsFromNowOn(jonas, MinasHertz);

        // The server that takes its place writes on in the same log.
        var server = stage.Servers.Rooms.OfSpace(DemoSpace.Atrium).Open();
        server.Kill();
        var before = server.LogText.Length;
        Eventually("both are back", () => server.LogText[before..].Contains("2 in the room"));

        AssertHearsFromNowOn(mina, JonasHertz);
        AssertHearsFromNowOn(jonas, MinasHertz);
    }

    private static SoundRecording Enter(Rehearsal stage, DemoPerson person, int hertz)
    {
        var ears = new SoundRecording(Path.Combine(stage.Folder, $"{person.Name}.wav"));
        var visitor = stage.Open(person, ("KOVRA_DISPLAY", "None"), ("KOVRA_MICROPHONES", $"Headset={hertz}"), ("KOVRA_SOUND", ears.File));
        visitor.GoTo(DemoSpace.Atrium);
        return ears;
    }

    // A second of it in all, which is more than a jitter buffer keeps. Gaps are allowed: a busy machine makes them.
    private static void AssertHearsFromNowOn(SoundRecording ears, int hertz)
    {
        var start = ears.Frames;
        Eventually($"{ears.File} holds {hertz} Hz", () =>
            ears.From(start).Chunk(SoundRecording.Rate / BlocksPerSecond).Count(block => Amplitude(block, hertz) > 0.02) > BlocksPerSecond);
    }

    private static double Amplitude(StereoFrame[] block, int hertz)
    {
        var sum = Complex.Zero;
        for (var i = 0; i < block.Length; i++)
            sum += Complex.FromPolarCoordinates(block[i].Left / 32768.0, Math.Tau * hertz * i / SoundRecording.Rate);
        return 2 * sum.Magnitude / block.Length;
    }

    private static void Eventually(string what, Func<bool> isSo)
    {
        for (var patience = Stopwatch.StartNew(); !isSo(); Thread.Sleep(250))
            Assert.True(patience.Elapsed.TotalSeconds < 120, $"It never came to this: {what}");
    }
}
