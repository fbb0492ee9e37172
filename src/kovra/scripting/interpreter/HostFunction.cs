global using ScriptCall = Lua.LuaFunctionExecutionContext;
using Lua;
using Lua.Runtime;

namespace Kovra.Scripting;

/// <summary>Functions of ours that scripts call. What they throw becomes an error at the script's line, which pcall can catch.</summary>
internal static class HostFunction
{
    /// <param name="body">Ends with <c>call.Return(...)</c>.</param>
    public static LuaFunction Make(string name, Func<ScriptCall, int> body) => new(name, Guarded(body));

    /// <summary>One that keeps script values between its calls. Naming them lets them count as the script's memory.</summary>
    public static LuaFunction Holding(LuaValue[] values, string name, Func<ScriptCall, int> body) =>
        new CSharpClosure(name, values, Guarded(body));

    /// <summary>Hands the call on, with its arguments, to a function that does not yield.</summary>
    public static int PassTo(this ScriptCall call, LuaFunction function)
    {
        ResultOf(call.State.RunAsync(function, call.ArgumentCount, call.ReturnFrameBase));
        return call.State.Stack.Count - call.ReturnFrameBase;
    }

    /// <summary>The library's calls look asynchronous, but only a yield leaves one unfinished.</summary>
    public static T ResultOf<T>(ValueTask<T> call) =>
        call.IsCompleted ? call.Result : throw new InvalidOperationException("attempt to yield across a call of the host");

    private static Func<ScriptCall, CancellationToken, ValueTask<int>> Guarded(Func<ScriptCall, int> body) => (call, _) =>
    {
        try
        {
            return new ValueTask<int>(body(call));
        }
        catch (Exception failure) when (failure is not (LuaRuntimeException or OperationCanceledException))
        {
            throw ScriptErrors.At(call, failure.Message);
        }
    };
}
