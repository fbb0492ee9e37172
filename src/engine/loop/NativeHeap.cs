using System.Runtime.InteropServices;

namespace Kovra.Engine;

/// <summary>The memory that native libraries take for pictures, models and physics.</summary>
internal static partial class NativeHeap
{
    /// <summary>"M_MMAP_THRESHOLD" in malloc.h.</summary>
    private const int SmallestBlockOfItsOwn = -3;

    private const int Bytes = 512 * 1024;

    /// <summary>
    /// The C library of most Linux systems learns from the first big blocks that are freed to keep later ones for itself, for each
    /// thread anew. A client that has seen many rooms then holds over 100 MB that nobody uses.
    /// </summary>
    public static void GiveBackBigBlocks() => Call(static () => SetOption(SmallestBlockOfItsOwn, Bytes));

    /// <summary>
    /// Small blocks it keeps all the same, as many as each thread has ever had at once. Takes some milliseconds, in which other
    /// threads may wait for memory.
    /// </summary>
    public static void GiveBackSmallBlocks() => Call(static () => Trim(0));

    private static void Call(Func<int> function)
    {
        if (!OperatingSystem.IsLinux()) return;
        try { _ = function(); }
        catch (EntryPointNotFoundException) { /* Another C library, without this habit. */ }
    }

    [LibraryImport("libc", EntryPoint = "mallopt")]
    private static partial int SetOption(int option, int value);

    [LibraryImport("libc", EntryPoint = "malloc_trim")]
    private static partial int Trim(nuint bytesToKeep);
}
