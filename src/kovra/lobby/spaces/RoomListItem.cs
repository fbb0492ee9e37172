using Kovra.Engine;

/// <summary>A space in the lobby's list. A click chooses it; entering is up to the list.</summary>
public sealed class RoomListItem : PictureRow
{
    public Image? roomImage;
    public Label? roomNameText;
    public Button? deleteButton;

    /// <summary>A line below the name, such as the kind of room.</summary>
    public Label? detailText;

    /// <summary>Says why the row cannot be chosen.</summary>
    public SceneObject? lockedIndicator;

    private Action? _onDeleteClick;
    private bool _canDelete;
    private bool _isDeleting;

    protected override Image? PictureImage => roomImage;

    public void Setup(string? roomName, Action? onClick, bool interactable, bool canDelete = false, Action? onDeleteClick = null)
    {
        roomNameText?.Text = roomName ?? "";
        (_onDeleteClick, _canDelete) = (onDeleteClick, canDelete);
        SetClickAction(onClick, interactable);
        lockedIndicator?.ActiveSelf = !interactable;
        ShowLoading();
        SetSelected(false);
        SetDeleteBusy(false);
    }

    public void SetDeleteBusy(bool isBusy)
    {
        _isDeleting = isBusy;
        RefreshDeleteState();
    }

    public void OnDeleteClicked()
    {
        if (_canDelete && !_isDeleting) _onDeleteClick?.Invoke();
    }

    protected override void OnCreated()
    {
        base.OnCreated();
        AsksFirst.ConfirmedBy(deleteButton)?.AddListener(OnDeleteClicked);
    }

    protected override void OnDestroyed() => AsksFirst.ConfirmedBy(deleteButton)?.RemoveListener(OnDeleteClicked);

    protected override void RecordOn(AddressableSceneLoader loader) => loader.currentRoomItem = this;

    private void RefreshDeleteState()
    {
        deleteButton?.SceneObject.ActiveSelf = _canDelete;
        deleteButton?.Interactable = _canDelete && !_isDeleting;
    }
}
