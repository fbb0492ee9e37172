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
    private static Dictionary<string, Shader> _known = [];
    private static FileSystemWatcher? _watcher;
    private static volatile bool _stale = true;

    /// <summary>Grows whenever the texts were read again.</summary>
    public static int Version { get; private set; }

    public static IEnumerable<string> Names => Known().Keys;

    /// <summary>Null when there is no shader of this name.</summary>
    public static Shader? Find(string name) => Known().GetValueOrDefault(name);

    /// <summary>A text that shaders share, such as "lighting".</summary>
    internal static string Library(string name) => Read($"library/{name}{Suffix}");

    internal static void WatchForChanges()
    {
        if (Folder == null || _watcher != null) return;
        _watcher = new FileSystemWatcher(Folder, "*" + Suffix) { IncludeSubdirectories = true, EnableRaisingEvents = true };
        _watcher.Changed += (_, _) => _stale = true;
        _watcher.Created += (_, _) => _stale = true;
        _watcher.Renamed += (_, _) => _stale = true;
    }

    /// <summary>Materials are read on several threads at once; none of them may see the table before it is filled.</summary>
    private static Dictionary<string, Shader> Known()
    {
        lock (Reading) return _stale ? ReadAll() : _known;
    }

    private static Dictionary<string, Shader> ReadAll()
    {
        _stale = false;
        var known = new Dictionary<string, Shader>();
        foreach (var file in List())
        {
            try
            {
                var shader = Shader.Parse(file, Read(file));
                if (!known.TryAdd(shader.Name, shader)) Log.Error($"{file} and {known[shader.Name].File} both call themselves {shader.Name}. The second one counts.");
            }
            catch (Exception failure) when (failure is FormatException or IOException)
            {
                Log.Error($"A shader is left out. {failure.Message}");
            }
        }
        _known = known;
        Version++;
        return known;
    }

    private static IEnumerable<string> List() => Folder != null
        ? Directory.EnumerateFiles(Folder, "*" + Suffix).Select(path => Path.GetFileName(path)).Order(StringComparer.Ordinal)
        : Assembly.GetExecutingAssembly().GetManifestResourceNames().Where(name => name.StartsWith("shaders/", StringComparison.Ordinal)
            && !name.StartsWith("shaders/library/", StringComparison.Ordinal)).Select(name => name["shaders/".Length..]);

    private static string Read(string file)
    {
        if (Folder != null) return File.ReadAllText(Path.Combine(Folder, file));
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
}
