namespace Kovra.Engine;

/// <summary>
/// A folder on this device that keeps downloaded bundles, so that a room is fetched once. Files are named by their
/// checksums: rooms and catalogs that share a bundle share its file. Any thread may ask.
/// </summary>
public sealed class BundleCache
{
    private const string Ending = ".bundle";

    private readonly Lock _gate = new();

    internal BundleCache(string path) => Path = path;

    public string Path { get; }

    /// <summary>Its folder exists, or can be made.</summary>
    public bool IsValid
    {
        get
        {
            try { return Directory.CreateDirectory(Path).Exists; }
            catch (Exception failure) when (failure is IOException or UnauthorizedAccessException) { return false; }
        }
    }

    /// <summary>When there is more, what was not used for the longest time goes first. 0 or less sets no limit.</summary>
    public long MaximumBytes { get; set; } = 2L << 30;

    /// <summary>False when some files could not be removed.</summary>
    public bool Clear() => Remove(_ => true);

    /// <summary>Removes what was not used for so many seconds.</summary>
    public bool ClearOlderThan(int seconds)
    {
        var limit = DateTime.UtcNow.AddSeconds(-seconds);
        return Remove(file => file.LastWriteTimeUtc < limit);
    }

    internal bool Has(ContentCatalog.Bundle bundle) =>
        new FileInfo(FileOf(bundle)) is { Exists: true } file && file.Length == bundle.Bytes;

    internal string FileOf(ContentCatalog.Bundle bundle) => System.IO.Path.Combine(Path, bundle.Checksum + Ending);

    /// <summary>Takes in a file that was tested, and makes room for it. What is in use stays, also beyond the limit.</summary>
    internal void Add(ContentCatalog.Bundle bundle, string file, IReadOnlySet<string> inUse)
    {
        lock (_gate)
        {
            FileMoves.Replace(FileOf(bundle), file);
            if (MaximumBytes <= 0) return;
            var files = Files.OrderBy(kept => kept.LastWriteTimeUtc).ToArray();
            var total = files.Sum(kept => kept.Length);
            // By the checksum before the first dot, so that files that are still being downloaded count as in use.
            foreach (var unused in files.Where(kept => !inUse.Contains(kept.Name.Split('.')[0])))
            {
                if (total <= MaximumBytes) return;
                var bytes = unused.Length;
                if (TryDelete(unused)) total -= bytes;
            }
        }
    }

    /// <summary>Notes that it was used now, for the order in which files go.</summary>
    internal void Touch(ContentCatalog.Bundle bundle)
    {
        try { File.SetLastWriteTimeUtc(FileOf(bundle), DateTime.UtcNow); }
        catch (Exception failure) when (failure is IOException or UnauthorizedAccessException)
        {
            // It is gone, or only for reading: it works without a date.
        }
    }

    // A download that ends meanwhile renames its file.
    private IEnumerable<FileInfo> Files =>
        Directory.Exists(Path) ? new DirectoryInfo(Path).EnumerateFiles().Where(file => file.Exists) : [];

    private bool Remove(Predicate<FileInfo> old)
    {
        lock (_gate) return Files.Where(file => old(file)).ToArray().Count(file => !TryDelete(file)) == 0;
    }

    internal static bool TryDelete(FileInfo file)
    {
        try
        {
            file.Delete();
            return true;
        }
        catch (Exception failure) when (failure is IOException or UnauthorizedAccessException) { return false; }
    }
}

/// <summary>The bundle caches of a world, one for each folder.</summary>
public sealed class BundleCaches
{
    private readonly List<BundleCache> _all = [];

    internal BundleCaches(string defaultFolder) => Current = Default = Add(defaultFolder);

    /// <summary>There from the beginning.</summary>
    public BundleCache Default { get; }

    /// <summary>Where bundles are looked for, and where new ones go.</summary>
    public BundleCache Current { get; set; }

    public BundleCache? Find(string folder) => _all.Find(cache => cache.Path == Path.GetFullPath(folder));

    /// <summary>The cache of this folder, made when there is none. Ask whether it is valid.</summary>
    public BundleCache Add(string folder)
    {
        if (Find(folder) is { } known) return known;
        var cache = new BundleCache(Path.GetFullPath(folder));
        _all.Add(cache);
        return cache;
    }

    /// <summary>Works while rooms are loaded from them. False when some files could not be removed.</summary>
    public bool ClearAll() => _all.Aggregate(true, (all, cache) => cache.Clear() && all);
}
