using System.Diagnostics;
using System.Text;

namespace Kovra.Launcher;

/// <summary>
/// A program in the background whose log goes to a file. Servers and steered clients end when their input does, so that
/// none is left behind however the launcher ends.
/// </summary>
public sealed class Child : IDisposable
{
    /// <summary>Only for one that hangs: a busy machine needs a minute to start a program.</summary>
    private static readonly TimeSpan Patience = TimeSpan.FromMinutes(5);
    private const int LinesToQuote = 12;

    private readonly Process _process;
    private readonly string _name;
    private readonly Lock _turn = new();

    /// <param name="continuesLog">Keeps what an earlier program of this name has logged.</param>
    public Child(string name, string logFolder, ProcessStartInfo command, bool continuesLog = false)
    {
        (_name, LogFile) = (name, Path.Combine(Directory.CreateDirectory(logFolder).FullName, $"{name}.log"));
        command.RedirectStandardInput = command.RedirectStandardOutput = command.RedirectStandardError = true;
        command.StandardInputEncoding = command.StandardOutputEncoding = command.StandardErrorEncoding = new UTF8Encoding(false);
        var mode = continuesLog ? FileMode.Append : FileMode.Create;
        var log = new StreamWriter(new FileStream(LogFile, mode, FileAccess.Write, FileShare.ReadWrite)) { AutoFlush = true };
        _process = Process.Start(command)!;
        _process.ErrorDataReceived += (_, line) =>
        {
            if (line.Data == null) log.Dispose();
            else log.WriteLine(line.Data);
        };
        _process.BeginErrorReadLine();
    }

    public string LogFile { get; }
    public int Id => _process.Id;
    public bool HasEnded => _process.HasExited;

    /// <summary>On all cores together, since it started.</summary>
    public TimeSpan ProcessorTime => _process.TotalProcessorTime;

    /// <summary>Bytes that it holds in RAM now.</summary>
    public long Memory
    {
        get
        {
            _process.Refresh();
            return _process.WorkingSet64;
        }
    }

    public string LogText
    {
        get
        {
            using var reader = new StreamReader(new FileStream(LogFile, FileMode.Open, FileAccess.Read, FileShare.ReadWrite));
            return reader.ReadToEnd();
        }
    }

    public string Ask(string line)
    {
        lock (_turn)
        {
            try { _process.StandardInput.WriteLine(line); }
            catch (IOException) { /* It has ended, which reading finds out and tells. */ }
            return ReadLine();
        }
    }

    /// <summary>The other way round: from now on the program asks, line by line, and is answered in the background.</summary>
    public void AnswerQuestions(Func<string, string> answer)
    {
        var (questions, answers) = (_process.StandardOutput, _process.StandardInput);
        new Thread(AnswerAll) { IsBackground = true }.Start();

        void AnswerAll()
        {
            try
            {
                while (questions.ReadLine() is { } question) answers.WriteLine(answer(question));
            }
            catch (Exception failure) when (failure is IOException or ObjectDisposedException) { /* It is ending. */ }
        }
    }

    public string ReadLine()
    {
        var line = _process.StandardOutput.ReadLineAsync();
        if (!line.Wait(Patience)) throw Failure("does not answer");
        if (line.Result != null) return line.Result;
        WaitForEnd();
        throw Failure("has ended");
    }

    public int WaitForEnd()
    {
        _process.WaitForExit();
        return _process.ExitCode;
    }

    public void Kill() => _process.Kill(entireProcessTree: true);

    /// <summary>With the end of its log, where the reason usually stands.</summary>
    public LaunchException Failure(string what) =>
        new($"{_name} {what}. From {LogFile}:\n{string.Join('\n', LogText.TrimEnd().Split('\n').TakeLast(LinesToQuote))}");

    public void Dispose()
    {
        try { _process.StandardInput.Close(); }
        catch (IOException) { /* It has ended by itself. */ }
        if (!_process.WaitForExit(TimeSpan.FromSeconds(20))) Kill();
        _process.WaitForExit();
        _process.Dispose();
    }
}
