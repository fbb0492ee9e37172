/*
 * Walks the object graph breadth first, by reflection, from the static fields of the loaded
 * assemblies whose names start with "Kovra". Find queues each object once and notes who led to it;
 * a destroyed object ends its branch, and the notes, read backwards, give its way. Like ways are
 * counted together.
 */
using System.Reflection;
using System.Runtime.CompilerServices;

namespace Kovra.Engine;

/// <summary>
/// Finds what still refers to destroyed objects, and so keeps their memory: the shortest way to each from the static fields of the
/// program, through fields and lists.
/// </summary>
internal static class Leftovers
{
    /// <summary>
    /// DeclaredOnly leaves inherited fields out, so FieldsOf climbs the base types itself; that
    /// also reaches their private fields.
    /// </summary>
    private const BindingFlags Everything = BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;

    private static readonly Dictionary<Type, FieldInfo[]> Fields = [];

    /// <summary>Ways that are alike, with the number of destroyed objects at their ends; the most first.</summary>
    public static string[] Find()
    {
        // Compared by reference, so that two equal objects stay two. It also marks what has been
        // met, which ends cycles.
        var cameFrom = new Dictionary<object, (object? From, string By)>(ReferenceEqualityComparer.Instance);
        var waiting = new Queue<object>();
        var ways = new Dictionary<string, int>();
        foreach (var type in AppDomain.CurrentDomain.GetAssemblies().Where(IsOurs).SelectMany(assembly => assembly.GetTypes()))
            if (!type.ContainsGenericParameters)
                foreach (var field in type.GetFields(Everything | BindingFlags.Static))
                    if (!field.IsLiteral) Meet(field.GetValue(null), null, $"{type.Name}.{field.Name}");

        while (waiting.TryDequeue(out var holder))
        {
            if (holder is EngineObject { IsDestroyed: true })
            {
                // What hangs on it is no way of its own.
                var way = Describe(holder);
                ways[way] = ways.GetValueOrDefault(way) + 1;
                continue;
            }
            LookInto(holder, holder, "");
        }
        return [.. ways.OrderByDescending(way => way.Value).Select(way => $"{way.Value} x {way.Key}")];

        // A struct's fields are booked on the object around it, with the path inside the struct
        // kept in the prefix.
        void LookInto(object value, object holder, string before)
        {
            if (value is Array list)
            {
                if (list.GetType().GetElementType() is { IsPrimitive: false, IsPointer: false } && list.Rank == 1)
                    foreach (var element in list) Meet(element, holder, $"{before}[]");
                return;
            }
            foreach (var field in FieldsOf(value.GetType())) Meet(field.GetValue(value), holder, $"{before}.{field.Name}");
        }

        void Meet(object? value, object? holder, string by)
        {
            if (value is null or string or Type or Pointer or MemberInfo or Assembly || value.GetType().IsPrimitive) return;
            // A struct is read here as a boxed copy without a lasting identity, so it is searched
            // at once and not queued. For objects the first way wins, which is the shortest.
            if (value.GetType().IsValueType) LookInto(value, holder!, by);
            else if (cameFrom.TryAdd(value, (holder, by))) waiting.Enqueue(value);
        }

        // Three destroyed Lamps in a static List Room.Lamps all give "Room.Lamps -> List`1._items
        // -> Lamp[][] -> Lamp", counted as 3. Elements carry no index, or they would not add up.
        string Describe(object end)
        {
            var way = $"{end.GetType().Name}";
            for (var step = end; step != null;)
            {
                var (from, by) = cameFrom[step];
                way = $"{(from == null ? "" : from.GetType().Name)}{by} -> {way}";
                step = from;
            }
            return way;
        }
    }

    private static bool IsOurs(Assembly assembly) => assembly.GetName().Name!.StartsWith("Kovra");

    private static FieldInfo[] FieldsOf(Type type)
    {
        if (Fields.TryGetValue(type, out var known)) return known;
        var found = new List<FieldInfo>();
        for (var level = type; level != null; level = level.BaseType)
            found.AddRange(level.GetFields(Everything | BindingFlags.Instance).Where(field => MayRefer(field.FieldType)));
        return Fields[type] = [.. found];
    }

    /// <summary>
    /// Judges by declared type to spare useless reads: a struct of numbers and strings drops out,
    /// while an object field stays and Meet checks its actual value.
    /// </summary>
    private static bool MayRefer(Type type)
    {
        if (type.IsPointer || type.IsByRefLike || type.IsPrimitive || type.IsEnum || type == typeof(string)) return false;
        if (!type.IsValueType) return true;
        return type.GetFields(Everything | BindingFlags.Instance).Any(field => field.FieldType != type && MayRefer(field.FieldType));
    }
}
