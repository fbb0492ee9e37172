namespace Kovra.Engine;

/// <summary>
/// Looks through all loaded scenes. By type is quick enough for every frame; by name walks the tree, roots in
/// scene order and depth first.
/// </summary>
public static class Search
{
    /// <summary>Some component of this class or interface, or null. Which one is open when there are several.</summary>
    public static T? First<T>(bool alsoInactive = false) where T : class => (T?)(object?)First(typeof(T), alsoInactive);

    public static Component? First(Type type, bool alsoInactive = false)
    {
        foreach (var list in World.Current.Index.Of(type))
            foreach (var component in list)
                if (alsoInactive || component.SceneObject.Active) return component;
        return null;
    }

    public static List<T> All<T>(bool alsoInactive = false) where T : class
    {
        var found = new List<T>();
        All(found, alsoInactive);
        return found;
    }

    /// <summary>Adds to a list of the caller's, so that frequent searches need no memory.</summary>
    public static void All<T>(List<T> found, bool alsoInactive = false) where T : class
    {
        foreach (var list in World.Current.Index.Of(typeof(T)))
            foreach (var component in list)
                if (alsoInactive || component.SceneObject.Active) found.Add((T)(object)component);
    }

    public static SceneObject? ByName(string name, bool alsoInactive = false)
    {
        foreach (var scene in World.Current.Scenes.Loaded)
            foreach (var root in scene.Roots)
                if (Below(root) is { } found) return found;
        return null;

        SceneObject? Below(SceneObject thing)
        {
            if (!alsoInactive && !thing.Active) return null;
            if (thing.Name == name) return thing;
            foreach (var child in thing.Transform.Children)
                if (Below(child.SceneObject) is { } found) return found;
            return null;
        }
    }

    /// <summary>"Room/Table/Lamp", from a root of any loaded scene; inactive objects are found as well.</summary>
    public static SceneObject? ByPath(string path)
    {
        foreach (var scene in World.Current.Scenes.Loaded)
            if (scene.FindByPath(path) is { } found) return found;
        return null;
    }
}
