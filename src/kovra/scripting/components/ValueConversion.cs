/*
 * Converts in both directions for LuaComponentProxy: HostToLua for what a member or method gives
 * back, LuaToHost for what a script assigns or passes. Each tries the simple kinds first and then
 * hands tables and engine values to ValueTables or TableReaders. Lists and arrays call back into
 * the same two methods for each element, so nested values follow the same rules. The interpreter
 * supplies the log for warnings, the budget that text is charged to, and the room that decides
 * which components a script may reach.
 */
using System.Collections;
using Kovra.Engine;
using Lua;

namespace Kovra.Scripting;

/// <summary>Carries values between scripts and the members of components.</summary>
internal sealed class ValueConversion(Interpreter script)
{
    /// <summary>A number as it is, true as 1 and all else as 0: also text, and NaN, which would spread from pose to pose.</summary>
    public static double NumberOf(LuaValue value) =>
        value.Type == LuaValueType.Number && value.Read<double>() is var number and not double.NaN ? number : value == true ? 1 : 0;

    /// <summary>
    /// Lists come out as new tables, so a script that changes one does not change the host's list.
    /// </summary>
    public LuaValue HostToLua(object? value)
    {
        // Null is handled here, as nil, which is why the switch below may take the value as
        // present. A boxed enum does not match the number types in there, so it goes on and comes
        // out as its name.
        if (PlainValues.TryToLua(value, out var plain)) return plain;
        return value switch
        {
            Enum => value.ToString()!,
            LayerMask mask => mask.Bits,
            Component component => TableOf(component),
            SceneObject thing => TableOf(thing.Transform),
            IList list => WrapList(list),
            _ => ValueTables.Of(value!, TableOf) ?? LuaText.ToLua(TextOf(value!)),
        };
    }

    /// <summary>Null for nil, and with a warning for what does not fit.</summary>
    public object? LuaToHost(LuaValue value, Type target)
    {
        // An int? becomes int, since the type codes and the readers know only the bare type. The
        // boxed result fits the nullable member as well.
        target = Nullable.GetUnderlyingType(target) ?? target;
        // Nil leaves before the warning: Set then keeps the member as it was, and Call passes null
        // as the argument.
        if (value.Type == LuaValueType.Nil) return null;
        if (target == typeof(string)) return value.TryRead<string>(out var bytes) ? ToText(bytes) : null;
        // Enums have to come first, because the type code of an enum is that of its underlying
        // number and ToSimple would return a plain int. A null from ToSimple means that the target
        // is none of its kinds, and so ToObject has its turn.
        var converted = target.IsEnum ? ToEnum(value, target) : ToSimple(value, target) ?? ToObject(value, target);
        if (converted == null) script.Log.Warning($"{LuaComponentProxy.Prefix}Cannot convert Lua value to {target.Name}");
        return converted;
    }

    private string ToText(string bytes)
    {
        var text = LuaText.ForRoom(bytes);
        // The charge is for the length after conversion, so the conversion has to come first.
        script.Budget.SpendOnText(text.Length);
        return text;
    }

    /// <summary>The text of a record holds all its members, and that of a connection its address. So most give their kind alone.</summary>
    private static string TextOf(object value) =>
        value is Asset or Between or ClipState or NameHash ? value.ToString()! : value.GetType().Name;

    /// <summary>
    /// A number is cut to a whole one and need not belong to a named member. An unknown name
    /// throws, which LuaComponentProxy.Call catches before it tries the next method.
    /// </summary>
    private static object? ToEnum(LuaValue value, Type target) => value.Type switch
    {
        LuaValueType.Number => Enum.ToObject(target, (int)value.Read<double>()),
        LuaValueType.String => Enum.Parse(target, LuaText.ForRoom(value.Read<string>()), ignoreCase: true),
        _ => null,
    };

