/*
 * Resolves what scripts read from and assign to host objects. The shared Metatable leads to Read
 * and Write, which take the HostType of the object and look the name up in its _readers or
 * _writers. Those tables are filled once for a class, by reflection in the constructor, and Of
 * keeps the result in Known for all interpreters. Nothing stored here may therefore belong to one
 * script or one object.
 */
using System.Collections.Concurrent;
using System.Reflection;
using Lua;

namespace Kovra.Scripting;

/// <summary>One class of <see cref="HostObject"/> as scripts see it: properties as fields, methods behind a colon.</summary>
internal sealed class HostType
{
    /// <summary>The name of the function that sets properties.</summary>
    public const string Assignment = "__newindex";

    /// <summary>One for all host objects. Scripts can neither read nor replace it.</summary>
    public static readonly LuaTable Metatable = new()
    {
        ["__index"] = HostFunction.Make("__index", Read),
        [Assignment] = HostFunction.Make(Assignment, Write),
        ["__metatable"] = false,
    };

    private static readonly ConcurrentDictionary<Type, HostType> Known = [];

    private readonly Dictionary<string, HostMember.Body> _readers = [];
    private readonly Dictionary<string, HostMember.Body> _writers = [];

    private HostType(Type type)
    {
        foreach (var property in PropertiesOf(type))
        {
            // The metamethods receive the object, the name and, for an assignment, the value, so a
            // setter finds its value at argument 2.
            _readers[property.Name] = new HostMember(property.GetMethod!, firstArgument: 2).Call;
            if (property.GetSetMethod() is { } setter) _writers[property.Name] = new HostMember(setter, firstArgument: 2).Call;
        }
        foreach (var method in MethodsOf(type))
        {
            var member = new HostMember(method, firstArgument: 1);
            // The colon in the name makes Arguments.Bad leave out the object when it counts: index
            // 1 is reported as argument #1. Comparing types by reference works because Of gives
            // one HostType for a class; it stops a method taken from one class from running on
            // another.
            var function = HostFunction.Make($":{method.Name}", call =>
                call.Value(0).TryRead<HostObject>(out var owner) && owner.Type == this
                    ? member.Call(owner, call)
                    : throw new ArgumentException($"call '{method.Name}' with a colon, as in thing:{method.Name}(...)"));
            // Reading a method gives the same function each time. The name is the key, so of
            // several overloads the last one listed stays.
            _readers[method.Name] = (_, call) => call.Return(function);
        }
    }

    public static HostType Of(Type type) => Known.GetOrAdd(type, static type => new HostType(type));

    public static IEnumerable<PropertyInfo> PropertiesOf(Type type) => type.GetProperties(BindingFlags.Instance | BindingFlags.Public);

    /// <summary>
    /// IsSpecialName leaves out the property accessors. An override counts as declared by its own
    /// class, so an overridden ToString is included.
    /// </summary>
    public static IEnumerable<MethodInfo> MethodsOf(Type type) => type.GetMethods(BindingFlags.Instance | BindingFlags.Public)
        .Where(method => !method.IsSpecialName && method.DeclaringType != typeof(object) && method.DeclaringType != typeof(GlobalLibrary));

    private static int Read(ScriptCall call)
    {
        var owner = call.Arguments[0].Read<HostObject>();
        return call.Arguments[1].TryRead<string>(out var name) && owner.Type._readers.TryGetValue(name, out var read)
            ? read(owner, call)
            : throw new MissingMemberException($"{owner} has no member '{call.Arguments[1]}'");
    }

    /// <summary>
    /// Methods and properties without a public setter are not in _writers, so assigning to them
    /// ends in this error too.
    /// </summary>
    private static int Write(ScriptCall call)
    {
        var owner = call.Arguments[0].Read<HostObject>();
        return call.Arguments[1].TryRead<string>(out var name) && owner.Type._writers.TryGetValue(name, out var write)
            ? write(owner, call)
            : throw new MissingMemberException($"{owner} has no member '{call.Arguments[1]}' that can be set");
    }
}
