using System.Collections.Concurrent;
using System.Reflection;

namespace Kovra.Engine;

/// <summary>
/// Shows a register all classes of the engine and of whatever is built on it, so that nobody has to sign up. What gets
/// loaded later is shown at the next <see cref="Update"/>.
/// </summary>
internal sealed class LoadedTypes
{
    private readonly ConcurrentQueue<Assembly> _new = new();
    private readonly HashSet<Assembly> _shown = [];
    private readonly Action<Type> _show;

    public LoadedTypes(Action<Type> show)
    {
        _show = show;
        AppDomain.CurrentDomain.AssemblyLoad += (_, load) => _new.Enqueue(load.LoadedAssembly);
        foreach (var assembly in AppDomain.CurrentDomain.GetAssemblies()) _new.Enqueue(assembly);
    }

    public void Update()
    {
        lock (_shown) // Whoever comes second waits until the register is complete.
            while (_new.TryDequeue(out var assembly))
                if (UsesEngine(assembly) && _shown.Add(assembly))
                    foreach (var type in assembly.GetTypes()) _show(type);
    }

    private static bool UsesEngine(Assembly assembly)
    {
        var engine = typeof(LoadedTypes).Assembly;
        return assembly == engine
            || !assembly.IsDynamic && assembly.GetReferencedAssemblies().Any(used => used.Name == engine.GetName().Name);
    }
}
