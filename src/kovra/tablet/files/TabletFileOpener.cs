/*
 * Opens the file that was clicked in the list, by its category. Pictures and models go to a
 * network spawner, together with a place taken from a spawn point; videos and documents go to a
 * player panel, which is switched on first. Spawning is not finished when the call returns:
 * refusal and arrival come later, through the events that OnStarted listens to.
 */
using Kovra.API.Models;
using Kovra.Engine;
using Kovra.Network;

namespace Kovra.UI;

/// <summary>Puts a picture or a model into the room, and hands a video or a document to its player on the tablet.</summary>
public sealed class TabletFileOpener : Behaviour
{
    public TabletVideoPlayerUI? videoPlayerUI;
    public TabletPdfPlayerUI? pdfPlayerUI;
    public TabletSpawnPoint? spawnPoint, modelSpawnPoint;

    private readonly Listening _listening = new();

    /// <summary>With its dot, in small letters.</summary>
    public static string ModelExtensionOf(FileData file)
    {
        // People name their files as they like: ".0" is no format of "Chair 2.0".
        string?[] extensions = [Path.GetExtension(file.name)?.ToLowerInvariant(), Path.GetExtension(file.url)?.ToLowerInvariant()];
        // The name is tried before the address, and the first ending known for models wins.
        // "Lamp.OBJ" gives ".obj"; "Chair 2.0" with an address ending in ".fbx" gives ".fbx". If
        // neither fits, ".glb" is assumed.
        return Array.Find(extensions, FileDataManager.IsOfModels) ?? ".glb";
    }

    public void OnFileSelected(FileData file)
    {
        Log.Info($"📂 File selected: {file.name}");
        Log.Info($"   Type: {file.type}");
        Log.Info($"   URL: {file.url}");
        // The first underscore of the last arm matches every other category, the second is the
        // unused file of a lambda. A file of no known kind thus gets a notice instead of an
        // exception.
        Action<FileData> open = FileDataManager.GetFileCategory(file) switch
        {
            FileCategory.Images => OpenImage,
            FileCategory.Videos => OpenVideo,
            FileCategory.PDFs => OpenPDF,
            FileCategory.Models => Open3DModel,
            _ => _ => TabletNotice.ShowTrouble("This kind of file cannot be opened here."),
        };
        open(file);
    }

    protected override void OnStarted()
    {
        // The two share a base type, so one loop serves both. Listening here, and not at each
        // opening, keeps a notice from appearing several times.
        foreach (var spawner in new SharedFileSpawner?[] { NetworkImageSpawner.Instance, NetworkModelSpawner.Instance })
        {
            _listening.To(spawner?.Refused, TabletNotice.ShowRefusal);
            _listening.To(spawner?.Arrived, TabletNotice.ShowArrival);
        }
    }

    protected override void OnDestroyed() => _listening.End();

    private void OpenImage(FileData file)
    {
        var url = file.GetImagePreviewUrl();
        Log.Info($"🖼️ Spawning image in world: {file.name}");
        // Checked before a place is sought, so a file without an address ends here with a notice.
        if (string.IsNullOrEmpty(url))
        {
            Log.Error($"❌ No downloadable image URL for file: {file.name}");
            TabletNotice.ShowTrouble(MediaErrors.NotFetched);
            return;
        }
        var spawner = NetworkImageSpawner.Instance;
        if (spawner == null) Log.Error("❌ NetworkImageSpawner not found! Make sure it's in the scene.");
        var place = spawnPoint?.Place(spawner);
        spawner?.SpawnImage(url, file.name, place);
        TabletNotice.ShowSpawned(spawner, place, "Loading the picture…");
    }

    private void OpenVideo(FileData file)
    {
        // A demo file holds only a bare file name, which must be resolved to a playable address.
        // Other files have a download address.
        var url = TabletFileManagerUI.IsLocalDemoFile(file) ? TabletFileManagerUI.ResolveLocalPlaybackUrl(file) : file.GetDownloadUrl();
        Log.Info($"🎥 Opening video: {url}");
        if (videoPlayerUI == null) Log.Error("❌ TabletVideoPlayerUI not assigned!");
        videoPlayerUI?.SceneObject.ActiveSelf = true;
        videoPlayerUI?.OpenVideo(url, file.name);
    }

    private void OpenPDF(FileData file)
    {
        Log.Info($"📄 Opening PDF: {file.url}");
        if (pdfPlayerUI == null) Log.Error("❌ TabletPdfPlayerUI not assigned!");
        // Has to come before opening: the PDF player starts no download while it is inactive.
        pdfPlayerUI?.SceneObject.ActiveSelf = true;
        // OpenLocalPdf resolves the bare file name itself, so unlike the video's it is passed on
        // as it is.
        if (TabletFileManagerUI.IsLocalDemoFile(file)) pdfPlayerUI?.OpenLocalPdf(file.url, file.name);
        else pdfPlayerUI?.OpenPdf(file.GetDownloadUrl(), file.name);
    }

    private void Open3DModel(FileData file)
    {
        Log.Info($"🎨 Spawning 3D model in world: {file.name}");
        Log.Info("💡 Note: If you already have a model spawned, it will be automatically replaced with this one.");
        var spawner = NetworkModelSpawner.Instance;
        if (spawner == null) Log.Error("❌ NetworkModelSpawner not found! Make sure it's in the scene.");
        // Models use their own spawn point if one is assigned, else the common one. Without a
        // spawner there is no place, and the turn below is skipped.
        var place = spawner == null ? null : (modelSpawnPoint ?? spawnPoint)?.Place(spawner, spawner.OwnModel);
        // As a picture stands there, a model would show its back.
        place?.WorldRotation *= Rotation.FromAngles(0, 180, 0);
        // The extension is passed separately because it may come from the name and not from the
        // address.
        spawner?.SpawnModel(file.GetDownloadUrl(), file.name, ModelExtensionOf(file), place);
        TabletNotice.ShowSpawned(spawner, place, "Loading the model…");
    }
}
