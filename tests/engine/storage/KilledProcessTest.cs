/*
 * Starts this same program as a second process that saves without end, kills it, and checks what
 * the folder then holds. LetWriteAndKill starts the writer and returns the last number it
 * reported; WriteUntilKilled is what the writer runs, chosen by an environment variable. The
 * writer saves Picture, then Number, then prints the number, and the checks rest on that order.
 */
using System.Diagnostics;
using System.Runtime.CompilerServices;
using Kovra.Engine;

namespace Kovra.Tests;

/// <summary>Kills a process in the middle of its writes, again and again on one folder.</summary>
public sealed class KilledProcessTest
{
    private const string Role = "KOVRA_TEST_WRITES_TO";
    /// <summary>
    /// Large enough that a kill has a good chance to fall into the middle of a write.
    /// </summary>
    private const int PictureBytes = 2_000_000;

    [Fact]
    public void What_was_saved_is_there_after_a_kill_at_any_moment()
    {
        var folder = Directory.CreateTempSubdirectory("kovra-kill-");
        try
        {
            var last = 0;
            for (var round = 0; round < 8; round++)
            {
                var reported = LetWriteAndKill(folder.FullName, lines: 3 + round % 4, afterMilliseconds: round % 5);
                // Disposed at the end of the round, since the next writer could not open a folder
                // still in use.
                using var data = DataFolder.Open(folder.FullName);
                var number = data.Saves.Load("Number", 0);
                // A number is printed after its save, so the disk may be ahead of the report but
                // not behind it.
                Assert.True(number >= reported && reported > last, $"{reported} was reported as saved, {number} is there; {last} before.");
                var picture = data.Saves.Load<Picture>("Picture")!;
                // The picture is saved first, so a kill between both saves leaves it one ahead.
                Assert.InRange(picture.number, number, number + 1);
                Assert.Equal(PictureBytes, picture.bytes.Length);
                // The bytes of a picture are all alike, so a mixture of two would show.
                Assert.Equal(-1, picture.bytes.AsSpan().IndexOfAnyExcept((byte)picture.number));
                Assert.Equal("kept", data.Saves.Load("Never written again", ""));
                last = number;
            }
            Assert.Empty(folder.GetFiles("*damaged*"));
        }
        finally { folder.Delete(recursive: true); }
    }

    private static int LetWriteAndKill(string folder, int lines, int afterMilliseconds)
    {
        var start = new ProcessStartInfo(Environment.ProcessPath!) { RedirectStandardOutput = true };
        start.Environment[Role] = folder;
        using var writer = Process.Start(start)!;
        var reported = 0;
        for (var i = 0; i < lines; i++) reported = int.Parse(writer.StandardOutput.ReadLine()!);
        Thread.Sleep(afterMilliseconds); // Not to wait for anything, but to hit another moment in each round.
        writer.Kill();
        writer.WaitForExit();
        while (writer.StandardOutput.ReadLine() is { } line) reported = int.TryParse(line, out var number) ? number : reported;
        return reported;
    }

    /// <summary>The other process is this program, too.</summary>
    [ModuleInitializer]
    internal static void WriteUntilKilled()
    {
        // A module initializer runs before the other code of its module, so with the variable set
        // the endless loop below takes the place of the test run.
        if (Environment.GetEnvironmentVariable(Role) is not { } folder) return;
        var saves = DataFolder.Open(folder).Saves;
        if (!saves.Exists("Never written again")) saves.Save("Never written again", "kept");
        for (var number = saves.Load("Number", 0) + 1; ; number++)
        {
            saves.Save("Picture", new Picture { number = number, bytes = Enumerable.Repeat((byte)number, PictureBytes).ToArray() });
            saves.Save("Number", number);
            Console.WriteLine(number);
        }
    }

    private sealed class Picture
    {
        public int number;
        public byte[] bytes = [];
    }
}
