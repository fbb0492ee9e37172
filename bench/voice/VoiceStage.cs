/*
 * Starts the room server as a child process and steps the clients' worlds one after another on the
 * calling thread. The constructor brings up the server, Enter adds a world and steps until its
 * entry has ended, and Run or RunUntil moves all worlds on together; between these calls no world
 * is stepped. The line's loss and delay reach worlds through LaunchSettings and children through
 * environment variables.
 */
using System.Diagnostics;
using Kovra.Engine;
using Kovra.Launcher;
using Kovra.Netcode;

namespace Kovra.Bench;

/// <summary>The real room server in a process of its own, and real clients without a window in this one, at 60 frames a second.</summary>
internal sealed class VoiceStage : IDisposable
{
    private const int FramesPerSecond = 60;

    private readonly Servers _servers;
    private readonly string _folder;
    private readonly (int LossPercent, int DelayMs) _line;
    private readonly List<Child> _children = [];
    private readonly List<World> _worlds = [];
    private readonly Stopwatch _clock = Stopwatch.StartNew();
    private double _lastFrame;

    /// <param name="line">Between each client and the server, in each direction.</param>
    public VoiceStage(Servers servers, string folder, (int LossPercent, int DelayMs) line = default)
    {
        // Start reads these three fields, so they are set first; Port already has its number,
        // because property initializers run before this body.
        _servers = servers;
        _folder = Directory.CreateDirectory(Path.Combine(folder, $"{Port}")).FullName;
        _line = line;
        Start("room", Programs.RoomServer, $"{Port}", "100").Ask("""{"do": "wait", "seconds": 0.05}""");
    }

    public ushort Port { get; } = (ushort)Ports.FreeForRoom(0);

    /// <summary>Seconds on one clock for all threads.</summary>
    public double Now => _clock.Elapsed.TotalSeconds;

    /// <summary>What <see cref="Now"/> was when the worlds last read their clocks.</summary>
    public double FrameTime => _lastFrame;

    public Child Start(string name, string program, params string[] arguments)
    {
        var variables = new Dictionary<string, string>(_servers.Addresses)
        {
            ["KOVRA_NET_ADDRESS"] = "127.0.0.1",
            ["KOVRA_NET_LOSS"] = $"{_line.LossPercent}",
            ["KOVRA_NET_DELAY"] = $"{_line.DelayMs}",
            ["KOVRA_DATA_FOLDER"] = Path.Combine(_folder, name),
            ["KOVRA_MICROPHONES"] = "none",
            ["KOVRA_PILOT"] = "1",
        };
        _children.Add(new Child(name, _folder, Programs.Command(program, arguments, variables)));
        return _children[^1];
    }

    public World Enter(DemoPerson person)
    {
        var world = new World(new LaunchSettings
        {
            Display = DisplayKind.None,
            Sound = "none",
            Microphones = "none",
            DataFolder = Path.Combine(_folder, person.Name),
            Backend = _servers.Addresses["KOVRA_BACKEND"],
            NetLoss = _line.LossPercent,
            NetDelay = _line.DelayMs,
        });
        _worlds.Add(world);
        var entry = Bots.Enter(world, person, Port);
        // Completion only says that the attempt has ended. Whether it worked shows in LocalPlayer,
        // which is static and therefore read after world.Enter().
        RunUntil(() => entry.IsCompleted);
        world.Enter();
        return NetworkClient.LocalPlayer != null ? world : throw new InvalidOperationException($"{person.Name} did not get into the room.");
    }

    public void Run(double seconds)
    {
        var end = Now + seconds;
        RunUntil(() => Now >= end);
    }

    public void RunUntil(Func<bool> condition)
    {
        var (due, patience) = (Now, Now + 600);
        while (!condition())
        {
            if (Now > patience) throw new TimeoutException("The room did not fill.");
            var seconds = (float)(Now - _lastFrame);
            // Adding the rounded step, not the exact time, leaves what float lost to the next
            // frame, so the worlds' time does not drift from the clock.
            _lastFrame += seconds;
            foreach (var world in _worlds) world.Step(seconds);
            // A late frame moves the schedule: after 30 ms of work the next frame is due now, not
            // 13 ms ago, so no burst of frames follows.
            due = Math.Max(due + 1.0 / FramesPerSecond, Now);
            Thread.Sleep(TimeSpan.FromSeconds(Math.Max(due - Now, 0)));
        }
    }

    public void Dispose()
    {
        // The clients go first, while the server still runs; the children then end side by side.
        foreach (var world in _worlds) world.Dispose();
        Parallel.ForEach(_children, child => child.Dispose());
    }
}
