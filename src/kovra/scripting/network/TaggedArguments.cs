using System.Globalization;
using Lua;

namespace Kovra.Scripting;

/// <summary>The arguments of a script's network call as they travel: "n|", "b|1", "f|2.5", "s|text".</summary>
internal static class TaggedArguments
{
    public const int Most = 3;

    public static string Encode(LuaValue value) => value.Type switch
    {
        LuaValueType.Nil => "n|",
        LuaValueType.Boolean => value.ToBoolean() ? "b|1" : "b|0",
        LuaValueType.Number => $"f|{value.Read<double>().ToString(CultureInfo.InvariantCulture)}",
        _ => $"s|{LuaText.ForRoom(LuaText.Display(value))}",
    };

    /// <summary>Null, a boolean, a double or a string. What does not fit its tag stays text.</summary>
    public static object? Decode(string? element) => element is not [var tag, '|', .. var text] ? element : tag switch
    {
        'n' => null,
        'b' => text == "1",
        'i' when int.TryParse(text, NumberStyles.Integer, CultureInfo.InvariantCulture, out var whole) => (double)whole,
        'f' when float.TryParse(text, NumberStyles.Any, CultureInfo.InvariantCulture, out var number) => (double)number,
        _ => text,
    };

    /// <summary>What a call counts against an allowance: its characters, and as much as 200 of them for being a call.</summary>
    public static int CostOf(string? function, string?[]? args) =>
        200 + (function?.Length ?? 0) + (args?.Sum(arg => arg?.Length + 1 ?? 1) ?? 0);
}
