using Kovra.Engine;

// The user's settings. Each write is done at once and then told.
public static partial class ClientSessionManager
{
    public static readonly int[] FrameRateOptions = [60, 72, 90, 120];

    /// <summary>After a setting was written, so that open settings screens show it.</summary>
    public static SceneEvent SettingsChanged => World.Current.Service<Events>().SettingsChanged;

    /// <summary>0 to 2, for everything that is heard.</summary>
    public static float MasterVolume
    {
        get => Read("MasterVolume", 1f);
        set
        {
            var volume = Math.Clamp(value, 0, 2);
            Saves.Save("PlaybackVolume", volume);
            Saves.Save("MasterVolume", volume);
            Sound.Volume = volume;
            SettingsChanged.Invoke();
        }
    }

    /// <summary>A number beyond the tiers stands for the nearest one.</summary>
    public static int QualityLevel
    {
        get => Read("QualityLevel",
            MobileQualityManager.IsActive ? MobileQualityManager.GetDefaultTierIndex() : Screen.Current.Quality.Level);
        set
        {
            Saves.Save("QualityLevel", value);
            ApplyQuality(value);
            SettingsChanged.Invoke();
        }
    }

    public static bool FullScreen
    {
        get => Read("FullScreen", Screen.Current.FullScreen);
        set
        {
            Saves.Save("FullScreen", value);
            Screen.Current.FullScreen = value;
            SettingsChanged.Invoke();
        }
    }

    public static bool VSync
    {
        get => Read("VSync", Screen.Current.VSync);
        set
        {
            Saves.Save("VSync", value);
            ApplyTargetFrameRate();
            SettingsChanged.Invoke();
        }
    }

    /// <summary>Frames a second while v-sync is off.</summary>
    public static int TargetFrameRate
    {
        get => Read("TargetFrameRate", 60);
        set
        {
            Saves.Save("Framerate", value);
            Saves.Save("TargetFrameRate", value);
            ApplyTargetFrameRate();
            SettingsChanged.Invoke();
        }
    }

    /// <summary>0 to 2, as the next one. <see cref="MicrophoneLevels"/> has what they do.</summary>
    public static float MicGate { get => Read("MicGate", MicrophoneLevels.UsualSetting); set => Write("MicGate", value); }
    public static float MicVolume { get => Read("MicVolume", MicrophoneLevels.UsualSetting); set => Write("MicVolume", value); }

    /// <summary>0 English, 1 Persian.</summary>
    public static int LanguageIndex
    {
        get => Read("LanguageIndex", (int)World.Current.Settings.Language);
        set => Write("LanguageIndex", value);
    }

    /// <summary>Names the file with the texts of the chosen language.</summary>
    public static string LanguageCode => LanguageIndex == 1 ? "fa" : "en";

    public static int MicDeviceIndex { get => Read("MicDeviceIndex", 0); set => Write("MicDeviceIndex", value); }
    public static int AudioDeviceIndex { get => Read("AudioDeviceIndex", 0); set => Write("AudioDeviceIndex", value); }

    public static string MicrophoneDevice
    {
        get => ReadDevice("MicrophoneDevice", "SelectedMicrophone");
        set => WriteDevice("MicrophoneDevice", "SelectedMicrophone", value);
    }

    public static string AudioDevice
    {
        get => ReadDevice("AudioDevice", "SelectedOutputDevice");
        set
        {
            Sound.Output = value ?? "";
            WriteDevice("AudioDevice", "SelectedOutputDevice", value);
        }
    }

    /// <summary>0 for a rate that is not offered.</summary>
    public static int GetFrameRateOptionIndex(int frameRate) => Math.Max(0, Array.IndexOf(FrameRateOptions, frameRate));

    public static IReadOnlyList<string> GetQualityLevelNames() => MobileQualityManager.TierNames;

    public static void ApplyAllSettings()
    {
        Sound.Volume = MasterVolume;
        Sound.Output = AudioDevice;
        Screen.Current.FullScreen = FullScreen;
        ApplyQuality(QualityLevel);
        Log.Info("[ClientSessionManager] All settings applied globally.");
        SettingsChanged.Invoke();
    }

    /// <summary>With v-sync the display sets the pace.</summary>
    public static void ApplyTargetFrameRate()
    {
        Screen.Current.VSync = VSync;
        World.Current.MainLoop.FrameRate = VSync ? -1 : TargetFrameRate;
    }

    /// <summary>Where no tiers decide, obstacles work as far off as in the best one.</summary>
    public static void ApplyDesktopPerformanceDefaults() => MobileQualityManager.ApplyObstacleDistances(MobileQualityManager.Tier.Best);

    private static void ApplyQuality(int level)
    {
        if (MobileQualityManager.IsActive)
        {
            MobileQualityManager.Apply(level);
            return;
        }
        Screen.Current.Quality.Level = MobileQualityManager.NormalizeTier(level);
        ApplyDesktopPerformanceDefaults();
        ApplyTargetFrameRate();
    }

    private static T Read<T>(string key, T otherwise)
    {
        World.Current.Service<LegacySettings>().MigrateLegacySettings();
        return Saves.Load(key, otherwise)!;
    }

    private static void Write<T>(string key, T value)
    {
        Saves.Save(key, value);
        SettingsChanged.Invoke();
    }

    // The names of devices have a second copy among the preferences, which counts when the saves cannot be read.

    private static string ReadDevice(string key, string preference) =>
        Read<string?>(key, null) ?? World.Current.Data.Preferences.Load(preference, "");

    private static void WriteDevice(string key, string preference, string? name)
    {
        name ??= "";
        Saves.Save(key, name);
        World.Current.Data.Preferences.Save(preference, name);
        SettingsChanged.Invoke();
    }

    private sealed class Events
    {
        public readonly SceneEvent SettingsChanged = new();
    }
}
