using Lua;
using Lua.Runtime;
using Lua.Standard;

namespace Kovra.Scripting;

/// <summary>
/// Lua 5.2's library without files, processes and the loading of code. Functions are our own where those of the interpreter
/// could not be interrupted, or answer otherwise than Lua does.
/// </summary>
internal sealed class StandardLibrary
{
    // Only pcall gives an error its file and line, so whatever else catches errors is built on it.
    private const string Catching = """
        local checkDepth = ...
        local pcall, error, type = pcall, error, type
        local create, resume, yield = coroutine.create, coroutine.resume, coroutine.yield

        local function rethrow(ok, ...)
          if ok then return ... end
          error((...), 0)
        end

        local function handle(handler, ok, ...)
          if ok then return true, ... end
          local _, answer = pcall(handler, (...))
          return false, answer
        end

        local function newCoroutine(body)
          if type(body) ~= "function" then error("bad argument #1 (function expected)", 2) end
          return create(function(...)
            checkDepth()
            return rethrow(pcall(body, ...))
          end)
        end

        function xpcall(body, handler, ...) return handle(handler, pcall(body, ...)) end
        coroutine.create = newCoroutine

        -- The interpreter refuses a yield whose caller is pcall, as it is after a tail call. Here it never is.
        function coroutine.yield(...) return rethrow(true, yield(...)) end

        function coroutine.wrap(body)
          local thread = newCoroutine(body)
          return function(...) return rethrow(resume(thread, ...)) end
        end
        """;

    private const string EqualityGuard = "__eq of the same type";

    private readonly Interpreter _script;

    private StandardLibrary(Interpreter script) => _script = script;

    public static void Open(Interpreter script, LuaState state)
    {
        state.OpenBasicLibrary();
        state.OpenStringLibrary();
        state.OpenTableLibrary();
        state.OpenMathLibrary();
        state.OpenBitwiseLibrary();
        state.OpenCoroutineLibrary();
        state.OpenOperatingSystemLibrary();
        var library = new StandardLibrary(script);
        library.TakeAway();
        library.MendBasics();
        new StringFunctions(script).AddTo(library.Table("string"));
        new TableFunctions(script).AddTo(library.Table("table"));
        script["json"] = new JsonModule(script.Budget).MakeTable();
    }

    /// <summary>The bytes that tostring gives.</summary>
    public static string TextOf(Interpreter script, LuaValue value)
    {
        if (!value.TryRead<LuaTable>(out var table) || table.Metatable?["__tostring"] is not { Type: not LuaValueType.Nil } method)
            return LuaText.Display(value);
        return script.CallNested(method, value) is { Type: LuaValueType.String or LuaValueType.Number } text
            ? LuaText.Display(text)
            : throw new InvalidOperationException("'__tostring' must return a string");
    }

    private LuaTable Table(string name) => _script[name].Read<LuaTable>();

    private void TakeAway()
    {
        foreach (var name in (string[])["load", "loadfile", "dofile", "collectgarbage"]) _script[name] = LuaValue.Nil;
        Table("string")["dump"] = LuaValue.Nil;
        var clocks = new LuaTable();
        foreach (var name in (string[])["time", "clock", "date", "difftime"]) clocks[name] = Table("os")[name];
        _script["os"] = clocks;
    }

    private void MendBasics()
    {
        // What scripts put into the metatable of strings is theirs, too.
        _script.Registry["string metatable"] = _script.Call(_script["getmetatable"], "").Value;
        _script["tostring"] = HostFunction.Make("tostring", call => call.Return(TextOf(_script, call.GetArgument(0))));
        _script["print"] = HostFunction.Make("print", Print);
        Prepare(Table("_G"), "setmetatable", GuardEquality);
        // Such a metamethod is called without a step of Lua in between, in which the budget would look.
        foreach (var name in (string[])["pairs", "ipairs"]) Prepare(Table("_G"), name, _ => _script.Budget.CheckDepth());
        Prepare(Table("math"), "random", CutFractions);
        Prepare(Table("os"), "date", call => LuaText.ForRoom(call.HasArgument(0) ? call.Bytes(0) : ""));
        _script.RunBuiltIn(Catching, HostFunction.Make("checkDepth", call =>
        {
            _script.Budget.Check();
            return call.Return();
        }));
    }

    /// <summary>Lets a step of ours see the arguments of a function before it does.</summary>
    private static void Prepare(LuaTable library, string name, Action<ScriptCall> step)
    {
        var function = library[name].Read<LuaFunction>();
        library[name] = HostFunction.Make(name, call =>
        {
            step(call);
            return call.PassTo(function);
        });
    }

    private int Print(ScriptCall call)
    {
        var line = "";
        for (var i = 0; i < call.ArgumentCount && line.Length < LuaText.Longest; i++)
            line += (i > 0 ? "\t" : "") + TextOf(_script, call.Value(i));
        _script.Log.Info($"[Lua] {LuaText.FromLua(line)}");
        return call.Return();
    }

    private static void CutFractions(ScriptCall call)
    {
        for (var i = 0; i < call.ArgumentCount; i++) call.State.Stack[call.FrameBase + i] = Math.Floor(call.Number(i));
    }

    /// <summary>The interpreter asks __eq even for "v == nil", on which every ordinary vector class fails.</summary>
    private void GuardEquality(ScriptCall call)
    {
        if (!call.Value(1).TryRead<LuaTable>(out var metatable) || !metatable["__eq"].TryRead<LuaFunction>(out var equals)) return;
        if (equals is CSharpClosure { Name: EqualityGuard }) return;
        metatable["__eq"] = HostFunction.Holding([equals], EqualityGuard, asked =>
        {
            var (one, other) = (asked.Value(0), asked.Value(1));
            return asked.Return(one.Type == other.Type && _script.CallNested(equals, one, other).ToBoolean());
        });
    }
}
