using System.Diagnostics;
using System.Net;
using Kovra.Netcode;

namespace Kovra.Bench;

/// <summary>
/// A room full of people who never stand still, on this machine: the server in this process, its clients in others. The
/// server passes on every pose and every spoken frame to everybody, and nothing else.
/// </summary>
sealed class RoomLoad(int people, int speakers, TimeSpan length)
{
    public const int TicksPerSecond = 30;
    private const int Processes = 4;

    private readonly ServerTransport _server = new() { BindAddress = IPAddress.Loopback };
    private readonly List<int> _connections = [];
    private readonly MessageWriter _words = new();
    private readonly MessageWriter _poses = new();
    private int _ticks;

    /// <param name="room">Nothing for the usual rooms, or how many people, how many of them speak, and seconds.</param>
    public static void Run(string[] room)
    {
        Console.WriteLine("people  speaking  server CPU   to each client   delay p50    p99    missed  ticks   allocated");
        if (room is [var people, var speakers, var seconds]) new RoomLoad(int.Parse(people), int.Parse(speakers), TimeSpan.FromSeconds(int.Parse(seconds))).Run();
        else foreach (var (many, speaking) in new[] { (200, 0), (500, 0), (500, 50), (1000, 0) }) new RoomLoad(many, speaking, TimeSpan.FromSeconds(10)).Run();
    }

    private void Run()
    {
        _server.Connected += _connections.Add;
        _server.Disconnected += (connection, _) => _connections.Remove(connection);
        _server.MessageReceived += Take;
        _server.Start(0, people);
        var crowds = Enumerable.Range(0, Processes).Select(StartCrowd).ToArray();

        RunUntil(() => _connections.Count == people, TimeSpan.FromSeconds(20));
        RunUntil(() => false, TimeSpan.FromSeconds(4));
        if (_connections.Count < people) Console.WriteLine($"Only {_connections.Count} of {people} connected.");
        foreach (var crowd in crowds) crowd.StandardInput.WriteLine("measure");
        var bytes = BytesSent;
        var allocated = GC.GetAllocatedBytesForCurrentThread();
        var processor = Process.GetCurrentProcess().TotalProcessorTime;
        var clock = Stopwatch.StartNew();
        _ticks = 0;
        RunUntil(() => false, length);
        var seconds = clock.Elapsed.TotalSeconds;
        processor = Process.GetCurrentProcess().TotalProcessorTime - processor;
        allocated = GC.GetAllocatedBytesForCurrentThread() - allocated;
        bytes = BytesSent - bytes;
        foreach (var crowd in crowds) crowd.StandardInput.WriteLine("end");

        var reports = new List<CrowdReport>();
        RunUntil(() =>
        {
            foreach (var crowd in crowds) if (crowd.HasExited && !reports.Exists(report => report.Process == crowd.Id)) reports.Add(CrowdReport.Read(crowd));
            return reports.Count == Processes;
        }, TimeSpan.FromSeconds(10));
        foreach (var crowd in crowds) if (!crowd.HasExited) crowd.Kill();
        _server.Dispose();

        var all = CrowdReport.Join(reports);
        Console.WriteLine($"{people,6}  {speakers,8}  {processor.TotalSeconds / seconds,10:F2}  {bytes / seconds / people / 1000,9:F1} KB/s  {all.Delay(0.5),8:F0} ms {all.Delay(0.99),4:F0} ms  {all.MissedShare,7:P2}  {_ticks / seconds,5:F1}  {allocated / seconds,7:F0} B/s");
    }

    private long BytesSent => _connections.Sum(connection => _server.QualityOf(connection).BytesSent);

    private Process StartCrowd(int index)
    {
        var first = people * index / Processes;
        var count = people * (index + 1) / Processes - first;
        var start = new ProcessStartInfo(Environment.ProcessPath!, ["crowd", $"{_server.Port}", $"{first}", $"{count}", $"{people}", $"{speakers}"])
        {
            RedirectStandardInput = true,
            RedirectStandardOutput = true,
        };
        return Process.Start(start)!;
    }

    private void RunUntil(Func<bool> condition, TimeSpan most)
    {
        var clock = Stopwatch.StartNew();
        for (var tick = 1; clock.Elapsed < most && !condition(); tick++)
        {
            _server.Receive();
            PassOn();
            _server.Flush();
            _ticks++;
            var rest = TimeSpan.FromSeconds((double)tick / TicksPerSecond) - clock.Elapsed;
            if (rest > TimeSpan.Zero) Thread.Sleep(rest);
            else tick = (int)(clock.Elapsed.TotalSeconds * TicksPerSecond);
        }
    }

    private void Take(int connection, ReadOnlySpan<byte> message, Channel channel)
    {
        (channel == Channel.Reliable ? _words : _poses).WriteRaw(message);
    }

    // Everything is written once and sent to all.
    private void PassOn()
    {
        for (var poses = _poses.Written; !poses.IsEmpty;)
        {
            var chunk = poses[..Math.Min(poses.Length, Pose.MostInOneMessage * Pose.Size)];
            foreach (var connection in _connections) _server.Send(connection, chunk, Channel.Unreliable);
            poses = poses[chunk.Length..];
        }
        _poses.Clear();
        if (_words.Length > 0) foreach (var connection in _connections) _server.Send(connection, _words.Written, Channel.Reliable);
        _words.Clear();
    }
}
