using System.Buffers;
using System.Diagnostics.CodeAnalysis;
using System.Text.Json;
using System.Text.Unicode;

namespace Kovra.Engine;

/// <summary>
/// Typed values by key. A value has left the process when <see cref="Save"/> returns, so it is there again however the
/// process ends. Only on a full disk it lasts as long as the process, or until there is room. Any thread may call.
/// </summary>
/// <remarks>
/// The file is a journal of lines, <c>["key",value]</c>, of which the last one for a key counts; <c>["key"]</c> deletes it.
/// Nothing that was written is touched again, except to delete it on a full disk; so a line cut short can only be the newest
/// one. What is outdated is left out when the store is opened, or when there is a lot of it.
/// </remarks>
public sealed class SaveStore : IDisposable
{
    private const long MostOutdatedBytes = 64 << 20;

    private readonly Lock _lock = new();
    private readonly Lock _toDisk = new();
    private readonly string _path;
    private readonly Dictionary<string, Line> _lines = [];

    /// <summary>Values that a full disk has not taken, as whole lines. Each write tries them again.</summary>
    private readonly Dictionary<string, byte[]> _waiting = [];
    private FileStream _file;
    private long _end;
    private int _flushing;

    /// <summary>Where the newest line of a key stands, without its line break.</summary>
    private readonly record struct Line(long Start, int Length);

    internal SaveStore(string path)
    {
        _path = path;
        try { _file = PrivateFiles.Open(path, FileMode.OpenOrCreate); }
        catch (Exception failure) when (failure is IOException or UnauthorizedAccessException)
        {
            Log.Warning($"The saves cannot be opened and start anew; the old file is {PrivateFiles.SetAside(path)}. {failure.Message}");
            _file = PrivateFiles.Open(path, FileMode.OpenOrCreate);
        }
        ReadLines();
    }

    /// <summary>If not, the newest values last only as long as the process.</summary>
    public bool HasRoom
    {
        get { lock (_lock) return _waiting.Count == 0; }
    }

    public bool Exists(string key)
    {
        lock (_lock) return _waiting.ContainsKey(key) || _lines.ContainsKey(key);
    }

    /// <summary>The stored value; the fallback when there is none, or one of another type.</summary>
    [return: NotNullIfNotNull(nameof(fallback))]
    public T? Load<T>(string key, T? fallback = default)
    {
        lock (_lock)
        {
            var waiting = _waiting.GetValueOrDefault(key);
            if (!_lines.TryGetValue(key, out var line) && waiting == null) return fallback;
            var bytes = ArrayPool<byte>.Shared.Rent(line.Length);
            try
            {
                var text = waiting ?? ReadBytes(line, bytes);
                var reader = new Utf8JsonReader(text);
                for (var token = 0; token < 3; token++) reader.Read(); // The bracket, the key, the value.
                return JsonSerializer.Deserialize<T>(ref reader, StoredJson.Options) ?? fallback;
            }
            catch (JsonException failure)
            {
                Log.Warning($"The saved value \"{key}\" is no {typeof(T).Name} and counts as missing. {failure.Message}");
                return fallback;
            }
            finally { ArrayPool<byte>.Shared.Return(bytes, clearArray: true); }
        }
    }

    public void Save<T>(string key, T value) => Write(key, json => JsonSerializer.Serialize(json, value, StoredJson.Options));

    public void Delete(string key)
    {
        if (Exists(key)) Write(key, null);
    }

    /// <summary>For secrets: deletes the key, and leaves none of its former values in the file.</summary>
    public void Erase(string key)
    {
        lock (_lock)
        {
            if (!Exists(key)) return;
            Delete(key);
            // A full disk may have taken the deletion, but no copy of the rest.
            if (!LeaveOutOutdated()) Overwrite(key);
        }
    }

    public void Dispose()
    {
        lock (_lock)
        {
            WriteWaiting();
            _waiting.Clear();
            Close();
        }
    }

