using System.Diagnostics;

namespace Kovra.Engine;

/// <summary>Gets the GPU ready for objects that arrive in a running scene, a portion in each frame.</summary>
internal sealed class WarmUps(Rehearsals rehearsals, CameraPainter views, ScreenPicture picture) : IDisposable
{
    /// <summary>No further step begins after so long.</summary>
    private static readonly TimeSpan Portion = TimeSpan.FromMilliseconds(5);

    private readonly Queue<(SceneObject Thing, TaskCompletionSource Done)> _waiting = [];
    private TaskCompletionSource? _current;

    public Task Add(SceneObject thing)
    {
        var done = new TaskCompletionSource(TaskCreationOptions.RunContinuationsAsynchronously);
        _waiting.Enqueue((thing, done));
        return done.Task;
    }

    /// <param name="camera">Null while none draws: then it is not known in which light things will be seen.</param>
    public void DoPortion(Camera? camera)
    {
        if (_current == null)
        {
            if (!_waiting.TryDequeue(out var next)) return;
            _current = next.Done;
            if (camera != null && next.Thing.Exists())
                rehearsals.Add(next.Thing.FindAllInChildren<Renderer>(alsoInactive: true), views.FindLighting(camera));
        }
        var begun = Stopwatch.GetTimestamp();
        while (!rehearsals.AreDone)
        {
            views.Rehearse(rehearsals, picture.IsSmoothed);
            if (Stopwatch.GetElapsedTime(begun) > Portion) return;
        }
        _current.SetResult();
        _current = null;
    }

    public void Dispose()
    {
        _current?.SetResult();
        foreach (var (_, done) in _waiting) done.SetResult();
        rehearsals.Dispose();
    }
}
