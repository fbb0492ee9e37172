namespace Kovra.Engine;

/// <summary>
/// The way from other threads to the thread that owns the scenes. Awaited calls begun on that thread resume through it.
/// First in, first out, once a frame; what is posted meanwhile waits for the next frame.
/// </summary>
public sealed class MainThread : SynchronizationContext
{
    private readonly Lock _lock = new();
    private List<(SendOrPostCallback Call, object? State)> _posted = [];
    private List<(SendOrPostCallback Call, object? State)> _running = [];

    public void Post(Action action) => Post(static action => ((Action)action!)(), action);

    public override void Post(SendOrPostCallback call, object? state)
    {
        lock (_lock) _posted.Add((call, state));
    }

    public override void Send(SendOrPostCallback call, object? state)
    {
        if (Current == this)
        {
            call(state);
            return;
        }
        using var done = new ManualResetEventSlim();
        Post(_ => { try { call(state); } finally { done.Set(); } }, null);
        done.Wait();
    }

    public override SynchronizationContext CreateCopy() => this;

    internal void RunPosted()
    {
        lock (_lock) (_posted, _running) = (_running, _posted);
        foreach (var (call, state) in _running)
        {
            try { call(state); }
            catch (Exception failure) { Log.Error($"Work handed to the main loop failed. {failure}"); }
        }
        _running.Clear();
    }
}
