using Kovra.Engine;

/// <summary>Does something later, also when the scene that asked for it is gone by then.</summary>
public sealed class DelayedActionRunner : Behaviour
{
    public static DelayedActionRunner Instance => SceneSingleton.Get<DelayedActionRunner>() ?? Make();

    /// <summary>After so many seconds of game time.</summary>
    public void RunDelayed(float delay, Action? callback) => StartRoutine(Run(delay, callback));

    protected override void OnCreated() => SceneSingleton.Register(this);

    private static IEnumerator<Wait> Run(float delay, Action? callback)
    {
        yield return Wait.Seconds(delay);
        callback?.Invoke();
    }

    private static DelayedActionRunner Make()
    {
        var home = new SceneObject("[DelayedActionRunner]");
        home.KeepAcrossScenes();
        return home.Add<DelayedActionRunner>();
    }
}
