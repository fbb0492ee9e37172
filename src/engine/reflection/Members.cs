using System.Collections.Concurrent;
using System.Reflection;

namespace Kovra.Engine;

/// <summary>
/// What others may read, write and call on a class by name: its public members without the secret ones. The class's own
/// come first, in the order in which they are declared, then those of its base classes.
/// </summary>
public sealed class Members
{
    private const BindingFlags Declared = BindingFlags.Instance | BindingFlags.Public | BindingFlags.DeclaredOnly;
    private static readonly ConcurrentDictionary<Type, Members> Known = new();

    private readonly Dictionary<string, Member> _readable = new(StringComparer.OrdinalIgnoreCase);
    private readonly Dictionary<string, Member> _writable = new(StringComparer.OrdinalIgnoreCase);
    private readonly ILookup<string, Operation> _operations;

    private Members(Type type)
    {
        Values = [.. PropertiesOf(type), .. FieldsOf(type)];
        Operations = [.. OperationsOf(type)];
        _operations = Operations.ToLookup(operation => operation.Name, StringComparer.OrdinalIgnoreCase);
        foreach (var member in Values)
        {
            if (member.CanRead) _readable.TryAdd(member.Name, member);
            if (member.CanWrite) _writable.TryAdd(member.Name, member);
        }
    }

    public static Members Of(Type type) => Known.GetOrAdd(type, static type => new Members(type));

    /// <summary>Properties, then fields.</summary>
    public IReadOnlyList<Member> Values { get; }

    public IReadOnlyList<Operation> Operations { get; }

    /// <summary>Letter case does not matter. A property goes before a field of the same name.</summary>
    public Member? FindReadable(string name) => _readable.GetValueOrDefault(name);

    /// <summary>Letter case does not matter. A property goes before a field of the same name.</summary>
    public Member? FindWritable(string name) => _writable.GetValueOrDefault(name);

    /// <summary>All methods of this name, whatever they take. Letter case does not matter.</summary>
    public IEnumerable<Operation> FindOperations(string name) => _operations[name];

    /// <summary>The first of them that takes so many arguments.</summary>
    public Operation? FindOperation(string name, int arguments)
    {
        foreach (var operation in _operations[name])
            if (operation.Takes(arguments)) return operation;
        return null;
    }

    /// <summary>The class, then its base classes, without the one that all objects share.</summary>
    internal static IEnumerable<Type> Line(Type type)
    {
        for (var level = type; level != null && level != typeof(object) && level != typeof(ValueType); level = level.BaseType)
            yield return level;
    }

    private static IEnumerable<Member> PropertiesOf(Type type)
    {
        var seen = new HashSet<string>();
        foreach (var level in Line(type))
            foreach (var property in level.GetProperties(Declared).OrderBy(property => property.MetadataToken))
                if (property.GetIndexParameters().Length == 0 && seen.Add(property.Name) && !IsSecret(property, property.PropertyType))
                    yield return new Member(property, alsoHidden: false);
    }

    private static IEnumerable<Member> FieldsOf(Type type)
    {
        foreach (var level in Line(type))
            foreach (var field in level.GetFields(Declared).OrderBy(field => field.MetadataToken))
                if (!IsSecret(field, field.FieldType)) yield return new Member(field);
    }

    private static IEnumerable<Operation> OperationsOf(Type type)
    {
        var seen = new HashSet<string>();
        foreach (var level in Line(type))
            foreach (var method in level.GetMethods(Declared).OrderBy(method => method.MetadataToken))
                if (!method.IsSpecialName && !method.IsGenericMethodDefinition
                    && method.GetParameters().All(parameter => !parameter.ParameterType.IsByRef && !parameter.ParameterType.IsByRefLike)
                    && seen.Add(method.ToString()!) // An overridden method stands where it was overridden last.
                    && !IsSecret(method, method.ReturnType))
                    yield return new Operation(method);
    }

    private static bool IsSecret(MemberInfo member, Type type) =>
        Attribute.IsDefined(member, typeof(SecretAttribute)) || member.DeclaringType!.IsDefined(typeof(SecretAttribute))
            || type.IsDefined(typeof(SecretAttribute));
}
