using Kovra.Engine;

/// <summary>Where room scripts come from. Each world has its own, from its launch settings.</summary>
public static class LuaEngineConfig
{
    public const string manifestEndpoint = "manifest.json";

    /// <summary>Seconds.</summary>
    public const float requestTimeout = 10;

    /// <summary>The next load reads from the local folder in place of the script server.</summary>
    public static bool useLocalXampp => World.Current.Service<Source>().IsLocal;

    public static string remoteBaseUrl => Settings.Scripts != "" ? Settings.Scripts : $"{Settings.Content.TrimEnd('/')}/Lua/";
    public static string baseUrl => remoteBaseUrl;

    /// <summary>Holds a folder for each scene.</summary>
    public static string localXamppFolder => Settings.ScriptFolder != "" ? Settings.ScriptFolder : @"C:\xampp\htdocs\Lua";

    private static LaunchSettings Settings => World.Current.Settings;

    /// <summary>Whoever names a folder at launch means it for every room.</summary>
    public static void ApplySource(bool useLocal) => World.Current.Service<Source>().IsLocal = useLocal || Settings.ScriptFolder != "";

    /// <summary>Where no folder has the very name, one that differs in letter case will do.</summary>
    public static string GetLocalSceneFolder(string sceneName)
    {
        var exact = Path.Combine(localXamppFolder, sceneName);
        if (Directory.Exists(exact) || !Directory.Exists(localXamppFolder)) return exact;
        return Directory.EnumerateDirectories(localXamppFolder, "*", new EnumerationOptions())
            .FirstOrDefault(folder => Path.GetFileName(folder).Equals(sceneName, StringComparison.OrdinalIgnoreCase)) ?? exact;
    }

    private sealed class Source
    {
        public bool IsLocal;
    }
}
