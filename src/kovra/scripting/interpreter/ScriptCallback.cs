using Lua;

namespace Kovra.Scripting;

/// <summary>A function that a script left with the host, to be called in the interpreter that it came from.</summary>
public sealed class ScriptCallback
{
    internal ScriptCallback(Interpreter script, LuaFunction function)
    {
        Script = script;
        Function = function;
    }

    public Interpreter Script { get; }

    /// <summary>Nil once the interpreter is closed, so that nothing of the scripts stays in memory.</summary>
    internal LuaValue Function { get; set; }

    /// <summary>The answer is the error that it raised, if any.</summary>
    public string? Call(params ReadOnlySpan<LuaValue> arguments) => Script.Call(Function, arguments).Error;
}
