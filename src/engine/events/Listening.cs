namespace Kovra.Engine;

/// <summary>Listeners that are added one by one and removed together, so that no second list has to be kept in step.</summary>
public sealed class Listening
{
    private Action? _undo;

    /// <summary>An event that is not there, such as that of a widget which the scene left out, is passed over.</summary>
    public void To<TListener>(SceneEventBase<TListener>? happening, TListener listener) where TListener : Delegate
    {
        if (happening == null) return;
        happening.AddListener(listener);
        _undo += () => happening.RemoveListener(listener);
    }

    public void End()
    {
        _undo?.Invoke();
        _undo = null;
    }
}
