using System.Globalization;
using Kovra.Engine;
using Lua;

namespace Kovra.Scripting;

/// <summary>The values that are the same in a script and in the host: nothing, booleans, numbers, text and host objects.</summary>
internal static class PlainValues
{
    /// <summary>False for any other. That is the sandbox's wall: no other object of the host ever gets into a script.</summary>
    public static bool TryToLua(object? value, out LuaValue result)
    {
        result = value switch
        {
            bool truth => truth,
            string text => LuaText.ToLua(text),
            char letter => LuaText.ToLua(letter.ToString()),
            int or float or double or long or short or byte or sbyte or uint or ulong or ushort or decimal =>
                System.Convert.ToDouble(value),
            HostObject host => host,
            _ => LuaValue.Nil,
        };
        return value == null || result.Type != LuaValueType.Nil;
    }

    /// <summary>Tables and functions are an error: no component may keep a value of a script.</summary>
    public static object? ToHost(LuaValue value) => value.Type switch
    {
        LuaValueType.Nil => null,
        LuaValueType.Boolean => value.ToBoolean(),
        LuaValueType.Number => value.Read<double>(),
        LuaValueType.String => LuaText.ForRoom(value.Read<string>()),
        _ => value.TryRead<HostObject>(out var host) ? host : throw new InvalidCastException($"A {value.TypeToString()} cannot be passed."),
    };

    /// <summary>Numbers, text and booleans turn into one another; whatever else does not fit is an error.</summary>
    public static object? Convert(LuaValue value, Type target) => ToHost(value) is string text && target == typeof(NameHash)
        ? HashOf(text)
        : System.Convert.ChangeType(ToHost(value), target, CultureInfo.InvariantCulture);

    /// <summary>Without the name itself: an animator would log and remember each one that it lacks.</summary>
    public static NameHash HashOf(string name) => new(new NameHash(name).Value);
}
