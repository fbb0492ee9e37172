using Kovra.Engine;

/// <summary>
/// The panels of the lobby, of which one is shown at a time. What belongs to a single panel is in the part of this class
/// that lies in the folder of its subject.
/// </summary>
public sealed partial class UiManager : Behaviour
{
    public List<SceneObject?> panels = [];
    public Label? txtAppVersion;

    /// <summary>Looked up by name where the scene leaves them out.</summary>
    public SceneObject? backButton, settingsButton, exitButton;

    /// <summary>None outside the lobby.</summary>
    public static UiManager? Instance => SceneSingleton.Get<UiManager>();

    /// <summary>The first of this name in the active scene, depth first, shown or not.</summary>
    public static SceneObject? FindLobbyUiObject(string objectName) =>
        World.Current.Scenes.Active.Roots.SelectMany(TreeOf).FirstOrDefault(thing => thing.Name == objectName);

    /// <summary>Wiring a button again leaves it with one copy of the handler.</summary>
    public static void WirePanelButton(string panelName, string buttonName, Action? handler)
    {
        if (handler == null) return;
        var button = FindLobbyUiObject(panelName)?.FindAllInChildren<Button>(alsoInactive: true).Find(one => one.Name == buttonName);
        button?.Clicked.RemoveListener(handler);
        button?.Clicked.AddListener(handler);
    }

    public void ShowPanel(string panelName)
    {
        if (panels.Count == 0)
        {
            Log.Warning($"[UiManager] Cannot show '{panelName}' — panels list is empty.");
            return;
        }
        foreach (var panel in panels) panel?.ActiveSelf = false;
        if (FindPanel(panelName) is { } wanted) wanted.ActiveSelf = true;
        else Log.Warning($"Panel with name '{panelName}' not found.");
    }

    public void RefreshAppVersionText() => txtAppVersion?.Text = $"v{ProgramStart.Version}";

    public void RegisterNavigationButtons() => NavigationManager.Instance?.RegisterNavigationButtons(
        backButton.OrNone() ?? FindLobbyUiObject("Back_Button"),
        settingsButton.OrNone() ?? FindLobbyUiObject("Settings"),
        exitButton.OrNone() ?? FindLobbyUiObject("Exit"));

    public void OnBackButtonClicked() => NavigationManager.Instance?.GoBack();

    public void OnDashboardToSettingsClicked() => NavigationManager.Instance?.NavigateTo(NavigationManager.SettingsPanel, true);

    protected override void OnCreated() => SceneSingleton.Register(this);

    protected override void OnEnabled()
    {
        SubscribeAddressableEvents();
        SelectMeetingButton.OnMeetingSelectedEvent.AddListener(JoinListedMeeting);
    }

    protected override void OnDisabled()
    {
        UnsubscribeAddressableEvents();
        SelectMeetingButton.OnMeetingSelectedEvent.RemoveListener(JoinListedMeeting);
    }

    protected override void OnStarted()
    {
        ActiveLoader?.EnsureInitialized();
        RefreshAppVersionText();
        RegisterNavigationButtons();
        NoteFirstPanel();
        ResolveSmsVerificationInput();
        WireSmsVerificationButtons();
        WirePanelButton("JoinMeeting_Panel", "Button_CreateMeeting", OpenCreateMeetingPanel);
        selectAvatarButton?.Interactable = false;
    }

    protected override void Tick() => HandleAuthTabNavigation();

    /// <summary>Nobody navigates to the panel that the scene begins with. Unnoted, the settings would have no way back.</summary>
    private void NoteFirstPanel()
    {
        if (NavigationManager.Instance is not { CurrentPanel: null } navigation) return;
        if (panels.Find(panel => panel is { ActiveSelf: true }) is { } first) navigation.SetCurrentPanel(first.Name);
    }

    private SceneObject? FindPanel(string panelName) => panels.Find(panel => panel?.Name == panelName);

    private static IEnumerable<SceneObject> TreeOf(SceneObject thing) =>
        thing.Transform.Children.SelectMany(child => TreeOf(child.SceneObject)).Prepend(thing);
}
