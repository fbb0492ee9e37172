/*
 * Checks how log lines are made printable, dated, written to a file and queued. MakeVisible and
 * LineOf are tested on plain values, LogFile on real files in temporary places, and LogOutput also
 * through an ILogLines that the test can hold up. The tests call Flush before they look at what
 * was written, since lines may still be on their way after Add or Write.
 */
using System.Globalization;
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class LogTest
{
    [Fact]
    public void Text_from_outside_cannot_fake_a_line_or_steer_a_terminal() =>
        Assert.Equal("Guest \\u001b[2Jevil\\n12:00 ERROR gone \\u202e ✅ سلام\ttab",
            Log.MakeVisible("Guest \u001b[2Jevil\r\n12:00 ERROR gone \u202e ✅ سلام\ttab"));

    [Fact]
    public void The_trace_of_a_failure_stays_readable()
    {
        // Thrown for real, because an exception that was only created has no stack trace.
        var failure = Record.Exception(static void () => throw new InvalidOperationException("a\nb", new IOException("c")));
        var lines = Log.MakeVisible($"It failed. {failure}").Split('\n');
        // The line break inside the message is escaped, while those between trace lines are kept
        // and indented by four: the three spaces that .NET puts before "at" become seven.
        Assert.Equal("It failed. System.InvalidOperationException: a\\nb", lines[0]);
        Assert.Equal("     ---> System.IO.IOException: c", lines[1]);
        Assert.All(lines[2..], line => Assert.Matches("^       (at |--- End)", line));
    }

    [Fact]
    public void Lines_are_dated_alike_in_every_country()
    {
        var usual = CultureInfo.CurrentCulture;
        // This culture counts years by the Persian calendar, where the date below falls in 1404.
        CultureInfo.CurrentCulture = new CultureInfo("fa-IR");
        var when = new DateTime(2026, 3, 4, 5, 6, 7, 8);
        try { Assert.Equal("2026-03-04 05:06:07.008 ERROR gone", Log.LineOf(when, LogLevel.Error, "gone")); }
        finally { CultureInfo.CurrentCulture = usual; }
    }

    [Fact]
    public void A_full_file_makes_room_and_the_last_one_is_kept()
    {
        var folder = Directory.CreateTempSubdirectory("kovra-log-");
        try
        {
            var path = Path.Combine(folder.FullName, "log.txt");
            File.WriteAllText(path, "from the last run\n");
            var file = new LogFile(path, mostBytes: 100_000);
            // A line takes about 70 bytes, so 5000 make some 350,000 and fill the file more than
            // three times.
            for (var i = 0; i < 5000; i++) file.Write($"line {i} سلام {new string('.', 50)}");
            file.Flush();
            Assert.Equal(["log.previous.txt", "log.txt"], folder.GetFiles().Select(found => found.Name).Order());
            Assert.All(folder.GetFiles(), found => Assert.InRange(found.Length, 1000, 120_000));
            Assert.Contains("line 4999 سلام", File.ReadLines(path).Last());
        }
        finally { folder.Delete(recursive: true); }
    }

    [Fact]
    public void No_line_is_lost_when_a_full_file_cannot_be_moved()
    {
        var folder = Directory.CreateTempSubdirectory("kovra-log-");
        try
        {
            // A folder with the name of the old log blocks the move, so the file has to grow past
            // its 1000 bytes.
            folder.CreateSubdirectory("log.previous.txt");
            var path = Path.Combine(folder.FullName, "log.txt");
            var file = new LogFile(path, mostBytes: 1000);
            for (var i = 0; i < 500; i++) file.Write($"line {i}");
            file.Flush();
            Assert.Equal(Enumerable.Range(0, 500).Select(i => $"line {i}"), File.ReadLines(path));
        }
        finally { folder.Delete(recursive: true); }
    }

    [Fact]
    public void A_file_that_has_become_as_long_as_files_can_be_loses_lines_and_not_the_program()
    {
        Assert.SkipUnless(OperatingSystem.IsLinux(), "Only some systems can be told how long a file may become.");
        var path = Path.GetTempFileName();
        // The file already has the length that FullDisk allows, so the next byte cannot be
        // written.
        File.WriteAllBytes(path, new byte[1 << 20]);
        var output = new LogOutput("test", new LogFile(path));
        using (new FullDisk(bytes: 1 << 20))
        {
            output.Add("lost");
            output.Flush();
        }
        output.Add("kept");
        output.Flush();
        Assert.EndsWith("kept\n", File.ReadAllText(path));
        File.Delete(path);
    }

    [Fact]
    public void Nobody_waits_for_a_disk_that_hangs_and_lost_lines_are_counted()
    {
        var disk = new HangingDisk();
        var output = new LogOutput("test", disk);
        output.Add("first");
        // Waits until the writer has taken "first" and hangs. The queue is then empty, keeps
        // 10,000 of the 15,000 lines and counts the rest: 1 + 10,000 + 1 closing message = 10,002.
        disk.Asked.Wait();
        for (var i = 0; i < 15_000; i++) output.Add("line");
        disk.GoOn.Set();
        output.Flush();
        Assert.Equal(10_002, disk.Lines.Count);
        Assert.Equal("5000 further lines came too fast to be written.", disk.Lines[^1]);
    }

    private sealed class HangingDisk : ILogLines
    {
        public ManualResetEventSlim Asked { get; } = new();
        public ManualResetEventSlim GoOn { get; } = new();
        public List<string> Lines { get; } = [];

        public void Write(string line)
        {
            Asked.Set();
            GoOn.Wait();
            Lines.Add(line);
        }

        public void Flush() { }
    }
}
