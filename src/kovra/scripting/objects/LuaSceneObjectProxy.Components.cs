/*
 * Lets a script find, add, remove, switch and call the components of an object by name. FindType
 * turns the name into a kind, FindComponent picks the first open component of that kind, and
 * ScriptAccess decides what is open and what may be added. GetComp keeps its wrapped tables per
 * object with the interpreter, and AddComp and RemoveComp empty that cache after a change.
 * CallMethod and Call both choose from MethodsOf and charge for text arguments before anything
 * runs.
 */
using Kovra.Engine;
using Kovra.Scripting;
using Lua;

// Components by the name of their kind.
public sealed partial class LuaSceneObjectProxy
{
    public bool Has(string typeName) => FindComponent(typeName) != null;

    public bool AddComp(string typeName)
    {
        // False covers three cases: an unknown name, a kind that scripts may not add, and a kind
        // that the object already has.
        if (FindType(typeName) is not { } kind || !ScriptAccess.Of(kind).CanBeAdded || Live.Find(kind) != null) return false;
        Script.Room.Add(Live, kind);
        InvalidateCompCache();
        return true;
    }

    public bool RemoveComp(string typeName)
    {
        // The transform stays whatever its access says. Beyond that, only kinds that a script
        // could add can be removed, and none from a player.
        if (FindComponent(typeName) is not { } component || component is Transform) return false;
        if (!ScriptAccess.Of(component).CanBeAdded || RoomReach.IsPlayer(Live)) return false;
        component.Destroy();
        InvalidateCompCache();
        return true;
    }

    /// <summary>Colliders, renderers and bodies are left as they are.</summary>
    public void ToggleComp(string typeName, bool on) => (FindComponent(typeName) as Behaviour)?.Enabled = on;

    /// <summary>The same table each time, until a component is added or removed.</summary>
    public LuaValue GetComp(string typeName)
    {
        if (!Script.IsRunning)
        {
            Log.Warning("No active Lua script.");
            return LuaValue.Nil;
        }
        if (IsNull) return LuaValue.Nil;
        var tables = Script.ComponentTablesOf(Live);
        if (tables.TryGetValue(typeName, out var known)) return known;
        // A missing component is not cached, so one that appears later by other means is still
        // found.
        if (FindComponent(typeName) is not { } component) return LuaValue.Nil;
        return tables[typeName] = Script.CallNested(Script["WrapComponent"], new LuaComponentProxy(component, Script));
    }

    /// <summary>Numbers, text and booleans are turned into what the method takes.</summary>
    public LuaValue CallMethod(string componentName, string methodName, LuaValue[] args)
    {
        if (FindComponentLoosely(componentName) is not { } component)
        {
            Script.Log.Warning($"Component '{componentName}' not found on '{name}'");
            return LuaValue.Nil;
        }
        PayForTexts(args);
        // Overloads with the right number of parameters are tried in turn. A failed conversion and
        // an exception from the method are treated alike: a warning, then the next overload. If
        // none succeeds, the warning after the loop follows as well.
        foreach (var method in MethodsOf(component, methodName).Where(method => method.Parameters.Count == args.Length))
        {
            object? result;
            try
            {
                result = method.Call(component, [.. args.Select((arg, i) => PlainValues.Convert(arg, method.Parameters[i].ParameterType))]);
            }
            catch (Exception failure)
            {
                Script.Log.Warning($"CallMethod failed: {failure.Message}");
                continue;
            }
            // Outside the try on purpose of control flow: the method has already run, so a result
            // without a Lua form must not lead to another overload being called. The exception
            // goes to the caller instead.
            return PlainValues.TryToLua(result, out var value)
                ? value
                : throw new InvalidCastException($"a {method.ResultType.Name} has no form in scripts; call {methodName} through GetComp");
        }
        Script.Log.Warning($"No matching method '{methodName}' with {args.Length} args on '{componentName}'");
        return LuaValue.Nil;
    }

    /// <summary>On the first component that has such a method. Nothing is converted: numbers are doubles.</summary>
    public void Call(string methodName, LuaValue[] args)
    {
        if (IsNull)
        {
            Script.Log.Error("Cannot call method: SceneEntity is null");
            return;
        }
        PayForTexts(args);
        foreach (var component in Live.Components)
        {
            // Asks Takes where CallMethod compares counts. The first component with a match ends
            // the search, even if the call then fails.
            if (MethodsOf(component, methodName).FirstOrDefault(method => method.Takes(args.Length)) is not { } found) continue;
            try { found.Call(component, [.. args.Select(PlainValues.ToHost)]); }
            catch (Exception failure) { Script.Log.Error($"Error calling method '{methodName}': {failure.Message}"); }
            return;
        }
        Script.Log.Error($"Method '{methodName}' not found on {name}");
    }

    /// <summary>Kinds of component only, never any other type. The engine keeps all their names ready.</summary>
    private Type? FindType(string typeName)
    {
        if (ComponentKinds.Find(typeName) is not { } kind) return null;
        // Closed kinds are noted but still returned, because the callers test access themselves.
        // Abstract kinds are left out of the note, since the component that is found has a more
        // specific kind with its own access.
        if (!kind.IsAbstract && !ScriptAccess.Of(kind).IsOpen) Script.NoteClosed(kind);
        return kind;
    }

    /// <summary>
    /// The comparison narrows what FindOperations returns to names that are equal to the letter,
    /// case included.
    /// </summary>
    private static IEnumerable<Operation> MethodsOf(Component component, string methodName) =>
        ScriptAccess.Of(component).FindOperations(methodName).Where(method => method.Name == methodName);

    /// <summary>
    /// The name of a base kind also finds components derived from it. Openness is asked of the
    /// component itself, so a closed one is passed over and the search goes on to the next.
    /// </summary>
    private Component? FindComponent(string typeName)
    {
        if (FindType(typeName) is not { } kind) return null;
        var components = Live.Components;
        for (var i = 0; i < components.Count; i++)
            if (kind.IsInstanceOfType(components[i]) && ScriptAccess.Of(components[i]).IsOpen) return components[i];
        return null;
    }

    /// <summary>Also one whose short name stands for another kind.</summary>
    private Component? FindComponentLoosely(string typeName) => FindComponent(typeName)
        ?? Live.Components.FirstOrDefault(component => component.GetType().Name == typeName && ScriptAccess.Of(component).IsOpen);

    /// <summary>Outside of what catches failures: it may end the scripts.</summary>
    private void PayForTexts(LuaValue[] args)
    {
        foreach (var arg in args)
            if (arg.Type == LuaValueType.String) Script.Budget.SpendOnText(arg.Read<string>().Length);
    }

    /// <summary>
    /// Empties the tables of all names, since one component may be filed under its own kind and
    /// under a base kind.
    /// </summary>
    private void InvalidateCompCache() => Script.ComponentTablesOf(Live).Clear();
}
