using Kovra.Engine;

// The choice of an avatar.
public sealed partial class UiManager
{
    public string avatarPanelName = "AvatartSelection_Panel";
    public Button? selectAvatarButton;

    public void OpenAvatarPanel() => NavigationManager.Instance?.NavigateTo(avatarPanelName, true);

    /// <summary>The first choice of an avatar, from which there is no way back.</summary>
    public Task OpenAvatarPanelForOnboardingAsync()
    {
        NavigationManager.Instance?.NavigateTo(avatarPanelName, false);
        return Task.CompletedTask;
    }
}
