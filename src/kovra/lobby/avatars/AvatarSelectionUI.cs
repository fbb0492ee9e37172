/*
 * Lets the user pick an avatar by clicking one of a fixed row of buttons and then confirming.
 * OnStarted wires the buttons, OnAvatarClicked stores the index, and UpdateUI derives colours,
 * models and the confirm button from it. ConfirmSelection sends that index to the server as the
 * avatar id, records it in the session, and raises OnSelectionComplete once the model is prepared.
 */
using Kovra.API;
using Kovra.Engine;

/// <summary>
/// A chooser with a fixed set of buttons, each with a model that is shown while it is chosen. The place of a button is the
/// number of its avatar.
/// </summary>
public sealed class AvatarSelectionUI : Behaviour
{
    private const string SAVED_AVATAR_KEY = "SelectedAvatarIndex";
    /// <summary>
    /// Below every array index, because 0 is a real choice: the first button.
    /// </summary>
    private const int Nothing = -1;

    public Button?[] avatarButtons = [];
    public SceneObject?[] avatarModels = [];
    public Button? confirmButton;
    public Color selectedColor = new(0, 1, 0, 1);
    public Color defaultColor = Color.White;

    private int _selectedAvatarIndex = Nothing;

    public SceneEvent OnSelectionComplete { get; } = new();

    public static bool HasSelectedAvatar() => World.Current.Data.Saves.Exists(SAVED_AVATAR_KEY);

    public void OnAvatarClicked(int index)
    {
        if (index < 0 || index >= avatarButtons.Length) return;
        _selectedAvatarIndex = index;
        UpdateUI();
    }

    public async void ConfirmSelection()
    {
        // Copied before the first await, so that a click during saving moves the highlight but
        // does not change which avatar the later steps use.
        var avatarId = _selectedAvatarIndex;
        if (avatarId == Nothing) return;
        var (success, _) = await KovraApiManager.Instance.SetSelectedAvatarAsync(avatarId);
        if (!success) return;
        var glbUrl = ServerAvatarCatalog.GetGlbUrl(avatarId);
        ClientSessionManager.SetSelectedAvatar(avatarId, glbUrl);
        // Without an address the download is skipped, and the selection still completes.
        if (!string.IsNullOrEmpty(glbUrl)) await ServerAvatarLoader.PrepareCachedGlbAsync(avatarId, glbUrl);
        Log.Info($"[AvatarSelectionUI] Avatar {avatarId} selected and saved on server.");
        OnSelectionComplete.Invoke();
    }

    protected override void OnStarted()
    {
        // Each pass has its own index variable, so each handler keeps the number of its own
        // button.
        foreach (var (index, button) in avatarButtons.Index()) button?.Clicked.AddListener(() => OnAvatarClicked(index));
        confirmButton?.Clicked.AddListener(ConfirmSelection);
        confirmButton?.Interactable = false;
        foreach (var model in avatarModels) model?.ActiveSelf = false;
    }

    private void UpdateUI()
    {
        foreach (var (index, button) in avatarButtons.Index())
            button?.Find<Image>()?.Color = index == _selectedAvatarIndex ? selectedColor : defaultColor;
        // Buttons and models are paired by position. With four buttons and three models, choosing
        // index 3 hides all the models.
        foreach (var (index, model) in avatarModels.Index()) model?.ActiveSelf = index == _selectedAvatarIndex;
        confirmButton?.Interactable = _selectedAvatarIndex != Nothing;
    }
}
