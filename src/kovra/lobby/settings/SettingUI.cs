/*
 * Offers the settings in six tabs and writes each change straight to the session. OnCreated wires
 * the tabs, fills the controls from the stored values and then adds their listeners. Each time the
 * screen is enabled it opens the general tab and reads the values again. Those later reads use the
 * ordinary setters, so the listeners can hear them.
 */
using Kovra.Engine;

/// <summary>A plainer settings screen with tabs, for a lobby that takes it in place of <see cref="SettingPanel"/>.</summary>
public sealed class SettingUI : Behaviour
{
    public Button? generalButton, displayButton, audioButton, accountButton, aboutButton, helpButton;
    public SceneObject? generalPanel, displayPanel, audioPanel, accountPanel, aboutPanel, helpPanel;

    public Dropdown? qualityDropdown, fpsDropdown;
    public Slider? volumeSlider;
    public Toggle? fullScreenToggle, vsyncToggle;
    /// <summary>
    /// The dropdown's places are indexes into this array, so it must keep its order and length once
    /// the options are made.
    /// </summary>
    public int[] availableFrameRates = [60, 72, 90, 120];

    private (Button? Button, SceneObject? Panel)[] Tabs =>
    [
        (generalButton, generalPanel), (displayButton, displayPanel), (audioButton, audioPanel),
        (accountButton, accountPanel), (aboutButton, aboutPanel), (helpButton, helpPanel),
    ];

    public void OpenPanel(SceneObject? panel)
    {
        // All panels are hidden first, so at most one stays open; null closes them all.
        foreach (var tab in Tabs) tab.Panel?.ActiveSelf = false;
        panel?.ActiveSelf = true;
    }

    /// <summary>A control that cannot show the stored value writes back what it shows: a volume above 1 becomes 1.</summary>
    public void RefreshUIState()
    {
        qualityDropdown?.Value = ClientSessionManager.QualityLevel;
        volumeSlider?.Value = ClientSessionManager.MasterVolume;
        fullScreenToggle?.IsOn = ClientSessionManager.FullScreen;
        vsyncToggle?.IsOn = ClientSessionManager.VSync;
        // A rate of 90 selects place 2 of the default rates. One that is not listed leaves the
        // dropdown as it is and the stored rate unchanged.
        if (Array.IndexOf(availableFrameRates, ClientSessionManager.TargetFrameRate) is >= 0 and var index) fpsDropdown?.Value = index;
    }

    protected override void OnCreated()
    {
        foreach (var (button, panel) in Tabs) button?.Clicked.AddListener(() => OpenPanel(panel));
        InitializeDisplaySettingsUI();
    }

    protected override void OnEnabled()
    {
        OpenPanel(generalPanel);
        RefreshUIState();
    }

    private void InitializeDisplaySettingsUI()
    {
        // Options and limits come first, since the values set afterwards have to fit them.
        qualityDropdown?.Options = [.. DrawingQuality.LevelNames];
        fpsDropdown?.Options = Array.ConvertAll(availableFrameRates, rate => $"{rate} FPS");
        fpsDropdown?.Value = 0;
        volumeSlider?.Min = 0;
        volumeSlider?.Max = 1;
        RefreshUIState();

        // Added after the first refresh, so that setting up the controls does not write to the
        // session.
        qualityDropdown?.ValueChanged.AddListener(level => ClientSessionManager.QualityLevel = level);
        fpsDropdown?.ValueChanged.AddListener(index => ClientSessionManager.TargetFrameRate = availableFrameRates[index]);
        volumeSlider?.ValueChanged.AddListener(volume => ClientSessionManager.MasterVolume = volume);
        fullScreenToggle?.ValueChanged.AddListener(isOn => ClientSessionManager.FullScreen = isOn);
        vsyncToggle?.ValueChanged.AddListener(isOn => ClientSessionManager.VSync = isOn);
    }
}
