using System.Diagnostics.CodeAnalysis;
using System.Security.Cryptography;
using System.Text;
using System.Text.Json;

namespace Kovra.Engine;

/// <summary>
/// Typed values by key, each in a file of its own that is replaced as a whole. What <see cref="Save"/> has taken is there again
/// however the process ends. Only on a full disk it lasts as long as the process, or until there is room. Any thread may call.
/// </summary>
public sealed class SaveStore : IDisposable
{
    private readonly Lock _lock = new();
    private readonly string _folder;

    /// <summary>Values that are not on the disk yet: for a moment, or while it is full. Each save tries all of them.</summary>
    private readonly Dictionary<string, byte[]> _waiting = [];
    private bool _isClosed;

    internal SaveStore(string folder)
    {
        _folder = folder;
        PrivateFiles.MakeFolder(folder);
        PrivateFiles.DeleteUnfinished(folder);
    }

    /// <summary>If not, the newest values last only as long as the process.</summary>
    public bool HasRoom
    {
        get { lock (_lock) return _waiting.Count == 0; }
    }

    public bool Exists(string key)
    {
        lock (_lock) return _waiting.ContainsKey(key) || File.Exists(FileOf(key));
    }

    /// <summary>The stored value; the fallback when there is none, one of another type, or one that cannot be read now.</summary>
    [return: NotNullIfNotNull(nameof(fallback))]
    public T? Load<T>(string key, T? fallback = default)
    {
        lock (_lock)
        {
            if (!Exists(key)) return fallback;
            try
            {
                var text = _waiting.GetValueOrDefault(key) ?? FileMoves.Read(FileOf(key));
                return JsonSerializer.Deserialize<T>(text, StoredJson.Options) ?? fallback;
            }
            catch (JsonException failure)
            {
                Log.Warning($"The saved value \"{key}\" is no {typeof(T).Name} and counts as missing. {failure.Message}");
                return fallback;
            }
            catch (Exception failure) when (failure is IOException or UnauthorizedAccessException)
            {
                Log.Warning($"The saved value \"{key}\" cannot be read now and counts as missing. {failure.Message}");
                return fallback;
            }
        }
    }

    public void Save<T>(string key, T value)
    {
        var text = JsonSerializer.SerializeToUtf8Bytes(value, StoredJson.Options);
        lock (_lock)
        {
            ObjectDisposedException.ThrowIf(_isClosed, this);
            var hadRoom = HasRoom;
            _waiting[key] = text;
            WriteWaiting();
            if (hadRoom && !HasRoom)
                Log.Warning("The disk takes no saves; it may be full. Until it does, they last only as long as the program.");
        }
    }

    /// <summary>Also on a full disk, and nothing of the value stays there.</summary>
    public void Delete(string key)
    {
        lock (_lock)
        {
            ObjectDisposedException.ThrowIf(_isClosed, this);
            _waiting.Remove(key);
            FileMoves.Delete(FileOf(key));
        }
    }

    /// <summary>From now on the folder may belong to another process.</summary>
    public void Dispose()
    {
        lock (_lock)
        {
            if (!_isClosed) WriteWaiting();
            _isClosed = true;
        }
    }

    private void WriteWaiting()
    {
        foreach (var (key, text) in _waiting)
        {
            try { PrivateFiles.Replace(FileOf(key), file => file.Write(text)); }
            catch (Exception failure) when (DiskTrouble.Is(failure) || failure is UnauthorizedAccessException) { continue; }
            _waiting.Remove(key);
        }
    }

    /// <summary>The letters are for people. The checksum tells keys apart where a file system would not, and bears any of them.</summary>
    private string FileOf(string key)
    {
        var letters = string.Concat(key.Where(char.IsAsciiLetterOrDigit).Take(40));
        var checksum = Convert.ToHexStringLower(SHA256.HashData(Encoding.UTF8.GetBytes(key)));
        return Path.Combine(_folder, $"{letters}-{checksum[..16]}.json");
    }
}
