/*
 * Connects script functions to the events of components, both found by name. AddListener checks
 * the object, the function and the two names in turn, logs the first problem, and files the
 * delegate that the event returned in eventHandlers. RemoveListener needs those very delegates to
 * detach the functions again. When an event fires, the closure from CreateEngineAction converts
 * its value and calls the function.
 */
using Kovra.Engine;
using Kovra.Scripting;
using Lua;

// Script functions on the events of components.
public sealed partial class LuaSceneObjectProxy
{
    /// <summary>By "component.event". Only the proxy that added a listener can remove it.</summary>
    private Dictionary<string, List<Delegate>>? eventHandlers;

    public void AddListener(string componentName, string eventName, LuaValue callback)
    {
        if (IsNull) Script.Log.Error("Cannot add listener: SceneEntity is null");
        else if (!Interpreter.IsScriptFunction(callback)) Script.Log.Error("Callback must be a Lua function");
        else if (!Script.IsRunning) Log.Error("No active Lua script");
        else if (FindComponentLoosely(componentName) is not { } component)
            Script.Log.Error($"Component '{componentName}' not found on {name}");
        else if (FindEvent(component, eventName) is not var (member, value))
            Script.Log.Error($"Event '{eventName}' not found on component '{componentName}'");
        else if (AddListenerInternal(member, value, callback.Read<LuaFunction>()) is { } handle)
            HandlesOf($"{componentName}.{eventName}").Add(handle);
    }

    /// <summary>
    /// Removes everything that was added under this key, which is built from the names as written,
    /// so both calls must spell them alike. If the component or event is not found, it returns
    /// without a message and keeps the delegates.
    /// </summary>
    public void RemoveListener(string componentName, string eventName)
    {
        var key = $"{componentName}.{eventName}";
        if (IsNull || eventHandlers?.GetValueOrDefault(key) is not { } handles) return;
        if (FindComponentLoosely(componentName) is not { } component || FindEvent(component, eventName) is not (_, ISceneEvent source))
            return;
        handles.ForEach(source.RemoveListener);
        eventHandlers.Remove(key);
    }

    /// <summary>
    /// An event member whose value is null counts as not found.
    /// </summary>
    private static (Member Member, object Value)? FindEvent(Component component, string eventName) =>
        ScriptAccess.Of(component).FindReadable(eventName) is { } member && member.Name == eventName && member.Get(component) is { } value
            ? (member, value)
            : null;

    private List<Delegate> HandlesOf(string key)
    {
        eventHandlers ??= [];
        return eventHandlers.GetValueOrDefault(key) ?? (eventHandlers[key] = []);
    }

    private Delegate? AddListenerInternal(Member member, object value, LuaFunction function)
    {
        // A member declared as SceneEvent is accepted as it is, any other event only with exactly
        // one argument type; an event with two is refused.
        if (value is ISceneEvent source && (member.Type == typeof(SceneEvent) || source.ArgumentTypes.Count == 1))
            return source.AddListener(CreateEngineAction(Script, member.Name, Script.Keep(function)));
        Script.Log.Error($"Unsupported event type: {member.Type.Name}");
        return null;
    }

    private static Action<object?[]> CreateEngineAction(Interpreter script, string eventName, ScriptCallback callback) => values =>
    {
        // Nil stands for "nothing to pass", so the function is then called without arguments.
        // False is a boolean and is still passed.
        var argument = values is [var value] ? ConvertEngineEventArg(script, eventName, value) : LuaValue.Nil;
        var error = argument.Type == LuaValueType.Nil ? callback.Call() : callback.Call(argument);
        if (error != null) script.Log.Error($"Lua callback error: {error}");
    };

    /// <summary>
    /// Components and scene objects become object proxies, plain values stay plain. Anything else,
    /// such as a Vector2, becomes nil.
    /// </summary>
    private static LuaValue ConvertEngineEventArg(Interpreter script, string eventName, object? value) => value switch
    {
        InteractionEvent happened => LuaInteractionEventProxy.Of(script, eventName, happened),
        Component component => OfNearest(script, component.OrNone()?.SceneObject),
        SceneObject thing => OfNearest(script, thing),
        string or bool or int or float or double when PlainValues.TryToLua(value, out var plain) => plain,
        _ => LuaValue.Nil,
    };
}
