using System.Collections.Concurrent;
using System.Reflection;

namespace Kovra.Engine;

internal enum CopyRule
{
    /// <summary>Numbers, texts, assets and things with a life of their own: both have the same one.</summary>
    Share,
    /// <summary>Objects and components: the copy's own part where it is part of the copied tree.</summary>
    Follow,
    Array,
    /// <summary>Lists, events, settings and structs that hold references: a new one, filled.</summary>
    Fill,
}

/// <summary>What becomes of a value when the object that holds it is copied; worked out once for each type.</summary>
internal static class CopyRules
{
    private static readonly ConcurrentDictionary<Type, CopyRule> Known = new();

    public static CopyRule Of(Type type) => Known.GetOrAdd(type, Decide);

    private static CopyRule Decide(Type type)
    {
        if (TextValue.Knows(type)) return CopyRule.Share;
        if (type == typeof(SceneObject) || type.IsAssignableTo(typeof(Component))) return CopyRule.Follow;
        if (type.IsArray) return CopyRule.Array;
        if (type.IsValueType) return HoldsReferences(type) ? CopyRule.Fill : CopyRule.Share;
        var isList = type.IsGenericType && type.GetGenericTypeDefinition() == typeof(List<>);
        return isList || type.IsAssignableTo(typeof(ISceneEvent)) || SceneData.IsSettings(type) ? CopyRule.Fill : CopyRule.Share;
    }

    private static bool HoldsReferences(Type type) =>
        !type.IsValueType || !type.IsPrimitive && !type.IsEnum
        && type.GetFields(BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic)
            .Any(field => HoldsReferences(field.FieldType));
}
