using System.Text;
using Lua;

namespace Kovra.Scripting;

/// <summary>A Lua string is a row of bytes, here one in each character; text in it is UTF-8. All text crosses through here.</summary>
public static class LuaText
{
    /// <summary>Bytes of a text that a script hands to the room, which keeps, shapes or sends it.</summary>
    public const int Longest = 10_000;

    public static LuaValue ToLua(string? text) => text == null ? LuaValue.Nil : LuaByteString.EncodeUtf8(text);

    public static string FromLua(string bytes) => Ascii.IsValid(bytes) ? bytes : LuaByteString.DecodeUtf8(bytes);

    /// <summary>For what the room keeps.</summary>
    public static string ForRoom(string bytes) =>
        bytes.Length <= Longest ? FromLua(bytes) : throw new ArgumentException($"text longer than {Longest} bytes");

    /// <summary>The bytes that tostring gives for a value without a metamethod.</summary>
    public static string Display(LuaValue value) => value.Type switch
    {
        LuaValueType.Number => NumberText.Of(value.Read<double>()),
        LuaValueType.UserData when value.TryRead<HostObject>(out var host) => LuaByteString.EncodeUtf8(host.ToString() ?? ""),
        _ => value.ToString(),
    };
}
