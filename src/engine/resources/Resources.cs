namespace Kovra.Engine;

/// <summary>
/// Pictures, meshes, materials, templates, texts and all else that is found by name in a set of files. Each is loaded
/// once and shared by all who ask. What is missing or broken is one line in the log, never a failure. Any thread may ask.
/// </summary>
public sealed class Resources : IDisposable
{
    private sealed record Key(AssetLoader Loader, Type Kind, string Path, string Name, string Part);
    private sealed record Loaded(object? Resource, string? Problem);

    private readonly IAssetSource _source;
    private readonly Resources? _otherwise;
    private readonly ILookup<string, string> _pathsByFileName;
    private readonly SharedLoads<Key, Loaded> _loads;
    private readonly HashSet<string> _reported = [];

    /// <summary>What is not in the source is looked for in the other resources.</summary>
    public Resources(IAssetSource source, Resources? otherwise = null)
    {
        (_source, _otherwise) = (source, otherwise);
        _pathsByFileName = source.Files.Order(StringComparer.Ordinal).ToLookup(FileNameOf);
        _loads = new(Read, loaded => loaded.Resource is EngineObject { IsDestroyed: true });
    }

    /// <summary>What the program brings along.</summary>
    public static Resources Shipped =>
        World.Current.Service(static _ => new Resources(new FolderSource(ShippedContent.Folders("resources"))));

    /// <summary>
    /// The name is that of the file without its ending, with as many of its folders as it takes to be clear: "oak" or
    /// "materials/oak". With its ending it means that one file: "chair.glb". A part of a file follows a sign:
    /// "furniture#Chair". Letter case counts. A name that fits files in two folders is an error, or a new file could take
    /// the place of an old one unnoticed.
    /// </summary>
    public T? Load<T>(string name) where T : class => (T?)Load(typeof(T), name);

    public object? Load(Type type, string name) => Report(Load(type, name, out var problem), problem);

    /// <summary>Every file of its own source that the name fits, for what several folders each add a part to.</summary>
    public IEnumerable<(string Path, T? Resource)> LoadAll<T>(string name) where T : class =>
        Fitting(typeof(T), name).Select(key => (key.Path, (T?)Report(Load(key, out var problem), problem)));

    /// <summary>Whether there is a file for it, broken or not.</summary>
    public bool Has<T>(string name) where T : class => Has(typeof(T), name);

    /// <summary>What the program brings along stands alone; what builds upon it was downloaded.</summary>
    internal bool HoldsPacks => _otherwise != null;

    /// <summary>Whether the name leads beyond its own source.</summary>
    internal bool IsBorrowed(Type type, string name) => _otherwise != null && !Fitting(type, name).Any();

    /// <summary>Destroys all that was loaded from its own source.</summary>
    public void Dispose()
    {
        foreach (var loaded in _loads.TakeAll()) (loaded.Resource as Asset)?.Destroy();
    }

    /// <summary>The same without logging, for callers who can say where the name was written.</summary>
    internal object? Load(Type type, string name, out string? problem)
    {
        var found = Find(type, name);
        if (found is [var key]) return Load(key, out problem);
        if (found.Length == 0 && _otherwise?.Has(type, name) == true) return _otherwise.Load(type, name, out problem);
        var loaders = AssetLoaders.For(type);
        if (found.Length > 1)
            problem = $"\"{name}\" fits {string.Join(" and ", found.Select(one => one.Path))}. Rename one, or write its folder too.";
        else if (loaders.Length == 0) problem = $"Nothing can load a {type.Name} such as \"{name}\".";
        else problem = $"There is no {type.Name} \"{name}\".{HintFor(name, loaders)}";
        return loaders.FirstOrDefault()?.StandInFor(type);
    }

    private object? Load(Key key, out string? problem)
    {
        if (_loads.TryGet(key, out var loaded))
        {
            problem = loaded.Problem;
            return loaded.Resource;
        }
        problem = $"{key.Path} contains itself, or is held by too many others.";
        return null;
    }

    private object? Report(object? resource, string? problem)
    {
        if (problem != null)
            lock (_reported)
                if (_reported.Add(problem)) Log.Error(problem);
        return resource;
    }

    private bool Has(Type type, string name) => Fitting(type, name).Any() || _otherwise?.Has(type, name) == true;

    /// <summary>A name with all its folders is clear, even where a deeper path ends in the same way.</summary>
    private Key[] Find(Type type, string name)
    {
        var fitting = Fitting(type, name).ToArray();
        var folder = FolderOf(SplitOffPart(name).File);
        return folder != "" && Array.Find(fitting, key => FolderOf(key.Path) == folder) is { } exact ? [exact] : fitting;
    }

    /// <summary>One file of each folder: the one with the preferred ending.</summary>
    private IEnumerable<Key> Fitting(Type type, string name)
    {
        var (file, part) = SplitOffPart(name);
        var keys = from loader in AssetLoaders.For(type)
                   from ending in loader.Endings
                   let wanted = file.EndsWith(ending, StringComparison.Ordinal) ? file : file + ending
                   from path in _pathsByFileName[FileNameOf(wanted)]
                   where path == wanted || path.EndsWith($"/{wanted}", StringComparison.Ordinal)
                   select new Key(loader, loader.KindFor(type)!, path, path[..^ending.Length], part);
        return keys.DistinctBy(key => FolderOf(key.Path));
    }

    private Loaded Read(Key key)
    {
        try
        {
            var file = new AssetFile(this, _source, key.Path, key.Name, key.Part);
            var resource = key.Loader.Load(file, key.Kind);
            if (resource is Asset { Name: "" } asset) asset.Name = key.Part.Length == 0 ? file.Name : $"{file.Name}#{key.Part}";
            return new Loaded(resource, null);
        }
        catch (Exception failure)
        {
            return new Loaded(key.Loader.StandInFor(key.Kind), $"{key.Path} cannot be used as a {key.Kind.Name}: {failure.Message}");
        }
    }

    private string HintFor(string name, AssetLoader[] loaders)
    {
        // Cameras write "VIEW.JPG", and some 3D tools "shed.GLB".
        var wanted = loaders.SelectMany(loader => loader.Endings).Select(ending => FileNameOf(SplitOffPart(name).File) + ending);
        var otherwiseWritten = AllFiles.FirstOrDefault(path => Path.GetExtension(path).Any(char.IsAsciiLetterUpper)
            && wanted.Contains(FileNameOf(path), StringComparer.OrdinalIgnoreCase));
        return otherwiseWritten != null
            ? $" Write the ending of {otherwiseWritten} in small letters."
            : NearestName.Hint(name, NamesFor(loaders));
    }

    private IEnumerable<string> NamesFor(AssetLoader[] loaders) =>
        from loader in loaders
        from ending in loader.Endings
        from path in AllFiles
        where path.EndsWith(ending, StringComparison.Ordinal)
        select FileNameOf(path[..^ending.Length]);

    private IEnumerable<string> AllFiles => _source.Files.Concat(_otherwise?.AllFiles ?? []);

    private static (string File, string Part) SplitOffPart(string name) =>
        name.IndexOf('#') is > 0 and var sign ? (name[..sign], name[(sign + 1)..]) : (name, "");

    private static string FolderOf(string path) => path[..(path.LastIndexOf('/') + 1)];

    private static string FileNameOf(string path) => path[(path.LastIndexOf('/') + 1)..];
}
