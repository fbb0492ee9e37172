using System.Text.Json;
using Kovra.Engine;

/// <summary>The texts of the interface in the user's language, by key. A language is a shipped file such as en.json.</summary>
public static class LocalizationManager
{
    private static Dictionary<string, string> _entries = [];

    /// <summary>"en" or "fa".</summary>
    public static string CurrentLang { get; private set; } = "en";

    /// <summary>Told the new language when its texts are there.</summary>
    public static SceneEvent<string> OnLanguageChanged { get; } = new();

    /// <summary>A language that cannot be read leaves no texts: then the keys are shown.</summary>
    public static void Load(string langName)
    {
        (CurrentLang, _entries) = (langName, []);
        var file = $"{langName}.json";
        if (!Resources.Shipped.Has<string>(file))
        {
            Log.Error($"[LocalizationManager] File not found: {file}");
            return;
        }
        try { _entries = JsonSerializer.Deserialize<Dictionary<string, string>>(Resources.Shipped.Load<string>(file)!) ?? []; }
        catch (JsonException failure)
        {
            Log.Error($"[LocalizationManager] {file} is damaged: {failure.Message}");
            return;
        }
        OnLanguageChanged.Invoke(langName);
    }

    /// <summary>The key itself when it has no text, so whoever wants to know compares the two.</summary>
    public static string Get(string key, bool logMissing = true)
    {
        if (string.IsNullOrEmpty(key)) return key;
        if (_entries.TryGetValue(key, out var text)) return text;
        foreach (var (other, otherText) in _entries)
            if (other.Equals(key, StringComparison.OrdinalIgnoreCase)) return otherText;
        if (logMissing) Log.Warning($"[LocalizationManager] Missing key: {key}");
        return key;
    }
}
