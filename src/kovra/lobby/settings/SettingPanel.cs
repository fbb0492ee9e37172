/*
 * Connects the sliders, toggles and carousels of the settings screen to the session's stored
 * values. OnStarted sets ranges and entries, adds the listeners and only then allows
 * RefreshFromSession to fill the controls. From then on a change by the user goes through one of
 * the handlers into the session, while the session's SettingsChanged event refreshes the screen as
 * long as it is enabled. Refreshing sets controls without notifying, which keeps the two
 * directions from setting each other off.
 */
using Kovra.Engine;

/// <summary>
/// The lobby's settings. A control writes to <see cref="ClientSessionManager"/> the moment it changes, and all that is
/// shown is read back from there.
/// </summary>
public sealed class SettingPanel : Behaviour
{
    /// <summary>
    /// Stands in the carousel when there is no microphone; it is stored as an empty name, never as
    /// this text.
    /// </summary>
    private const string NoDevice = "No Device";
    /// <summary>
    /// Upper end of the gate and both volume sliders, which start at 0.
    /// </summary>
    private const float LoudestLevel = 2;

    public Slider? qualitySlider, framerateSlider, microphoneGateSlider, microphoneVolumeSlider, playbackVolumeSlider;
    public Label? qualityLabel, framerateLabel, microphoneGateLabel, microphoneVolumeLabel, playbackVolumeLabel;
    public Toggle? fullScreenToggle;

    /// <summary>Kept off: the frame rate sets the pace.</summary>
    public Toggle? vsyncToggle;
    public UICarousel? languageCarousel, microphoneDeviceCarousel, audioDeviceCarousel;
    public Label? fullNameText;
    public Button? clearCacheButton;

    /// <summary>
    /// Collects the listeners added in OnStarted so that OnDestroyed can end them together. They
    /// remain while the panel is only disabled.
    /// </summary>
    private readonly Listening _controls = new();
    /// <summary>
    /// Read once in OnStarted. A place in these lists is also the place in the carousel, so both
    /// need the same order.
    /// </summary>
    private List<string> _microphones = [], _outputs = [];
    /// <summary>
    /// OnEnabled can refresh before OnStarted has set ranges and entries; until this is true,
    /// RefreshFromSession does nothing.
    /// </summary>
    private bool initialized;

    public static IReadOnlyList<string> QualityLevelNames => ClientSessionManager.GetQualityLevelNames();

    /// <summary>Sets the controls quietly, so nothing is written back.</summary>
    public void RefreshFromSession()
    {
        if (!initialized) return;
        // The stored level may lie outside the names: with four names, a stored 6 becomes 3. The
        // clamped value is only shown, not written back.
        var quality = Math.Clamp(ClientSessionManager.QualityLevel, 0, QualityLevelNames.Count - 1);
        // The slider works with places in FrameRateOptions, not with rates, so the rate is turned
        // into its index here and back in OnFramerateChanged.
        var frameRate = ClientSessionManager.GetFrameRateOptionIndex(ClientSessionManager.TargetFrameRate);
        Show(qualitySlider, qualityLabel, quality, Texts.Of(QualityLevelNames[quality]));
        Show(framerateSlider, framerateLabel, frameRate, Texts.Of("{0}", ClientSessionManager.FrameRateOptions[frameRate]));
        Show(microphoneGateSlider, microphoneGateLabel, ClientSessionManager.MicGate);
        Show(microphoneVolumeSlider, microphoneVolumeLabel, ClientSessionManager.MicVolume);
        Show(playbackVolumeSlider, playbackVolumeLabel, ClientSessionManager.MasterVolume);
        fullScreenToggle?.SetQuietly(ClientSessionManager.FullScreen);
        languageCarousel?.SetIndexWithoutNotify(ClientSessionManager.LanguageIndex);
        // Until one is chosen, that which the voice opens by itself: it need not be the first.
        var microphone = ClientSessionManager.MicrophoneDevice;
        // The resolved name is only shown; the stored choice stays empty.
        if (microphone == "") microphone = MicrophoneChoice.ResolveMicrophoneDevice(_microphones, preferred: null) ?? "";
        Show(microphoneDeviceCarousel, _microphones, microphone, ClientSessionManager.MicDeviceIndex);
        Show(audioDeviceCarousel, _outputs, ClientSessionManager.AudioDevice, ClientSessionManager.AudioDeviceIndex);

        // Somebody else may have signed in since the screen was last shown.
        fullNameText?.Text = ClientSessionManager.UserExist() ? ClientSessionManager.GetFullName() : Texts.Of("Not signed in");
    }

    /// <summary>Removes the rooms that were downloaded.</summary>
    public void ClearAddressableCache()
    {
        if (AddressableSceneLoader.Instance is not { } loader)
        {
            // Without a loader the caches are cleared directly, and the button needs no waiting
            // state.
            RemoteContent.Current.Caches.ClearAll();
            return;
        }
        // Stays off until the loader reports back, so a second click cannot start another clearing
        // meanwhile. The panel may be gone by then, hence OrNone in the callback.
        clearCacheButton?.Interactable = false;
        loader.ClearAllCache(_ => clearCacheButton.OrNone()?.Interactable = true);
    }

    public void ExitApplication() => SceneObject.World.MainLoop.Quit();

    protected override void OnEnabled()
    {
        ClientSessionManager.SettingsChanged.AddListener(RefreshFromSession);
        // Changes made while the panel was disabled were not heard, so it catches up here.
        RefreshFromSession();
    }

