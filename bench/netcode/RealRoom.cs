/*
 * Runs the room server as a child process beside a small local account service, and keeps one
 * whole client, the watcher, in this process. The constructor starts the service first, because
 * the server and every guest are given its address, then the server, and the watcher last. Counts
 * and frames are asked of the server as JSON, while Tick steps only the watcher. Welcome brings in
 * a second whole client for a while and times how long it takes to see everybody.
 */
using System.Diagnostics;
using System.Net;
using System.Text.Json.Nodes;
using Kovra.API.Models;
using Kovra.Engine;
using Kovra.Launcher;

namespace Kovra.Bench;

/// <summary>
/// The room server as it ships, in a process of its own and with a room in it. Everybody's token is good. This process is one more
/// guest, with a whole client.
/// </summary>
sealed class RealRoom : IRoom
{
    private const string Room = "Meadow";
    private const string CountPeople =
        """{"do": "read", "object": "RoomSession", "component": "SimpleNetworkManager", "member": "ConnectionCount"}""";
    private const string CountFrames = """{"do": "read", "object": "RoomSession", "member": "World.Clock.Frame"}""";

    private static readonly TimeSpan Patience = TimeSpan.FromSeconds(60), CatchingUp = TimeSpan.FromSeconds(2),
        Frame = TimeSpan.FromSeconds(1 / 60.0);

    private readonly DirectoryInfo _folder = Directory.CreateTempSubdirectory("kovra-bench-");
    private readonly HttpListener _accounts = new();
    private readonly Child _server;
    private readonly World _guest;
    private readonly Window? _window;
    private readonly string _backend;
    private readonly Stopwatch _sinceCount = new();
    private int _people;

    /// <param name="isDrawn">What the guest sees, at the quality "Low".</param>
    public RealRoom(int people, bool isDrawn)
    {
        _backend = $"http://127.0.0.1:{Ports.FreeForService(0)}";
        _accounts.Prefixes.Add($"{_backend}/");
        _accounts.Start();
        // Not awaited: it answers in the background for as long as the listener is open, and must
        // be running before the server or a guest asks.
        _ = Answer();
        Port = (ushort)Ports.FreeForRoom(0);
        var settings = new Dictionary<string, string> { ["KOVRA_BACKEND"] = _backend, ["KOVRA_ROOM"] = Room };
        // Two places more than the crowd needs, for the watcher and the latecomer: 200 people make
        // 202.
        _server = Bots.StartProcess("room", _folder.FullName, settings, Programs.RoomServer, [$"{Port}", $"{people + 2}"]);
        _server.Ask("""{"do": "wait", "seconds": 1}""");
        _guest = NewGuest("Watcher", isDrawn ? DisplayKind.Offscreen : DisplayKind.None);
        if (!isDrawn) return;
        _window = Window.Open(_guest, out var trouble) ?? throw new InvalidOperationException(trouble);
        MobileQualityManager.Apply(MobileQualityManager.Tier.Low);
    }

    public string Kind => "real";
    public ushort Port { get; }
    public int? LongestQueue => null;
    public TimeSpan ProcessorTime => _server.ProcessorTime;
    public long Memory => _server.Memory;
    public long? Frames => (long)JsonNode.Parse(_server.Ask(CountFrames))!["value"]!;
    public bool IsWatched => true;

    /// <summary>Asked for twice a second, since the server has other things to do.</summary>
    public int People
    {
        get
        {
            // The stopwatch is not running before the first call, so that one always asks; later
            // calls within 500 ms get the remembered count.
            if (_sinceCount is { IsRunning: true, ElapsedMilliseconds: < 500 }) return _people;
            _sinceCount.Restart();
            // Leaves out the watcher, so that the count can be compared with the size of the
            // crowd.
            return _people = (int)JsonNode.Parse(_server.Ask(CountPeople))!["value"]! - 1;
        }
    }

    public void Tick(float seconds)
    {
        _guest.Step(seconds);
        _window?.Show();
    }

    public string Welcome(int people)
    {
        // Leaves the room when this method returns, so the server carries no extra guest
        // afterwards.
        using var latecomer = NewGuest("Latecomer", DisplayKind.None);
        // Making it has held up the guest, who now catches up.
        var (clock, longest, last, seen) = (Stopwatch.StartNew(), TimeSpan.Zero, TimeSpan.Zero, 0);
        // Waits for the crowd, the watcher and the latecomer: with 200 people, 202 players. After
        // 62 seconds it gives up, and the text then tells the smaller number.
        while (seen < people + 2 && clock.Elapsed < CatchingUp + Patience)
        {
            var now = clock.Elapsed;
            var passed = (float)(now - last).TotalSeconds;
            Tick(passed);
            last = now;
            if (now < CatchingUp) continue;
            // Taken before the latecomer steps, so only the watcher's own frame is timed. Frames
            // of the first two seconds are left out by the line above.
            longest = TimeSpan.FromTicks(Math.Max(longest.Ticks, (clock.Elapsed - now).Ticks));
            latecomer.Step(passed);
            // Search.All names no world, and the count is reported as the latecomer's view, so it
            // follows directly on that world's step.
            seen = Search.All<NetworkBasePlayer>().Count;
            // Fills up to a sixtieth of a second: after 10 ms of work it sleeps 6.7 ms, and after
            // 20 ms not at all.
            if (now + Frame - clock.Elapsed is { Ticks: > 0 } rest) Thread.Sleep(rest);
        }
        return $"who enters now sees {seen - 1} others after {(clock.Elapsed - CatchingUp).TotalSeconds:F1} s; "
            + $"the longest frame of the client inside: {longest.TotalMilliseconds:F0} ms";
    }

    /// <summary>
    /// The window goes before the world it shows, and the folder last, since the server and the
    /// guests keep their data in it.
    /// </summary>
    public void Dispose()
    {
        _window?.Dispose();
        _guest.Dispose();
        _server.Dispose();
        _accounts.Close();
        _folder.Delete(recursive: true);
    }

    private World NewGuest(string name, DisplayKind display)
    {
        var world = new World(new LaunchSettings
        {
            Display = display,
            Sound = "none",
            Microphones = "none",
            Backend = _backend,
            Room = Room,
            DataFolder = Path.Combine(_folder.FullName, name),
        });
        ProgramStart.Prepare(world);
        RoomServerStart.Open(world);
        // User and address must be set before ConnectSessionClient. The token can be any text, as
        // Answer accepts all of them.
        ClientSessionManager.CurrentUser = new User { token = name, first_name = name };
        (ClientSessionManager.SceneIP, ClientSessionManager.ScenePort) = ("127.0.0.1", Port);
        MultiPlatformNetworkManager.singleton!.ConnectSessionClient();
        return world;
    }

    private async Task Answer()
    {
        while (_accounts.IsListening)
        {
            var context = await _accounts.GetContextAsync();
            // Only the path decides: a token question is told that it is valid, and every other
            // request gets the same guest user.
            var isQuestionForToken = context.Request.Url!.AbsolutePath.Contains("validateToken");
            context.Response.ContentType = "application/json";
            context.Response.Close(isQuestionForToken
                ? """{"status":200,"valid":true}"""u8.ToArray()
                : """{"status":200,"data":{"user":{"firstName":"Guest"}}}"""u8.ToArray(), willBlock: false);
        }
    }
}
