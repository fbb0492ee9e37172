using System.Diagnostics;
using Kovra.Engine;
using Kovra.Launcher;
using Kovra.Netcode;

namespace Kovra.Bench;

/// <summary>
/// What honest guests feel of a flood: the real room server, a <see cref="Flooder"/> in another process, and in this one six
/// guests on links of 8 Mbit/s and one on 500 kbit/s. An answer is the time from a command to the value that it set, back at its
/// sender.
/// </summary>
internal static class FloodBench
{
    private const int Guests = 6;
    private const int FramesPerSecond = 60;
    private const double BytesPerSecond = 1_000_000, FewBytesPerSecond = 500_000 / 8;

    // Many connections harm slowly: the guests first fall behind.
    private static readonly TimeSpan Length = TimeSpan.FromSeconds(8), LengthOfMany = TimeSpan.FromSeconds(25);

    /// <param name="word">Only the floods that have it in their name.</param>
    public static void Run(string word)
    {
        var folder = Directory.CreateTempSubdirectory("kovra-bench-");
        using (var servers = new Servers(folder.FullName, throwaway: true))
        {
            Console.WriteLine($"{"flood",-30}  answer p50     p99   worst  stayed in  on 500 kbit/s"
                + "  newcomer  server CPU  grew by  log grew by  closed");
            var number = 0;
            foreach (var kind in Flooder.Kinds.Keys.Where(kind => kind.Contains(word)))
                Measure(kind, servers.Addresses, Path.Combine(folder.FullName, $"{number++}"));
        }
        folder.Delete(recursive: true);
    }

    public static void EachFrame(Func<bool> goesOn, Action<float> step)
    {
        var clock = Stopwatch.StartNew();
        for (var last = TimeSpan.Zero; goesOn();)
        {
            var now = clock.Elapsed;
            step((float)(now - last).TotalSeconds);
            last = now;
            var rest = now + TimeSpan.FromSeconds(1.0 / FramesPerSecond) - clock.Elapsed;
            if (rest > TimeSpan.Zero) Thread.Sleep(rest);
        }
    }

    private static void Measure(string kind, IReadOnlyDictionary<string, string> addresses, string folder)
    {
        var port = (ushort)Ports.FreeForRoom(0);
        using var server = Start("room", Programs.RoomServer, $"{port}", "20");
        server.Ask("""{"do": "wait", "seconds": 0.05}""");
        var guests = new List<Guest>();
        for (var i = 0; i < Guests; i++) Enter(BytesPerSecond);
        var narrow = Enter(FewBytesPerSecond);
        StepFor(TimeSpan.FromSeconds(2)); // Until the last of the code is compiled.

        var memory = server.Memory;
        using var flooder = Start("flooder", Programs.Bench, "flooder", kind, $"{port}");
        var begun = Task.Run(flooder.ReadLine);
        EachFrame(() => !begun.IsCompleted, Step);
        var processor = server.ProcessorTime;
        var logSize = new FileInfo(server.LogFile).Length;
        foreach (var guest in guests) guest.Answers.Clear();
        var length = Flooder.SignIns.ContainsKey(kind) ? LengthOfMany : Length;
        StepFor(length);

        var answers = guests[..Guests].SelectMany(static guest => guest.Answers).Order().ToList();
        var median = answers[answers.Count / 2];
        var p99 = answers[answers.Count * 99 / 100];
        var cores = (server.ProcessorTime - processor) / length;
        var grown = (server.Memory - memory) / 1e6;
        var logged = (new FileInfo(server.LogFile).Length - logSize) / 1e3;
        var stayed = guests[..Guests].Count(static guest => guest.Losses == 0);
        var hasAnswers = narrow is { Losses: 0, Answers.Count: > 0 };
        var onNarrow = hasAnswers ? $"{narrow.Answers.Order().ElementAt(narrow.Answers.Count / 2):F0} ms" : "lost";
        var newcomer = Enter(BytesPerSecond).Losses == 0 ? "at once" : "failed";
        Console.WriteLine($"{kind,-30}  {median,7:F0} ms {p99,4:F0} ms {answers[^1],4:F0} ms"
            + $"  {$"{stayed} of {Guests}",9}  {onNarrow,13}  {newcomer,8}"
            + $"  {cores,10:F2}  {grown,4:F0} MB  {logged,8:F0} KB  {flooder.Ask(""),6}");
        foreach (var guest in guests) guest.Dispose();

        Guest Enter(double bytesPerSecond)
        {
            var settings = new LaunchSettings
            {
                Display = DisplayKind.None,
                Microphones = "none",
                DataFolder = Path.Combine(folder, $"guest-{guests.Count}"),
                Backend = addresses["KOVRA_BACKEND"],
            };
            var guest = new Guest(new World(settings), port, bytesPerSecond);
            guests.Add(guest);
            EachFrame(() => !guest.Entry.IsCompleted, Step);
            return guest;
        }

        void Step(float seconds) => guests.ForEach(guest => guest.Step(seconds));

        void StepFor(TimeSpan length)
        {
            var clock = Stopwatch.StartNew();
            EachFrame(() => clock.Elapsed < length, Step);
        }

        Child Start(string name, string program, params string[] arguments) =>
            Bots.StartProcess(name, folder, addresses, program, arguments);
    }

    /// <summary>Mutes itself and speaks again by turns, and notes how long each change takes to come back.</summary>
    private sealed class Guest : IDisposable
    {
        private readonly World _world;
        private readonly Stopwatch _asked = new();
        private bool _isMuted;

        public Guest(World world, ushort port, double bytesPerSecond)
        {
            _world = world;
            Entry = Bots.EnterAsNewcomer(world, DemoPerson.Jonas.Avatar, port);
            var manager = MultiPlatformNetworkManager.singleton!;
            manager.OnClientDisconnectAction += () => Losses++;
            manager.NewClientTransport = () => new ClientTransport(
                (address, own) => new NarrowPort(new UdpPort(address, own), bytesPerSecond), TimeProvider.System);
        }

        public Task Entry { get; }
        public int Losses { get; private set; }

        /// <summary>In milliseconds.</summary>
        public List<double> Answers { get; } = [];

        public void Step(float seconds)
        {
            _world.Enter();
            var voice = NetworkClient.Connected ? NetworkVoiceChat.Local : null;
            // By chance, or every question would fall into the same place between the server's ticks.
            if (voice != null && !_asked.IsRunning && Random.Shared.Next(4) == 0)
            {
                _isMuted = !voice.IsMuted;
                voice.CmdSetMute(_isMuted);
                _asked.Restart();
            }
            _world.Step(seconds);
            if (!_asked.IsRunning || voice?.IsMuted != _isMuted) return;
            _asked.Stop();
            Answers.Add(_asked.Elapsed.TotalMilliseconds);
        }

        public void Dispose() => _world.Dispose();
    }
}
