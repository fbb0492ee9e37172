using System.Collections;
using System.Reflection;

namespace Kovra.Engine;

/// <summary>Plain objects that only hold settings: a row of a table, the values of an effect, a curve.</summary>
internal static class SceneData
{
    /// <summary>
    /// Classes of ours that are made of members, as against things with a life of their own. Copies get their own copy of
    /// them.
    /// </summary>
    public static bool IsSettings(Type type) =>
        type.IsClass && !type.IsAbstract && !type.IsAssignableTo(typeof(EngineObject)) && !type.IsAssignableTo(typeof(IEnumerable))
        && !type.IsAssignableTo(typeof(IDisposable)) && !type.IsAssignableTo(typeof(Delegate)) && !type.IsAssignableTo(typeof(ISceneEvent))
        && type.Namespace?.StartsWith("System", StringComparison.Ordinal) != true && ConstructorOf(type) != null;

    /// <summary>One whose members are still to be set.</summary>
    public static object MakeNew(Type type)
    {
        if (type.IsValueType) return Activator.CreateInstance(type)!;
        var constructor = ConstructorOf(type)!;
        return constructor.Invoke(
            [.. constructor.GetParameters().Select(parameter => parameter.HasDefaultValue ? parameter.DefaultValue : null)]);
    }

    /// <summary>Without parameters; or, in a record, with one for each member.</summary>
    private static ConstructorInfo? ConstructorOf(Type type) =>
        type.GetConstructor([]) ?? type.GetConstructors().FirstOrDefault(constructor =>
            constructor.GetParameters() is var parameters && parameters.Length > 0
                && parameters.All(parameter => type.GetProperty(parameter.Name!) != null));
}
