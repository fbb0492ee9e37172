using Kovra.API.Models;
using Kovra.Engine;

namespace Kovra.API;

/// <summary>
/// The way of screens and players to the backend. It turns answers into what its callers want and keeps what they mean for
/// the signed-in user. What goes wrong is part of the result and never thrown. Survives scene changes.
/// </summary>
/// <remarks>
/// Whoever would rather be called back than await finds a method of the same name without "Async". Its parts: accounts,
/// avatars, spaces, meetings, files.
/// </remarks>
public sealed partial class KovraApiManager : Behaviour
{
    public static KovraApiManager Instance => SceneSingleton.GetOrCreate<KovraApiManager>();

    public static KovraApi Api => KovraApi.Instance;
    public static ApiEngineRunner EngineRunner => ApiEngineRunner.Instance;

    /// <summary>Somebody signed in, got a new name, role or avatar; none after signing out.</summary>
    public SceneEvent<User?> OnUserChanged { get; } = new();

    /// <summary>Whether something that the user wanted was done, and what to say about it.</summary>
    public SceneEvent<bool, string> OnApiLog { get; } = new();

    [NotInScenes] public string? LastLogMessage { get; private set; }
    [NotInScenes] public bool LastLogSuccess { get; private set; }

    public void LogMessage(bool success, string message)
    {
        (LastLogSuccess, LastLogMessage) = (success, message);
        if (success) Log.Info($"[KovraApiManager] {message}");
        else Log.Warning($"[KovraApiManager] {message}");
        OnApiLog.Invoke(success, message);
    }

    protected override void OnCreated()
    {
        if (SceneSingleton.Register(this)) SceneObject.KeepAcrossScenes();
    }

    private static void LogFailure(string what, string message) => Log.Error($"[KovraApiManager] {what}: {message}");

    /// <summary>The list in an answer, without gaps: empty when it holds none, and none after a failure.</summary>
    private static List<TItem>? ListOf<T, TItem>(ApiResponse<T> response, Func<T, List<TItem>?> find, string what)
    {
        if (response.Data is { } data) return (find(data) ?? []).FindAll(item => item != null);
        LogFailure($"Failed to load {what}", response.Message);
        return null;
    }

    /// <summary>For callers who do not await. What fails in their callback is logged by the main loop.</summary>
    private static async void CallBack<T>(Task<T> work, Action<T>? callback)
    {
        var result = await work;
        callback?.Invoke(result);
    }

    private static void CallBack(Task<(bool Success, string Message)> work, Action<bool, string>? callback) =>
        CallBack(work, result => callback?.Invoke(result.Success, result.Message));
}
