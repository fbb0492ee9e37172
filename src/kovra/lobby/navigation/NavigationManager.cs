/*
 * Moves the lobby from panel to panel and keeps the history for going back. NavigateTo and GoBack
 * change the stack first and then call Show, which records the panel, lets UiManager display it
 * and updates the buttons. The buttons are scene objects found by name, so they are looked up and
 * wired again when a lobby scene loads. Code that waits for an answer can use WatchPanel to learn
 * whether the user has moved on meanwhile.
 */
using Kovra.API;
using Kovra.Engine;

/// <summary>Knows which panel of the lobby is shown and which ones lie behind it, and offers the buttons that fit.</summary>
public sealed class NavigationManager : Behaviour
{
    public const string AuthPanel = "AuthPanel", DashboardPanel = "Dashboard_Panel", SettingsPanel = "Settings_Panel";

    public string lobbySceneName = "Lobby_Windows";
    public string backButtonName = "Back_Button";
    public string settingsButtonName = "Settings";
    public string exitButtonName = "Exit";
    public string logoutButtonName = "LogOut";

    /// <summary>
    /// Holds the panels behind the current one, nearest on top; the current panel itself is not in
    /// it.
    /// </summary>
    private readonly Stack<string> _navigationStack = [];
    private string? _currentPanel;
    /// <summary>
    /// Raised by each Show and never lowered, so that WatchPanel can tell a return to the same
    /// panel from having stayed there.
    /// </summary>
    private int _panelsShown;
    [InScenes] private SceneObject? _backButton, _settingsButton, _exitButton, _logoutButton;

    public static NavigationManager? Instance => SceneSingleton.Get<NavigationManager>();

    [NotInScenes] public string? CurrentPanel => _currentPanel;

    private bool IsInLobby => IsLobbyScene(SceneObject.World.Scenes.Active.Name);

    public static bool IsAuthPanel(string? panelName) => AuthPanel.Equals(panelName, StringComparison.OrdinalIgnoreCase);
    public static bool IsDashboardPanel(string? panelName) => DashboardPanel.Equals(panelName, StringComparison.OrdinalIgnoreCase);
    public static bool IsSettingsPanel(string? panelName) => SettingsPanel.Equals(panelName, StringComparison.OrdinalIgnoreCase);

    /// <summary>Any scene with "Lobby" in its name is one.</summary>
    public bool IsLobbyScene(string sceneName) => sceneName != ""
        && (sceneName.Equals(lobbySceneName, StringComparison.OrdinalIgnoreCase)
            || sceneName.Contains("Lobby", StringComparison.OrdinalIgnoreCase));

    // ---- from panel to panel ----

    public bool CanGoBack() => _navigationStack.Count > 0;

    /// <summary>
    /// With addToStack the panel being left is pushed, not the new one. From the dashboard to the
    /// settings, the stack gains the dashboard, and GoBack pops and shows it.
    /// </summary>
    public void NavigateTo(string panelName, bool addToStack)
    {
        if (!IsInLobby)
        {
            Log.Warning($"[NavigationManager] Ignoring NavigateTo('{panelName}') — not in lobby scene.");
            return;
        }
        if (addToStack && !string.IsNullOrEmpty(_currentPanel)) _navigationStack.Push(_currentPanel);
        Show(panelName);
    }

    public void GoBack()
    {
        if (!IsInLobby) return;
        // Show is called directly, so the panel being left is not pushed and going back twice
        // leads two steps back.
        if (_navigationStack.TryPop(out var panelName)) Show(panelName);
        else Log.Warning("No previous panel in navigation stack");
    }

    /// <summary>
    /// For a step that waits for the backend before it leads on: the answer is false once the user has gone elsewhere or signed out.
    /// </summary>
    public static Func<bool> WatchPanel()
    {
        // Compares the count and not the name: if it was 5, leaving and coming back makes it 7 and
        // the answer is false. Another manager instance also makes it false. Without any manager
        // both values are null, and the answer stays true until one appears.
        var (navigation, shown) = (Instance, Instance?._panelsShown);
        return () => Instance == navigation && navigation?._panelsShown == shown;
    }

    public void ClearStack()
    {
        _navigationStack.Clear();
        UpdateButtons();
    }

    /// <summary>Takes note of a panel that somebody else has shown.</summary>
    public void SetCurrentPanel(string panelName)
    {
        // Neither the stack nor the count changes, so watches from WatchPanel stay valid.
        _currentPanel = panelName;
        UpdateButtons();
    }

