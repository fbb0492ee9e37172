using System.Diagnostics;
using System.Runtime.CompilerServices;
using Kovra.Engine;

namespace Kovra.Scripting;

/// <summary>Ends all scripts of an interpreter. As a cancellation it passes through pcall and coroutines.</summary>
internal sealed class ScriptStoppedException(string reason) : OperationCanceledException(reason);

/// <summary>Limits the time, native stack and memory that the scripts of one interpreter may use.</summary>
/// <param name="measureMemory">The bytes that they hold, counted no further than the given number.</param>
internal sealed class ScriptBudget(Clock clock, Func<long, long> measureMemory)
{
    private const int Megabyte = 1 << 20;

    /// <summary>Bytes. It also bounds the time that any one instruction takes.</summary>
    public const int LongestString = 2 * Megabyte;

    private const long MostMemory = 64 * Megabyte;
    private const long MostAllocatedInFrame = 256 * Megabyte;
    private const long AllocatedBetweenCensuses = 32 * Megabyte;

    /// <summary>Main threads have 1 MB on some systems.</summary>
    private const int MostStack = Megabyte / 2;

    private const int StepsPerCheck = 1024;

    /// <summary>Names and short lines are free.</summary>
    private const int FreeLetters = 100;

    // Time is a credit that each frame tops up: a long start is fine, but not a long frame after frame.
    private static readonly long FullCredit = Stopwatch.Frequency;
    private static readonly long CreditPerFrame = Stopwatch.Frequency / 20;

    /// <summary>What it takes to shape one and to find its place in a list, which happens after the scripts have run.</summary>
    private static readonly long TimePerLetter = Math.Max(1, Stopwatch.Frequency / 5_000_000);

    /// <summary>A longer gap between two checks is the machine's doing: it slept, or collected garbage.</summary>
    private static readonly long LongestGap = Stopwatch.Frequency / 10;

    private long _credit = FullCredit;
    private long _frame;
    private long _lastTime;
    private long _charged;
    private TimeSpan _ownTimeBefore;
    private long _lastAllocated;
    private long _allocatedInFrame;
    private long _allocatedSinceCensus;
    private nint _stackAtEntry;
    private int _entries;
    private int _steps;
    private string? _stopReason;

    /// <summary>Refuses a string before it is made.</summary>
    public static void CheckLength(long length)
    {
        if (length > LongestString) throw new InvalidOperationException($"string longer than {LongestString / Megabyte} MB");
    }

    public void Enter(ref byte stackMark)
    {
        if (_entries++ > 0) return;
        _stackAtEntry = AddressOf(ref stackMark);
        if (clock.Frame != _frame)
        {
            _credit = Math.Min(FullCredit, _credit + (clock.Frame - _frame) * CreditPerFrame);
            _frame = clock.Frame;
            _allocatedInFrame = 0;
        }
        _ownTimeBefore = ThreadTime.Used;
        StartMeasuring();
    }

    public void Leave()
    {
        if (--_entries > 0) return;
        Charge();
        GiveBackLostTime();
    }

    /// <summary>For a limit that is kept elsewhere.</summary>
    public void Stop(string reason) => throw new ScriptStoppedException(_stopReason ??= reason);

    public void Close() => _stopReason ??= "they run no more";

    /// <summary>For loops of the host that a script can make long.</summary>
    public void Spend(int steps = 1)
    {
        _steps += steps;
        if (_steps < StepsPerCheck) return;
        _steps = 0;
        Check();
    }

    /// <summary>For a text that scripts hand to the room.</summary>
    public void SpendOnText(int letters)
    {
        if (letters <= FreeLetters) return;
        _credit -= letters * TimePerLetter;
        Check();
    }

    public void Check()
    {
        Charge();
        if (_allocatedInFrame > MostAllocatedInFrame) _stopReason ??= "they used too much memory in one frame";
        if (_allocatedSinceCensus > AllocatedBetweenCensuses && _stopReason == null)
        {
            _allocatedSinceCensus = 0;
            if (measureMemory(MostMemory) > MostMemory) _stopReason = $"they hold more than {MostMemory / Megabyte} MB of memory";
            StartMeasuring();
        }
        CheckDepth();
    }

    /// <summary>
    /// Calls from Lua to Lua take no native stack. Those through the host do, such as metamethods, pcall and events, and an
    /// error takes seconds to find its way out of a deep one.
    /// </summary>
    public void CheckDepth()
    {
        byte stackMark = 0;
        if (_stackAtEntry - AddressOf(ref stackMark) > MostStack) _stopReason ??= "their calls were nested too deeply";
        if (_credit < 0) GiveBackLostTime();
        if (_credit < 0) _stopReason ??= "they ran too long";
        if (_stopReason != null) throw new ScriptStoppedException(_stopReason);
    }

    private void StartMeasuring()
    {
        _lastTime = Stopwatch.GetTimestamp();
        _lastAllocated = GC.GetAllocatedBytesForCurrentThread();
    }

    private void Charge()
    {
        var timeBefore = _lastTime;
        var allocatedBefore = _lastAllocated;
        StartMeasuring();
        var gap = Math.Min(_lastTime - timeBefore, LongestGap);
        _charged += gap;
        _credit -= gap;
        _allocatedInFrame += _lastAllocated - allocatedBefore;
        _allocatedSinceCensus += _lastAllocated - allocatedBefore;
    }

    /// <summary>
    /// On a busy machine much of the time that passes is that of other programs. The thread's own time takes too long to ask for
    /// in every check.
    /// </summary>
    private void GiveBackLostTime()
    {
        var ownTime = ThreadTime.Used;
        var used = (long)((ownTime - _ownTimeBefore).TotalSeconds * Stopwatch.Frequency);
        _credit += Math.Max(0, _charged - used);
        _charged = 0;
        _ownTimeBefore = ownTime;
    }

    private static nint AddressOf(ref byte local) => Unsafe.ByteOffset(ref Unsafe.NullRef<byte>(), ref local);
}
