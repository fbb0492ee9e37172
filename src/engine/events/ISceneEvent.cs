using System.Runtime.CompilerServices;

namespace Kovra.Engine;

/// <summary>An event seen without its argument types, for those who find it by name: documents and room scripts.</summary>
public interface ISceneEvent
{
    IReadOnlyList<Type> ArgumentTypes { get; }

    /// <summary>The answer is what <see cref="RemoveListener"/> takes.</summary>
    Delegate AddListener(Action<object?[]> listener);

    void RemoveListener(Delegate listener);

    /// <summary>What the scene itself wants called. It stays when all other listeners are removed, and copies keep it.</summary>
    internal IReadOnlyList<SceneCall> SceneCalls { get; }

    internal void AddSceneCall(SceneCall call);
}

/// <summary>
/// A listener as a scene document describes it: a method of a component, with fixed arguments or with as many of the
/// event's own values as it takes.
/// </summary>
internal sealed record SceneCall(Component Target, Operation Operation, object?[]? Arguments)
{
    public void Run(object?[] eventValues)
    {
        if (!Target.Exists()) return;
        try
        {
            // Two buttons of a downloaded room may press each other, and a full stack ends the program.
            RuntimeHelpers.EnsureSufficientExecutionStack();
            Operation.Call(Target, Arguments ?? eventValues.AsSpan(0, Math.Min(eventValues.Length, Operation.Parameters.Count)));
        }
        catch (Exception failure) { Log.Error($"{Target}: {Operation}, called by an event, failed. {failure}"); }
    }
}
