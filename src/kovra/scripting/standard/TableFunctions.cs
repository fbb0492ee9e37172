/*
 * Replaces functions of the script's table library so that their loops are charged to its budget
 * or bounded. Insert and remove use the loops here only for tables with a __len of their own and
 * otherwise pass on to the interpreter's functions. Sort keeps the interpreter's algorithm but
 * gives it a comparison that is charged. LengthOf supplies the length wherever it is needed, and
 * may run script code to get it.
 */
using System.Text;
using Lua;

namespace Kovra.Scripting;

/// <summary>The functions of "table" whose loops a script can make endless, if only by a __len that lies.</summary>
internal sealed class TableFunctions(Interpreter script)
{
    private const int MostUnpacked = 100_000;

    public void AddTo(LuaTable library)
    {
        // These three must be read before the entries are overwritten below, or the new functions
        // would pass calls on to themselves.
        var insert = library["insert"].Read<LuaFunction>();
        var remove = library["remove"].Read<LuaFunction>();
        var sort = library["sort"].Read<LuaFunction>();
        library["insert"] = HostFunction.Make("insert", call => HasOwnLength(call.Table(0)) ? Insert(call) : call.PassTo(insert));
        library["remove"] = HostFunction.Make("remove", call => HasOwnLength(call.Table(0)) ? Remove(call) : call.PassTo(remove));
        library["sort"] = HostFunction.Make("sort", call => Sort(call, sort));
        library["concat"] = HostFunction.Make("concat", Concat);
        library["unpack"] = HostFunction.Make("unpack", Unpack);
    }

    private static bool HasOwnLength(LuaTable table) => table.Metatable?.ContainsKey("__len") == true;

    private int LengthOf(LuaTable table) =>
        HasOwnLength(table) ? (int)script.CallNested(table.Metatable!["__len"], table).Read<double>() : table.ArrayLength;

    private int Insert(ScriptCall call)
    {
        var table = call.Table(0);
        var end = LengthOf(table) + 1L;
        var place = call.ArgumentCount > 2 ? call.Integer(1) : end;
        // Runs from the top down, so no element is overwritten before it has moved. With length 3
        // and place 2 it moves 3 to 4 and 2 to 3, then place 2 is free.
        for (var i = end; i > place; i--) Move(table, i - 1, i);
        table[place] = call.Arguments[^1];
        return call.Return();
    }

    private int Remove(ScriptCall call)
    {
        var table = call.Table(0);
        var length = LengthOf(table);
        var place = call.Integer(1, absent: length);
        var removed = table[place];
        // Runs upwards, the opposite of Insert. With length 3 and place 1 it moves 2 to 1 and 3 to
        // 2, and place ends at 3, the leftover that is cleared. Removing the last element moves
        // nothing.
        for (; place < length; place++) Move(table, place + 1, place);
        table[place] = LuaValue.Nil;
        return call.Return(removed);
    }

    private void Move(LuaTable table, long from, long to)
    {
        script.Budget.Spend();
        table[to] = table[from];
    }

    private int Sort(ScriptCall call, LuaFunction sort)
    {
        var table = call.Table(0);
        var less = call.HasArgument(1) ? call.Function(1) : null;
        // The interpreter's sort always gets a comparison, even if the script gave none, so that
        // each comparison passes the budget; without one, the usual "less than" of Lua decides.
        script.CallNested(sort, table, HostFunction.Make("sort", pair =>
        {
            script.Budget.Spend(64); // Comparing two long strings takes its time.
            return pair.Return(less == null
                ? HostFunction.ResultOf(pair.State.LessThanAsync(pair.Value(0), pair.Value(1)))
                : script.CallNested(less, pair.Value(0), pair.Value(1)));
        }));
        return call.Return();
    }

    private int Concat(ScriptCall call)
    {
        var table = call.Table(0);
        var between = call.HasArgument(1) ? call.Bytes(1) : "";
        var last = call.HasArgument(3) ? call.Integer(3) : LengthOf(table);
        var result = new StringBuilder();
        // The counter is long because last may be the largest int, after which an int would wrap
        // round and the loop go on.
        for (long i = call.Integer(2, absent: 1); i <= last; i++)
        {
            script.Budget.Spend();
            if (table[i] is not { Type: LuaValueType.String or LuaValueType.Number } value)
                throw new FormatException($"invalid value (at index {i}) in table for 'concat'");
            result.Append(LuaText.Display(value)).Append(i < last ? between : "");
            ScriptBudget.CheckLength(result.Length);
        }
        return call.Return(result.ToString());
    }

    private int Unpack(ScriptCall call)
    {
        var table = call.Table(0);
        long first = call.Integer(1, absent: 1);
        // Calculated as long, as first is, so extreme bounds do not overflow; a reversed range
        // gives 0 and returns nothing. The limit is checked before the buffer is requested.
        var count = Math.Max(0, (call.HasArgument(2) ? call.Integer(2) : LengthOf(table)) - first + 1);
        if (count > MostUnpacked) throw new InvalidOperationException("too many results to unpack");
        var results = call.GetReturnBuffer((int)count);
        for (var i = 0; i < count; i++) results[i] = table[first + i];
        return results.Length;
    }
}
