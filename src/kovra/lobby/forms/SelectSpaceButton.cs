/*
 * Shows one room template as a row and passes clicks on it to the forms. Setup fills the labels
 * and starts the download of the picture. A click goes out through an event kept by a service of
 * the current World; a TemplatePickerForm listens to it while enabled, and then marks its rows
 * through SetSelected. Setup must come before that marking, which reads the id from GetRoomData.
 */
using Kovra.API;
using Kovra.API.Models;
using Kovra.Engine;

/// <summary>A room template with its description, for forms that have no <see cref="AssetBundleListItem"/> rows.</summary>
public sealed class SelectSpaceButton : Behaviour
{
    /// <summary>What is shorter than "/a.png" is a placeholder of the backend.</summary>
    private const int ShortestImageUrl = 6;

    public Label? roomNameText;
    public Label? roomDescriptionText;
    public Label? roomMaxPersonText;
    public TextureImage? roomImage;
    public Picture? defaultIcon;
    public Button? selectButton;
    public SceneObject? selectedIndicator;

    /// <summary>Of the image on the row's own object.</summary>
    public Color normalColor = Color.White;
    public Color selectedColor = new(0.7f, 0.9f, 1, 1);

    /// <summary>
    /// Null until Setup, and a click does nothing until then.
    /// </summary>
    private AssetBundleRoom? _roomData;

    /// <summary>Any row was clicked; every form that is shown listens.</summary>
    public static SceneEvent<AssetBundleRoom> OnTemplateRoomSelected => World.Current.Service<Events>().OnTemplateRoomSelected;

    /// <summary>
    /// "a.png" has five characters and gives null, while "/a.png" has six and is passed on to be
    /// normalized.
    /// </summary>
    public static string? ResolveRoomImageUrl(AssetBundleRoom? room) =>
        room?.img is { Length: >= ShortestImageUrl } url ? MediaUrlUtility.NormalizeMediaUrl(url) : null;

    public AssetBundleRoom? GetRoomData() => _roomData;

    public void Setup(AssetBundleRoom room)
    {
        _roomData = room;
        roomNameText?.Text = Texts.Of(room.name ?? "");
        roomDescriptionText?.Text = room.description ?? "";
        roomMaxPersonText?.Text = Texts.Of("Max: {0}", room.maxPerson);
        selectButton?.Interactable = room.IsUiActive;
        HandleImageDownload(room);
    }

    public void OnClicked()
    {
        // Checked here too, since this method is public and can be called without the button.
        if (_roomData is { IsUiActive: true } room) OnTemplateRoomSelected.Invoke(room);
    }

    public void SetSelected(bool selected)
    {
        selectedIndicator?.ActiveSelf = selected;
        Find<Image>()?.Color = selected ? selectedColor : normalColor;
    }

    protected override void OnCreated()
    {
        selectButton?.Clicked.AddListener(OnClicked);
        SetSelected(false);
    }

    protected override void OnDestroyed() => selectButton?.Clicked.RemoveListener(OnClicked);

    private void HandleImageDownload(AssetBundleRoom room)
    {
        // A row without an image needs no download.
        if (roomImage is not { } image) return;
        (image.Enabled, image.Texture) = (true, defaultIcon);
        if (ResolveRoomImageUrl(room) is not { } url)
        {
            Log.Warning($"[SelectSpaceButton] No image URL for Room {room.id}; using default icon.");
            return;
        }
        Log.Info($"[SelectSpaceButton] Downloading image for Room {room.id} with URL: {url}");
        KovraApiManager.Instance.DownloadImage(url, picture =>
        {
            // The row may be gone, or Setup may have given it another room meanwhile; a late
            // picture must not replace the newer one.
            if (IsDestroyed || _roomData?.id != room.id) return;
            image.Texture = picture ?? defaultIcon;
            // With neither a picture nor a default icon the image is turned off, rather than drawn
            // without a texture.
            image.Enabled = image.Texture != null;
            if (picture != null) Log.Info($"[SelectSpaceButton] Image set for Room {room.id}");
            else Log.Warning($"[SelectSpaceButton] Image download failed for Room {room.id}");
        });
    }

    private sealed class Events
    {
        public readonly SceneEvent<AssetBundleRoom> OnTemplateRoomSelected = new();
    }
}
