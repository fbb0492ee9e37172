namespace Kovra.Engine;

public enum SceneLoadMode { ReplaceAll, Add }

/// <summary>Where scenes come from when they are asked for by name.</summary>
public interface ISceneSource
{
    /// <summary>
    /// Reads all that the scene needs, on any thread, and answers with the step that makes its objects. That step runs
    /// on the main loop and should do no more than that.
    /// </summary>
    Task<Action<Scene>> Prepare(string name, IProgress<float> progress, CancellationToken cancellation);
}

/// <summary>The loaded scenes of a world, and the way from one to the next.</summary>
public sealed class Scenes
{
    private readonly World _world;
    private readonly List<Scene> _loaded = [];
    private readonly List<SceneLoad> _ready = [];
    private readonly StartHooks _startHooks = new();
    private int _latestReplacement;

    internal Scenes(World world)
    {
        _world = world;
        Persistent = new Scene(world, "Persistent") { IsLoaded = true };
        Active = new Scene(world, "") { IsLoaded = true };
        _loaded.Add(Active);
        _loaded.Add(Persistent);
    }

    public ISceneSource? Source { get; set; }

    /// <summary>New objects without a parent are put here.</summary>
    public Scene Active { get; private set; }

    /// <summary>Holds what survives scene changes.</summary>
    public Scene Persistent { get; }

    public IReadOnlyList<Scene> Loaded => _loaded;

    /// <summary>All objects of the scene were created; none has started yet.</summary>
    public event Action<Scene, SceneLoadMode>? SceneLoaded;

    /// <summary>Registers the methods marked <see cref="BeforeFirstSceneAttribute"/> and <see cref="AfterFirstSceneAttribute"/>.</summary>
    public void AddStartHooks(System.Reflection.Assembly assembly) => _startHooks.AddFrom(assembly);

    public SceneLoad BeginLoad(string name, SceneLoadMode mode = SceneLoadMode.ReplaceAll)
    {
        var source = Source ?? throw new InvalidOperationException($"Nothing can load the scene \"{name}\". Set Scenes.Source first.");
        return BeginLoad(name, source.Prepare, mode);
    }

    /// <summary>
    /// Prepares in the background and swaps at the start of a later frame. A load in place of all scenes is abandoned
    /// when another one was begun after it, however late it gets ready.
    /// </summary>
    public SceneLoad BeginLoad(string name, Func<string, IProgress<float>, CancellationToken, Task<Action<Scene>>> prepare,
        SceneLoadMode mode = SceneLoadMode.ReplaceAll)
    {
        var load = new SceneLoad(name, mode, mode == SceneLoadMode.ReplaceAll ? ++_latestReplacement : 0);
        _ = Prepare(load, prepare);
        return load;
    }

    /// <summary>Makes a scene at once, in the middle of the frame. For tests and for the first scene of a program.</summary>
    public Scene LoadNow(string name, Action<Scene> make, SceneLoadMode mode = SceneLoadMode.ReplaceAll)
    {
        if (mode == SceneLoadMode.ReplaceAll)
        {
            _latestReplacement++;
            // The active one goes last, and with it whatever the last steps of the others have made.
            foreach (var former in _loaded.ToArray())
                if (former != Persistent && former != Active) Remove(former);
            Remove(Active);
        }
        var scene = new Scene(_world, name);
        _loaded.Insert(mode == SceneLoadMode.ReplaceAll ? 0 : _loaded.Count - 1, scene);
        var before = Active;
        Active = scene;
        _startHooks.RunBefore();
        try { _world.Lifecycle.MakeTogether(() => scene.Make(make)); }
        finally
        {
            if (mode == SceneLoadMode.Add) Active = before;
        }
        scene.IsLoaded = true;
        foreach (var listener in SceneLoaded?.GetInvocationList() ?? [])
        {
            try { ((Action<Scene, SceneLoadMode>)listener)(scene, mode); }
            catch (Exception failure) { Log.Error($"A listener failed after the scene {scene} was loaded. {failure}"); }
        }
        _startHooks.RunAfter();
        return scene;
    }

    public void Unload(Scene scene)
    {
        if (scene == Persistent) throw new InvalidOperationException("The persistent scene cannot be unloaded.");
        Remove(scene);
        // New objects need a place, also between two scenes.
        if (scene != Active) return;
        if (_loaded[0] == Persistent) _loaded.Insert(0, new Scene(_world, "") { IsLoaded = true });
        Active = _loaded[0];
    }

    private void Remove(Scene scene)
    {
        if (_loaded.Remove(scene)) scene.Clear();
    }

    internal void FinishReadyLoads()
    {
        while (_ready.Count > 0)
        {
            var load = _ready[0];
            _ready.RemoveAt(0);
            if (load.IsCancelled || load.Mode == SceneLoadMode.ReplaceAll && load.Ticket != _latestReplacement) load.Abandon();
            else
            {
                try { load.Finish(LoadNow(load.Name, load.Make!, load.Mode)); }
                catch (Exception failure) { load.Fail(failure); }
            }
        }
    }

    internal void UnloadAll()
    {
        foreach (var scene in _loaded.ToArray()) scene.Clear();
        _loaded.Clear();
    }

    private async Task Prepare(SceneLoad load, Func<string, IProgress<float>, CancellationToken, Task<Action<Scene>>> prepare)
    {
        try
        {
            load.Make = await Task.Run(() => prepare(load.Name, load, load.Cancellation)).ConfigureAwait(false);
            _world.MainThread.Post(() => _ready.Add(load));
        }
        catch (OperationCanceledException) { _world.MainThread.Post(load.Abandon); }
        catch (Exception failure) { _world.MainThread.Post(() => load.Fail(failure)); }
    }
}

/// <summary>A scene on its way in.</summary>
public sealed class SceneLoad : IProgress<float>
{
    private readonly CancellationTokenSource _cancellation = new();
    private readonly TaskCompletionSource<Scene?> _done = new();
    private volatile float _progress;

    internal SceneLoad(string name, SceneLoadMode mode, int ticket)
    {
        Name = name;
        Mode = mode;
        Ticket = ticket;
    }

    public string Name { get; }
    public SceneLoadMode Mode { get; }

    /// <summary>0 to 1; 1 only when the scene stands.</summary>
    public float Progress => IsDone ? 1 : Math.Min(_progress, 0.99f);
    public bool IsDone => _done.Task.IsCompleted;
    public Exception? Failure { get; private set; }

    /// <summary>The scene, or null when the load was abandoned. Fails with what went wrong. Resumes on the main loop.</summary>
    public Task<Scene?> Done => _done.Task;

    public void Cancel() => _cancellation.Cancel();

    void IProgress<float>.Report(float value) => _progress = value;

    internal int Ticket { get; }
    internal CancellationToken Cancellation => _cancellation.Token;
    internal bool IsCancelled => _cancellation.IsCancellationRequested;
    internal Action<Scene>? Make { get; set; }
    internal void Finish(Scene scene) => _done.TrySetResult(scene);
    internal void Abandon() => _done.TrySetResult(null);

    internal void Fail(Exception failure)
    {
        Failure = failure;
        Log.Error($"The scene \"{Name}\" could not be loaded. {failure.Message}");
        _done.TrySetException(failure);
        _ = _done.Task.Exception; // Seen here: nobody has to await a load that was logged.
    }
}
