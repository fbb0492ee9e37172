using System.Diagnostics;

namespace Kovra.Bench;

/// <summary>Some of the people of a room, in one process.</summary>
sealed class Crowd
{
    // A server welcomes only so many in a tick.
    private const double SecondsBetweenArrivals = 0.04;

    /// <summary>What else in a room has a number of its own.</summary>
    private const int OthersInRoom = 200;

    private readonly Person[] _people;
    private readonly Dictionary<Person, (ushort[] Poses, ushort[] Words)> _last = [];
    private readonly long[] _delays = new long[CrowdReport.LongestDelay];
    private volatile bool _isMeasuring;
    private volatile bool _isOver;
    private readonly long[] _came = new long[2];
    private readonly long[] _missed = new long[2];

    /// <param name="kind">Of the room.</param>
    /// <param name="numbers">
    /// The server's port, the first of these people, how many; then how many are in the room, how many speak, and the line.
    /// </param>
    public Crowd(string kind, int[] numbers)
    {
        if (numbers is not [var port, var first, var count, var people, var speakers, var badLine])
            throw new ArgumentException("A crowd takes six numbers.");
        var random = new Random(first);
        // Loading the player takes seconds, which must be over before anybody connects.
        var components = kind == "bare" ? default : LayeredRoom.ComponentNumbers();
        _people = new Person[count];
        for (var i = 0; i < count; i++)
        {
            var speaks = (first + i) * speakers / people != (first + i + 1) * speakers / people;
            var line = (first + i) % 10 == 0 ? (Line)badLine : Line.Clean;
            _people[i] = kind switch
            {
                "bare" => new BarePerson(first + i, port, speaks, random.NextDouble(), line),
                "real" => new RoomGuest(first + i, people, port, speaks, random.NextDouble(), line, components),
                _ => new LayeredPerson(port, speaks, random.NextDouble(), line, components),
            };
            if (line == (Line)badLine) _people[i].Noticed += Count;
            _last[_people[i]] = (new ushort[people + OthersInRoom], new ushort[people + OthersInRoom]);
        }
    }

    public void Run()
    {
        new Thread(Listen) { IsBackground = true }.Start();
        var clock = Stopwatch.StartNew();
        var arrived = 0;
        var bytes = default(long?);
        while (!_isOver)
        {
            while (arrived < _people.Length && arrived * SecondsBetweenArrivals < clock.Elapsed.TotalSeconds) _people[arrived++].Arrive();
            foreach (var person in _people) person.Run(clock.Elapsed.TotalSeconds);
            if (_isMeasuring) bytes ??= BytesReceived;
            Thread.Sleep(1);
        }
        var received = BytesReceived - bytes ?? 0;
        new CrowdReport(_delays, new Arrivals(_came[0], _missed[0]), new Arrivals(_came[1], _missed[1]), received).Write();
        foreach (var person in _people) person.Client.Dispose();
    }

    private long BytesReceived => _people.Sum(static person => person.Client.Quality.BytesReceived);

    private void Listen()
    {
        Console.ReadLine();
        _isMeasuring = true;
        Console.ReadLine();
        _isOver = true;
    }

    private void Count(Person ear, bool isSpeech, int person, ushort number, double delay)
    {
        var (poses, words) = _last[ear];
        ref var last = ref (isSpeech ? words : poses)[person];
        if (double.IsNaN(delay))
        {
            last = 0;
            return;
        }
        if (_isMeasuring && last != 0)
        {
            var kind = isSpeech ? 1 : 0;
            _came[kind]++;
            _missed[kind] += Math.Max(0, (short)(number - last) - 1);
            _delays[Math.Clamp((int)delay, 0, _delays.Length - 1)]++;
        }
        last = number;
    }
}
