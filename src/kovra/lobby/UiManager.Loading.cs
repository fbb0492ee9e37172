using Kovra.Engine;

// The loading panel, which follows the room loader.
public sealed partial class UiManager
{
    /// <summary>Serves until a loader has registered itself.</summary>
    public AddressableSceneLoader? addressableSceneLoader;

    public SceneObject? panelLoading;
    public Image? fillBarLoading;

    /// <summary>The picture of the room.</summary>
    public Image? contentLoading;

    /// <summary>The name of the space or meeting, and that of the room which it is held in.</summary>
    public Label? txtPlaceLoading, txtTitleLoading;

    /// <summary>The percentage.</summary>
    public Label? txtLoading;

    private readonly Listening _loaderEvents = new();

    [NotInScenes] public AddressableSceneLoader? ActiveLoader => AddressableSceneLoader.Instance ?? addressableSceneLoader.OrNone();

    /// <summary>Without a thumbnail the picture of last time stays.</summary>
    public void ShowAddressableLoading(string address, Image? thumbnail)
    {
        // An address is written small, the name of its room is not: "rooms/garden" is the Garden.
        var name = Path.GetFileNameWithoutExtension(address.Replace('\\', '/'));
        txtTitleLoading?.Text = Texts.Of(name == "" ? "" : char.ToUpperInvariant(name[0]) + name[1..]);
        if (thumbnail.OrNone()?.Picture is { } picture) contentLoading?.Picture = picture;
        panelLoading?.ActiveSelf = true;
        UpdateLoadingProgress(0);
    }

    public void UpdateLoadingProgress(float progress)
    {
        progress = Math.Clamp(progress, 0, 1);
        fillBarLoading?.FillAmount = progress;
        txtLoading?.Text = Texts.Of("{0}%", (int)MathF.Round(progress * 100));
    }

    private void SubscribeAddressableEvents()
    {
        UnsubscribeAddressableEvents();
        if (ActiveLoader is not { } loader) return;
        _loaderEvents.To(loader.OnDownloadStarted, ShowLoadingOfSpace);
        _loaderEvents.To(loader.OnSceneLoadStarted, ShowLoadingOfSpace);
        _loaderEvents.To(loader.OnAssetBundleDownloadStarted, ShowLoadingOfTemplate);
        _loaderEvents.To(loader.OnAssetBundleSceneLoadStarted, ShowLoadingOfTemplate);
        _loaderEvents.To(loader.OnDownloadProgress, UpdateLoadingProgress);
        _loaderEvents.To(loader.OnSceneLoadProgress, UpdateLoadingProgress);
        _loaderEvents.To(loader.OnDownloadCompleted, _ => UpdateLoadingProgress(1));
        _loaderEvents.To(loader.OnSceneLoadCompleted, _ => panelLoading?.ActiveSelf = false);
        // Not every join begins here: a row that enters by itself knows nothing of the panel, which would go on taking all clicks.
        _loaderEvents.To(loader.OnError, (_, _) => panelLoading?.ActiveSelf = false);
    }

    private void UnsubscribeAddressableEvents() => _loaderEvents.End();

    private void ShowLoadingOfSpace(string address, RoomListItem? row) => ShowAddressableLoading(address, row?.roomImage);

    private void ShowLoadingOfTemplate(string address, AssetBundleListItem? row) => ShowAddressableLoading(address, row?.bundleImage);
}