    /// <summary>Not in the middle of a flush, which would keep the file open: Windows could not replace it then.</summary>
    private void Close()
    {
        lock (_toDisk) _file.Dispose();
    }

    private void Write(string key, Action<Utf8JsonWriter>? writeValue)
    {
        var text = Compose(key, writeValue);
        lock (_lock)
        {
            var wasFull = _waiting.Count > 0;
            _waiting.Remove(key);
            WriteWaiting();
            var isWritten = TryAppend(text, out var line);
            if (writeValue == null)
            {
                if (!isWritten) Overwrite(key);
                _lines.Remove(key);
            }
            else if (isWritten) _lines[key] = line;
            else
            {
                if (!wasFull) Log.Warning("The disk takes no saves; it may be full. Until it does, they last only as long as the program.");
                _waiting[key] = text;
            }
            if (_end - LiveBytes > MostOutdatedBytes) LeaveOutOutdated();
            FlushSoon();
        }
    }

    /// <summary>A line with its break. Without a value it deletes the key.</summary>
    private static byte[] Compose(string key, Action<Utf8JsonWriter>? writeValue)
    {
        var text = new ArrayBufferWriter<byte>();
        using (var json = new Utf8JsonWriter(text, new JsonWriterOptions { Encoder = StoredJson.Options.Encoder }))
        {
            json.WriteStartArray();
            json.WriteStringValue(key);
            writeValue?.Invoke(json);
            json.WriteEndArray();
        }
        text.Write("\n"u8);
        return text.WrittenSpan.ToArray();
    }

    private void WriteWaiting()
    {
        foreach (var (key, text) in _waiting)
        {
            if (!TryAppend(text, out var line)) continue;
            _lines[key] = line;
            _waiting.Remove(key);
        }
    }

    /// <param name="text">With its line break.</param>
    private bool TryAppend(ReadOnlySpan<byte> text, out Line line)
    {
        line = new Line(_end, text.Length - 1);
        try { RandomAccess.Write(_file.SafeFileHandle, text, _end); }
        catch (Exception failure) when (DiskTrouble.Is(failure))
        {
            _file.SetLength(_end); // A full disk takes half a line.
            return false;
        }
        _end += text.Length;
        return true;
    }

    /// <summary>Deletes all values of a key where they stand: that takes no room, and whoever signs out has to be out.</summary>
    private void Overwrite(string key)
    {
        var deletion = Compose(key, null).AsSpan()[..^1];
        var file = new byte[_end];
        ReadBytes(new Line(0, file.Length), file);
        foreach (var line in SplitLines(file))
        {
            var text = file.AsSpan((int)line.Start, line.Length);
            if (!TryReadKey(text, out var found, out var hasValue) || found != key || !hasValue) continue;
            text.Fill((byte)' ');
            deletion.CopyTo(text);
            RandomAccess.Write(_file.SafeFileHandle, text, line.Start);
        }
    }

    private long LiveBytes => _lines.Values.Sum(line => line.Length + 1L);

    /// <summary>
    /// The end of the process cannot harm what was written, a power cut could: so it goes to the disk soon, off this
    /// thread.
    /// </summary>
    private void FlushSoon()
    {
        if (Interlocked.Exchange(ref _flushing, 1) == 1) return;
        var file = _file.SafeFileHandle;
        ThreadPool.QueueUserWorkItem(_ =>
        {
            Volatile.Write(ref _flushing, 0);
            try
            {
                lock (_toDisk) RandomAccess.FlushToDisk(file);
            }
            // Closed or replaced meanwhile; both flush by themselves.
            catch (Exception failure) when (failure is IOException or ObjectDisposedException) { }
        });
    }