    public void Logout()
    {
        KovraApiManager.Instance.Logout();
        // Cleared before the sign-in panel is shown, so that "Back" cannot lead to a panel of the
        // user who has signed out. For the same reason, NavigateTo gets false below.
        ClearStack();
        if (UiManager.Instance is { } screens)
        {
            screens.ForgetUser();
            screens.authCanvasGroup?.Interactable = true;
        }
        NavigateTo(AuthPanel, false);
    }

    public void ExitApplication() => SceneObject.World.MainLoop.Quit();

    // ---- the buttons ----

    public bool ShouldShowSettingsButton() => !IsSettingsPanel(_currentPanel);

    /// <summary>
    /// Having no panel yet counts as a place to exit from.
    /// </summary>
    public bool ShouldShowExitButton() =>
        string.IsNullOrEmpty(_currentPanel) || IsAuthPanel(_currentPanel) || IsDashboardPanel(_currentPanel);

    public void RegisterNavigationButtons(SceneObject? back, SceneObject? settings, SceneObject? exit)
    {
        // A missing argument keeps the button already held; whatever is still missing afterwards
        // is looked up by name.
        _backButton = back.OrNone() ?? _backButton;
        _settingsButton = settings.OrNone() ?? _settingsButton;
        _exitButton = exit.OrNone() ?? _exitButton;
        RebindNavigationButtons(missingOnly: true);
    }

    public void RebindNavigationButtons(bool missingOnly)
    {
        Rebind(ref _backButton, backButtonName);
        Rebind(ref _settingsButton, settingsButtonName);
        Rebind(ref _exitButton, exitButtonName);
        Rebind(ref _logoutButton, logoutButtonName);
        WireButtonClickHandlers();
        UpdateButtons();

        void Rebind(ref SceneObject? button, string name)
        {
            // Exists also catches a button that was destroyed with its scene. When missingOnly is
            // false, the old reference is replaced even if nothing is found.
            if (!missingOnly || !button.Exists()) button = FindInActiveScene(name);
        }
    }

    protected override void OnCreated() => SceneSingleton.Register(this);
    protected override void OnEnabled() => SceneObject.World.Scenes.SceneLoaded += OnSceneLoaded;
    protected override void OnDisabled() => SceneObject.World.Scenes.SceneLoaded -= OnSceneLoaded;

    private void OnSceneLoaded(Scene scene, SceneLoadMode mode)
    {
        // The references may point to buttons of an earlier scene, so all of them are looked up
        // anew.
        if (IsLobbyScene(scene.Name)) RebindNavigationButtons(missingOnly: false);
    }

    private void Show(string panelName)
    {
        _currentPanel = panelName;
        // Counted even when UiManager is not ready, since the current panel has changed all the
        // same.
        _panelsShown++;
        NotificationManager.Instance?.HideTrouble();
        if (UiManager.Instance is { } screens) screens.ShowPanel(panelName);
        else Log.Warning($"[NavigationManager] UiManager not ready; cannot show '{panelName}'.");
        UpdateButtons();
    }

    /// <summary>The exit button is left to the scene.</summary>
    private void WireButtonClickHandlers()
    {
        WireButton(_backButton, OnBackButtonPressed);
        WireButton(_settingsButton, OnSettingsButtonPressed);
        WireButton(_logoutButton, Logout);
    }

    /// <summary>
    /// Reads the stack and the current panel, so it has to run after either one changes.
    /// </summary>
    private void UpdateButtons()
    {
        _backButton?.ActiveSelf = CanGoBack();
        _settingsButton?.ActiveSelf = ShouldShowSettingsButton();
        _exitButton?.ActiveSelf = ShouldShowExitButton();
    }

    private void OnBackButtonPressed()
    {
        // UiManager decides first what "Back" means; the plain step back is only for when there is
        // none.
        if (UiManager.Instance is { } screens) screens.OnBackButtonClicked();
        else GoBack();
    }

    private static void OnSettingsButtonPressed() => UiManager.Instance?.OnDashboardToSettingsClicked();

    private static void WireButton(SceneObject? buttonObject, Action handler)
    {
        if (buttonObject?.Find<Button>() is not { } button) return;
        // Buttons are wired again on each rebind; without this, one click would run the handler
        // several times. Listeners added by other code are lost here as well.
        button.Clicked.RemoveAllListeners();
        button.Clicked.AddListener(handler);
    }

    /// <summary>
    /// An empty name turns the lookup off, and the wiring then passes over that button.
    /// </summary>
    private static SceneObject? FindInActiveScene(string objectName) => objectName == "" ? null : UiManager.FindLobbyUiObject(objectName);
}
