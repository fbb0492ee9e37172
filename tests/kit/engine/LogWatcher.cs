using Kovra.Engine;

namespace Kovra.Tests;

/// <summary>Listens to the log of all worlds and threads. When it is disposed, an error that was not announced fails the test.</summary>
public sealed class LogWatcher : IDisposable
{
    private readonly List<string> _lines = [];
    private readonly List<string> _errors = [];
    private readonly List<string> _expected = [];
    private readonly List<string> _allowed = [];
    private readonly string[] _fatalWarnings;

    /// <param name="fatalWarnings">Parts of warnings that count as errors.</param>
    public LogWatcher(params string[] fatalWarnings)
    {
        _fatalWarnings = fatalWarnings;
        Log.Written += Note;
    }

    public IReadOnlyList<string> Lines
    {
        get { lock (_lines) return [.. _lines]; }
    }

    public int Count(string part) => Lines.Count(line => line.Contains(part));

    /// <summary>At least one error with this text has to come.</summary>
    public void ExpectError(string part) => _expected.Add(part);

    /// <summary>Errors with this text may come.</summary>
    public void AllowError(string part) => _allowed.Add(part);

    public string Tail() => string.Join('\n', Lines.TakeLast(30));

    public void Dispose()
    {
        Log.Written -= Note;
        lock (_lines)
        {
            foreach (var part in _expected)
                Assert.True(_errors.Exists(error => error.Contains(part)), $"The expected error never came: {part}");
            _errors.RemoveAll(error => _expected.Exists(error.Contains) || _allowed.Exists(error.Contains));
            Assert.True(_errors.Count == 0, $"The log has errors that the test did not expect:\n{string.Join('\n', _errors)}");
        }
    }

    private void Note(LogLevel level, string text)
    {
        lock (_lines)
        {
            _lines.Add(text);
            if (level == LogLevel.Error || level == LogLevel.Warning && Array.Exists(_fatalWarnings, text.Contains)) _errors.Add(text);
        }
    }
}
