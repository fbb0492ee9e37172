using System.Text.Json;
using Kovra.Engine;

/// <summary>
/// The texts of the interface in the user's language, by key. A language is all shipped files of its name, such as fa.json:
/// each subject has its own.
/// </summary>
public static class LocalizationManager
{
    /// <summary>"en" or "fa".</summary>
    public static string CurrentLang => Loaded.Name;

    /// <summary>Told the new language when its texts are there.</summary>
    public static SceneEvent<string> OnLanguageChanged => Loaded.Changed;

    private static Language Loaded => World.Current.Service<Language>();

    /// <summary>A file that cannot be read gives no texts: then its keys are shown.</summary>
    public static void Load(string langName)
    {
        Loaded.Name = langName;
        Loaded.Entries = [];
        var file = $"{langName}.json";
        if (!Resources.Shipped.Has<string>(file))
        {
            Log.Error($"[LocalizationManager] File not found: {file}");
            return;
        }
        Loaded.Entries = ReadAll(file);
        OnLanguageChanged.Invoke(langName);
        EngineTexts.Current.TranslateWith(Texts.Of);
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

    private static Dictionary<string, string> ReadAll(string file)
    {
        var entries = new Dictionary<string, string>();
        var origins = new Dictionary<string, string>();
        foreach (var (path, json) in Resources.Shipped.LoadAll<string>(file))
            foreach (var (key, text) in Read(path, json ?? ""))
            {
                if (entries.TryAdd(key, text)) origins[key] = path;
                else if (entries[key] != text)
                    Log.Error($"[LocalizationManager] \"{key}\" has one text in {origins[key]} and another in {path}. Keep one of them.");
            }
        return entries;
    }

    // Not as a dictionary, which would hide a key that stands twice in one file.
    private static (string Key, string Text)[] Read(string path, string json)
    {
        try
        {
            using var table = JsonDocument.Parse(json);
            return [.. table.RootElement.EnumerateObject().Select(entry => (entry.Name, entry.Value.GetString() ?? entry.Name))];
        }
        catch (Exception failure) when (failure is JsonException or InvalidOperationException)
        {
            Log.Error($"[LocalizationManager] {path} is damaged: {failure.Message}");
            return [];
        }
    }

    private sealed class Language
    {
        public readonly SceneEvent<string> Changed = new();
        public string Name = "en";
        public Dictionary<string, string> Entries = [];
    }
}
