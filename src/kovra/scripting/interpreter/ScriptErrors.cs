using System.Text.RegularExpressions;
using Lua;
using Lua.Runtime;

namespace Kovra.Scripting;

/// <summary>Errors as a script's author wants them: "door.lua:12: what went wrong".</summary>
internal static partial class ScriptErrors
{
    private const string LibraryPrefix = "Lua-CSharp: ";

    /// <summary>An error at the line of the script that made this call, directly or through built-in Lua.</summary>
    public static LuaRuntimeException At(ScriptCall call, string message)
    {
        var frames = call.State.GetCallStackFrames();
        var level = 1;
        while (level < frames.Length && frames[^(level + 1)].Function is LuaClosure { Proto.ChunkName: Interpreter.BuiltIn }) level++;
        if (level == 1) return new LuaRuntimeException(call.State, LuaText.ToLua(message));
        var place = PlaceIn(frames) is { } found ? $"{found}: " : "";
        return new LuaRuntimeException(call.State, LuaText.ToLua(place + message), level: 0);
    }

    public static string Describe(Exception failure)
    {
        if (failure is not LuaRuntimeException error) return failure.Message;
        var frames = error.LuaTraceback is { } trace ? trace.StackFrames : [];
        if (error.InnerException == null)
        {
            var message = error.Message.StartsWith(LibraryPrefix) ? error.Message[LibraryPrefix.Length..] : error.Message;
            return LuaText.FromLua(frames is [.., { Function: LuaClosure failed }] ? WithRealKind(message, failed) : message);
        }
        // Of a few errors, such as nil for a key, the interpreter only knows the function.
        if (frames is [.., { Function: LuaClosure { Proto: { ChunkName: not Interpreter.BuiltIn } function } }])
            return $"{Place(function, Math.Max(1, function.LineDefined))}: {error.Message}, in the function that begins on this line";
        return PlaceIn(frames) is { } place ? $"{place}: {error.Message}" : error.Message;
    }

    /// <summary>A sentence on where scripts stood when they were stopped, if that is known.</summary>
    public static string PlaceOf(OperationCanceledException stop) =>
        stop is LuaCanceledException { LuaTraceback: { } trace } && PlaceIn(trace.StackFrames) is { } place
            ? $" They were at {place}."
            : "";

    /// <summary>Where a script stands while it calls the host, also in a coroutine, which has frames of its own.</summary>
    public static string? PlaceIn(LuaState state) => state.GetCallStackFrames() is var frames
        && frames is [.., { Function.Name: "coroutine.resume", Base: var at }] && state.Stack[at].TryRead<LuaState>(out var inner)
            ? PlaceIn(inner)
            : PlaceIn(frames);

    [GeneratedRegex(@"(?<=attempt to index an? )\w+(?= value \(upvalue '(?<name>\w+)'\))")]
    private static partial Regex KindOfIndexed();

    /// <summary>The interpreter names the kind of the function's first upvalue, whichever was indexed: mostly a table.</summary>
    private static string WithRealKind(string message, LuaClosure function) => KindOfIndexed().Replace(message, kind =>
    {
        var place = function.Proto.UpValues.ToArray().ToList().FindIndex(upValue => upValue.Name.ToString() == kind.Groups["name"].Value);
        return place < 0 ? kind.Value : function.UpValues[place].GetValue().TypeToString();
    });

    private static string? PlaceIn(ReadOnlySpan<CallStackFrame> frames)
    {
        // Each frame knows from which instruction of the frame before it it was called.
        for (var i = frames.Length - 1; i > 0; i--)
            if (frames[i - 1].Function is LuaClosure { Proto: { ChunkName: not Interpreter.BuiltIn } caller }
                && (uint)frames[i].CallerInstructionIndex < caller.LineInfo.Length)
                return Place(caller, caller.LineInfo[frames[i].CallerInstructionIndex]);
        return null;
    }

    private static string Place(Prototype function, int line) => $"{LuaText.FromLua(function.ChunkName[1..])}:{line}";
}
