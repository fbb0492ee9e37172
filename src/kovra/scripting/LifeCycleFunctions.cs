using Kovra.Engine;
using Lua;

namespace Kovra.Scripting;

/// <summary>Named as the global functions that scripts define for them.</summary>
internal enum LifeCycle { Awake, Start, Update, FixedUpdate, LateUpdate, OnEnable, OnDisable, OnDestroy }

/// <summary>The life-cycle functions of all scripts of one interpreter, in the order in which the scripts ran.</summary>
internal sealed class LifeCycleFunctions(Interpreter script)
{
    private readonly List<ScriptCallback>[] _byMoment = [.. Enum.GetValues<LifeCycle>().Select(_ => new List<ScriptCallback>())];

    public int CountOf(LifeCycle moment) => _byMoment[(int)moment].Count;

    /// <summary>Takes them out of the globals, so that the next script can use the same names.</summary>
    public void CaptureFrom(string scriptName)
    {
        foreach (var moment in Enum.GetValues<LifeCycle>())
        {
            var name = moment.ToString();
            if (!Interpreter.IsScriptFunction(script[name])) continue;
            _byMoment[(int)moment].Add(script.Keep(script[name].Read<LuaFunction>()));
            script[name] = LuaValue.Nil;
            Log.Info($"[Lifecycle] Captured {name}() from {scriptName}");
        }
    }

    public void Call(LifeCycle moment)
    {
        foreach (var function in _byMoment[(int)moment])
            if (function.Call() is { } error) script.Log.Error($"[Lua] Runtime Error: {error}");
    }
}
