namespace Kovra.Engine;

/// <summary>Lives in a <see cref="GuardedProcess"/>, where it may crash, hang or eat memory at nobody else's cost.</summary>
internal interface IGuardedWorker
{
    /// <summary>Whatever it throws refuses the request; the worker stays, with all that it remembers.</summary>
    /// <param name="readFile">Asks the parent, which decides what a name may lead to. Null for a file that is not given.</param>
    byte[] Answer(byte[] request, Func<string, byte[]?> readFile);
}

/// <summary>What one request may cost.</summary>
/// <param name="ProcessorTime">Not time on the clock, so that a busy machine refuses no honest file.</param>
internal sealed record GuardLimits(TimeSpan ProcessorTime, long MemoryBytes)
{
    /// <summary>For a child that waits for something and so uses no processor.</summary>
    public TimeSpan ClockTime { get; init; } = TimeSpan.FromMinutes(1);
}
