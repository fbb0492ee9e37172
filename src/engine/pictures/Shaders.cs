using System.Reflection;

namespace Kovra.Engine;

/// <summary>
/// All shaders by name. They are built into the program; while it runs from its source folder, the files there are
/// used in their place and read again when they change.
/// </summary>
public static class Shaders
{
    /// <summary>Physically based: what most things are made of.</summary>
    public const string Standard = "glTF/PbrMetallicRoughness";

    /// <summary>Shows its colours as they are, whatever the light.</summary>
    public const string Unlit = "Kovra/Unlit";

    /// <summary>See-through, unlit, seen from both sides: pictures, lines, particles.</summary>
    public const string Sprite = "Kovra/Sprite";

    /// <summary>For pictures of interfaces, whose colours were already multiplied with their opacity.</summary>
    public const string Canvas = "Kovra/Canvas";

    public const string GradientSky = "Skybox/Gradient";
    public const string PanoramicSky = "Skybox/Panoramic";
    public const string CubeSky = "Skybox/Cubemap";

    internal const string SmoothEdges = "Kovra/SmoothEdges";

    /// <summary>Stands in where a shader is missing or broken.</summary>
    public const string Error = "Kovra/Error";

    private const string Suffix = ".glsl";
    private static readonly string? Folder = FindSourceFolder();
    private static readonly Lock Reading = new();
    private static readonly List<WatchedFolder> Watched = [];
    private static Dictionary<string, Shader> _known = [];
    private static int _version;
    private static volatile bool _stale = true;

    public static IEnumerable<string> Names => Known().Keys;

    /// <summary>Null when there is no shader of this name.</summary>
    public static Shader? Find(string name) => Known().GetValueOrDefault(name);

    /// <summary>A text that shaders share, such as "lighting".</summary>
    internal static string Library(string name) => Read($"library/{name}{Suffix}");

    /// <summary>Grows whenever the texts were read again.</summary>
    internal static int CurrentVersion()
    {
        Known();
        return _version;
    }

    /// <summary>Null for a program that was published: its texts cannot change.</summary>
    internal static IDisposable? WatchSources() => Folder == null ? null : new WatchedFolder(Folder);

    /// <summary>The shaders in one more folder count, and are read again when they change, until the answer is disposed.</summary>
    internal static IDisposable Add(string folder) => new WatchedFolder(folder);

    /// <summary>Materials are read on several threads at once; none of them may see the table before it is filled.</summary>
    private static Dictionary<string, Shader> Known()
    {
        lock (Reading) return _stale ? ReadAll() : _known;
    }

    private static Dictionary<string, Shader> ReadAll()
    {
        _stale = false;
        var known = new Dictionary<string, Shader>();
        foreach (var file in List().Concat(Watched.Where(other => other.Path != Folder).SelectMany(other => other.Files)))
        {
            try
            {
                var shader = Shader.Parse(file, Read(file));
                if (!known.TryAdd(shader.Name, shader))
                    Log.Error($"{file} and {known[shader.Name].File} both call themselves {shader.Name}. The second one counts.");
            }
            catch (Exception failure) when (failure is FormatException or IOException)
            {
                Log.Error($"A shader is left out. {failure.Message}");
            }
        }
        _known = known;
        _version++;
        return known;
    }

    private static IEnumerable<string> List() => Folder != null
        ? Directory.EnumerateFiles(Folder, "*" + Suffix).Select(path => Path.GetFileName(path)).Order(StringComparer.Ordinal)
        : Assembly.GetExecutingAssembly().GetManifestResourceNames().Where(name => name.StartsWith("shaders/", StringComparison.Ordinal)
            && !name.StartsWith("shaders/library/", StringComparison.Ordinal)).Select(name => name["shaders/".Length..]);

    private static string Read(string file)
    {
        if (Folder != null || Path.IsPathRooted(file)) return File.ReadAllText(Path.Combine(Folder ?? "", file));
        using var text = new StreamReader(Assembly.GetExecutingAssembly().GetManifestResourceStream("shaders/" + file)
            ?? throw new FileNotFoundException($"The program holds no shader text {file}."));
        return text.ReadToEnd();
    }

    private static string? FindSourceFolder()
    {
        for (var folder = new DirectoryInfo(AppContext.BaseDirectory); folder != null; folder = folder.Parent)
            if (File.Exists(Path.Combine(folder.FullName, "Kovra.slnx")))
                return Path.Combine(folder.FullName, "content", "shaders") is var shaders && Directory.Exists(shaders) ? shaders : null;
        return null;
    }

    private sealed class WatchedFolder : IDisposable
    {
        private readonly FileSystemWatcher _watcher;

        public WatchedFolder(string path)
        {
            _watcher = new FileSystemWatcher(path, "*" + Suffix) { IncludeSubdirectories = true };
            _watcher.Changed += (_, _) => _stale = true;
            _watcher.Created += (_, _) => _stale = true;
            _watcher.Renamed += (_, _) => _stale = true;
            _watcher.Deleted += (_, _) => _stale = true;
            // A system allows only so many watchers, and the program runs as well without.
            try { _watcher.EnableRaisingEvents = true; }
            catch (IOException failure) { Log.Warning($"Changes to the shaders in {path} will not be noticed. {failure.Message}"); }
            lock (Reading) Watched.Add(this);
            if (path != Folder) _stale = true;
        }

        public string Path => _watcher.Path;
        public string[] Files => Directory.GetFiles(Path, "*" + Suffix);

        public void Dispose()
        {
            lock (Reading) Watched.Remove(this);
            if (Path != Folder) _stale = true;
            _watcher.Dispose();
        }
    }
}
