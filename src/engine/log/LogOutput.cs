using System.Diagnostics;

namespace Kovra.Engine;

/// <summary>Where log lines end up.</summary>
internal interface ILogLines
{
    void Write(string line);

    /// <summary>Called when no further line is waiting.</summary>
    void Flush();
}

/// <summary>Writes lines on a thread of its own, so that a slow disk or a terminal that nobody reads holds up no one.</summary>
internal sealed class LogOutput
{
    private const int MostWaiting = 10_000;
    private static readonly TimeSpan LongestFlush = TimeSpan.FromSeconds(2);

    private readonly object _gate = new();
    private readonly ILogLines _lines;
    private List<string> _waiting = [];
    private int _lost;
    private bool _writing;

    public LogOutput(string name, ILogLines lines)
    {
        _lines = lines;
        new Thread(Work) { Name = $"Log to {name}", IsBackground = true }.Start();
    }

    public void Add(string line)
    {
        lock (_gate)
        {
            if (_waiting.Count == MostWaiting) _lost++;
            else _waiting.Add(line);
            Monitor.PulseAll(_gate);
        }
    }

    public void Flush()
    {
        var patience = Stopwatch.StartNew();
        lock (_gate)
        {
            while ((_waiting.Count > 0 || _writing) && patience.Elapsed < LongestFlush)
                Monitor.Wait(_gate, LongestFlush / 10);
        }
    }

    private void Work()
    {
        var lines = new List<string>();
        while (true)
        {
            lock (_gate)
            {
                _writing = false;
                Monitor.PulseAll(_gate);
                while (_waiting.Count == 0) Monitor.Wait(_gate);
                (_waiting, lines) = (lines, _waiting);
                if (_lost > 0) lines.Add($"{_lost} further lines came too fast to be written.");
                _lost = 0;
                _writing = true;
            }
            try
            {
                foreach (var line in lines) _lines.Write(line);
                _lines.Flush();
            }
            catch (Exception failure) when (DiskTrouble.Is(failure) || failure is UnauthorizedAccessException or ObjectDisposedException)
            {
                // A full disk or a closed terminal. There is no better place to tell it; later lines try again.
            }
            lines.Clear();
        }
    }
}
