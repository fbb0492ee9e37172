using System.Collections.Concurrent;
using System.Diagnostics;
using System.Diagnostics.CodeAnalysis;
using System.Runtime.InteropServices;

namespace Kovra.Engine;

/// <summary>The child's side of a <see cref="GuardedProcess"/>.</summary>
internal sealed partial class GuardedChild
{
    private const int StandardOutput = 1, StandardError = 2, CoreFileSize = 4, SegmentationFault = 11, DefaultAction = 0;
    private const int OutputOnWindows = -11, ErrorOnWindows = -12, NoErrorBoxes = 3;

    private readonly Stream _toParent = Console.OpenStandardOutput();
    private readonly BlockingCollection<GuardMessage> _fromParent = [];

    [DoesNotReturn]
    public void Serve(IGuardedWorker worker)
    {
        // What a library prints must not get into the stream to the parent, which was opened before.
        if (OperatingSystem.IsWindows())
        {
            // Libraries find it when they are loaded.
            _ = SetStdHandle(OutputOnWindows, GetStdHandle(ErrorOnWindows));
            // A crash would wait for somebody to close a message about it.
            _ = SetErrorMode(NoErrorBoxes);
        }
        else
        {
            _ = dup2(StandardError, StandardOutput);
            // Crashes are expected here, and must not fill the disk.
            _ = setrlimit(CoreFileSize, [0, 0]);
            // The runtime's own handler can hang for good when a library's stack overflows in the middle of an allocation.
            _ = signal(SegmentationFault, DefaultAction);
        }
        new Thread(Listen) { Name = "Parent", IsBackground = true }.Start();
        while (true) Answer(worker, _fromParent.Take()).WriteTo(_toParent);
    }

    /// <summary>
    /// However the parent ends, the system closes its end of the pipe. This thread notices that also while the worker is stuck.
    /// </summary>
    private void Listen()
    {
        try
        {
            var input = Console.OpenStandardInput();
            while (true) _fromParent.Add(GuardMessage.ReadFrom(input));
        }
        catch (Exception end) when (end is IOException or InvalidDataException) { Process.GetCurrentProcess().Kill(); }
    }

    private GuardMessage Answer(IGuardedWorker worker, GuardMessage request)
    {
        try { return new GuardMessage(GuardMessageKind.Answer, worker.Answer(request.Bytes, ReadFile)); }
        catch (Exception failure) { return new GuardMessage(GuardMessageKind.Refusal, failure.Message); }
    }

    private byte[]? ReadFile(string name)
    {
        new GuardMessage(GuardMessageKind.FileWanted, name).WriteTo(_toParent);
        return _fromParent.Take() is { Kind: GuardMessageKind.File } file ? file.Bytes : null;
    }

    [LibraryImport("libc")]
    private static partial int dup2(int from, int to);

    [LibraryImport("libc")]
    private static partial nint signal(int number, nint action);

    [LibraryImport("libc")]
    private static partial int setrlimit(int resource, ReadOnlySpan<ulong> softAndHard);

    [LibraryImport("kernel32")]
    private static partial nint GetStdHandle(int kind);

    [LibraryImport("kernel32")]
    private static partial int SetStdHandle(int kind, nint handle);

    [LibraryImport("kernel32")]
    private static partial uint SetErrorMode(uint mode);
}
