using System.Diagnostics;
using Kovra.Netcode;

namespace Kovra.Bench;

/// <summary>Some of the people of a room, in one process. Each sends its pose 20 times a second, speakers also 50 frames.</summary>
sealed class Crowd
{
    private const int PosesPerSecond = 20;
    private const int WordsPerSecond = 50;

    private readonly Person[] _people;
    private readonly long[] _delays = new long[CrowdReport.LongestDelay];
    private volatile bool _isMeasuring;
    private volatile bool _isOver;
    private long _heard;
    private long _missed;

    /// <param name="numbers">The server's port, the first of these people, how many; then of the whole room how many are there and how many speak.</param>
    public Crowd(int[] numbers)
    {
        if (numbers is not [var port, var first, var count, var people, var speakers]) throw new ArgumentException("A crowd takes five numbers.");
        var random = new Random(first);
        _people = new Person[count];
        for (var i = 0; i < count; i++)
        {
            var person = _people[i] = new Person(first + i, (first + i) * speakers / people != (first + i + 1) * speakers / people, people, random.NextDouble());
            person.Client.MessageReceived += (message, channel) => Take(person, message, channel);
            person.Client.Connect("127.0.0.1", (ushort)port);
        }
    }

    public void Run()
    {
        new Thread(Listen) { IsBackground = true }.Start();
        var clock = Stopwatch.StartNew();
        while (!_isOver && clock.Elapsed < TimeSpan.FromMinutes(3))
        {
            foreach (var person in _people) person.Run(clock.Elapsed.TotalSeconds);
            Thread.Sleep(1);
        }
        new CrowdReport(Environment.ProcessId, _delays, _heard, _missed).Write();
        foreach (var person in _people) person.Client.Dispose();
    }

    private void Listen()
    {
        Console.ReadLine();
        _isMeasuring = true;
        Console.ReadLine();
        _isOver = true;
    }

    private void Take(Person ear, ReadOnlySpan<byte> message, Channel channel)
    {
        var size = channel == Channel.Reliable ? Pose.WordSize : Pose.Size;
        for (; message.Length >= size; message = message[size..])
        {
            var (person, number, delay) = Pose.Read(message);
            if (person == ear.Number) continue;
            ref var last = ref (channel == Channel.Reliable ? ear.LastWords : ear.LastPoses)[person];
            if (_isMeasuring && last != 0)
            {
                _heard++;
                _missed += Math.Max(0, (short)(number - last) - 1);
                _delays[Math.Clamp((int)delay, 0, _delays.Length - 1)]++;
            }
            last = number;
        }
    }

    private sealed class Person(int number, bool speaks, int people, double phase)
    {
        private readonly byte[] _message = new byte[Pose.WordSize];
        private double _nextPose = phase / PosesPerSecond;
        private double _nextWord = phase / WordsPerSecond;
        private ushort _poses;
        private ushort _words;

        public ClientTransport Client { get; } = new();
        public int Number => number;
        public ushort[] LastPoses { get; } = new ushort[people];
        public ushort[] LastWords { get; } = new ushort[people];

        public void Run(double now)
        {
            Client.Receive();
            if (speaks && now >= _nextWord)
            {
                _nextWord += 1.0 / WordsPerSecond;
                Pose.Write(_message, number, ++_words);
                Client.Send(_message, Channel.Reliable);
                Client.Flush();
            }
            if (now < _nextPose) return;
            _nextPose += 1.0 / PosesPerSecond;
            Pose.Write(_message, number, ++_poses);
            Client.Send(_message.AsSpan(0, Pose.Size), Channel.Unreliable);
            Client.Flush();
        }
    }
}
