namespace Kovra.Engine;

/// <summary>A set of object trees that is loaded and unloaded as one.</summary>
public sealed class Scene
{
    private readonly List<SceneObject> _roots = [];
    private readonly List<Action> _whenUnloaded = [];

    internal Scene(World world, string name)
    {
        World = world;
        Name = name;
    }

    public World World { get; }
    public string Name { get; }
    public bool IsLoaded { get; internal set; }

    /// <summary>It was read from bundles, so nobody can load it again by its name alone.</summary>
    public bool IsFromBundles { get; internal set; }

    /// <summary>Top objects in scene order.</summary>
    public IReadOnlyList<SceneObject> Roots => _roots;

    public SceneObject? FindByPath(string path)
    {
        foreach (var root in _roots)
            if (root.Name == path) return root;
        foreach (var root in _roots)
            if (path.Length > root.Name.Length && path[root.Name.Length] == '/' && path.StartsWith(root.Name, StringComparison.Ordinal)
                && root.Transform.FindChild(path[(root.Name.Length + 1)..]) is { } found) return found.SceneObject;
        return null;
    }

    /// <summary>Called once, after the last of its objects is gone: the time to let go of what they were made from.</summary>
    public void WhenUnloaded(Action call) => _whenUnloaded.Add(call);

    public override string ToString() => Name;

    internal bool IsBeingMade { get; private set; }

    internal void Make(Action<Scene> make)
    {
        IsBeingMade = true;
        try { make(this); }
        finally { IsBeingMade = false; }
    }

    internal void AddRoot(SceneObject thing) => _roots.Add(thing);
    internal void RemoveRoot(SceneObject thing) => _roots.Remove(thing);
    internal int IndexOfRoot(SceneObject thing) => _roots.IndexOf(thing);

    internal void MoveRoot(SceneObject thing, int index)
    {
        if (!_roots.Remove(thing)) return;
        _roots.Insert(Math.Clamp(index, 0, _roots.Count), thing);
    }

    internal void Clear()
    {
        while (_roots.Count > 0) World.Lifecycle.DestroyNow(_roots[^1]);
        IsLoaded = false;
        foreach (var call in _whenUnloaded.ToArray()) call();
        _whenUnloaded.Clear();
    }
}