    private void ReadLines()
    {
        var bytes = new byte[_file.Length];
        _file.ReadExactly(bytes);
        var damaged = 0;
        foreach (var line in SplitLines(bytes))
        {
            var end = line.Start + line.Length;
            var isWhole = end < bytes.Length;
            var text = bytes.AsSpan((int)line.Start, line.Length);
            if (!TryReadKey(text, out var key, out var hasValue))
            {
                // A newest line without an end is what a kill leaves behind, not damage.
                if (isWhole || !text.StartsWith("[\""u8)) damaged++;
                if (!isWhole) break;
            }
            else if (hasValue) _lines[key] = line;
            else _lines.Remove(key);
            _end = end + 1;
        }
        if (damaged > 0)
            Log.Warning($"The saves hold damaged lines ({damaged}), which are left out; "
                + $"the old file is {PrivateFiles.SetAside(_path, keepOriginal: true)}.");
        if (_end != bytes.Length || damaged > 0 || _end > 2 * LiveBytes) LeaveOutOutdated();
    }

    private static IEnumerable<Line> SplitLines(byte[] file)
    {
        for (int start = 0, length; start < file.Length; start += length + 1)
        {
            length = file.AsSpan(start).IndexOf((byte)'\n');
            if (length < 0) length = file.Length - start;
            yield return new Line(start, length);
        }
    }

    private static bool TryReadKey(ReadOnlySpan<byte> line, out string key, out bool hasValue)
    {
        (key, hasValue) = ("", false);
        if (!Utf8.IsValid(line)) return false;
        try
        {
            var reader = new Utf8JsonReader(line);
            if (!reader.Read() || reader.TokenType != JsonTokenType.StartArray) return false;
            if (!reader.Read() || reader.TokenType != JsonTokenType.String) return false;
            key = reader.GetString()!;
            reader.Read();
            hasValue = reader.TokenType != JsonTokenType.EndArray;
            if (!hasValue) return !reader.Read();
            reader.Skip();
            return reader.Read() && reader.TokenType == JsonTokenType.EndArray && !reader.Read();
        }
        catch (JsonException) { return false; } // The caller counts it.
    }

    /// <returns>Whether they are out.</returns>
    private bool LeaveOutOutdated()
    {
        var kept = new Dictionary<string, Line>();
        try { PrivateFiles.Replace(_path, next => CopyLines(next, kept), beforeMove: Close); }
        catch (Exception failure) when (DiskTrouble.Is(failure) || failure is UnauthorizedAccessException)
        {
            Log.Warning($"The saves keep their outdated lines for now. {failure.Message}");
            if (_file.SafeFileHandle.IsClosed) _file = PrivateFiles.Open(_path, FileMode.OpenOrCreate);
            EndLastLine();
            return false;
        }
        _file = PrivateFiles.Open(_path, FileMode.OpenOrCreate);
        _end = _file.Length;
        _lines.Clear();
        foreach (var (key, line) in kept) _lines[key] = line;
        return true;
    }

    /// <summary>Where the file stays as a kill or an editor has left it, the next line must begin as one.</summary>
    private void EndLastLine()
    {
        if (_end <= _file.Length)
        {
            _file.SetLength(_end); // What was cut short might stick out behind the next line.
            return;
        }
        _end = _file.Length;
        TryAppend("\n"u8, out _);
    }

    private void CopyLines(Stream next, Dictionary<string, Line> kept)
    {
        long end = 0;
        foreach (var (key, line) in _lines)
        {
            var bytes = ArrayPool<byte>.Shared.Rent(line.Length);
            next.Write(ReadBytes(line, bytes));
            next.WriteByte((byte)'\n');
            ArrayPool<byte>.Shared.Return(bytes, clearArray: true);
            kept[key] = new Line(end, line.Length);
            end += line.Length + 1;
        }
    }

    private ReadOnlySpan<byte> ReadBytes(Line line, byte[] room)
    {
        var text = room.AsSpan(0, line.Length);
        var read = 0;
        while (read < text.Length)
        {
            var count = RandomAccess.Read(_file.SafeFileHandle, text[read..], line.Start + read);
            if (count == 0) throw new IOException("The saves were cut short by somebody else.");
            read += count;
        }
        return text;
    }
}
