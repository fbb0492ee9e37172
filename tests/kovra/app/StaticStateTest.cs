using System.Collections;
using System.Reflection;
using System.Runtime.CompilerServices;
using Kovra.Engine;

namespace Kovra.Tests;

/// <summary>A server and its clients share the process of a test, so nothing that changes may be kept in a static field.</summary>
public sealed class StaticStateTest
{
    /// <summary>The same for the whole process: key bindings, debug switches and settings. A class, or one member of it.</summary>
    private static readonly string[] Allowed =
    [
        "Config",
        "RealmDebug.Enabled",
        "ServerAvatarCatalog.LegacyHost",
        "VoiceZoneDebug.Enabled",

        // What reflection has found out about a type, which is the same in every world.
        "GlobalLibrary.Members",
        "HostType.Known",
        "ScriptAccess.Known",
    ];

    [Fact]
    public void What_changes_belongs_to_a_world()
    {
        var shared =
            from type in typeof(ProgramStart).Assembly.GetTypes()
            where !type.FullName!.Contains('<') && !type.IsDefined(typeof(CompilerGeneratedAttribute)) && !Allowed.Contains(type.Name)
            from member in type.GetFields(BindingFlags.Static | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly)
            where !member.IsLiteral && (!member.IsInitOnly || IsMadeToChange(member.FieldType))
            select $"{type.Name}.{member.Name.Replace("k__BackingField", "").Trim('<', '>')}";
        var names = string.Join(", ", shared.Except(Allowed));
        Assert.True(names == "", $"All worlds would share {names}. See \"Once in a world\" in docs/architecture.md.");
    }

    [Fact]
    public void Each_rule_for_a_second_singleton_holds_within_its_world()
    {
        using var test = new TestWorld();
        var (first, second, third) = (New(), New(), New());
        Assert.True(SceneSingleton.Register(first));
        Assert.False(SceneSingleton.TryRegister(second) || SceneSingleton.Register(third));
        test.Frames();
        Assert.Equal((true, false), (second.Exists(), third.Exists()));

        SceneSingleton.Replace(second);
        Assert.Same(second, SceneSingleton.Get<Only>());
        using (new World()) Assert.Null(SceneSingleton.Get<Only>());
        test.World.Enter();
        second.DestroyNow();
        Assert.Null(SceneSingleton.Get<Only>());

        static Only New() => new SceneObject("Only").Add<Only>();
    }

    /// <summary>Events and collections. A table that never changes is an array, or has a read-only or frozen type.</summary>
    private static bool IsMadeToChange(Type type) =>
        type.Name.StartsWith(nameof(SceneEvent))
        || type.IsAssignableTo(typeof(IEnumerable)) && type.Namespace is "System.Collections.Generic" or "System.Collections.Concurrent"
        && !type.IsArray && !type.Name.StartsWith("IReadOnly");

    private sealed class Only : Behaviour;
}
