using System.Diagnostics;

namespace Kovra.Bench;

/// <summary>
/// A room full of people who never stand still, on this machine: the server in this process, its clients in others. Where
/// two poses of one person meet in a tick, the whole layer sends on only the newer one.
/// </summary>
sealed class RoomLoad(Func<int, IRoom> open, int people, int speakers, TimeSpan length)
{
    public const int TicksPerSecond = 30;
    private const int Processes = 4;

    private int _ticks;

    /// <param name="room">Nothing for the usual rooms, or how many people, how many of them speak, and seconds.</param>
    public static void Run(string[] room)
    {
        var rooms = room is [var people, var speakers, var seconds]
            ? [(int.Parse(people), int.Parse(speakers), int.Parse(seconds))]
            : new[] { (200, 0, 10), (500, 0, 10), (500, 50, 10), (1000, 0, 10) };
        Console.WriteLine("                     people  speaking  server CPU   to each client   delay p50    p99   poses skipped  words lost  ticks   allocated");
        foreach (var (many, speaking, length) in rooms)
        {
            Console.Write("the transport alone  ");
            new RoomLoad(static people => new BareRoom(people), many, speaking, TimeSpan.FromSeconds(length)).Run();
            Console.Write("the whole layer      ");
            new RoomLoad(static people => new LayeredRoom(people), many, speaking, TimeSpan.FromSeconds(length)).Run();
        }
    }

    private void Run()
    {
        using var room = open(people);
        var crowds = Enumerable.Range(0, Processes).Select(index => StartCrowd(room, index)).ToArray();

        RunUntil(room, () => room.People == people, TimeSpan.FromSeconds(20));
        RunUntil(room, () => false, TimeSpan.FromSeconds(4));
        if (room.People < people) Console.WriteLine($"Only {room.People} of {people} connected.");
        foreach (var crowd in crowds) crowd.StandardInput.WriteLine("measure");
        var bytes = room.BytesSent;
        var allocated = GC.GetAllocatedBytesForCurrentThread();
        var processor = Process.GetCurrentProcess().TotalProcessorTime;
        var clock = Stopwatch.StartNew();
        _ticks = 0;
        RunUntil(room, () => false, length);
        var seconds = clock.Elapsed.TotalSeconds;
        processor = Process.GetCurrentProcess().TotalProcessorTime - processor;
        allocated = GC.GetAllocatedBytesForCurrentThread() - allocated;
        bytes = room.BytesSent - bytes;
        foreach (var crowd in crowds) crowd.StandardInput.WriteLine("end");

        var reports = new List<CrowdReport>();
        RunUntil(room, () =>
        {
            foreach (var crowd in crowds) if (crowd.HasExited && !reports.Exists(report => report.Process == crowd.Id)) reports.Add(CrowdReport.Read(crowd));
            return reports.Count == Processes;
        }, TimeSpan.FromSeconds(10));
        foreach (var crowd in crowds) if (!crowd.HasExited) crowd.Kill();

        var all = CrowdReport.Join(reports);
        Console.WriteLine($"{people,6}  {speakers,8}  {processor.TotalSeconds / seconds,10:F2}  {bytes / seconds / people / 1000,9:F1} KB/s  {all.Delay(0.5),8:F0} ms {all.Delay(0.99),4:F0} ms  {all.Poses.MissedShare,13:P1}  {all.Words.MissedShare,10:P2}  {_ticks / seconds,5:F1}  {allocated / seconds,7:F0} B/s");
    }

    private Process StartCrowd(IRoom room, int index)
    {
        var first = people * index / Processes;
        var count = people * (index + 1) / Processes - first;
        var start = new ProcessStartInfo(Environment.ProcessPath!, ["crowd", room.Kind, $"{room.Port}", $"{first}", $"{count}", $"{people}", $"{speakers}"])
        {
            RedirectStandardInput = true,
            RedirectStandardOutput = true,
        };
        return Process.Start(start)!;
    }

    private void RunUntil(IRoom room, Func<bool> condition, TimeSpan most)
    {
        var clock = Stopwatch.StartNew();
        var last = TimeSpan.Zero;
        for (var tick = 1; clock.Elapsed < most && !condition(); tick++)
        {
            room.Tick((float)(clock.Elapsed - last).TotalSeconds);
            last = clock.Elapsed;
            _ticks++;
            var rest = TimeSpan.FromSeconds((double)tick / TicksPerSecond) - clock.Elapsed;
            if (rest > TimeSpan.Zero) Thread.Sleep(rest);
            else tick = (int)(clock.Elapsed.TotalSeconds * TicksPerSecond);
        }
    }
}
