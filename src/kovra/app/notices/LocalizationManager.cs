using System.Text.Json;
using Kovra.Engine;

/// <summary>The texts of the interface in the user's language, by key. A language is a shipped file such as en.json.</summary>
public static class LocalizationManager
{
    /// <summary>"en" or "fa".</summary>
    public static string CurrentLang => Loaded.Name;

    /// <summary>Told the new language when its texts are there.</summary>
    public static SceneEvent<string> OnLanguageChanged => Loaded.Changed;

    private static Language Loaded => World.Current.Service<Language>();

    /// <summary>A language that cannot be read leaves no texts: then the keys are shown.</summary>
    public static void Load(string langName)
    {
        (Loaded.Name, Loaded.Entries) = (langName, []);
        var file = $"{langName}.json";
        if (!Resources.Shipped.Has<string>(file))
        {
            Log.Error($"[LocalizationManager] File not found: {file}");
            return;
        }
        try { Loaded.Entries = JsonSerializer.Deserialize<Dictionary<string, string>>(Resources.Shipped.Load<string>(file)!) ?? []; }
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
        if (Loaded.Entries.TryGetValue(key, out var text)) return text;
        foreach (var (other, otherText) in Loaded.Entries)
            if (other.Equals(key, StringComparison.OrdinalIgnoreCase)) return otherText;
        if (logMissing) Log.Warning($"[LocalizationManager] Missing key: {key}");
        return key;
    }

    private sealed class Language
    {
        public readonly SceneEvent<string> Changed = new();
        public string Name = "en";
        public Dictionary<string, string> Entries = [];
    }
}
