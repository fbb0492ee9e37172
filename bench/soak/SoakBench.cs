using System.Diagnostics;
using System.Text.RegularExpressions;
using Kovra.Launcher;

namespace Kovra.Bench;

/// <summary>
/// Several shipped clients do random things in all rooms for a given time, on a bad line. In each round one of them or a room
/// server is killed. Between the rounds all meet in one room and have to agree on what is there, and in the lobby it is measured
/// what each process holds.
/// </summary>
internal sealed class SoakBench : IDisposable
{
    private static readonly TimeSpan Settling = TimeSpan.FromSeconds(45);
    private static readonly int[] Meetings =
        [DemoSpace.Atrium, DemoSpace.Garden, DemoSpace.Cinema, DemoSpace.Playground, DemoSpace.Workshop];

    /// <summary>
    /// Whoever leaves a room takes its network manager along, which says so. Whoever was killed may be back before the server has
    /// noticed, and is first taken for a second one.
    /// </summary>
    private static readonly Regex Error = new(@" ERROR (?!NetworkManager destroyed!|\[TokenAuthenticator-)");

    private readonly Rehearsal _stage = new("soak");
    private readonly Dictionary<string, List<Vitals>> _vitals = [];
    private readonly List<string> _faults = [];
    private readonly List<Guest> _guests;
    private readonly Random _random;
    private readonly TimeSpan _round;
    private int _kills;

    private SoakBench(double minutes, int seed)
    {
        _round = TimeSpan.FromMinutes(Math.Clamp(minutes / 10, 0.5, 2));
        _random = new Random(seed);
        foreach (var (name, value) in ((string, string)[])[("LOSS", "3"), ("DELAY", "40"), ("JITTER", "30")])
            _stage.Servers.Addresses[$"KOVRA_NET_{name}"] = value;
        // Drawing in software takes all cores, so Mina alone does it, and with KOVRA_DISPLAY=None nobody. She is never killed: what
        // she holds after many rooms counts.
        var display = Environment.GetEnvironmentVariable("KOVRA_DISPLAY") ?? "Offscreen";
        _guests =
        [
            Invite(DemoPerson.Mina, "Desktop", ("KOVRA_DISPLAY", display), ("KOVRA_WINDOW_SIZE", "960x540")),
            Invite(DemoPerson.Jonas, "Desktop", ("KOVRA_DISPLAY", "None")),
            Invite(DemoPerson.Sara, "Headset", ("KOVRA_DISPLAY", "None")),
            Invite(DemoPerson.Jonas with { Name = "Phone" }, "Phone", ("KOVRA_DISPLAY", "None")),
        ];

        Guest Invite(DemoPerson person, string device, params (string, string)[] settings) =>
            new(_stage, person, device, new Random(_random.Next()), settings);
    }

    /// <param name="words">Minutes, and a seed.</param>
    public static void Run(string[] words)
    {
        var minutes = double.Parse(words.FirstOrDefault("4"));
        var seed = words.Length > 1 ? int.Parse(words[1]) : 1;
        using var soak = new SoakBench(minutes, seed);
        soak.Live(DateTime.Now.AddMinutes(minutes));
        soak.Report();
        if (soak._faults.Count > 0) Environment.ExitCode = 1;
    }

    private int Entries => _guests.Sum(guest => guest.Entries);

    public void Dispose() => _stage.Dispose();

    private void Live(DateTime end)
    {
        for (var round = 0; DateTime.Now < end; round++)
        {
            var until = DateTime.Now + _round;
            var harm = Task.Run(() => DoHarm(until));
            // Mina changes room most often.
            Together(guest => guest.Live(until, deedsInRoom: guest == _guests[0] ? 2 : 8));
            harm.Wait();
            Meet(Meetings[round % Meetings.Length]);
            Together(guest => guest.Survive(guest.Leave));
            Measure();
            Console.WriteLine($"{DateTime.Now:HH:mm:ss} round {round + 1}: {Entries} entries into rooms, {_faults.Count} faults");
        }
    }

    private void Together(Action<Guest> act) =>
        Task.WaitAll([.. _guests.Select(guest => Task.Factory.StartNew(() => act(guest), TaskCreationOptions.LongRunning))]);

    /// <summary>Some time before the end of the round, so that those who lost something are back by then.</summary>
    private void DoHarm(DateTime until)
    {
        Thread.Sleep((until - DateTime.Now) * (0.2 + 0.5 * _random.NextDouble()));
        _kills++;
        var open = OpenRooms();
        try
        {
            if (_random.Next(2) == 0 || open.Count == 0) _guests[_random.Next(1, _guests.Count)].Kill();
            else open[_random.Next(open.Count)].Process.Kill();
        }
        catch (InvalidOperationException) { /* It has just ended, or is starting again. */ }
    }

    private List<(string Name, Child Process)> OpenRooms() =>
        [.. _stage.Servers.Rooms.Doors.Where(door => door.IsOpen).Select(door => (door.Venue.Name, door.Open()))];

    private void Meet(int space)
    {
        Together(guest =>
        {
            guest.Survive(guest.Leave);
            guest.Survive(() => guest.Enter(space));
        });
        var present = _guests.FindAll(guest => guest.Own != null);
        var server = _stage.Servers.Rooms.OfSpace(space).Open();
        var patience = Stopwatch.StartNew();
        while (Agreement.FindDifferences(server, present) is { Count: > 0 } differences)
        {
            Thread.Sleep(1000);
            if (patience.Elapsed < Settling) continue;
            _faults.AddRange(differences.Take(5).Select(difference => $"In space {space}, {difference}"));
            return;
        }
    }

    private void Measure()
    {
        foreach (var (name, process) in _guests.Select(guest => (guest.Name, guest.Process)).Concat(OpenRooms()))
        {
            // Who got stuck was ended, and starts again in the next round.
            if (process.HasEnded) continue;
            // Another process may have taken the place of a killed server.
            var key = $"{name} ({process.Id})";
            if (!_vitals.TryGetValue(key, out var known)) _vitals[key] = known = [];
            // The server of a room that nobody uses ends by itself.
            try { known.Add(Vitals.Of(process)); }
            catch (LaunchException) when (name.StartsWith("space")) { }
        }
    }

    private void Report()
    {
        Console.WriteLine($"\n{Entries} entries into rooms, {_guests[0].Entries} of them by Mina; {_kills} kills");
        Console.WriteLine($"{"",-12}{Vitals.Head}");
        foreach (var (name, samples) in _vitals.Where(known => known.Value.Count > 0))
        {
            Console.WriteLine($"{name,-24}{Vitals.Describe(samples)}");
            // Pictures that were shared hang in the room until somebody takes them away, 13 objects each.
            var gifts = name.StartsWith("space") ? 200 : 0;
            _faults.AddRange(Vitals.FindGrowth(samples, gifts).Select(growth => $"{name}: {growth}"));
        }
        foreach (var guest in _guests) _faults.AddRange(guest.Faults);
        foreach (var log in Directory.GetFiles(_stage.Folder, "*.log"))
            _faults.AddRange(File.ReadLines(log).Where(line => Error.IsMatch(line)).Select(line => $"{Path.GetFileName(log)}: {line}"));
        foreach (var fault in _faults) Console.Error.WriteLine(fault);
    }
}
