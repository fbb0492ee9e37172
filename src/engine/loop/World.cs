namespace Kovra.Engine;

/// <summary>The moments of a frame that the engine's own parts, and the network, hook into.</summary>
public enum FrameStep
{
    /// <summary>First of all: packets in, handlers, change hooks.</summary>
    Receive,
    /// <summary>After the fixed ticks of one physics step.</summary>
    Physics,
    /// <summary>After the last physics step of the frame, before the ticks: smooth bodies take the pose of this moment.</summary>
    Settle,
    /// <summary>After ticks and routines: bones and widgets take their animated pose.</summary>
    Animate,
    /// <summary>After the late ticks: visibility, packets out, sound positions.</summary>
    Send,
    Draw,
}

/// <summary>
/// Everything that lives together: scenes, clock, loop. A program has one; a test may make several and step them in
/// turn. Only the thread that steps a world may touch what is in it; others hand work to <see cref="MainThread"/>.
/// </summary>
public sealed class World : IDisposable
{
    private static World? _current;
    private readonly FrameHooks[] _hooks = [.. Enum.GetValues<FrameStep>().Select(_ => new FrameHooks())];
    private readonly Dictionary<Type, object> _services = [];
    private bool _disposed;

    public World(LaunchSettings? settings = null)
    {
        _current = this;
        Settings = settings ?? new LaunchSettings();
        MainLoop = new MainLoop(this);
        Clock = new Clock();
        MainThread = new MainThread();
        Index = new ComponentIndex();
        Ticks = new Ticks();
        Routines = new Routines(Clock);
        Lifecycle = new Lifecycle(this);
        Scenes = new Scenes(this);
        Enter();
        if (Settings.Device == DeviceKind.Phone) PhoneSimulator.Begin(this);
    }

    /// <summary>The world that is being stepped, or the last one made.</summary>
    public static World Current => _current ?? throw new InvalidOperationException("There is no world yet. Make one with new World().");

    public static bool Exists => _current != null;

    public LaunchSettings Settings { get; }
    public MainLoop MainLoop { get; }
    public Clock Clock { get; }
    public Scenes Scenes { get; }
    public MainThread MainThread { get; }
    public InputState Input { get; } = new();

    /// <summary>All chance in it. Tests give it a seed.</summary>
    public Random Random { get; set; } = Random.Shared;

    /// <summary>What is kept on disk. Opened when first asked for.</summary>
    public DataFolder Data => Service(static world => DataFolder.Open(world.Settings.DataFolder));

    internal ComponentIndex Index { get; }
    internal Ticks Ticks { get; }
    internal Routines Routines { get; }
    internal Lifecycle Lifecycle { get; }

    /// <summary>Makes this the current world and lets awaited calls resume on its loop.</summary>
    public void Enter()
    {
        _current = this;
        SynchronizationContext.SetSynchronizationContext(MainThread);
    }

    /// <summary>
    /// One of each kind for a world, made when first asked for: physics, sound, input, a network session. What is
    /// disposable ends with the world.
    /// </summary>
    public T Service<T>() where T : class, new() =>
        (T)(_services.TryGetValue(typeof(T), out var known) ? known : _services[typeof(T)] = new T());

    public T Service<T>(Func<World, T> make) where T : class =>
        (T)(_services.TryGetValue(typeof(T), out var known) ? known : _services[typeof(T)] = make(this));

    /// <summary>Calls back in every frame until the answer is disposed. Lower order numbers come first.</summary>
    public IDisposable On(FrameStep step, Action call, int order = 0) => _hooks[(int)step].Add(call, order);

    /// <summary>Everything made inside exists as a whole before the first created step of it runs.</summary>
    public void MakeTogether(Action make) => Lifecycle.MakeTogether(make);

    /// <summary>Runs one frame that lasts this many real seconds.</summary>
    public void Step(float seconds)
    {
        Enter();
        Clock.BeginFrame(seconds);
        Input.BeginFrame(seconds);

        _hooks[(int)FrameStep.Receive].Run();
        MainThread.RunPosted();
        Scenes.FinishReadyLoads();

        while (Clock.BeginFixedStep())
        {
            Lifecycle.StartWaiting();
            Ticks.RunFixed();
            _hooks[(int)FrameStep.Physics].Run();
            Routines.ResumeAfterFixedStep();
            Clock.EndFixedStep();
        }
        _hooks[(int)FrameStep.Settle].Run();

        Lifecycle.StartWaiting();
        Ticks.Run();
        Routines.Resume();
        _hooks[(int)FrameStep.Animate].Run();

        Lifecycle.StartWaiting();
        Ticks.RunLate();
        _hooks[(int)FrameStep.Send].Run();

        _hooks[(int)FrameStep.Draw].Run();
        Routines.ResumeAtEndOfFrame();
        Lifecycle.DestroyMarked();
    }

    /// <summary>The program ends. All objects are still there, and are destroyed next.</summary>
    public event Action? Quitting;

    public bool IsQuitting => _disposed;

    public void Dispose()
    {
        if (_disposed) return;
        _disposed = true;
        Enter();
        Quitting?.Invoke();
        Scenes.UnloadAll();
        foreach (var service in _services.Values.Reverse()) (service as IDisposable)?.Dispose();
        if (SynchronizationContext.Current == MainThread) SynchronizationContext.SetSynchronizationContext(null);
        if (_current == this) _current = null;
    }
}
