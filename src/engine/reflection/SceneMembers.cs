using System.Collections;
using System.Collections.Concurrent;
using System.Reflection;
using System.Runtime.CompilerServices;

namespace Kovra.Engine;

/// <summary>
/// What scene documents set and copies keep of a class: public properties and fields that can be written or that hold
/// a list, event or settings object of their own, without those marked <see cref="NotInScenesAttribute"/>; and those
/// marked <see cref="InScenesAttribute"/>, public or not.
/// </summary>
internal sealed class SceneMembers
{
    private const BindingFlags Declared = BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;
    private static readonly ConcurrentDictionary<Type, SceneMembers> Known = new();

    private readonly Dictionary<string, Member> _byName = new(StringComparer.OrdinalIgnoreCase);

    private SceneMembers(Type type)
    {
        var all = new List<Member>();
        var seen = new HashSet<string>();
        foreach (var level in Members.Line(type))
        {
            foreach (var property in level.GetProperties(Declared).OrderBy(property => property.MetadataToken))
                if (property.GetIndexParameters().Length == 0 && seen.Add(property.Name)
                    && Counts(property, property.GetMethod?.IsPublic == true))
                    Add(new Member(property, alsoHidden: property.IsDefined(typeof(InScenesAttribute))));
            foreach (var field in level.GetFields(Declared).OrderBy(field => field.MetadataToken))
                if (Counts(field, field.IsPublic)) Add(new Member(field));
        }
        All = [.. all.OrderBy(member => member.Type.IsAssignableTo(typeof(ISceneEvent)))];

        void Add(Member member)
        {
            if (member.CanRead && !member.Type.IsSubclassOf(typeof(Delegate)) && (member.CanWrite || HoldsItsOwn(member))
                && _byName.TryAdd(NameOf(member), member))
                all.Add(member);
        }
    }

    public static SceneMembers Of(Type type) => Known.GetOrAdd(type, static type => new SceneMembers(type));

    /// <summary>Events come last, so that giving a copied slider its value does not call anybody yet.</summary>
    public IReadOnlyList<Member> All { get; }

    /// <summary>Letter case and the underscore of a field do not matter.</summary>
    public Member? Find(string name) => _byName.GetValueOrDefault(name);

    public IEnumerable<string> Names => _byName.Keys;

    /// <summary>As a room author would write it: "sharedMaterials".</summary>
    private static string NameOf(Member member)
    {
        var name = member.Name.TrimStart('_');
        return char.ToLowerInvariant(name[0]) + name[1..];
    }

    private static bool Counts(MemberInfo member, bool isPublic) =>
        !member.IsDefined(typeof(CompilerGeneratedAttribute), inherit: false)
        && (isPublic && !Attribute.IsDefined(member, typeof(NotInScenesAttribute))
            || member.IsDefined(typeof(InScenesAttribute), inherit: false));

    /// <summary>Without a setter, but with a value of its own that can be filled. One that is worked out anew cannot.</summary>
    private static bool HoldsItsOwn(Member member) =>
        member.IsStored && (member.Type.IsAssignableTo(typeof(ISceneEvent))
            || member.Type.IsAssignableTo(typeof(IList)) && !member.Type.IsArray || SceneData.IsSettings(member.Type));
}
