using Kovra.Engine;

/// <summary>A row with a picture that comes later, which can be chosen with a click.</summary>
public abstract class PictureRow() : GrowingRow(animationSpeed: 8)
{
    public Button? button;
    public SceneObject? selectedIndicator;
    public SceneObject? loadingIndicator;

    /// <summary>Shown in place of a picture that is missing or still on its way.</summary>
    public Picture? defaultSp;

    protected abstract Image? PictureImage { get; }

    public void ShowLoading()
    {
        SetSprite(null);
        loadingIndicator?.ActiveSelf = true;
    }

    public void SetSprite(Picture? sprite)
    {
        loadingIndicator?.ActiveSelf = false;
        if (PictureImage is not { } image) return;
        image.Picture = sprite ?? defaultSp;
        image.Enabled = image.Picture != null;
    }

    public void SetSelected(bool selected) => selectedIndicator?.ActiveSelf = selected;

    /// <summary>The loader passes the row on with its events, so that the loading panel can show the same picture.</summary>
    protected abstract void RecordOn(AddressableSceneLoader loader);

    protected void SetClickAction(Action? onClick, bool interactable)
    {
        if (button == null) return;
        button.Clicked.RemoveAllListeners();
        button.Interactable = interactable;
        if (!interactable) return;
        button.Clicked.AddListener(() =>
        {
            if (AddressableSceneLoader.Instance is { } loader) RecordOn(loader);
            onClick?.Invoke();
        });
    }
}
