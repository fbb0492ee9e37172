using Kovra.Engine;

/// <summary>Loads objects, assets and scenes from the catalog for the scene that carries it, and lets them go when it ends.</summary>
public sealed class AddressableLocalLoader : Behaviour
{
    /// <summary>By address or label; the two share their keys. What is loaded twice under one key is released once.</summary>
    private readonly Dictionary<string, ContentOperation> _loadedAssets = [];

    public void InstantiateAsync(string address, Transform? parent = null, Action<SceneObject>? onComplete = null,
        Action<string>? onError = null) =>
        StartRoutine(Keep(address, RemoteContent.Current.Instantiate(address, parent), "Failed to instantiate", onComplete, onError));

    public void LoadAsset<T>(string address, Action<T>? onComplete = null, Action<string>? onError = null) where T : class =>
        StartRoutine(Keep(address, RemoteContent.Current.LoadAsset<T>(address), "Failed to load asset", onComplete, onError));

    public void LoadAssetsByLabel<T>(string label, Action<T[]>? onComplete = null, Action<string>? onError = null) where T : class =>
        StartRoutine(Keep(label, RemoteContent.Current.LoadAssets<T>(label), "Failed to load assets with label", onComplete, onError));

    /// <summary>The scene lets go of its bundles when it is unloaded.</summary>
    public void LoadScene(string address, SceneLoadMode loadMode = SceneLoadMode.ReplaceAll)
    {
        // No routine: the new scene may take the place of the one that this loader is in.
        var load = RemoteContent.Current.LoadScene(address, loadMode);
        load.WhenDone(() =>
        {
            if (load.Failure == null) Log.Info($"Scene loaded: {address}");
            else Log.Error($"Failed to load scene: {address}");
        });
    }

    public void ReleaseAsset(string address)
    {
        if (_loadedAssets.Remove(address, out var handle)) handle.Release();
    }

    public void ReleaseAll()
    {
        foreach (var address in _loadedAssets.Keys.ToArray()) ReleaseAsset(address);
    }

    protected override void OnDestroyed() => ReleaseAll();

    private IEnumerator<Wait> Keep<T>(string key, ContentOperation<T> load, string failed, Action<T>? onComplete, Action<string>? onError)
    {
        var waited = false;
        try
        {
            while (!load.IsDone) yield return Wait.Frame;
            waited = true;
        }
        finally
        {
            if (!waited) load.Release(); // The loader has ended; nobody else would.
        }
        if (load.Failure == null)
        {
            _loadedAssets[key] = load;
            onComplete?.Invoke(load.Result!);
            yield break;
        }
        onError?.Invoke($"{failed}: {key}");
        Log.Error($"{failed}: {key}");
    }
}
