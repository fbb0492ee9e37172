using System.Diagnostics;
using System.Numerics;
using System.Text.RegularExpressions;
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
        var (mina, minasProgram) = Enter(stage, DemoPerson.Mina, MinasHertz);
        var (jonas, jonasProgram) = Enter(stage, DemoPerson.Jonas, JonasHertz);
        AssertHearsFromNowOn(mina, JonasHertz);
        AssertHearsFromNowOn(jonas, MinasHertz);

        var door = stage.Servers.Rooms.OfSpace(DemoSpace.Atrium);
        door.Open().Kill();
        Patience.Until(() => !door.IsOpen, "the server has gone");
        // They try for 15 seconds, in which a busy machine starts no server. So their time stands still meanwhile.
        Signal("STOP", minasProgram, jonasProgram);
        var server = door.Open();
        Signal("CONT", minasProgram, jonasProgram);
        // It writes on in the log of the first.
        Patience.Until(() => Regex.Count(server.LogText, @"\b2 in the room") == 2, "both are back");

        AssertHearsFromNowOn(mina, JonasHertz);
        AssertHearsFromNowOn(jonas, MinasHertz);
    }

    private static void Signal(string name, params Child[] programs)
    {
        if (OperatingSystem.IsWindows()) return;
        using var kill = Process.Start("sh", ["-c", $"kill -{name} {string.Join(' ', programs.Select(program => program.Id))}"]);
        kill.WaitForExit();
    }

    private static (SoundRecording Ears, Child Program) Enter(Rehearsal stage, DemoPerson person, int hertz)
    {
        var ears = new SoundRecording(Path.Combine(stage.Folder, $"{person.Name}.wav"));
        var visitor = stage.Open(person, ("KOVRA_DISPLAY", "None"), ("KOVRA_MICROPHONES", $"Headset={hertz}"), ("KOVRA_SOUND", ears.File));
        visitor.GoTo(DemoSpace.Atrium);
        return (ears, visitor.Process);
    }

    // A second of it in all, which is more than a jitter buffer keeps. Gaps are allowed: a busy machine makes them.
    private static void AssertHearsFromNowOn(SoundRecording ears, int hertz)
    {
        var start = ears.Frames;
        Patience.Until(() =>
            ears.From(start).Chunk(SoundRecording.Rate / BlocksPerSecond).Count(block => Amplitude(block, hertz) > 0.02) > BlocksPerSecond,
            $"{ears.File} holds {hertz} Hz");
    }

    private static double Amplitude(StereoFrame[] block, int hertz)
    {
        var sum = Complex.Zero;
        for (var i = 0; i < block.Length; i++)
            sum += Complex.FromPolarCoordinates(block[i].Left / 32768.0, Math.Tau * hertz * i / SoundRecording.Rate);
        return 2 * sum.Magnitude / block.Length;
    }
}
