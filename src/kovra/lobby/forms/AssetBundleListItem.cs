/*
 * Shows one room template as a row with name, category, picture and lock sign, building on
 * PictureRow for clicking and selection. Setup puts a row into its starting state, with no picture
 * and not selected, so a caller supplies the picture and selection afterwards.
 */
using Kovra.Engine;

/// <summary>A room template in the forms for a new space or meeting.</summary>
public sealed class AssetBundleListItem : PictureRow
{
    public Image? bundleImage;

    /// <summary>Without them, the labels named "Header" and "SubHeader".</summary>
    public Label? bundleNameText;
    public Label? bundleCategoryText;
    public SceneObject? lockedIndicator;

    [NotInScenes] public int RoomId { get; private set; }

    protected override Image? PictureImage => bundleImage;

    /// <summary>
    /// The short form: no category, clickable and not locked.
    /// </summary>
    public void Setup(string? bundleName, Action? onClick, int roomId) => Setup(bundleName, "", onClick, roomId, true, false);

    public void Setup(string? bundleName, string? category, Action? onClick, int roomId, bool interactable, bool locked)
    {
        RoomId = roomId;
        // Done here as well as in OnCreated, so the texts below do not depend on which runs first.
        // Labels that are already set are kept.
        ResolveLabelReferences();
        bundleNameText?.Text = bundleName ?? "";
        bundleCategoryText?.Text = category ?? "";
        SetLocked(locked);
        SetClickAction(onClick, interactable);
        ShowPlaceholder();
        SetSelected(false);
    }

    public void ShowPlaceholder() => SetSprite(null);

    public void SetLocked(bool locked) => lockedIndicator?.ActiveSelf = locked;

    protected override void OnCreated()
    {
        base.OnCreated();
        ResolveLabelReferences();
    }

    protected override void RecordOn(AddressableSceneLoader loader) => loader.currentAssetBundleItem = this;

    private void ResolveLabelReferences()
    {
        bundleNameText ??= FindLabel("Header");
        bundleCategoryText ??= FindLabel("SubHeader");
    }

    /// <summary>
    /// Takes the first match, hidden labels included. Without one the field stays null and its text
    /// is simply not shown.
    /// </summary>
    private Label? FindLabel(string name) => SceneObject.FindAllInChildren<Label>(alsoInactive: true).Find(label => label.Name == name);
}
