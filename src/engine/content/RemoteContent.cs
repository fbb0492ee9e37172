namespace Kovra.Engine;

/// <summary>
/// Rooms and all else that is not part of the program: described by catalogs on the web, packed into bundles, kept in a
/// cache on this device. Everything is asked for by address or label, on the main loop.
/// </summary>
public sealed class RemoteContent : IDisposable
{
    private readonly World _world;
    private readonly List<ContentCatalog> _catalogs = [];
    private readonly HashSet<ContentOperation> _running = [];
    private readonly BundleStore _store;
    private readonly OpenContent _open;

    private RemoteContent(World world)
    {
        _world = world;
        RuntimePath = world.Data.Path;
        Caches = new BundleCaches(Path.Combine(RuntimePath, "bundles"));
        _store = new BundleStore(Caches, Send);
        _open = new OpenContent(_store, Resources.Shipped);
    }

    public static RemoteContent Current => Of(World.Current);

    /// <summary>The folder below which all is kept that was fetched.</summary>
    public string RuntimePath { get; }

    public BundleCaches Caches { get; }

    /// <summary>Those that are known now. The first one that has an address counts.</summary>
    public IReadOnlyList<ContentCatalog> Catalogs => _catalogs;

    /// <summary>Called with every request before it is sent, on any thread.</summary>
    public Action<HttpRequest>? BeforeRequest { get; set; }

    /// <summary>Fails when this device has no place for bundles.</summary>
    public ContentOperation Initialize() =>
        Begin<bool>(_ => Task.Run(() => Caches.Current.IsValid ? true : throw BundleStore.NoFolder(Caches.Current)));

    /// <summary>Takes the place of what was loaded from the same web address before.</summary>
    /// <param name="timeLimit">30 s without one.</param>
    public ContentOperation<ContentCatalog> LoadCatalog(string address, TimeSpan? timeLimit = null) =>
        Begin<ContentCatalog>(async operation =>
        {
            var catalog = await Read(address, operation.Cancellation, timeLimit);
            Take(catalog);
            return catalog;
        });

    /// <summary>The catalogs that have changed on the web. Load those again.</summary>
    public ContentOperation<string[]> CheckForUpdates() => Begin<string[]>(async operation =>
    {
        var known = _catalogs.ToArray();
        var now = await Task.WhenAll(known.Select(catalog => Read(catalog.Id, operation.Cancellation)));
        return [.. known.Where((catalog, i) => catalog.Text != now[i].Text).Select(catalog => catalog.Id)];
    });

    /// <summary>Loaded scenes and assets stay as they are.</summary>
    public void ForgetCatalogs() => _catalogs.Clear();

    /// <summary>What the address or label names, and then the bundles that it needs; empty when no catalog knows it.</summary>
    public IReadOnlyList<ContentLocation> Locate(string key) => _catalogs.Find(known => known.Has(key))?.Locate(key) ?? [];

    /// <summary>Bytes still to fetch; 0 when all is in the cache. Fails for an unknown address.</summary>
    public ContentOperation<long> GetDownloadSize(string key) => Begin<long>(_ => Task.FromResult(_store.BytesToFetch(BundlesOf(key))));

    /// <summary>The same for these bundles alone.</summary>
    public ContentOperation<long> GetDownloadSize(IReadOnlyList<ContentLocation> locations) =>
        Begin<long>(_ => Task.FromResult(_store.BytesToFetch(BundlesOf(locations))));

    /// <summary>Fetches the bundles that an address needs. Until it is released they stay in the cache, whatever its limit.</summary>
    public ContentOperation Download(string key) => Begin<bool>(operation => Download(BundlesOf(key), operation));

    /// <summary>The same for one bundle.</summary>
    public ContentOperation Download(ContentLocation location) => Begin<bool>(operation => Download(BundlesOf([location]), operation));

    /// <summary>
    /// Fetches what is missing and loads the scene in the background. Releasing the operation unloads the scene, or keeps it
    /// from coming; when the scene goes on another way, the operation is released with it.
    /// </summary>
    /// <param name="activate">False leaves its top objects switched off.</param>
    public ContentOperation<Scene> LoadScene(string address, SceneLoadMode mode = SceneLoadMode.ReplaceAll, bool activate = true) =>
        Begin<Scene>(operation => LoadScene(address, mode, activate, operation));

    /// <summary>Makes an object from the template or model at an address. Releasing the operation destroys it.</summary>
    public ContentOperation<SceneObject> Instantiate(string address, Transform? parent = null) => Begin<SceneObject>(async operation =>
    {
        var template = await Load<Template>(address, operation, template => template.Prepare());
        operation.Cancellation.ThrowIfCancellationRequested();
        if (parent is { IsDestroyed: true }) throw new OperationCanceledException($"The parent of \"{address}\" is gone.");
        var thing = template.Instantiate(parent);
        operation.Undo = thing.DestroyNow + operation.Undo;
        return thing;
    });

    /// <summary>A picture, material, sound, text or whatever else resources can be. Usable until the operation is released.</summary>
    public ContentOperation<T> LoadAsset<T>(string address) where T : class => Begin<T>(operation => Load<T>(address, operation));

    /// <summary>All resources of a kind that carry a label.</summary>
    public ContentOperation<T[]> LoadAssets<T>(string label) where T : class => Begin<T[]>(async operation =>
    {
        var files = CatalogOf(label).EntriesOf(label).Select(entry => entry.File).ToArray();
        return await Use(BundlesOf(label), operation, all => files.Where(all.Has<T>).Select(file => LoadOrFail<T>(all, file)).ToArray());
    });

