using Lua;

namespace Kovra.Scripting;

/// <summary>Reads the arguments of a call, from 0, with Lua's own conversions and words for what does not fit.</summary>
internal static class Arguments
{
    extension(ScriptCall call)
    {
        public LuaValue Value(int index) => index < call.ArgumentCount ? call.Arguments[index] : LuaValue.Nil;

        public double Number(int index) => call.Value(index).TryRead<double>(out var number) ? number : throw call.Bad(index, "number");

        /// <summary>A fraction is cut off.</summary>
        public int Integer(int index) => (int)call.Number(index);

        public int Integer(int index, int absent) => call.HasArgument(index) ? call.Integer(index) : absent;

        public string Bytes(int index) => call.Value(index) is { Type: LuaValueType.String or LuaValueType.Number } value
            ? LuaText.Display(value)
            : throw call.Bad(index, "string");

        public LuaTable Table(int index) => call.Value(index).TryRead<LuaTable>(out var table) ? table : throw call.Bad(index, "table");

        public LuaFunction Function(int index) =>
            call.Value(index).TryRead<LuaFunction>(out var function) ? function : throw call.Bad(index, "function");

        public Exception Bad(int index, string expected)
        {
            var given = index < call.ArgumentCount ? call.Arguments[index].TypeToString() : "no value";
            var name = call.State.GetCurrentFrame().Function.Name;
            // Counted as the author sees them: without the object before the colon. An assignment has just its value.
            var number = call.Value(0).Type == LuaValueType.UserData && name.Contains(':') ? index : index + 1;
            var what = name == HostType.Assignment ? $"value for '{call.Value(1)}'" : $"argument #{number} to '{name}'";
            return ScriptErrors.At(call, $"bad {what} ({expected} expected, got {given})");
        }
    }
}
