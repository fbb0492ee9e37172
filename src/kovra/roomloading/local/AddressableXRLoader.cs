using Kovra.Engine;

/// <summary>Places one object of the catalog in its scene, and lets headset users teleport on it.</summary>
[OpenToScripts(CanBeAdded = false), OpenToPacks]
public sealed class AddressableXRLoader : Behaviour
{
    /// <summary>The address of a template or a model.</summary>
    [ClosedToScripts] public string addressableReference = "";

    /// <summary>Without it, the object is placed below this one.</summary>
    public Transform? spawnParent;

    private ContentOperation<SceneObject>? _handle;

    protected override void OnStarted() => StartRoutine(Load());

    protected override void OnDestroyed() => _handle?.Release();

    private IEnumerator<Wait> Load()
    {
        Log.Info("[AddressableXRLoader] Starting load...");
        _handle = RemoteContent.Current.Instantiate(addressableReference, spawnParent.OrNone() ?? Transform);
        while (!_handle.IsDone) yield return Wait.Frame;
        if (_handle.Result is not { } loaded)
        {
            Log.Error($"[AddressableXRLoader] Failed to load addressable: {_handle.Failure}");
            yield break;
        }
        Log.Info($"[AddressableXRLoader] Loaded: {loaded.Name}");
        yield return Wait.Frame;
        XRTeleportPostLoadFixer.FixLoadedRoot(loaded);
        Log.Info("[AddressableXRLoader] XR teleport fixes applied.");
    }
}
