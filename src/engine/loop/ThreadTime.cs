/*
 * Reads the processor time of the calling thread from the system: GetThreadTimes on Windows,
 * clock_gettime elsewhere. A single reading says little; subtract two taken on the same thread to
 * learn what the work between them cost.
 */
using System.Runtime.InteropServices;

namespace Kovra.Engine;

/// <summary>How long the current thread has really run. What the system gave to other programs meanwhile does not count.</summary>
public static partial class ThreadTime
{
    private const int ClockOnLinux = 3, ClockOnMac = 16;

    public static TimeSpan Used
    {
        get
        {
            // Both parts come in units of 100 nanoseconds, the same as a TimeSpan tick, so their
            // sum needs no conversion.
            if (OperatingSystem.IsWindows())
                return GetThreadTimes(GetCurrentThread(), out _, out _, out var inSystem, out var inProgram)
                    ? TimeSpan.FromTicks(inSystem + inProgram)
                    : throw new InvalidOperationException("Windows does not tell the time of a thread.");
            var clock = OperatingSystem.IsMacOS() ? ClockOnMac : ClockOnLinux;
            // Zero means success here. Dividing by 1000.0 keeps the fraction: 1500 ns become 1.5
            // microseconds, or 15 ticks.
            return clock_gettime(clock, out var time) == 0
                ? TimeSpan.FromSeconds(time.Seconds) + TimeSpan.FromMicroseconds(time.Nanoseconds / 1000.0)
                : throw new InvalidOperationException("This system does not tell the time of a thread.");
        }
    }

    [LibraryImport("libc")]
    private static partial int clock_gettime(int clock, out Time time);

    [LibraryImport("kernel32")]
    private static partial nint GetCurrentThread();

    [LibraryImport("kernel32")]
    [return: MarshalAs(UnmanagedType.Bool)]
    private static partial bool GetThreadTimes(nint thread, out long created, out long ended, out long inSystem, out long inProgram);

    private struct Time
    {
        public nint Seconds, Nanoseconds;
    }
}
