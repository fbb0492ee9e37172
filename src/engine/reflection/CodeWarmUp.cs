using System.Reflection;
using System.Runtime.CompilerServices;

namespace Kovra.Engine;

/// <summary>
/// A method is compiled by the JIT when it is first called, and a frame that calls hundreds for the first time
/// stalls. This has it done beforehand.
/// </summary>
public static class CodeWarmUp
{
    private const BindingFlags Own =
        BindingFlags.DeclaredOnly | BindingFlags.Instance | BindingFlags.Static | BindingFlags.Public | BindingFlags.NonPublic;

    /// <summary>The engine with its physics, and what else is named. Takes a second or two: not for the main loop.</summary>
    public static void Translate(params Assembly[] others)
    {
        Assembly[] all = [Physics.Library, typeof(World).Assembly, .. others];
        // Generic code is translated for each use of it, which cannot be known here.
        foreach (var type in all.SelectMany(assembly => assembly.GetTypes()).Where(type => !type.ContainsGenericParameters))
            foreach (var method in type.GetMethods(Own).Concat<MethodBase>(type.GetConstructors(Own)))
                if (!method.ContainsGenericParameters && method.GetMethodBody() != null) RuntimeHelpers.PrepareMethod(method.MethodHandle);
    }
}
