using Kovra.Engine;

/// <summary>
/// For components of which a world has one, found through a static <c>Instance</c>. The instance is kept in the world, so
/// that a server and its clients in one test each have their own. A destroyed one frees its place by itself.
/// </summary>
public static class SceneSingleton
{
    /// <summary>That of the current world, or null.</summary>
    public static T? Get<T>() where T : Component => World.Exists ? World.Current.Service<Slot<T>>().Instance.OrNone() : null;

    /// <summary>Where the world has none, it is made on an object of its own. It still registers itself when it is created.</summary>
    public static T GetOrCreate<T>() where T : Component, new() => Get<T>() ?? new SceneObject(typeof(T).Name).Add<T>();

    /// <summary>The first one stays; a later one gets false and is destroyed with its object.</summary>
    public static bool Register<T>(T newcomer) where T : Component
    {
        if (TryRegister(newcomer)) return true;
        newcomer.SceneObject.Destroy();
        return false;
    }

    /// <summary>The first one stays; a later one gets false and decides itself whether to log, stay inert or go.</summary>
    public static bool TryRegister<T>(T newcomer) where T : Component
    {
        var slot = SlotOf(newcomer);
        if (slot.Instance.Exists() && slot.Instance != newcomer) return false;
        slot.Instance = newcomer;
        return true;
    }

    /// <summary>The last one wins; the former is left as it is.</summary>
    public static void Replace<T>(T newcomer) where T : Component => SlotOf(newcomer).Instance = newcomer;

    private static Slot<T> SlotOf<T>(T component) where T : Component => component.SceneObject.World.Service<Slot<T>>();

    private sealed class Slot<T> where T : Component
    {
        public T? Instance;
    }
}
