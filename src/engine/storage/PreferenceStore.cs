/*
 * Keeps preferences as JSON elements in a dictionary that the constructor fills from one file. Get
 * and Set touch the memory alone, and Save writes the whole dictionary over the file. Trouble with
 * the disk or the content ends in a warning, not in a failure for the caller.
 */
using System.Text.Json;
using System.Text.Unicode;

namespace Kovra.Engine;

/// <summary>A few small values that are kept in memory and reach the disk when <see cref="Save"/> is called.</summary>
public sealed class PreferenceStore
{
    private readonly string _path;
    private readonly Dictionary<string, JsonElement> _values = [];

    internal PreferenceStore(string path)
    {
        _path = path;
        if (!File.Exists(path)) return;
        try
        {
            var bytes = FileMoves.Read(path);
            // An element decodes its text only when asked, so bad UTF-8 would otherwise fail in a
            // later Get.
            if (!Utf8.IsValid(bytes)) throw new JsonException("It is no text.");
            _values = JsonSerializer.Deserialize<Dictionary<string, JsonElement>>(bytes) ?? [];
        }
        catch (IOException failure) { Log.Warning($"The preferences cannot be read now and count as missing. {failure.Message}"); }
        catch (Exception failure) when (failure is JsonException or UnauthorizedAccessException)
        {
            Log.Warning($"The preferences were damaged and start anew; the old file is {PrivateFiles.SetAside(path)}. {failure.Message}");
        }
    }

    public bool Exists(string key) => _values.ContainsKey(key);
    public string Get(string key, string fallback) => Find(key, JsonValueKind.String)?.GetString() ?? fallback;

    /// <summary>
    /// A stored 3.5 or 3000000000 fits no int and gives the fallback, as does a number kept as
    /// text.
    /// </summary>
    public int Get(string key, int fallback) =>
        Find(key, JsonValueKind.Number) is { } number && number.TryGetInt32(out var whole) ? whole : fallback;

    public void Set(string key, string value) => _values[key] = JsonSerializer.SerializeToElement(value);
    public void Set(string key, int value) => _values[key] = JsonSerializer.SerializeToElement(value);

    public void Save()
    {
        // After a failure the values are still in memory, so the next Save tries all of them
        // again.
        try { PrivateFiles.Replace(_path, file => JsonSerializer.Serialize(file, _values, StoredJson.Options)); }
        catch (Exception failure) when (failure is IOException or UnauthorizedAccessException)
        {
            Log.Warning($"The preferences last only as long as the program. {failure.Message}");
        }
    }

    private JsonElement? Find(string key, JsonValueKind kind) =>
        _values.TryGetValue(key, out var value) && value.ValueKind == kind ? value : null;
}
