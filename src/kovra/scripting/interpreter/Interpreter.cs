using System.Runtime.CompilerServices;
using Kovra.Engine;
using Lua;
using Lua.Platforms;
using Lua.Runtime;

namespace Kovra.Scripting;

/// <summary>How a call into a script ended. Without an error and with nil also when the interpreter runs no more.</summary>
public readonly record struct ScriptResult(LuaValue Value, string? Error = null, bool IsSyntaxError = false);

/// <summary>
/// One sandboxed Lua state. No call into it throws, and none runs past its <see cref="ScriptBudget"/>: scripts that try are
/// stopped for good, with one line in the log.
/// </summary>
public sealed class Interpreter
{
    /// <summary>The chunk name of the Lua that is written here. Error positions pass over it.</summary>
    internal const string BuiltIn = "=built-in";

    private const int DeepestCall = 2000;
    private const int InstructionsPerCheck = 16;
    private const int MostCallbacks = 5000;

    private readonly ConditionalWeakTable<ScriptCallback, object?> _callbacks = [];
    private readonly ConditionalWeakTable<SceneObject, LuaTable> _componentTables = [];
    private readonly List<Action> _whenClosed = [];
    private readonly HashSet<Type> _closedKindsAsked = [];
    private LuaState? _state;
    private int _callbacksAtMost;

    public Interpreter(RoomReach room)
    {
        Room = room;
        Budget = new ScriptBudget(room.World.Clock, MeasureMemory);
        Log = new ScriptLog(room.World.Clock, () => _state is { } state ? ScriptErrors.PlaceIn(state) : null);
        // Strings are bytes, as everywhere in Lua; LuaText turns them into text and back.
        _state = LuaState.Create(LuaPlatform.DefaultByteStrings);
        _state.MaxCallDepth = DeepestCall;
        _state.SetHook(HostFunction.Make("budget", call =>
        {
            Budget.Check();
            return call.Return();
        }), "", InstructionsPerCheck);
        StandardLibrary.Open(this, _state);
    }

    public RoomReach Room { get; }

    /// <summary>For every line that a script causes.</summary>
    public ScriptLog Log { get; }

    public bool IsRunning => _state != null;

    public LuaValue this[string global]
    {
        get => _state?.Environment[LuaText.ToLua(global)] ?? LuaValue.Nil;
        set => _state?.Environment[LuaText.ToLua(global)] = value;
    }

    internal ScriptBudget Budget { get; }

    internal SharedColors SharedColors { get; } = new();

    /// <summary>For what the host keeps of this interpreter's values: scripts cannot see it, and it counts as their memory.</summary>
    internal LuaTable Registry => State.Registry;

    private LuaState State => _state ?? throw new ScriptStoppedException("they run no more");

    /// <summary>Written in a script, as against one of the libraries.</summary>
    public static bool IsScriptFunction(LuaValue value) =>
        value.TryRead<LuaFunction>(out var function) && function is LuaClosure { Proto.ChunkName: not BuiltIn };

    /// <summary>Runs a text as one chunk. Errors name it, and the line.</summary>
    public ScriptResult Run(string name, string source)
    {
        if (_state == null) return default;
        return ScriptCompiler.TryCompile(_state, $"@{name}", source, out var chunk, out var mistake)
            ? Call(chunk)
            : new ScriptResult(LuaValue.Nil, mistake, IsSyntaxError: true);
    }

    public ScriptResult Call(LuaValue function, params ReadOnlySpan<LuaValue> arguments)
    {
        if (_state is not { } state) return default;
        using var quota = Log.Limit();
        byte stackMark = 0;
        Budget.Enter(ref stackMark);
        try
        {
            return new ScriptResult(CallNested(function, arguments));
        }
        catch (OperationCanceledException stop)
        {
            Stop(stop);
            return default;
        }
        catch (Exception failure)
        {
            return new ScriptResult(LuaValue.Nil, ScriptErrors.Describe(failure));
        }
        finally
        {
            Budget.Leave();
            if (!state.IsRunning) state.Stack.PopUntil(0);
        }
    }

    /// <summary>Holds on to a function for later.</summary>
    public ScriptCallback Keep(LuaFunction function)
    {
        if (++_callbacksAtMost > 2 * MostCallbacks)
        {
            GC.Collect(); // Nobody tells us when a callback is replaced, or goes with its object.
            _callbacksAtMost = _callbacks.Count() + 1;
            if (_callbacksAtMost > MostCallbacks) Budget.Stop($"they hold more than {MostCallbacks} callbacks");
        }
        var callback = new ScriptCallback(this, function);
        _callbacks.Add(callback, null);
        return callback;
    }

    /// <summary>For what scripts changed beyond their room, and what must not outlast them.</summary>
    public void WhenClosed(Action undo) => _whenClosed.Add(undo);

    /// <summary>Lets go of all that scripts hold. Their callbacks stay where they are and do nothing.</summary>
    public void Close()
    {
        if (_state == null) return;
        _state = null;
        Budget.Close();
        foreach (var (callback, _) in _callbacks) callback.Function = LuaValue.Nil;
        _componentTables.Clear();
        SharedColors.Restore();
        foreach (var undo in _whenClosed) undo();
        _whenClosed.Clear();
    }

    /// <summary>Once for each kind, or the author would look for the mistake in the scene.</summary>
    internal void NoteClosed(Type kind)
    {
        if (_closedKindsAsked.Add(kind)) Log.Warning($"[Lua] Scripts cannot use a {kind.Name}: for them it does not exist.");
    }

    /// <summary>By the name of the kind, as it was asked for. They go with the object or the interpreter, whichever ends first.</summary>
    internal LuaTable ComponentTablesOf(SceneObject thing) => _componentTables.GetOrAdd(thing, static _ => new LuaTable(0, 0));

    /// <summary>Runs Lua of our own and gives what it returns.</summary>
    internal LuaValue RunBuiltIn(string source, params ReadOnlySpan<LuaValue> arguments) =>
        Call(State.Load(source, BuiltIn, State.Environment), arguments) is var result && result.Error == null
            ? result.Value
            : throw new InvalidOperationException(result.Error);

    /// <summary>For host functions that call back into the script: errors go on to the script that called them.</summary>
    internal LuaValue CallNested(LuaValue function, params ReadOnlySpan<LuaValue> arguments)
    {
        // Always on the main thread of the state, where a yield is a clean error. In a coroutine the call would stay unfinished.
        var state = State;
        var top = state.Stack.Count;
        try
        {
            Budget.CheckDepth();
            if (!function.TryRead<LuaFunction>(out var callee))
                throw new InvalidOperationException($"attempt to call a {function.TypeToString()} value");
            state.Stack.PushRange(arguments);
            var results = HostFunction.ResultOf(state.RunAsync(callee, arguments.Length));
            return results > 0 ? state.Stack[top] : LuaValue.Nil;
        }
        finally
        {
            state.Stack.PopUntil(top); // A call that failed leaves its values behind.
        }
    }

    private void Stop(OperationCanceledException stop)
    {
        if (_state == null) return;
        var reason = stop.GetBaseException().Message;
        using (LogQuota.Lift()) Engine.Log.Error($"[Lua] The scripts of this room were stopped: {reason}.{ScriptErrors.PlaceOf(stop)}");
        Close();
    }

    private long MeasureMemory(long limit)
    {
        var functions = _callbacks.Select(entry => entry.Key.Function);
        var tables = _componentTables.Where(entry => entry.Key.Exists()).Select(entry => new LuaValue(entry.Value));
        return MemoryCensus.Take(State, functions.Concat(tables), limit);
    }
}
