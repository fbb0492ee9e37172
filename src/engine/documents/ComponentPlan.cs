namespace Kovra.Engine;

/// <summary>A component that is described but not made, with the values that its members are to have.</summary>
public sealed class ComponentPlan
{
    private readonly List<(Member Member, PlanValue Value)> _values = [];

    internal ComponentPlan(Type kind, ObjectPlan owner) => (Kind, Owner) = (kind, owner);

    public Type Kind { get; }
    public ObjectPlan Owner { get; }

    /// <summary>
    /// The value is shared by all that is made from the plan. An <see cref="ObjectPlan"/> or <see cref="ComponentPlan"/> of
    /// the same tree, or an array of them, stands for what will be made from it.
    /// </summary>
    public ComponentPlan Set(string member, object? value)
    {
        var found = SceneMembers.Of(Kind).Find(member)
            ?? throw new ArgumentException($"{Kind.Name} has no \"{member}\" that a plan could set.");
        Set(found, PlanValue.Of(value, found.Type));
        return this;
    }

    /// <summary>A plain value that the member will have; null where nothing sets one.</summary>
    public object? ValueOf(string member) => (_values.Find(entry => entry.Member.Name == member).Value as FixedValue)?.Value;

    internal int Index { get; set; }

    internal IReadOnlyList<(Member Member, PlanValue Value)> Values => _values;

    /// <summary>Takes the place of an earlier value, except where it only changes parts of it.</summary>
    internal void Set(Member member, PlanValue value)
    {
        if (!value.ChangesParts) _values.RemoveAll(earlier => earlier.Member == member);
        // Events come last, so that setting a slider does not call anybody yet.
        var place = value is CallsValue ? -1 : _values.FindIndex(earlier => earlier.Value is CallsValue);
        _values.Insert(place < 0 ? _values.Count : place, (member, value));
    }

    internal ComponentPlan CopyTo(ObjectPlan owner)
    {
        var copy = new ComponentPlan(Kind, owner);
        copy._values.AddRange(_values);
        return copy;
    }

    internal void FollowCopies(Dictionary<object, object> copies)
    {
        for (var i = 0; i < _values.Count; i++) _values[i] = (_values[i].Member, _values[i].Value.Following(copies));
    }
}
