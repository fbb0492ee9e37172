/*
 * Keeps the name of the lobby panel that is shown and a stack of names to return to, and leaves
 * the switching itself to UiManager. NavigateTo and GoBack both end in Show, which notes the name
 * and then asks UiManager for the panel. Outside a lobby scene both change nothing.
 */
using Kovra.API;
using Kovra.Engine;

/// <summary>Knows which panel of the lobby is shown and which ones lie behind it.</summary>
public sealed class NavigationManager : Behaviour
{
    private static NavigationManager? _instance;

    private readonly Stack<string> _navigationStack = [];
    private string? _currentPanel;

    public string lobbySceneName = "Lobby_Windows";

    public static NavigationManager? Instance => _instance.OrNone();

    [NotInScenes] public string? CurrentPanel => _currentPanel;

    public bool CanGoBack() => _navigationStack.Count > 0;

    public void NavigateTo(string panelName, bool addToStack)
    {
        if (!IsLobbyScene(SceneObject.World.Scenes.Active.Name))
        {
            Log.Warning($"[NavigationManager] Ignoring NavigateTo('{panelName}') — not in lobby scene.");
            return;
        }
        // From A, NavigateTo("B", true) pushes A, and GoBack pops it without pushing B. With false
        // the stack stays as it is, so going back later skips the panel just left.
        if (addToStack && _currentPanel != null) _navigationStack.Push(_currentPanel);
        Show(panelName);
    }

    public void GoBack()
    {
        if (!IsLobbyScene(SceneObject.World.Scenes.Active.Name)) return;
        if (_navigationStack.TryPop(out var panelName)) Show(panelName);
        else Log.Warning("No previous panel in navigation stack");
    }

    public void ClearStack() => _navigationStack.Clear();

    public void Logout()
    {
        KovraApiManager.Instance.Logout();
        // Emptied before the move to the sign-in panel, which is itself not stacked, so GoBack
        // cannot lead to a panel of the former user.
        ClearStack();
        if (UiManager.Instance is { } screens)
        {
            screens.ResetLoginInputFields();
            screens.ResetRegisterInputFields();
            screens.authCanvasGroup?.Interactable = true;
        }
        NavigateTo("AuthPanel", false);
    }

    /// <summary>Any scene with "Lobby" in its name is one.</summary>
    public bool IsLobbyScene(string sceneName) =>
        sceneName != "" && (sceneName.Equals(lobbySceneName, StringComparison.OrdinalIgnoreCase) || sceneName.Contains("Lobby", StringComparison.OrdinalIgnoreCase));

    protected override void OnCreated() => SceneSingleton.Register(ref _instance, this);

    private void Show(string panelName)
    {
        // Noted even when UiManager is missing, so CurrentPanel can name a panel that is not on
        // the screen.
        _currentPanel = panelName;
        if (UiManager.Instance is { } screens) screens.ShowPanel(panelName);
        else Log.Warning($"[NavigationManager] UiManager not ready; cannot show '{panelName}'.");
    }
}
