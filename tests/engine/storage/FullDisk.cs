using System.Runtime.InteropServices;

namespace Kovra.Tests;

/// <summary>While it lives, this process can make no file longer than so many bytes. To whoever writes, that is a full disk.</summary>
internal sealed partial class FullDisk : IDisposable
{
    private const int FileSize = 1, FileSizeSignal = 25;

    // The signal would end the process, also one that is only heard when the disk has room again.
    private static readonly PosixSignalRegistration _signal =
        PosixSignalRegistration.Create((PosixSignal)FileSizeSignal, static signal => signal.Cancel = true);

    private readonly Limit _before;

    public FullDisk(long bytes)
    {
        GC.KeepAlive(_signal);
        Assert.Equal(0, GetLimit(FileSize, out _before));
        Assert.Equal(0, SetLimit(FileSize, _before with { Soft = (nuint)bytes }));
    }

    public void Dispose() => Assert.Equal(0, SetLimit(FileSize, _before));

    [LibraryImport("libc", EntryPoint = "getrlimit")]
    private static partial int GetLimit(int kind, out Limit limit);

    [LibraryImport("libc", EntryPoint = "setrlimit")]
    private static partial int SetLimit(int kind, in Limit limit);

    private record struct Limit(nuint Soft, nuint Hard);
}
