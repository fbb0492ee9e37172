namespace Kovra.Engine;

/// <summary>A named thing in a scene: a place in the tree with components on it.</summary>
public sealed class SceneObject : EngineObject
{
    private readonly List<Component> _components = [];
    private bool _activeSelf = true;

    /// <summary>Makes an active object in the active scene, or below a parent and then in the parent's scene.</summary>
    public SceneObject(string name, Transform? parent = null, bool active = true)
        : this(name, parent?.SceneObject.Scene ?? World.Current.Scenes.Active, parent, active) { }

    internal SceneObject(string name, Scene scene, Transform? parent = null, bool active = true)
    {
        Name = name;
        Scene = scene;
        World = scene.World;
        _activeSelf = active;
        CameWithScene = scene.IsBeingMade;
        Transform = parent?.NewChildTransform() ?? new Transform();
        Transform.SceneObject = this;
        _components.Add(Transform);
        // Work that ends late may still make parts for what is gone; they share its fate.
        IsDestroyed = parent is { SceneObject.IsDestroyed: true };
        Register(Transform);
        if (parent != null) Transform.AttachAtBirth(parent);
        else scene.AddRoot(this);
        World.Lifecycle.ActivityChanged(this);
    }

    public World World { get; }
    public Scene Scene { get; private set; }
    public Transform Transform { get; private set; }
    public string Tag { get; set; } = "";

    /// <summary>What the object was made from, if it was; its parts do not name one.</summary>
    [NotInScenes] public Template? Template { get; internal set; }

    /// <summary>Its scene lists it; no component made it, not even in its created step.</summary>
    public bool CameWithScene { get; }

    /// <summary>0 to 31; see <see cref="Layers"/>. Another number counts as 0.</summary>
    public int Layer { get; set => field = value is >= 0 and <= 31 ? value : 0; }

    /// <summary>In component order: the transform first, then as they were added.</summary>
    public IReadOnlyList<Component> Components => _components;

    /// <summary>The object's own switch.</summary>
    public bool ActiveSelf
    {
        get => _activeSelf;
        set
        {
            if (_activeSelf == value || IsDestroyed) return;
            _activeSelf = value;
            World.Lifecycle.ActivityChanged(this);
        }
    }

    /// <summary>Its own switch and those of all its ancestors are on.</summary>
    public bool Active => ActiveInTree;

    /// <summary>It, or an object above it, will be gone when this frame ends.</summary>
    public bool IsBeingDestroyed => IsMarked || Transform.Parent is { } parent && parent.SceneObject.IsBeingDestroyed;

    /// <summary>"Room/Table/Lamp", for messages and look-ups.</summary>
    public string Path => Transform.Parent is { } parent ? $"{parent.SceneObject.Path}/{Name}" : Name;

    /// <summary>Created and enabled run inside this call, so the next line may use the component.</summary>
    public T Add<T>() where T : Component, new() => (T)Add(typeof(T));

    /// <summary>The same, with a chance to set values before the component's created step runs.</summary>
    public T Add<T>(Action<T> prepare) where T : Component, new() => (T)Add(typeof(T), component => prepare((T)component));

    public Component Add(Type type, Action<Component>? prepare = null)
    {
        if (type.IsAssignableTo(typeof(Transform)) && type.IsInstanceOfType(Transform)) return Transform;

        var kind = ComponentType.Of(type);
        if (kind.OnlyOne && _components.Find(type.IsInstanceOfType) is { } first)
        {
            Log.Warning($"{Path} already has its one {type.Name}; the first is kept.");
            return first;
        }
        foreach (var required in kind.Required)
            if (!_components.Exists(required.IsInstanceOfType)) Add(required);

        var component = (Component)Activator.CreateInstance(type)!;
        component.SceneObject = this;
        if (component is Transform transform) ReplaceTransform(transform);
        else _components.Add(component);
        Register(component);
        prepare?.Invoke(component);
        World.Lifecycle.Refresh(component);
        return component;
    }

    /// <summary>The first component of this class or interface on this object.</summary>
    public T? Find<T>() where T : class
    {
        foreach (var component in _components)
            if (component is T found) return found;
        return null;
    }

    public Component? Find(Type type) => _components.Find(type.IsInstanceOfType);

    public T FindOrAdd<T>() where T : Component, new() => Find<T>() ?? Add<T>();

    /// <summary>This object first, then upwards.</summary>
    public T? FindInParents<T>(bool alsoInactive = false) where T : class
    {
        for (var place = Transform; place != null; place = place.Parent)
            if ((alsoInactive || place.SceneObject.Active) && place.SceneObject.Find<T>() is { } found) return found;
        return null;
    }

    /// <summary>This object first, then depth first in hierarchy order.</summary>
    public T? FindInChildren<T>(bool alsoInactive = false) where T : class
    {
        if (!alsoInactive && !Active) return null;
        if (Find<T>() is { } own) return own;
        for (var i = 0; i < Transform.Children.Count; i++)
            if (Transform.Children[i].SceneObject.FindInChildren<T>(alsoInactive) is { } found) return found;
        return null;
    }

    /// <summary>Adds what it finds to a list of the caller's, so that frequent searches need no memory.</summary>
    public void FindAllInChildren<T>(List<T> found, bool alsoInactive = false) where T : class
    {
        if (!alsoInactive && !Active) return;
        foreach (var component in _components)
            if (component is T match) found.Add(match);
        for (var i = 0; i < Transform.Children.Count; i++) Transform.Children[i].SceneObject.FindAllInChildren(found, alsoInactive);
    }

    public List<T> FindAllInChildren<T>(bool alsoInactive = false) where T : class
    {
        var found = new List<T>();
        FindAllInChildren(found, alsoInactive);
        return found;
    }

    /// <summary>Keeps the object, and all below it, through later scene changes.</summary>
    public void KeepAcrossScenes() => MoveTo(World.Scenes.Persistent);

    /// <summary>Makes the object a root of another scene.</summary>
    public void MoveTo(Scene scene)
    {
        if (IsDestroyed) return;
        Transform.SetParent(null);
        Scene.RemoveRoot(this);
        scene.AddRoot(this);
        SetScene(scene);
    }

    /// <summary>Removes the object and all below it at the end of the frame, or some game seconds later.</summary>
    public void Destroy(float delaySeconds = 0) => World.Lifecycle.DestroyLater(this, delaySeconds);

    public void DestroyNow() => World.Lifecycle.DestroyNow(this);

    public override string ToString() => Path;

    // ---- kept by the lifecycle ----

    internal bool ActiveInTree;
    internal bool IsMarked;

    internal List<Component> ComponentList => _components;

    internal void MarkDestroyed() => IsDestroyed = true;

    internal void SetScene(Scene scene)
    {
        Scene = scene;
        foreach (var child in Transform.Children) child.SceneObject.SetScene(scene);
    }

    private void Register(Component component)
    {
        if (IsDestroyed) component.MarkDestroyed();
        else World.Index.Add(component);
    }

    private void ReplaceTransform(Transform next)
    {
        var former = Transform;
        Transform = next;
        _components[0] = next;
        next.TakePlaceOf(former);
        World.Index.Remove(former);
        former.MarkDestroyed();
    }
}
