using System.Text;

namespace Kovra.Engine;

/// <summary>Appends to a file. When it is full it becomes the "previous" one, in place of the one before it.</summary>
internal sealed class LogFile(string path, long mostBytes = 8 << 20) : ILogLines
{
    private StreamWriter? _file;
    private long _overfull;

    public void Write(string line)
    {
        _file ??= Open();
        _file.WriteLine(line);
        if (_file.BaseStream.Position < mostBytes + _overfull) return;
        // Forgotten first: a disk that is full just now fails it, and later lines need a new one.
        var full = _file;
        _file = null;
        full.Dispose();
        try
        {
            File.Move(path, Path.ChangeExtension(path, ".previous.txt"), overwrite: true);
            _overfull = 0;
        }
        catch (Exception failure) when (failure is IOException or UnauthorizedAccessException)
        {
            // Windows moves no file that somebody is reading. Better a longer one than lost lines.
            _overfull += mostBytes;
        }
    }

    public void Flush() => _file?.Flush();

    private StreamWriter Open()
    {
        var file = PrivateFiles.Open(path, FileMode.OpenOrCreate);
        file.Seek(0, SeekOrigin.End);
        return new StreamWriter(file, new UTF8Encoding(false), 1 << 14);
    }
}

/// <summary>The standard error output: standard output may carry the answers of the pilot.</summary>
internal sealed class ConsoleLines : ILogLines
{
    private readonly StreamWriter _console = new(Console.OpenStandardError(), new UTF8Encoding(false), 1 << 14);

    public void Write(string line) => _console.WriteLine(line);
    public void Flush() => _console.Flush();
}
