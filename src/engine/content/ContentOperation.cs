using System.Runtime.CompilerServices;

namespace Kovra.Engine;

public enum ContentStatus { Running, Succeeded, Failed }

/// <summary>
/// Something that the content system does over several frames. Ask it each frame, await it, or let it call back; all of
/// that on the main loop. It never throws: <see cref="Failure"/> says what went wrong.
/// </summary>
public class ContentOperation : IProgress<float>
{
    private readonly CancellationTokenSource _cancellation = new();
    private readonly TaskCompletionSource _done = new();
    private readonly List<Action> _whenDone = [];
    private volatile float _progress;

    public bool IsDone => Status != ContentStatus.Running;
    public ContentStatus Status { get; private set; }

    /// <summary>0 to 1. May begin above 0 when part of the work was done before.</summary>
    public float Progress => IsDone ? 1 : _progress;

    public Exception? Failure { get; private set; }

    /// <summary>False once it was released.</summary>
    public bool IsValid { get; private set; } = true;

    /// <summary>Calls when it has ended, well or badly; at once when that is so already.</summary>
    public void WhenDone(Action call)
    {
        if (IsDone) call();
        else _whenDone.Add(call);
    }

    public TaskAwaiter GetAwaiter() => _done.Task.GetAwaiter();

    /// <summary>
    /// Lets go of what it holds: bundles in the cache, loaded assets, made objects. One that still runs is cancelled and
    /// calls nobody back.
    /// </summary>
    public void Release()
    {
        if (!IsValid) return;
        IsValid = false;
        _whenDone.Clear();
        _cancellation.Cancel();
        LetGo();
    }

    internal CancellationToken Cancellation => _cancellation.Token;

    /// <summary>Undoes what it has done so far, when it fails or is released.</summary>
    internal Action? Undo { get; set; }

    void IProgress<float>.Report(float value) => _progress = value;

    /// <summary>For one step of the work, which counts from 0 to 1 by itself.</summary>
    internal IProgress<float> Between(float from, float to) => new Step(this, from, to);

    internal void Succeed() => End(ContentStatus.Succeeded);

    internal void Fail(Exception failure)
    {
        Failure = failure;
        End(ContentStatus.Failed);
    }

    private void End(ContentStatus status)
    {
        if (IsDone) return;
        Status = status;
        // It may have been released while its last step was on the way to the main loop.
        if (!IsValid || status == ContentStatus.Failed) LetGo();
        foreach (var call in _whenDone.ToArray()) // A call may release it.
        {
            try { call(); }
            catch (Exception failure) { Log.Error($"What was to follow after content was loaded failed. {failure}"); }
        }
        _whenDone.Clear();
        _done.TrySetResult();
    }

    private void LetGo()
    {
        var undo = Undo;
        Undo = null;
        undo?.Invoke();
    }

    private sealed class Step(IProgress<float> whole, float from, float to) : IProgress<float>
    {
        public void Report(float value) => whole.Report(float.Lerp(from, to, value));
    }
}

public sealed class ContentOperation<T> : ContentOperation
{
    /// <summary>There after success.</summary>
    public T? Result { get; private set; }

    internal void Succeed(T result)
    {
        Result = result;
        Succeed();
    }
}
