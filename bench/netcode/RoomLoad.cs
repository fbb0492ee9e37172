using System.Diagnostics;

namespace Kovra.Bench;

/// <summary>
/// A room full of people who never stand still, on this machine: the server in this process, its clients in others. Where
/// two poses of one person meet in a tick, the whole layer sends on only the newer one.
/// </summary>
sealed class RoomLoad(IRoom room, int people, int speakers, Line line)
{
    // As a room server steps. It sends poses and values with every second step, and voice with each.
    private const int TicksPerSecond = 60;
    private const int Processes = 4;

    private const string Heading = "           line    people  speaking  server CPU  memory  to each client  delay p50     p99"
        + "  poses skipped  words lost  ticks  allocating  longest queue";

    private readonly Stopwatch _clock = Stopwatch.StartNew();
    private TimeSpan _lastTick;
    private int _ticks;
    private int _allocatingTicks;
    private TimeSpan _ticking;

    /// <summary>The shipped room server, with people who walk about in a real room.</summary>
    /// <param name="words">
    /// Nothing for the usual rooms, or how many people, how many of them speak, seconds, and perhaps "drawn".
    /// </param>
    public static void RunReal(string[] words)
    {
        (int, int, int, bool)[] rooms = words is [var many, var speaking, var length, .. var rest]
            ? [(int.Parse(many), int.Parse(speaking), int.Parse(length), rest is ["drawn"])]
            : [(50, 5, 10, false), (200, 20, 10, false), (200, 20, 10, true), (1000, 50, 10, false)];
        Console.WriteLine(Heading);
        foreach (var (people, speakers, seconds, isDrawn) in rooms)
        {
            using var room = new RealRoom(people, isDrawn);
            new RoomLoad(room, people, speakers, Line.Clean).Measure("real room", seconds);
        }
    }

    /// <param name="words">Nothing for the usual rooms, or how many people, how many of them speak, seconds, and perhaps a line.</param>
    public static void Run(string[] words)
    {
        (int, int, int, Line)[] rooms = words is [var many, var speaking, var length, .. var rest]
            ? [(int.Parse(many), int.Parse(speaking), int.Parse(length), Enum.Parse<Line>(rest.FirstOrDefault("Clean"), ignoreCase: true))]
            :
            [
                (200, 0, 10, Line.Clean),
                (200, 20, 10, Line.Clean),
                (200, 20, 10, Line.Lossy),
                (30, 20, 10, Line.Narrow),
                (500, 50, 10, Line.Clean),
            ];
        Console.WriteLine(Heading);
        foreach (var (people, speakers, seconds, line) in rooms)
        {
            if (line == Line.Clean)
                using (var bare = new BareRoom(people)) new RoomLoad(bare, people, speakers, line).Measure("transport", seconds);
            using var layered = new LayeredRoom(people);
            new RoomLoad(layered, people, speakers, line).Measure("all of it", seconds);
        }
    }

    private void Measure(string title, int length)
    {
        var crowds = Enumerable.Range(0, Processes).Select(StartCrowd).ToArray();
        try { Measure(title, length, crowds); }
        finally
        {
            foreach (var crowd in crowds) crowd.Kill();
        }
    }

    private void Measure(string title, int length, Process[] crowds)
    {
        RunUntil(() => room.People == people, seconds: 180);
        RunUntil(static () => false, seconds: 2);
        var welcome = room.Welcome(people);
        RunUntil(static () => false, seconds: 4);
        RequireEverybody("before the measurement");

        foreach (var crowd in crowds) crowd.StandardInput.WriteLine("measure");
        var processor = room.ProcessorTime;
        var begun = _clock.Elapsed;
        var frames = room.Frames;
        var ticks = _ticks;
        (_allocatingTicks, _ticking) = (0, default);
        RunUntil(static () => false, length);
        var seconds = (_clock.Elapsed - begun).TotalSeconds;
        processor = room.ProcessorTime - processor;
        ticks = _ticks - ticks;
        var own = _ticking / ticks;
        frames = room.Frames - frames ?? ticks;
        var allocating = _allocatingTicks;
        var queue = room.LongestQueue;
        RequireEverybody("after the measurement");

        var all = Collect(crowds);
        Console.WriteLine(
            $"{title}  {line,-6}  {people,6}  {speakers,8}  {processor.TotalSeconds / seconds,10:F2}  {room.Memory >> 20,3} MB"
            + $"  {all.Bytes / seconds / people / 1000,9:F1} KB/s"
            + $"  {all.Delay(0.5),6:F0} ms {all.Delay(0.99),4:F0} ms  {all.Poses.MissedShare,13:P1}  {all.Words.MissedShare,10:P2}"
            + $"  {frames / seconds,5:F1}  {$"{allocating} of {ticks}",10}"
            + $"  {(queue is { } bytes ? $"{bytes / 1000.0:F1} KB" : "not known"),13}"
            + (room.IsWatched
                ? $"\n           a client among them: {own.TotalMilliseconds:F1} ms a frame, {Environment.WorkingSet >> 20} MB"
                    + $"\n           {welcome}"
                : ""));
    }

    private void RequireEverybody(string when)
    {
        if (room.People != people) throw new InvalidOperationException($"Only {room.People} of {people} were in the room {when}.");
    }

    private Process StartCrowd(int index)
    {
        var first = people * index / Processes;
        var count = people * (index + 1) / Processes - first;
        string[] arguments = ["people", room.Kind, $"{room.Port}", $"{first}", $"{count}", $"{people}", $"{speakers}", $"{(int)line}"];
        return Process.Start(
            new ProcessStartInfo(Environment.ProcessPath!, arguments) { RedirectStandardInput = true, RedirectStandardOutput = true })!;
    }

    private CrowdReport Collect(Process[] crowds)
    {
        var reports = Array.ConvertAll(crowds, crowd => crowd.StandardOutput.ReadLineAsync());
        foreach (var crowd in crowds) crowd.StandardInput.WriteLine("end");
        RunUntil(() => Array.TrueForAll(reports, static report => report.IsCompleted), seconds: 20);
        if (!Array.TrueForAll(reports, static report => report.IsCompleted)) throw new TimeoutException("A crowd gave no report.");
        return CrowdReport.Join([.. reports.Select(static report => CrowdReport.Read(report.Result))]);
    }

    private void RunUntil(Func<bool> condition, int seconds)
    {
        var interval = TimeSpan.FromSeconds(1.0 / TicksPerSecond);
        var due = _clock.Elapsed;
        for (var end = due + TimeSpan.FromSeconds(seconds); _clock.Elapsed < end && !condition(); _ticks++)
        {
            // From beginning to beginning: a room that is told less than has passed leaves out ticks, and seems cheap.
            var now = _clock.Elapsed;
            var allocated = GC.GetAllocatedBytesForCurrentThread();
            room.Tick((float)(now - _lastTick).TotalSeconds);
            _ticking += _clock.Elapsed - now;
            if (GC.GetAllocatedBytesForCurrentThread() > allocated) _allocatingTicks++;
            _lastTick = now;
            due += interval;
            if (due - _clock.Elapsed is { Ticks: > 0 } rest) Thread.Sleep(rest);
            else due = _clock.Elapsed;
        }
    }
}
