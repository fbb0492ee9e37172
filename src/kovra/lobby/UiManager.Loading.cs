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
    public Label? txtTitleLoading;

    /// <summary>The percentage.</summary>
    public Label? txtLoading;

    [NotInScenes] public AddressableSceneLoader? ActiveLoader => AddressableSceneLoader.Instance ?? addressableSceneLoader.OrNone();

    /// <summary>Without a thumbnail the picture of last time stays.</summary>
    public void ShowAddressableLoading(string address, Image? thumbnail)
    {
        txtTitleLoading?.Text = Path.GetFileNameWithoutExtension(address.Replace('\\', '/'));
        if (thumbnail.Exists()) contentLoading?.Picture = thumbnail.Picture;
        panelLoading?.ActiveSelf = true;
        UpdateLoadingProgress(0);
    }

    public void UpdateLoadingProgress(float progress)
    {
        progress = Math.Clamp(progress, 0, 1);
        fillBarLoading?.FillAmount = progress;
        txtLoading?.Text = $"{(int)MathF.Round(progress * 100)}%";
    }
}
