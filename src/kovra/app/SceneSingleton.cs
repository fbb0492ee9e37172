using Kovra.Engine;

/// <summary>For components of which there is one at a time, found through a static <c>Instance</c>.</summary>
internal static class SceneSingleton
{
    /// <summary>
    /// Called when a component is created. The first one stays until its scene goes; a later one is removed with its object.
    /// </summary>
    public static bool Register<T>(ref T? instance, T newcomer) where T : Component
    {
        if (instance.Exists() && instance != newcomer)
        {
            newcomer.SceneObject.Destroy();
            return false;
        }
        instance = newcomer;
        return true;
    }
}