    /// <summary>Casts from double cut off the fraction and stop at the ends of the range; the small types keep the low bits.</summary>
    private static object? ToSimple(LuaValue value, Type target)
    {
        // Text is not parsed: "5" for an int member gives 0.
        var number = NumberOf(value);
        // The small types go through int: 300 as a byte is 44, and 70000 as a short is 4464. A
        // decimal throws on a number beyond its range.
        return Type.GetTypeCode(target) switch
        {
            TypeCode.Boolean => value.ToBoolean(),
            TypeCode.Single => (float)number,
            TypeCode.Double => number,
            TypeCode.Decimal => (decimal)number,
            TypeCode.Int32 => (int)number,
            TypeCode.Int64 => (long)number,
            TypeCode.UInt32 => (uint)number,
            TypeCode.UInt64 => (ulong)number,
            TypeCode.Int16 => (short)(int)number,
            TypeCode.UInt16 => (ushort)(int)number,
            TypeCode.SByte => (sbyte)(int)number,
            TypeCode.Byte => (byte)(int)number,
            TypeCode.Char => value.TryRead<string>(out var text) && text.Length > 0
                ? LuaText.ForRoom(text)[0]
                : throw new FormatException("a character is given as a string that is not empty"),
            _ => target == typeof(LayerMask) ? new LayerMask((int)number) : null,
        };
    }

    /// <summary>
    /// Null means that the value does not fit, and LuaToHost then logs the warning.
    /// </summary>
    private object? ToObject(LuaValue value, Type target)
    {
        if (value.TryRead<LuaTable>(out var table))
        {
            if (target.IsArray) return TableToArray(table, target.GetElementType()!);
            if (target.GenericTypeArguments is not [var element]) return TableReaders.Read(table, target);
            // Fits List<T> itself and the interfaces it implements, such as IEnumerable<T>.
            // Another collection, such as HashSet<T>, gives null.
            return target.IsAssignableFrom(typeof(List<>).MakeGenericType(element)) ? TableToList(table, element) : null;
        }
        // ToHost would throw for these; null turns them into a warning.
        if (value.Type is LuaValueType.Function or LuaValueType.Thread) return null;
        // A proxy yields its component, or the scene object of that component, depending on the
        // target. One number n becomes the range from n to n. A target of type object takes the
        // plain value, so a number arrives there as a double.
        return PlainValues.ToHost(value) switch
        {
            LuaComponentProxy proxy when target.IsInstanceOfType(proxy.GetComponent()) => proxy.GetComponent(),
            LuaComponentProxy proxy when target == typeof(SceneObject) => proxy.GetComponent()?.SceneObject,
            string name when target == typeof(NameHash) => PlainValues.HashOf(name),
            double number when target == typeof(Between) => new Between((float)number, (float)number),
            var plain => target.IsInstanceOfType(plain) ? plain : null,
        };
    }

    /// <summary>
    /// A component that the room does not reach reads as nil. ValueTables gets this method as a
    /// delegate, so the transform of a ray hit obeys the same rule.
    /// </summary>
    private LuaValue TableOf(Component component) =>
        script.Room.Reaches(component) ? LuaComponentProxy.WrapProxy(new LuaComponentProxy(component, script)) : LuaValue.Nil;

    private LuaTable WrapList(IList list) => LuaTables.Sequence(list.Cast<object?>().Select(HostToLua));

    /// <summary>From all entries, whatever their keys. One that converts to nothing stays empty.</summary>
    private Array TableToArray(LuaTable table, Type element)
    {
        var values = TableReaders.ValuesOf(table);
        var array = Array.CreateInstance(element, values.Count);
        // A null set into an array of structs leaves the default: the number 5 in a list of
        // Vector3 gives 0, 0, 0 at its place, and the entries after it keep theirs.
        for (var i = 0; i < values.Count; i++) array.SetValue(LuaToHost(values[i], element), i);
        return array;
    }

    private IList TableToList(LuaTable table, Type element)
    {
        // The element type is known only at run time, so the list is made by reflection and filled
        // through the untyped IList.
        var list = (IList)Activator.CreateInstance(typeof(List<>).MakeGenericType(element))!;
        foreach (var value in TableReaders.ValuesOf(table)) list.Add(LuaToHost(value, element));
        return list;
    }
}
