using Kovra.Engine;

/// <summary>Makes the scene that carries it begin without any downloaded bundle or known catalog.</summary>
public sealed class ClearAddressablesCache : Behaviour
{
    public void ClearCache()
    {
        var cleared = RemoteContent.Current.Caches.ClearAll();
        RemoteContent.Current.ForgetCatalogs();
        Log.Info(SceneObject.World.Data.Path);
        Log.Info(cleared ? "✅ Cache cleared successfully!" : "❌ Failed to clear cache. Bundles might be in use.");
    }

    protected override void OnStarted() => ClearCache();
}
