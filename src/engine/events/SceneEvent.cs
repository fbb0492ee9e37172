namespace Kovra.Engine;

/// <summary>
/// Something that others can listen to, from code, from a scene document or from a room script. Listeners run in the
/// order in which they were added, those of the scene first; one that fails does not stop the next.
/// </summary>
public abstract class SceneEventBase<TListener> : ISceneEvent where TListener : Delegate
{
    private List<SceneCall>? _sceneCalls;
    private List<TListener>? _ofScene;
    private List<TListener>? _added;
    private TListener[]? _calling;

    public IReadOnlyList<Type> ArgumentTypes => typeof(TListener).GenericTypeArguments;

    public int ListenerCount => (_ofScene?.Count ?? 0) + (_added?.Count ?? 0);

    public void AddListener(TListener listener) => Change(ref _added, listener, add: true);

    public void RemoveListener(TListener listener) => Change(ref _added, listener, add: false);

    /// <summary>Removes what was added while running and leaves the scene's own listeners.</summary>
    public void RemoveAllListeners()
    {
        _added?.Clear();
        _calling = null;
    }

    /// <summary>A list that stays as it is while it is called, whatever the listeners add or remove.</summary>
    protected TListener[] Listeners => _calling ??= [.. _ofScene ?? [], .. _added ?? []];

    /// <summary>Makes a listener that passes on the event's values as a list.</summary>
    protected abstract TListener Adapt(Action<object?[]> listener);

    protected static void Report(TListener listener, Exception failure) =>
        Log.Error($"{listener.Target ?? listener.Method.DeclaringType?.Name}: the listener {listener.Method.Name} failed. {failure}");

    Delegate ISceneEvent.AddListener(Action<object?[]> listener)
    {
        var adapted = Adapt(listener);
        AddListener(adapted);
        return adapted;
    }

    void ISceneEvent.RemoveListener(Delegate listener) => RemoveListener((TListener)listener);

    IReadOnlyList<SceneCall> ISceneEvent.SceneCalls => _sceneCalls ?? [];

    void ISceneEvent.AddSceneCall(SceneCall call)
    {
        (_sceneCalls ??= []).Add(call);
        Change(ref _ofScene, Adapt(call.Run), add: true);
    }

    private void Change(ref List<TListener>? list, TListener listener, bool add)
    {
        if (add) (list ??= []).Add(listener);
        else list?.Remove(listener);
        _calling = null;
    }
}

public class SceneEvent : SceneEventBase<Action>
{
    public void Invoke()
    {
        foreach (var listener in Listeners)
        {
            try { listener(); }
            catch (Exception failure) { Report(listener, failure); }
        }
    }

    protected override Action Adapt(Action<object?[]> listener) => () => listener([]);
}

public class SceneEvent<T> : SceneEventBase<Action<T>>
{
    public void Invoke(T value)
    {
        foreach (var listener in Listeners)
        {
            try { listener(value); }
            catch (Exception failure) { Report(listener, failure); }
        }
    }

    protected override Action<T> Adapt(Action<object?[]> listener) => value => listener([value]);
}

public class SceneEvent<T1, T2> : SceneEventBase<Action<T1, T2>>
{
    public void Invoke(T1 first, T2 second)
    {
        foreach (var listener in Listeners)
        {
            try { listener(first, second); }
            catch (Exception failure) { Report(listener, failure); }
        }
    }

    protected override Action<T1, T2> Adapt(Action<object?[]> listener) => (first, second) => listener([first, second]);
}

public class SceneEvent<T1, T2, T3> : SceneEventBase<Action<T1, T2, T3>>
{
    public void Invoke(T1 first, T2 second, T3 third)
    {
        foreach (var listener in Listeners)
        {
            try { listener(first, second, third); }
            catch (Exception failure) { Report(listener, failure); }
        }
    }

    protected override Action<T1, T2, T3> Adapt(Action<object?[]> listener) => (first, second, third) => listener([first, second, third]);
}

public class SceneEvent<T1, T2, T3, T4> : SceneEventBase<Action<T1, T2, T3, T4>>
{
    public void Invoke(T1 first, T2 second, T3 third, T4 fourth)
    {
        foreach (var listener in Listeners)
        {
            try { listener(first, second, third, fourth); }
            catch (Exception failure) { Report(listener, failure); }
        }
    }

    protected override Action<T1, T2, T3, T4> Adapt(Action<object?[]> listener) =>
        (first, second, third, fourth) => listener([first, second, third, fourth]);
}
