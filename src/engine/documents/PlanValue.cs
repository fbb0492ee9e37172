using System.Collections;

namespace Kovra.Engine;

/// <summary>What a member will be set to once its component and all others exist.</summary>
internal abstract class PlanValue
{
    /// <summary>Works on what the member holds already, so that the rest of that stays as it is.</summary>
    public virtual bool ChangesParts => false;

    /// <param name="made">Objects and components by the index of their plans; null where one could not be made.</param>
    /// <param name="present">What the member holds, when the value changes parts of it or the member cannot be set.</param>
    public abstract object? Make(object?[] made, object? present);

    public void ApplyTo(object owner, Member member, object?[] made)
    {
        var value = Make(made, ChangesParts || !member.CanWrite ? member.Get(owner) : null);
        if (member.CanWrite) member.Set(owner, value);
    }

    /// <summary>The same value with references led to the copies of their targets.</summary>
    public virtual PlanValue Following(Dictionary<object, object> copies) => this;

    public static PlanValue Of(object? value, Type type) => value switch
    {
        ObjectPlan plan => new ReferenceValue { Target = plan, WantsTransform = type == typeof(Transform) },
        ComponentPlan plan => new ReferenceValue { Target = plan },
        ObjectPlan[] or ComponentPlan[] => new ListValue(type, [.. ((object[])value).Select(item => Of(item, ListValue.ElementOf(type)!))]),
        _ => new FixedValue(value),
    };
}

/// <summary>A number, text or asset, the same for all that is made from the plan.</summary>
internal sealed class FixedValue(object? value) : PlanValue
{
    public object? Value => value;
    public override object? Make(object?[] made, object? present) => value;
}

/// <summary>A shared asset that is loaded when the whole document has been read.</summary>
internal sealed class AssetValue : PlanValue
{
    public object? Asset { get; set; }
    public override object? Make(object?[] made, object? present) => Asset;
}

/// <summary>Another object or component made from the same plan.</summary>
internal sealed class ReferenceValue : PlanValue
{
    /// <summary>An <see cref="ObjectPlan"/> or <see cref="ComponentPlan"/>; null when there is none.</summary>
    public object? Target { get; set; }
    public bool WantsTransform { get; init; }

    public override object? Make(object?[] made, object? present) => Target switch
    {
        ObjectPlan plan => WantsTransform ? (made[plan.Index] as SceneObject)?.Transform : made[plan.Index],
        ComponentPlan plan => made[plan.Index],
        _ => null,
    };

    public override PlanValue Following(Dictionary<object, object> copies) =>
        Target != null && copies.TryGetValue(Target, out var copy)
            ? new ReferenceValue { Target = copy, WantsTransform = WantsTransform }
            : this;
}

/// <summary>An array or list, made anew for each component.</summary>
internal sealed class ListValue(Type type, PlanValue[] items) : PlanValue
{
    private readonly Type _element = ElementOf(type)!;

    /// <summary>Null when the type is no list that documents can write.</summary>
    public static Type? ElementOf(Type type)
    {
        if (type.IsArray) return type.GetElementType();
        if (!type.IsGenericType || type.GenericTypeArguments.Length != 1) return null;
        var element = type.GenericTypeArguments[0];
        return type.IsAssignableFrom(typeof(List<>).MakeGenericType(element)) && type.IsAssignableTo(typeof(IEnumerable)) ? element : null;
    }

    public override object? Make(object?[] made, object? present)
    {
        if (present is IList { IsFixedSize: false } list) list.Clear();
        else if (type.IsAssignableFrom(_element.MakeArrayType())) return MakeArray(made);
        else list = (IList)Activator.CreateInstance(type)!;
        foreach (var item in items) list.Add(item.Make(made, null));
        return list;
    }

    public override PlanValue Following(Dictionary<object, object> copies) =>
        new ListValue(type, [.. items.Select(item => item.Following(copies))]);

    private Array MakeArray(object?[] made)
    {
        var array = Array.CreateInstance(_element, items.Length);
        for (var i = 0; i < items.Length; i++) array.SetValue(items[i].Make(made, null), i);
        return array;
    }
}

/// <summary>Some members of a settings object or struct; the others keep what they have.</summary>
internal sealed class SettingsValue(Type type, (Member Member, PlanValue Value)[] members) : PlanValue
{
    public override bool ChangesParts => true;

    public override object? Make(object?[] made, object? present)
    {
        var settings = present ?? SceneData.MakeNew(type);
        foreach (var (member, value) in members) value.ApplyTo(settings, member, made);
        return settings;
    }

    public override PlanValue Following(Dictionary<object, object> copies) =>
        new SettingsValue(type, [.. members.Select(entry => (entry.Member, entry.Value.Following(copies)))]);
}

/// <summary>What an event is to call.</summary>
internal sealed class CallsValue(Type type,
    IReadOnlyList<(ReferenceValue Target, Operation Operation, PlanValue[]? Arguments)> calls) : PlanValue
{
    public override object? Make(object?[] made, object? present)
    {
        var source = (ISceneEvent)(present ?? Activator.CreateInstance(type)!);
        foreach (var (target, operation, arguments) in calls)
            if (target.Make(made, null) is Component component)
                source.AddSceneCall(
                    new SceneCall(component, operation, arguments?.Select(argument => argument.Make(made, null)).ToArray()));
        return source;
    }

    public override PlanValue Following(Dictionary<object, object> copies) => new CallsValue(type, [.. calls.Select(call =>
        ((ReferenceValue)call.Target.Following(copies), call.Operation,
            call.Arguments?.Select(argument => argument.Following(copies)).ToArray()))]);
}