    protected override void OnStarted()
    {
        // The last index is one less than the count: four names give whole steps from 0 to 3.
        Bind(qualitySlider, QualityLevelNames.Count - 1, wholeNumbers: true, OnQualityChanged);
        Bind(framerateSlider, ClientSessionManager.FrameRateOptions.Length - 1, wholeNumbers: true, OnFramerateChanged);
        Bind(microphoneGateSlider, LoudestLevel, wholeNumbers: false, OnMicrophoneGateChanged);
        Bind(microphoneVolumeSlider, LoudestLevel, wholeNumbers: false, OnMicrophoneVolumeChanged);
        Bind(playbackVolumeSlider, LoudestLevel, wholeNumbers: false, OnPlaybackVolumeChanged);

        _controls.To(fullScreenToggle?.ValueChanged, OnFullScreenToggled);
        // Set before its listener is added, and locked, as this screen does not let vertical sync
        // be turned on.
        vsyncToggle?.SetQuietly(false);
        vsyncToggle?.Interactable = false;
        _controls.To(vsyncToggle?.ValueChanged, OnVSyncToggled);

        // The carousel always gets at least one entry.
        _microphones = Microphones.Names.Count > 0 ? [.. Microphones.Names] : [NoDevice];
        _outputs = AudioDeviceEnumerator.GetAudioDevices();
        Bind(languageCarousel, ["English", "Persian"], OnLanguageChanged);
        Bind(microphoneDeviceCarousel, _microphones, OnMicrophoneDeviceChanged);
        Bind(audioDeviceCarousel, _outputs, OnAudioDeviceChanged);

        _controls.To(clearCacheButton?.Clicked, ClearAddressableCache);
        // Has to precede the refresh, which would otherwise return at once and leave the controls
        // at their starting values.
        initialized = true;
        RefreshFromSession();
    }

    protected override void OnDisabled() => ClientSessionManager.SettingsChanged.RemoveListener(RefreshFromSession);

    protected override void OnDestroyed() => _controls.End();

    private void Bind(Slider? slider, float max, bool wholeNumbers, Action<float> changed)
    {
        if (slider == null) return;
        (slider.Min, slider.Max, slider.WholeNumbers) = (0, max, wholeNumbers);
        _controls.To(slider.ValueChanged, changed);
    }

    private void Bind(UICarousel? carousel, List<string> entries, Action<int, string> changed)
    {
        // Starts at entry 0 before anyone listens, so that this first place is not stored; the
        // refresh then sets the real one.
        carousel?.Initialize(entries, 0);
        _controls.To(carousel?.onValueChanged, changed);
    }

    private static void Show(Slider? slider, Label? label, float value, string? text = null)
    {
        slider?.SetQuietly(value);
        // Without a text of its own, the label shows the value with two decimals, such as 0.50.
        label?.Text = text ?? Texts.Of("{0:F2}", value);
    }

    /// <summary>By name, if it is there: the number may be one of the tablet's list, or of a day with other devices.</summary>
    private static void Show(UICarousel? carousel, List<string> devices, string chosen, int storedPlace) =>
        carousel?.SetIndexWithoutNotify(devices.IndexOf(chosen) is >= 0 and var place ? place : storedPlace);

    private static void OnQualityChanged(float value) => ClientSessionManager.QualityLevel = (int)value;
    private static void OnFramerateChanged(float value) =>
        ClientSessionManager.TargetFrameRate = ClientSessionManager.FrameRateOptions[(int)value];
    private static void OnMicrophoneGateChanged(float value) => ClientSessionManager.MicGate = value;
    private static void OnMicrophoneVolumeChanged(float value) => ClientSessionManager.MicVolume = value;
    private static void OnPlaybackVolumeChanged(float value) => ClientSessionManager.MasterVolume = value;
    private static void OnFullScreenToggled(bool value) => ClientSessionManager.FullScreen = value;

    private void OnVSyncToggled(bool value)
    {
        // Should the toggle change after all, both the stored value and the display go back to
        // off. SetQuietly keeps this from calling the handler again.
        ClientSessionManager.VSync = false;
        vsyncToggle?.SetQuietly(false);
    }

    /// <summary>The texts are loaded when the lobby starts; until then they stay, and a notice in both languages says so.</summary>
    private void OnLanguageChanged(int index, string value)
    {
        SceneObject.World.Data.Saves.Save("Language", value);
        ClientSessionManager.LanguageIndex = index;
        // Checked after the new index is stored. Going back to the language already loaded needs
        // no restart of the lobby, so the notice is taken away.
        if (ClientSessionManager.LanguageCode == LocalizationManager.CurrentLang) NotificationManager.Instance?.HideNotification();
        else Notice.ShowSuccess("LanguageComesNext");
    }

    private static void OnMicrophoneDeviceChanged(int index, string value)
    {
        ClientSessionManager.MicDeviceIndex = index;
        // The empty name makes the next refresh resolve a microphone instead of searching for the
        // placeholder.
        ClientSessionManager.MicrophoneDevice = value == NoDevice ? "" : value;
    }

    private static void OnAudioDeviceChanged(int index, string value)
    {
        // The place is stored beside the name as a fallback for when the name is not in the list.
        ClientSessionManager.AudioDeviceIndex = index;
        ClientSessionManager.AudioDevice = value;
    }
}
