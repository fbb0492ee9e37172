using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// An object with its components and all below it, described but not made. Documents and models are read into plans
/// once, on any thread; a <see cref="Template"/> then makes any number of objects from one.
/// </summary>
public sealed class ObjectPlan
{
    private readonly List<ComponentPlan> _components = [];
    private readonly List<ObjectPlan> _children = [];

    public ObjectPlan(string name, ObjectPlan? parent = null)
    {
        (Name, Parent) = (name, parent);
        parent?._children.Add(this);
    }

    public string Name { get; set; }
    public string Tag { get; set; } = "";
    public int Layer { get; set; }
    public bool Active { get; set; } = true;

    /// <summary>Relative to the parent. What is left out stays as the object's transform has it.</summary>
    public Vector3? Position { get; set; }
    public Quaternion? Rotation { get; set; }
    public Vector3? Scale { get; set; }

    public ObjectPlan? Parent { get; }
    public IReadOnlyList<ObjectPlan> Children => _children;
    public IReadOnlyList<ComponentPlan> Components => _components;

    public ComponentPlan Add<T>() where T : Component => Add(typeof(T));

    /// <summary>Adds what the kind requires before it.</summary>
    public ComponentPlan Add(Type kind)
    {
        foreach (var required in ComponentType.Of(kind).Required)
            if (required != typeof(Transform) && !_components.Exists(present => present.Kind.IsAssignableTo(required))) Add(required);
        var component = new ComponentPlan(kind, this);
        _components.Add(component);
        return component;
    }

    /// <summary>"Hall/Table/Lamp", for messages.</summary>
    internal string Path => Parent is { Name.Length: > 0 } ? $"{Parent.Path}/{Name}" : Name;

    internal string PathBelow(ObjectPlan ancestor) => Parent == null || Parent == ancestor ? Name : $"{Parent.PathBelow(ancestor)}/{Name}";

    /// <summary>From the space of this object to that of the topmost one.</summary>
    internal Matrix4x4 ToTop => Parent == null ? Matrix4x4.Identity
        : Matrix4x4.CreateScale(Scale ?? Vector3.One) * Matrix4x4.CreateFromQuaternion(Rotation ?? Quaternion.Identity)
            * Matrix4x4.CreateTranslation(Position ?? default) * Parent.ToTop;

    /// <summary>Place in the list of what is being made.</summary>
    internal int Index { get; private set; }

    /// <summary>Numbers all objects and components of the tree; the answer is how many there are.</summary>
    internal int Number(int next = 0)
    {
        Index = next++;
        foreach (var component in _components) component.Index = next++;
        foreach (var child in _children) next = child.Number(next);
        return next;
    }

    /// <summary>A child by path, as live objects find theirs.</summary>
    internal ObjectPlan? FindChild(string path)
    {
        foreach (var child in _children)
            if (child.Name == path) return child;
        foreach (var child in _children)
            if (path.Length > child.Name.Length && path[child.Name.Length] == '/' && path.StartsWith(child.Name, StringComparison.Ordinal)
                && child.FindChild(path[(child.Name.Length + 1)..]) is { } found) return found;
        return null;
    }

    internal IEnumerable<ObjectPlan> All => _children.SelectMany(child => child.All).Prepend(this);

    /// <summary>References between the copied parts lead to the copies.</summary>
    internal ObjectPlan CopyBelow(ObjectPlan? parent)
    {
        var copies = new Dictionary<object, object>();
        var copy = CopyTree(parent, copies);
        foreach (var plan in copy.All)
            foreach (var component in plan._components) component.FollowCopies(copies);
        return copy;
    }

    private ObjectPlan CopyTree(ObjectPlan? parent, Dictionary<object, object> copies)
    {
        var copy = new ObjectPlan(Name, parent)
        {
            Tag = Tag,
            Layer = Layer,
            Active = Active,
            Position = Position,
            Rotation = Rotation,
            Scale = Scale,
        };
        copies[this] = copy;
        foreach (var component in _components)
        {
            var componentCopy = component.CopyTo(copy);
            copies[component] = componentCopy;
            copy._components.Add(componentCopy);
        }
        foreach (var child in _children) child.CopyTree(copy, copies);
        return copy;
    }
}
