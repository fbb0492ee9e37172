using System.Collections.Concurrent;

namespace Kovra.Engine;

/// <summary>Whose name counts first when a name could mean several kinds of component.</summary>
public enum KindFamily { Engine, Interface, Program, Network }

/// <summary>
/// Puts a class and those derived from it, or a whole assembly, into a family. Without it the engine's own kinds are
/// <see cref="KindFamily.Engine"/> and all others <see cref="KindFamily.Program"/>.
/// </summary>
[AttributeUsage(AttributeTargets.Class | AttributeTargets.Assembly)]
public sealed class KindFamilyAttribute(KindFamily family) : Attribute
{
    public KindFamily Family { get; } = family;
}

/// <summary>
/// Kinds of component by name, for room scripts and scene documents. Letter case counts. Every class that derives from
/// <see cref="Component"/> is known as soon as its assembly is loaded.
/// </summary>
public static class ComponentKinds
{
    private static readonly ConcurrentDictionary<string, (int Rank, Type Kind)> ByName = new();
    private static readonly LoadedTypes Types = new(Add);

    /// <summary>
    /// The engine's kinds by short name, then those of the interface, the program's as declared (with their namespace
    /// where they have one), those of the network by short name, and last any kind by its full or its short name.
    /// </summary>
    public static Type? Find(string name)
    {
        Types.Update();
        return ByName.GetValueOrDefault(name).Kind;
    }

    /// <summary>Only among the engine's own kinds, without those of the interface.</summary>
    public static Type? FindInEngine(string name)
    {
        Types.Update();
        return ByName.TryGetValue(name, out var found) && found.Rank == (int)KindFamily.Engine ? found.Kind : null;
    }

    /// <summary>The names of all kinds that can be put on an object.</summary>
    internal static IEnumerable<string> Names =>
        ByName.Where(entry => !entry.Value.Kind.IsAbstract).Select(entry => entry.Key).Order(StringComparer.Ordinal);

    private static void Add(Type type)
    {
        if (!type.IsAssignableTo(typeof(Component)) || type.IsGenericTypeDefinition) return;
        const int fullName = 10, shortName = 11;
        var family = FamilyOf(type);
        Offer(family == KindFamily.Program ? type.FullName! : type.Name, (int)family, type);
        Offer(type.FullName!, fullName, type);
        Offer($"{type.FullName}, {type.Assembly.GetName().Name}", fullName, type);
        Offer(type.Name, shortName, type);
    }

    private static void Offer(string name, int rank, Type kind)
    {
        if (!ByName.TryGetValue(name, out var present) || rank < present.Rank) ByName[name] = (rank, kind);
    }

    private static KindFamily FamilyOf(Type type) =>
        FamilyIn(type.GetCustomAttributes(typeof(KindFamilyAttribute), inherit: true))
        ?? FamilyIn(type.Assembly.GetCustomAttributes(typeof(KindFamilyAttribute), inherit: false))
        ?? (type.Assembly == typeof(Component).Assembly ? KindFamily.Engine : KindFamily.Program);

    private static KindFamily? FamilyIn(object[] marks) => marks.Length > 0 ? ((KindFamilyAttribute)marks[0]).Family : null;
}
