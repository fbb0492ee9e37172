using Kovra.API.Models;
using Kovra.Engine;

/// <summary>An avatar of the catalogue, to be chosen with a click.</summary>
public sealed class AvatarListItem() : GrowingRow(animationSpeed: 10)
{
    public Button? button;
    public Image? selectionHighlight;
    public Image? thumbnailImage;
    public SceneObject? loadingIndicator;
    public Label? nameText;

    /// <summary>A sign beside the highlight, for those who do not tell its colour from the ground.</summary>
    public SceneObject? selectedIndicator;

    private Action<int, AvatarListItem>? _onSelected;

    /// <summary>0 for a row without an entry.</summary>
    [NotInScenes] public int AvatarId { get; private set; }
    [NotInScenes] public AvatarUrlEntry? Entry { get; set; }

    public void Setup(AvatarUrlEntry? entry, Action<int, AvatarListItem>? onSelected)
    {
        (Entry, _onSelected, AvatarId) = (entry, onSelected, entry?.id ?? 0);
        nameText?.Text = entry?.name ?? "";
        button?.Clicked.RemoveAllListeners();
        button?.Clicked.AddListener(OnButtonClicked);
        SetSelected(false);
    }

    public void SetSelected(bool selected)
    {
        selectionHighlight?.Enabled = selected;
        selectedIndicator?.ActiveSelf = selected;
    }

    public void ShowLoading()
    {
        SetThumbnailSprite(null);
        loadingIndicator?.ActiveSelf = true;
    }

    public void SetThumbnailSprite(Picture? sprite)
    {
        loadingIndicator?.ActiveSelf = false;
        thumbnailImage?.Picture = sprite;
        thumbnailImage?.Enabled = sprite != null;
    }

    /// <summary>Shows the entry's picture, which a function gets from its address.</summary>
    public async Task LoadThumbnailAsync(Func<string, Task<Picture?>>? loadSprite)
    {
        var entry = Entry;
        if (entry?.ImageUrl is not { } url || loadSprite == null)
        {
            SetThumbnailSprite(null);
            return;
        }
        ShowLoading();
        var sprite = await loadSprite(url);
        // A fixed row may show somebody else by now.
        if (this.Exists() && Entry == entry) SetThumbnailSprite(sprite);
    }

    public void OnButtonClicked()
    {
        if (AvatarId <= 0) Log.Warning("[AvatarListItem] Invalid avatar id on button click.");
        else _onSelected?.Invoke(AvatarId, this);
    }
}
