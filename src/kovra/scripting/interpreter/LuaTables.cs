using Lua;

namespace Kovra.Scripting;

internal static class LuaTables
{
    /// <summary>The values under the keys 1, 2, 3 and so on. A nil leaves its key out.</summary>
    public static LuaTable Sequence(IEnumerable<LuaValue> values)
    {
        var table = new LuaTable(0, 0);
        var key = 1;
        foreach (var value in values) table[key++] = value;
        return table;
    }

    /// <summary>Those that there are, without gaps.</summary>
    public static LuaTable Sequence(IEnumerable<HostObject?> objects) =>
        Sequence(objects.OfType<HostObject>().Select(host => (LuaValue)host));
}
