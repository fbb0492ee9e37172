using System.Reflection;

namespace Kovra.Engine;

/// <summary>Marks a static method without parameters that runs once, before any object of the first scene exists.</summary>
[AttributeUsage(AttributeTargets.Method)]
public sealed class BeforeFirstSceneAttribute : Attribute;

/// <summary>
/// Marks a static method without parameters that runs once: the first scene's objects were all created, none has
/// started yet.
/// </summary>
[AttributeUsage(AttributeTargets.Method)]
public sealed class AfterFirstSceneAttribute : Attribute;

/// <summary>What a program wants done around its first scene, wherever in its code that is said.</summary>
internal sealed class StartHooks
{
    private readonly List<MethodInfo> _before = [];
    private readonly List<MethodInfo> _after = [];

    public void AddFrom(Assembly assembly)
    {
        var methods = assembly.GetTypes()
            .SelectMany(type =>
                type.GetMethods(BindingFlags.Static | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly))
            .OrderBy(method => $"{method.DeclaringType!.FullName}.{method.Name}", StringComparer.Ordinal);
        foreach (var method in methods)
        {
            if (method.IsDefined(typeof(BeforeFirstSceneAttribute))) _before.Add(method);
            if (method.IsDefined(typeof(AfterFirstSceneAttribute))) _after.Add(method);
        }
    }

    public void RunBefore() => Run(_before);
    public void RunAfter() => Run(_after);

    private static void Run(List<MethodInfo> hooks)
    {
        var due = hooks.ToArray();
        hooks.Clear();
        foreach (var hook in due)
        {
            try { hook.CreateDelegate<Action>()(); }
            catch (Exception failure) { Log.Error($"The start hook {hook.DeclaringType!.Name}.{hook.Name} failed. {failure}"); }
        }
    }
}
