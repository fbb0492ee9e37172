/*
 * Shows one settings page at a time and links its controls to ClientSessionManager, which holds
 * the values. OnStarted registers the tabs, fills the lists, binds the controls and lets the audio
 * and admin helpers bind theirs; only then is the flag set that lets RefreshSettingsFromSession
 * work. A control writes to the store through its Set method, and SettingsChanged brings changes
 * back to the controls while the app is enabled. Server results for the admin page are passed on
 * to TabletAdminPanel.
 */
using Kovra.Engine;
using Store = ClientSessionManager;

namespace Kovra.UI;

/// <summary>
/// The tablet's settings, in six tabs. It keeps the tabs and the video settings itself; the audio devices, the status lines and
/// the admin's buttons each have a class of their own.
/// </summary>
public sealed class TabletSettingsApp : Behaviour
{
    private const float LoudestVolume = 2;

    public Button? audioButton, videoButton, adminButton, statusButton, helpButton, aboutButton;
    public SceneObject? audioPanel, videoPanel, adminPanel, statusPanel, helpPanel, aboutPanel;
    public Button? backButton;
    public Color activeButtonColor = new(0.5f, 0.8f, 1, 1), inactiveButtonColor = new(1, 1, 1, 1);

    public Slider? volumeSlider;
    public Dropdown? microphoneDropdown, outputDeviceDropdown;
    public Button? refreshDevicesButton;

    public Dropdown? qualityDropdown, fpsDropdown;
    public Toggle? fullScreenToggle, vsyncToggle;
    public Label? vsyncStatusText;
    /// <summary>
    /// SetFrameRate takes the dropdown's index as a place in this list, while the refresh sets the
    /// dropdown from the store's GetFrameRateOptionIndex. Both must therefore keep the same order.
    /// </summary>
    public int[] availableFrameRates = Store.FrameRateOptions;

    public Label? fpsText, pingText, userCountText, allocMemoryText, storageUsedText, versionText;

    /// <summary>Shown when the network manager names no limit.</summary>
    public int maxUsers = 30;

    /// <summary>Seconds between two readings of the frame rate, and of the other status lines.</summary>
    public float updateInterval = 0.5f, statusUpdateInterval = 1;

    public Button? lockAllObjectsButton, deleteAllObjectsButton, gatherPlayersButton, resetRoomButton;
    public Label? adminStatusText, lockButtonText;

    /// <summary>
    /// Shared with the audio and admin helpers, so the one End in OnDestroyed releases their
    /// controls as well.
    /// </summary>
    private readonly Listening _controls = new();
    private readonly List<Tab> _tabs = [];
    private readonly TabletAudioDevices _devices;
    private readonly TabletStatusLines _status;
    private readonly TabletAdminPanel _admin;
    /// <summary>
    /// Null until a tab has been shown. It is kept while the app is hidden, so OnEnabled comes back
    /// to the same page.
    /// </summary>
    private Button? currentActiveButton;
    /// <summary>
    /// False until OnStarted has filled the lists and ranges; a refresh before that leaves the
    /// controls alone.
    /// </summary>
    private bool settingsInitialized;

    public TabletSettingsApp()
    {
        // The buttons and labels are still unset at this point, so the helpers may read them only
        // later, as SetUp does.
        _devices = new TabletAudioDevices(this);
        _status = new TabletStatusLines(this);
        _admin = new TabletAdminPanel(this);
    }

    /// <summary>
    /// Each number is the place in the output dropdown less one, because entry 0 there is the
    /// system's choice: index 2 becomes 1, Earpiece.
    /// </summary>
    public enum AndroidAudioOutput { Speaker = 0, Earpiece = 1, Bluetooth = 2 }

    /// <summary>
    /// Words and Sign may be missing; the tab then works without recolouring them.
    /// </summary>
    private sealed record Tab(Button Button, SceneObject Panel, Label? Words, Image? Sign);

    /// <summary>That of the own tablet; the tablets of others have no pages.</summary>
    public static TabletSettingsApp? Instance => SceneSingleton.Get<TabletSettingsApp>();

    // ---- tabs ----

    public void ShowPanel(Button? button)
    {
        // A null or unregistered button changes nothing. OnEnabled relies on this before the first
        // tab is shown, as does a button that AddTab left out for want of a panel.
        if (!_tabs.Exists(tab => tab.Button == button)) return;
        currentActiveButton = button;
        foreach (var tab in _tabs)
        {
            var color = tab.Button == button ? activeButtonColor : inactiveButtonColor;
            tab.Panel.ActiveSelf = tab.Button == button;
            tab.Words?.Color = color;
            tab.Sign?.Color = color;
        }
        // The page is brought up to date as it opens, since the status lines are not read while
        // their panel is hidden.
        if (button == adminButton) _admin.Refresh();
        else if (button == statusButton) _status.Refresh();
        else RefreshSettingsFromSession();
    }

    public void OnBackButtonClicked()
    {
        // The navigation above this app comes first, then any in the scene. If there is none, the
        // app hides itself so that the button still closes it.
        if ((SceneObject.FindInParents<TabletNavigationManager>() ?? Search.First<TabletNavigationManager>()) is { } navigation)
        {
            navigation.GoHome();
            return;
        }
        Log.Warning("TabletNavigationManager not found!");
        SceneObject.ActiveSelf = false;
    }

    // ---- settings ----

    public void SetQuality(int index) => Store.QualityLevel = index;

    public void SetVolume(float volume) => Store.MasterVolume = volume;

    public void SetFullScreen(bool isOn) => Store.FullScreen = isOn;

