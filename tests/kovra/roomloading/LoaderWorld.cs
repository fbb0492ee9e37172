/*
 * Builds the surroundings that the room loading tests share and turns the loader's callbacks into
 * something a test can wait for and compare. The constructor publishes the catalog, starts a world
 * that points to it, loads the lobby that holds the loader, and only then subscribes to the
 * loader's events. Events go into Heard, progress values into lists of their own, and log lines
 * into Lines. Join, Leave, Await and Ask step the world until the loader has answered, while
 * BeginJoin returns at once for tests that interfere on the way.
 */
using Kovra.Engine;

namespace Kovra.Tests.RoomLoading;

/// <summary>
/// A room loader in a bare lobby, and a catalog with two rooms of four bundles each, of which they share two. Notes all
/// that the loader tells.
/// </summary>
public sealed class LoaderWorld : IDisposable
{
    public const string Hall = "rooms/hall", Yard = "rooms/yard", Lobby = "Lobby";

    public LoaderWorld(Action<AddressableSceneLoader>? prepare = null, string room = "objects: [{ name: Floor }]", params string[] service)
    {
        Catalog = new TestCatalog(service)
            .AddRoom("hall", room, "chairs", "plants", "lamps")
            .AddRoom("yard", room, "chairs", "plants", "pond");
        Catalog.Publish();
        ProjectLayers.Name(); // The players of a whole room stand on them.
        World = new TestWorld(usual => usual with { Content = Catalog.Service.Address });
        // Serves the later returns to the lobby, as the first lobby is built directly below. Both
        // use the same prepare, so a loader made on return has the same settings.
        World.World.Scenes.Source = new BareLobby(prepare);
        World.World.Scenes.LoadNow(Lobby, _ => BareLobby.Make(prepare));
        Log.Written += Note;
        // Needs the loader's instance, which exists only once the lobby has been loaded.
        Listen();
    }

    public TestCatalog Catalog { get; }
    public TestWorld World { get; }
    public AddressableSceneLoader Loader => AddressableSceneLoader.Instance!;
    public string ActiveScene => World.World.Scenes.Active.Name;

    /// <summary>Events and callbacks in their order; a run of progress events stands as one.</summary>
    public List<string> Heard { get; } = [];
    public List<float> DownloadProgress { get; } = [];
    public List<float> LoadProgress { get; } = [];
    public List<string> Lines { get; } = [];

    /// <summary>
    /// Neither empties Heard nor steps the world. Both endings are written into Heard, so their
    /// place among the events can be checked.
    /// </summary>
    public void BeginJoin(string room) =>
        Loader.DownloadAndLoadScene(room, onComplete: () => Heard.Add("onComplete"), onError: _ => Heard.Add("onError"));

    /// <summary>Forgets what was heard before, and answers with the error, or with none.</summary>
    public string? Join(string room)
    {
        // Lines is left as it is, so a search there also finds what was logged before this join.
        Heard.Clear();
        DownloadProgress.Clear();
        LoadProgress.Clear();
        return Await((done, failed) => Loader.DownloadAndLoadScene(room, onComplete: done, onError: failed));
    }

    public string? Leave() => Await((done, failed) => Loader.ReturnToLobbyScene(Lobby, done, failed));

    /// <summary>Steps until the operation has called back, and answers with its error, or with none.</summary>
    public string? Await(Action<Action, Action<string>> begin)
    {
        var answers = new List<string?>();
        // Success adds null and failure adds its text. An operation that calls back twice in the
        // same step leaves two answers, and Assert.Single rejects them.
        begin(() => answers.Add(null), answers.Add);
        World.Until(() => answers.Count > 0);
        return Assert.Single(answers);
    }

    /// <summary>
    /// For operations that hand over a value. Unlike Await, it gives no second callback for errors
    /// unless the caller passes the error callback itself as the answer.
    /// </summary>
    public T Ask<T>(Action<Action<T>> ask)
    {
        var answers = new List<T>();
        ask(answers.Add);
        World.Until(() => answers.Count > 0);
        return Assert.Single(answers);
    }

    public void Dispose()
    {
        // The log is static, so without this the lines of later worlds would still be added to
        // this one.
        Log.Written -= Note;
        Catalog.Dispose();
        World.Dispose();
    }

    private void Note(LogLevel level, string text)
    {
        // Lines can be logged from other threads, and two additions at once could damage the list.
        lock (Lines) Lines.Add(text);
    }

    private void Listen()
    {
        Loader.OnDownloadStarted.AddListener((_, _) => Heard.Add("DownloadStarted"));
        Loader.OnAssetBundleDownloadStarted.AddListener((_, _) => Heard.Add("AssetBundleDownloadStarted"));
        Loader.OnDownloadProgress.AddListener(value => NoteProgress("DownloadProgress", DownloadProgress, value));
        Loader.OnDownloadCompleted.AddListener(_ => Heard.Add("DownloadCompleted"));
        Loader.OnDownloadSkippedCached.AddListener(_ => Heard.Add("DownloadSkippedCached"));
        Loader.OnSceneLoadStarted.AddListener((_, _) => Heard.Add("SceneLoadStarted"));
        Loader.OnAssetBundleSceneLoadStarted.AddListener((_, _) => Heard.Add("AssetBundleSceneLoadStarted"));
        Loader.OnSceneLoadProgress.AddListener(value => NoteProgress("SceneLoadProgress", LoadProgress, value));
        Loader.OnSceneLoadCompleted.AddListener(_ => Heard.Add("SceneLoadCompleted"));
        Loader.OnError.AddListener((_, _) => Heard.Add("Error"));
    }

    private void NoteProgress(string name, List<float> values, float value)
    {
        values.Add(value);
        // Three progress reports followed by DownloadCompleted give three values but only two
        // names. A report after any other event is named again.
        if (Heard.LastOrDefault() != name) Heard.Add(name);
    }

    private sealed class BareLobby(Action<AddressableSceneLoader>? prepare) : ISceneSource
    {
        public static void Make(Action<AddressableSceneLoader>? prepare)
        {
            new SceneObject("Cleanup").Add<LobbyNetworkManagerCleanupRunner>();
            new SceneObject("RoomLoader").Add<AddressableSceneLoader>(loader =>
            {
                // With the platform filled in, this gives paths such as /Android/catalog.json,
                // which the tests use to cause trouble. It is set before prepare runs, so a test
                // can still replace it.
                loader.remoteCatalogUrlPattern = "/{0}/catalog.json";
                prepare?.Invoke(loader);
            });
        }

        public Task<Action<Scene>> Prepare(string name, IProgress<float> progress, CancellationToken cancellation) =>
            name == Lobby ? Task.FromResult<Action<Scene>>(_ => Make(prepare)) : throw new InvalidDataException("There is no such scene.");
    }
}
