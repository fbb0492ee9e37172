using System.Diagnostics.CodeAnalysis;

namespace Kovra.Engine;

/// <summary>What was made of a file, or else why nothing was.</summary>
public sealed class ReadResult<T> where T : class
{
    private const int LongestError = 300;

    private ReadResult(T? value, string error) => (Value, Error) = (value, error);

    public T? Value { get; }

    /// <summary>One line that a user can be shown. Empty after a success.</summary>
    public string Error { get; }

    [MemberNotNullWhen(true, nameof(Value))]
    public bool Succeeded => Value != null;

    internal static ReadResult<T> Failure(string error)
    {
        // Libraries quote the file, which may hold anything.
        var line = string.Concat(error.Take(LongestError).Select(letter => char.IsControl(letter) ? ' ' : letter)).Trim();
        return new ReadResult<T>(null, error.Length > LongestError ? line + "…" : line);
    }

    /// <summary>Reads on a thread of its own, since it may wait long for a child, as soon as the gate lets it.</summary>
    internal static async Task<ReadResult<T>> InBackground(SemaphoreSlim gate, Func<T> read, CancellationToken cancellation)
    {
        await gate.WaitAsync(cancellation).ConfigureAwait(false);
        try
        {
            var reading = Task.Factory.StartNew(read, cancellation, TaskCreationOptions.LongRunning, TaskScheduler.Default);
            return new ReadResult<T>(await reading.ConfigureAwait(false), "");
        }
        catch (Exception failure) when (failure is not OperationCanceledException) { return Failure(failure.Message); }
        finally { gate.Release(); }
    }
}