    public void SetFrameRate(int index)
    {
        // An index outside the list is ignored and the stored rate stays.
        if (index >= 0 && index < availableFrameRates.Length) Store.TargetFrameRate = availableFrameRates[index];
    }

    public void SetVSync(bool isOn)
    {
        Store.VSync = isOn;
        // With VSync off, the rate chosen in the dropdown is stored again. Without a dropdown the
        // first rate of the list is taken.
        if (!isOn) SetFrameRate(fpsDropdown?.Value ?? 0);
    }

    public void RefreshAudioDevices() => _devices.Refresh();

    /// <summary>The controls are set quietly, so nothing is written back.</summary>
    public void RefreshSettingsFromSession()
    {
        if (!settingsInitialized) return;
        qualityDropdown?.SetQuietly(Store.QualityLevel);
        volumeSlider?.SetQuietly(Store.MasterVolume);
        fpsDropdown?.SetQuietly(Store.GetFrameRateOptionIndex(Store.TargetFrameRate));
        fullScreenToggle?.SetQuietly(Store.FullScreen);
        vsyncToggle?.SetQuietly(Store.VSync);
        vsyncStatusText?.Text = Texts.Of(Store.VSync ? "VSync: ON" : "VSync: OFF");
        vsyncStatusText?.Color = Store.VSync ? activeButtonColor : inactiveButtonColor;
        _devices.ShowStored();
    }

    // ---- administration ----

    public void RefreshAdminAccess() => _admin.RefreshAccess();

    public void SetGatherTeleportInProgress(bool inProgress) => _admin.SetGatherTeleportInProgress(inProgress);

    /// <summary>
    /// Replaces the state that the lock button showed ahead of the server's answer.
    /// </summary>
    public void OnServerLockChanged(bool locked) => _admin.ShowLockResult(locked);

    public void OnServerDeleteComplete(int count) =>
        _admin.UpdateAdminStatusText("Deleted {0} grabbable object(s) across all clients.", count);

    public void OnServerResetComplete(int objectCount) =>
        _admin.UpdateAdminStatusText("Room reset complete ({0} object(s) restored).", objectCount);

    public void OnServerGatherTeleportUpdate(int teleported, int total, bool finished, string? message) =>
        _admin.ShowGatherProgress(teleported, total, finished, message);

    // ---- from the first frame to the last ----

    protected override void OnCreated() => SceneSingleton.TryRegister(this);

    protected override void OnStarted()
    {
        AddTab(audioButton, audioPanel);
        AddTab(videoButton, videoPanel);
        AddTab(adminButton, adminPanel);
        AddTab(statusButton, statusPanel);
        AddTab(helpButton, helpPanel);
        AddTab(aboutButton, aboutPanel);

        // Options and range are set before the handlers are bound, so whatever this does to the
        // controls is not written to the store.
        qualityDropdown?.Options = [.. Store.GetQualityLevelNames().Select(name => Texts.Of(name))];
        fpsDropdown?.Options = [.. availableFrameRates.Select(rate => $"{rate} FPS")];
        volumeSlider?.Min = 0;
        volumeSlider?.Max = LoudestVolume;
        versionText?.Text = Texts.Of("Version {0}", ProgramStart.Version);
        _controls.To(qualityDropdown?.ValueChanged, SetQuality);
        _controls.To(volumeSlider?.ValueChanged, SetVolume);
        _controls.To(fpsDropdown?.ValueChanged, SetFrameRate);
        _controls.To(fullScreenToggle?.ValueChanged, SetFullScreen);
        _controls.To(vsyncToggle?.ValueChanged, SetVSync);
        _controls.To(backButton?.Clicked, OnBackButtonClicked);
        _controls.To(refreshDevicesButton?.Clicked, RefreshAudioDevices);
        _devices.SetUp(_controls);
        _admin.SetUp(_controls);

        Store.ApplyAllSettings();
        // Has to be set before the next call, which would otherwise return at once.
        settingsInitialized = true;
        RefreshSettingsFromSession();
        // AddTab has hidden each registered panel, so without an audio tab none is open until a
        // button is pressed.
        ShowPanel(audioButton);
    }

    protected override void OnEnabled()
    {
        Store.SettingsChanged.AddListener(RefreshSettingsFromSession);
        // Catches up on changes made while the app was disabled and not listening.
        RefreshSettingsFromSession();
        ShowPanel(currentActiveButton);
    }

    protected override void OnDisabled() => Store.SettingsChanged.RemoveListener(RefreshSettingsFromSession);

    protected override void OnDestroyed() => _controls.End();

    // Only while they are seen: one of the lines walks the whole data folder.
    protected override void Tick()
    {
        // Without a status panel the test also holds, so the lines are still read; only a panel
        // known to be inactive stops them.
        if (statusPanel is not { Active: false }) _status.Tick();
    }

    private void AddTab(Button? button, SceneObject? panel)
    {
        if (button == null || panel == null) return;
        // The sign is found by its place, as the button's second child, so the order of the
        // children matters. If it is missing there is only a warning, and the tab is added all the
        // same.
        var second = button.Transform.Children.ElementAtOrDefault(1);
        var sign = second?.Find<Image>();
        if (second == null) Log.Warning($"Button {button.Name} has no second child!");
        else if (sign == null) Log.Warning($"Second child of button {button.Name} has no Image component!");
        _tabs.Add(new Tab(button, panel, button.SceneObject.FindInChildren<Label>(), sign));
        _controls.To(button.Clicked, () => ShowPanel(button));
        panel.ActiveSelf = false;
    }
}
