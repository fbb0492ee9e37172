using System.Text.Json;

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
            _values = JsonSerializer.Deserialize<Dictionary<string, JsonElement>>(File.ReadAllBytes(path)) ?? [];
        }
        catch (Exception failure) when (failure is JsonException or IOException or UnauthorizedAccessException)
        {
            Log.Warning($"The preferences were damaged and start anew; the old file is {PrivateFiles.SetAside(path)}. {failure.Message}");
        }
    }

    public bool Exists(string key) => _values.ContainsKey(key);
    public string Get(string key, string fallback) => _values.TryGetValue(key, out var value) && value.ValueKind == JsonValueKind.String ? value.GetString()! : fallback;
    public int Get(string key, int fallback) => _values.TryGetValue(key, out var value) && value.ValueKind == JsonValueKind.Number && value.TryGetInt32(out var whole) ? whole : fallback;
    public float Get(string key, float fallback) => _values.TryGetValue(key, out var value) && value.ValueKind == JsonValueKind.Number ? value.GetSingle() : fallback;

    public void Set(string key, string value) => _values[key] = JsonSerializer.SerializeToElement(value);
    public void Set(string key, int value) => _values[key] = JsonSerializer.SerializeToElement(value);
    public void Set(string key, float value) => _values[key] = JsonSerializer.SerializeToElement(value);
    public void Delete(string key) => _values.Remove(key);

    public void Save() => PrivateFiles.Replace(_path, file => JsonSerializer.Serialize(file, _values, StoredJson.Options));
}
