using System.ComponentModel;
using System.Diagnostics;

namespace Kovra.Engine;

/// <summary>
/// A child process in which a library reads a stranger's file, and which is killed when that takes too much time or memory.
/// It is this very program started again, whichever that is: <see cref="StartupHook"/> takes over before its Main.
/// </summary>
internal sealed class GuardedProcess : IDisposable
{
    public const string WorkerVariable = "KOVRA_GUARDED_WORKER";

    /// <summary>Begins the message where a limit was met.</summary>
    public const string TooCostly = "Reading it takes";

    private const int MillisecondsBetweenChecks = 10, MostFiles = 64;

    private readonly Process _process;
    private readonly GuardLimits _limits;
    private int _stopped;

    private GuardedProcess(Process process, GuardLimits limits) => (_process, _limits) = (process, limits);

    public int Id => _process.Id;

    /// <summary>False once it was stopped or has crashed. A worker's refusal leaves it running.</summary>
    public bool IsRunning => _stopped == 0 && !_process.HasExited;

    public static GuardedProcess Start<TWorker>(GuardLimits limits) where TWorker : IGuardedWorker, new()
    {
        // The child would be one more client, which starts children of its own.
        if (AppContext.TryGetSwitch("System.StartupHookProvider.IsSupported", out var hooksRun) && !hooksRun)
            throw new InvalidOperationException("This program was built without StartupHookSupport, which reading files needs.");

        var start = new ProcessStartInfo(Environment.ProcessPath!)
        {
            RedirectStandardInput = true,
            RedirectStandardOutput = true,
            RedirectStandardError = true,
            CreateNoWindow = true,
        };
        if (Path.GetFileNameWithoutExtension(start.FileName) == "dotnet") start.ArgumentList.Add(Environment.GetCommandLineArgs()[0]);
        start.Environment[WorkerVariable] = typeof(TWorker).AssemblyQualifiedName;
        start.Environment["DOTNET_STARTUP_HOOKS"] = typeof(StartupHook).Assembly.GetName().Name;
        start.Environment["DOTNET_EnableDiagnostics"] = "0"; // A killed process leaves the debugger's pipes lying about.

        var process = Process.Start(start)!;
        // Nobody reads what libraries print, but a full pipe would stop them.
        process.BeginErrorReadLine();
        return new GuardedProcess(process, limits);
    }

    /// <summary>Blocks until the answer is there, so never call it on the main loop. One request at a time.</summary>
    /// <param name="readFile">The files that the worker may have.</param>
    /// <exception cref="InvalidDataException">Tells the user why the file cannot be read.</exception>
    public byte[] Ask(byte[] request, Func<string, byte[]?>? readFile = null, CancellationToken cancellation = default)
    {
        var clock = Stopwatch.StartNew();
        var timeBefore = Measure().ProcessorTime;
        var talk = Task.Factory.StartNew(() => Talk(request, readFile), CancellationToken.None,
            TaskCreationOptions.LongRunning, TaskScheduler.Default);
        GuardMessage reply;
        try
        {
            while (Task.WaitAny([talk], MillisecondsBetweenChecks, cancellation) < 0)
            {
                var (time, memory) = Measure();
                if (memory > _limits.MemoryBytes)
                    throw new InvalidDataException($"{TooCostly} more than {_limits.MemoryBytes >> 20} MB of memory.");
                if (time - timeBefore > _limits.ProcessorTime || clock.Elapsed > _limits.ClockTime)
                    throw new InvalidDataException($"{TooCostly} too long.");
            }
            reply = talk.GetAwaiter().GetResult();
        }
        catch
        {
            Dispose();
            throw;
        }
        return reply.Kind == GuardMessageKind.Answer ? reply.Bytes : throw new InvalidDataException(reply.Text);
    }

    /// <summary>Does not wait, and may be called from any thread. A request that is under way fails.</summary>
    public void Dispose()
    {
        if (Interlocked.Exchange(ref _stopped, 1) == 1) return;
        try { _process.Kill(); }
        catch (Win32Exception) { } // It is ending by itself.
        _ = Release();
    }

    private GuardMessage Talk(byte[] request, Func<string, byte[]?>? readFile)
    {
        var reply = Exchange(new GuardMessage(GuardMessageKind.Request, request));
        for (var files = 0; reply.Kind == GuardMessageKind.FileWanted; files++)
        {
            var file = files < MostFiles ? readFile?.Invoke(reply.Text) : null;
            reply = Exchange(new GuardMessage(file == null ? GuardMessageKind.NoFile : GuardMessageKind.File, file ?? []));
        }
        return reply;
    }

    private GuardMessage Exchange(GuardMessage message)
    {
        try
        {
            message.WriteTo(_process.StandardInput.BaseStream);
            return GuardMessage.ReadFrom(_process.StandardOutput.BaseStream);
        }
        catch (Exception failure) when (failure is IOException or InvalidOperationException)
        {
            // Not thrown: after a kill nobody waits for this thread any more.
            Dispose();
            return new GuardMessage(GuardMessageKind.Refusal, "It is damaged: its reader crashed.");
        }
    }

    private (TimeSpan ProcessorTime, long Memory) Measure()
    {
        try
        {
            _process.Refresh();
            return (_process.TotalProcessorTime, _process.WorkingSet64);
        }
        // It has just ended, which its pipe is about to tell.
        catch (Exception failure) when (failure is InvalidOperationException or Win32Exception) { return default; }
    }

    private async Task Release()
    {
        await _process.WaitForExitAsync().ConfigureAwait(false);
        // A process closes only those of its streams that nobody has asked for.
        _process.StandardInput.BaseStream.Dispose();
        _process.StandardOutput.Dispose();
        _process.Dispose();
    }
}
