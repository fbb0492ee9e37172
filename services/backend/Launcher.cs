using System.Collections.Concurrent;

namespace Kovra.Backend;

/// <summary>Whoever started this program, and holds the other ends of its standard input and output.</summary>
public sealed class Launcher
{
    private readonly BlockingCollection<string> _answers = [];
    private readonly Lock _turn = new();

    public Launcher() => Gone = Task.Factory.StartNew(ReadAnswers, TaskCreationOptions.LongRunning);

    /// <summary>Completes when the launcher ends, however it ends.</summary>
    public Task Gone { get; }

    /// <summary>One line out, one line back. Null once the launcher is gone.</summary>
    public string? Ask(string question)
    {
        lock (_turn)
        {
            Console.WriteLine(question);
            return _answers.TryTake(out var answer, Timeout.Infinite) ? answer : null;
        }
    }

    private void ReadAnswers()
    {
        using var input = new StreamReader(Console.OpenStandardInput());
        while (input.ReadLine() is { } line) _answers.Add(line);
        _answers.CompleteAdding();
    }
}
