using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Network;

/// <summary>The container of a shared model. Each client downloads the model and fits it itself; the server never does.</summary>
public sealed partial class NetworkModelLoader : NetworkComponent
{
    /// <summary>Metres. What is smaller or larger cannot be shown.</summary>
    public const float SmallestModel = 0.0001f, LargestModel = 1e12f;

    /// <summary>Metres of collider that a flat model keeps, so that it can still be taken.</summary>
    private const float SmallestGrip = 0.05f;

    /// <summary>Metres: the longest side of the model as it is shown.</summary>
    public float maxModelHeight = 1;

    /// <summary>The child that gets the model. Made when there is none.</summary>
    public Transform? modelContainer;
    public MediaStatus? status;

    private ModelDownload? _download;

    [Synced] private partial string? _syncedModelName { get; set; }
    [Synced] private partial string? _syncedModelExtension { get; set; }
    [Synced(Hook = nameof(OnModelUrlChanged))] private partial string? _syncedModelUrl { get; set; }

    /// <summary>On a client, once it is shown.</summary>
    [NotInScenes] public SceneObject? Model { get; private set; }

    /// <summary>Metres, as the model is shown.</summary>
    [NotInScenes] public float Height { get; private set; }

    /// <summary>Escapes what follows the last slash: backends hand out file names as they were uploaded.</summary>
    public static string EncodeUrl(string url) =>
        url.LastIndexOf('/') + 1 is > 0 and var name ? url[..name] + Uri.EscapeDataString(url[name..]) : url;

    public void ServerInitialize(string? url, string? name, string? extension)
    {
        if (!NetworkServer.RunsFor(typeof(NetworkModelLoader))) return;
        _syncedModelName = name;
        _syncedModelExtension = extension;
        _syncedModelUrl = url;
    }

    protected override void OnDestroyed() => _download?.Dispose();

    private void OnModelUrlChanged(string? before, string? now)
    {
        if (!string.IsNullOrEmpty(now) && _download == null) StartRoutine(LoadModel(EncodeUrl(now)));
    }

    private IEnumerator<Wait> LoadModel(string url)
    {
        Log.Info($"🎨 Downloading model from: {url}");
        var download = _download = new ModelDownload(url, _syncedModelExtension ?? "");
        while (!download.IsDone)
        {
            status?.ShowBusy(this, "Loading the model…", download.Progress);
            yield return Wait.Frame;
        }
        if (download.Value == null)
        {
            Log.Error($"❌ Failed to load model. {_syncedModelName}: {download.Detail}");
            ShowTrouble(download.Error ?? ModelErrors.Damaged);
            yield break;
        }

        Log.Info("✅ Model loaded successfully! Calculating bounds...");
        var model = download.Value.Template.Instantiate();
        if (!FitColliderToBounds(model))
        {
            Log.Warning("⚠️ Loaded model has no renderers!");
            model.Destroy();
            ShowTrouble(ModelErrors.NothingToSee);
            yield break;
        }
        model.ActiveSelf = false;
        var warmUp = Screen.Current.WarmUp(model);
        while (!warmUp.IsCompleted) yield return Wait.Frame;
        model.ActiveSelf = true;
        Model = model;
        status?.ShowContent(this);
        // The materials of an OBJ file lie in another one, and only the colours of its vertices come along.
        var isGrey = _syncedModelExtension == ".obj" && download.Value.Meshes.All(static mesh => mesh.Colors.Length == 0);
        NetworkModelSpawner.Instance?.Tell(SceneObject, _syncedModelUrl, isGrey ? ModelErrors.Grey : "");
    }

    private void ShowTrouble(string error)
    {
        status?.ShowTrouble(this, error);
        NetworkModelSpawner.Instance?.Tell(SceneObject, _syncedModelUrl, error);
    }

    /// <summary>Measured before it goes into the container, so that all clients get one size however that is turned by now.</summary>
    /// <returns>False if there is nothing to see.</returns>
    private bool FitColliderToBounds(SceneObject model)
    {
        var boxes = new List<Bounds>();
        foreach (var part in model.FindAllInChildren<Renderer>())
        {
            if (part.Bounds is var box && box.Min.Length() < LargestModel && box.Max.Length() < LargestModel) boxes.Add(box);
            // What has no end fits nowhere, and would stand right through the room.
            else part.Enabled = false;
        }
        if (boxes.TrueForAll(static box => box.Size.Length() <= SmallestModel)) return false;
        modelContainer ??= new SceneObject("ModelContent", Transform).Transform;
        model.Transform.SetParent(modelContainer, keepWorldPose: false);

        var bounds = boxes.Aggregate(static (all, box) => all.Including(box));
        var longest = MathF.Max(bounds.Size.X, MathF.Max(bounds.Size.Y, bounds.Size.Z));
        var scale = longest > SmallestModel ? maxModelHeight / longest : 1;
        modelContainer.LocalScale = new Vector3(scale);
        // A building is often modelled far from its origin, and would appear outside the room.
        model.Transform.LocalPosition -= bounds.Center;
        Height = bounds.Size.Y * scale;
        Log.Info($"📏 Applied Scale Factor: {scale} (Max Dim: {longest} -> {maxModelHeight})");

        var collider = SceneObject.FindOrAdd<BoxCollider>();
        collider.Center = Transform.ToLocalPoint(modelContainer.Position);
        collider.Size = Vector3.Max(bounds.Size * scale, new Vector3(SmallestGrip));
        Log.Info($"📦 Collider setup - Center: {collider.Center}, Size: {collider.Size}");
        return true;
    }
}
