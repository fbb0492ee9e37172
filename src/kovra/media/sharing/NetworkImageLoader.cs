/*
 * Carries a picture's address from the server to the clients and shows what each of them
 * downloads. The server sets the synced name and address through ServerInitialize; on a client the
 * hook of the address finds a target and starts a routine that polls the download frame by frame.
 * The picture goes to an image or a renderer, the outcome to the status and to
 * NetworkImageSpawner.
 */
using System.Numerics;
using Kovra.API;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Network;

/// <summary>The container of a shared picture. Each client downloads the picture itself; the server never does.</summary>
public sealed partial class NetworkImageLoader : NetworkComponent
{
    /// <summary>Metres. A panorama gets lower instead of wider, or a strip of pixels would cut through the whole room.</summary>
    private const float Widest = 3;

    /// <summary>Metres of collider that a very narrow picture keeps, so that it can still be taken.</summary>
    private const float SmallestGrip = 0.2f;

    /// <summary>The child that shows the picture when neither target is set.</summary>
    public string childImageName = "Image";
    public TextureImage? targetImage;
    public Renderer? targetRenderer;
    public MediaStatus? status;

    /// <summary>
    /// Kept after it is done, since LoadImage asks it whether a new download may start; it goes
    /// with the next download or with the component.
    /// </summary>
    private ImageDownload? _download;

    [Synced] public partial string? syncedImageName { get; private set; }
    [Synced(Hook = nameof(OnImageUrlChanged))] public partial string? syncedImageUrl { get; private set; }

    /// <summary>On a client, once it is shown.</summary>
    [NotInScenes] public Picture? Picture { get; private set; }

    public void ServerInitialize(string? url, string? imageName)
    {
        if (!NetworkServer.RunsFor(typeof(NetworkImageLoader))) return;
        // The name goes first, because the hook of the address reads it.
        syncedImageName = imageName;
        syncedImageUrl = url;
    }

    protected override void OnDestroyed() => _download?.Dispose();

    private void OnImageUrlChanged(string? before, string? now)
    {
        if (!string.IsNullOrEmpty(now)) LoadImage(now, syncedImageName);
    }

    private void LoadImage(string url, string? name)
    {
        if (_download is { IsDone: false })
        {
            Log.Warning("⚠️ Already loading an image!");
            return;
        }
        if (!TryResolveTargets())
        {
            Log.Error($"[NetworkImageLoader] Nothing can show the picture: no image or renderer on a child \"{childImageName}\".");
            return;
        }
        url = MediaUrlUtility.NormalizeMediaUrl(url) ?? url;
        Log.Info($"🖼️ Loading image from: {url}");
        Log.Info($"Target: {(targetImage != null ? "UI image" : "3D Renderer")}");
        StartRoutine(LoadImageRoutine(url, name));
    }

    /// <summary>
    /// Targets that are set, or were found earlier, win. Otherwise it searches the child called
    /// childImageName or, only if there is none, the children at large. A renderer is sought only
    /// where no image is found.
    /// </summary>
    private bool TryResolveTargets()
    {
        if (targetImage != null || targetRenderer != null) return true;
        var child = Transform.FindChild(childImageName);
        targetImage = child != null ? child.Find<TextureImage>() : SceneObject.FindInChildren<TextureImage>();
        if (targetImage == null) targetRenderer = child != null ? child.Find<Renderer>() : SceneObject.FindInChildren<Renderer>();
        return targetImage != null || targetRenderer != null;
    }

    private IEnumerator<Wait> LoadImageRoutine(string url, string? name)
    {
        // LoadImage turns away an address that comes during a download, so what is disposed of
        // here has finished.
        _download?.Dispose();
        var download = _download = new ImageDownload(url);
        while (!download.IsDone)
        {
            status?.ShowBusy(this, "Loading the picture…", download.Progress);
            yield return Wait.Frame;
        }
        Picture = download.Value;
        if (Picture == null)
        {
            Log.Error($"❌ Failed to load image: {url} {download.Detail}");
            status?.ShowTrouble(this, download.Error ?? MediaErrors.NoPicture);
            // Passes the address as it was synced, not the normalised one, because Tell compares
            // it with what the client asked for.
            NetworkImageSpawner.Instance?.Tell(SceneObject, syncedImageUrl, download.Error ?? MediaErrors.NoPicture);
            yield break;
        }
        status?.ShowContent(this);
        NetworkImageSpawner.Instance?.Tell(SceneObject, syncedImageUrl, "");
        if (targetImage != null)
        {
            targetImage.Texture = Picture;
            Log.Info($"✅ Image loaded to UI image: {name}");
            yield break;
        }
        ShowOn(targetRenderer!, Picture);
        Log.Info($"✅ Image loaded to 3D Renderer: {name}");
    }

    /// <summary>
    /// Keeps the proportions at a height of 1 until the width would pass Widest: 1600 × 800 pixels
    /// become 2 × 1, but 6000 × 1000, with an aspect of 6, become 3 × 0.5.
    /// </summary>
    private void ShowOn(Renderer renderer, Picture picture)
    {
        var aspect = (float)picture.Width / picture.Height;
        var size = new Vector3(MathF.Min(aspect, Widest), MathF.Min(1, Widest / aspect), 1);
        renderer.Material?.SetTexture(Material.MainTexture, picture);
        renderer.Transform.LocalScale = size;
        renderer.Enabled = true;
        // A box on the renderer's own object is scaled along with it, so only one elsewhere gets a
        // size. A picture 0.1 wide gets a box 0.2 wide; the depth stays.
        if (Find<BoxCollider>() is { } box && renderer.Transform != Transform)
            box.Size = Vector3.Max(size, new Vector3(SmallestGrip)) with { Z = box.Size.Z };
    }
}