    internal static RemoteContent Of(World world) => world.Service(static world => new RemoteContent(world));

    internal void Take(ContentCatalog catalog)
    {
        var place = _catalogs.FindIndex(known => known.Id == catalog.Id);
        if (place < 0) _catalogs.Add(catalog);
        else _catalogs[place] = catalog;
    }

    public void Dispose()
    {
        foreach (var operation in _running.ToArray()) operation.Release();
    }

    /// <summary>Runs on the main loop, except for what the work itself hands to other threads.</summary>
    private ContentOperation<T> Begin<T>(Func<ContentOperation<T>, Task<T>> work)
    {
        var operation = new ContentOperation<T>();
        _running.Add(operation);
        _ = Run();
        return operation;

        async Task Run()
        {
            try { operation.Succeed(await work(operation)); }
            catch (Exception failure) { operation.Fail(failure); }
            finally { _running.Remove(operation); }
        }
    }

    private async Task<bool> Download(IReadOnlyCollection<ContentCatalog.Bundle> bundles, ContentOperation operation)
    {
        operation.Undo = _store.Hold(bundles).Dispose;
        await Task.Run(() => _store.Fetch(bundles, operation, operation.Cancellation));
        return true;
    }

    private async Task<Scene> LoadScene(string address, SceneLoadMode mode, bool activate, ContentOperation operation)
    {
        var (file, bundles) = Find(address);
        OpenContent.Lease? content = null;
        // Begun before anything is fetched: a scene that is asked for meanwhile is the later wish, and wins.
        var load = _world.Scenes.BeginLoad(file[(file.LastIndexOf('/') + 1)..], Prepare, mode);
        using var cancelling = operation.Cancellation.Register(load.Cancel);
        try
        {
            var scene = await load.Done ?? throw new OperationCanceledException("Another scene was wanted meanwhile.");
            scene.IsFromBundles = true;
            operation.Undo = () => _world.Scenes.Unload(scene);
            scene.WhenUnloaded(() =>
            {
                content!.Dispose();
                operation.Undo = null;
                operation.Release();
            });
            return scene;
        }
        catch
        {
            content?.Dispose();
            throw;
        }

        async Task<Action<Scene>> Prepare(string name, IProgress<float> _, CancellationToken cancellation)
        {
            content = await _open.Open(bundles, operation.Between(0, 0.2f), cancellation);
            var make = await new DocumentScenes(content.Resources).Prepare(file, operation.Between(0.2f, 1), cancellation);
            return activate ? make : make + SwitchOff;
        }

        static void SwitchOff(Scene scene)
        {
            foreach (var root in scene.Roots) root.ActiveSelf = false;
        }
    }

    private Task<T> Load<T>(string address, ContentOperation operation, Action<T>? prepare = null) where T : class
    {
        var (file, bundles) = Find(address);
        return Use(bundles, operation, resources =>
        {
            var asset = LoadOrFail<T>(resources, file);
            prepare?.Invoke(asset);
            return asset;
        });
    }

    /// <summary>Reads from bundles on another thread. They stay open for as long as the operation holds them.</summary>
    private async Task<T> Use<T>(ContentCatalog.Bundle[] bundles, ContentOperation operation, Func<Resources, T> read)
    {
        var content = await Task.Run(() => _open.Open(bundles, operation, operation.Cancellation));
        try { return await Task.Run(() => read(content.Resources)); }
        finally { operation.Undo = content.Dispose; } // Not before: a release would close them under the reader.
    }

    private static T LoadOrFail<T>(Resources resources, string file) where T : class =>
        resources.Load(typeof(T), file, out var problem) is T asset && problem == null ? asset : throw new InvalidDataException(problem);

    private async Task<ContentCatalog> Read(string address, CancellationToken cancellation, TimeSpan? timeLimit = null)
    {
        // Only what a room server has opened itself: an address from outside must not lead to a file.
        if (_catalogs.Find(known => known.Id == address) is { Address: { IsFile: true } file })
            return ContentCatalog.Read(file, await File.ReadAllTextAsync(file.LocalPath, cancellation));
        var transfer = Send(new HttpRequest("GET", address) { TimeLimit = timeLimit ?? TimeSpan.FromSeconds(30) });
        using var cancelling = cancellation.Register(transfer.Cancel);
        var answer = await transfer;
        if (!answer.Succeeded) throw new IOException(answer.Error, answer.Failure);
        return await Task.Run(() => ContentCatalog.Read(new Uri(address), answer.Text));
    }

    private HttpTransfer Send(HttpRequest request)
    {
        BeforeRequest?.Invoke(request);
        return Http.Send(request);
    }

    private ContentCatalog CatalogOf(string key) =>
        _catalogs.Find(known => known.Has(key))
        ?? throw new KeyNotFoundException($"No catalog has \"{key}\".{NearestName.Hint(key, _catalogs.SelectMany(known => known.Keys))}");

    private ContentCatalog.Bundle[] BundlesOf(string key) => BundlesOf(CatalogOf(key).Locate(key));

    private static ContentCatalog.Bundle[] BundlesOf(IReadOnlyList<ContentLocation> locations) =>
        [.. locations.Select(location => location.Bundle).OfType<ContentCatalog.Bundle>()];

    private (string File, ContentCatalog.Bundle[] Bundles) Find(string address) =>
        (CatalogOf(address).EntriesOf(address)[0].File, BundlesOf(address));
}
