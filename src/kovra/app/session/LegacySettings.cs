/*
 * Runs ahead of the settings' reads and copies an old value only where the new key is still
 * absent, so a choice saved under the new name wins; the old entries stay in place.
 */
using Kovra.Engine;

/// <summary>Gives settings that older versions kept under other names their new ones, once in each run.</summary>
internal sealed class LegacySettings
{
    private bool _done;

    public void MigrateLegacySettings()
    {
        if (_done) return;
        // Set before the copying, so a copy that throws is not tried again by this instance.
        _done = true;
        var (saves, preferences) = (World.Current.Data.Saves, World.Current.Data.Preferences);
        if (IsOnlyOld("MasterVolume", "PlaybackVolume")) saves.Save("MasterVolume", saves.Load("PlaybackVolume", 1f));
        if (IsOnlyOld("TargetFrameRate", "Framerate")) saves.Save("TargetFrameRate", saves.Load("Framerate", 60));
        BringDevice("MicrophoneDevice", "SelectedMicrophone");
        BringDevice("AudioDevice", "SelectedOutputDevice");

        bool IsOnlyOld(string key, string former) => !saves.Exists(key) && saves.Exists(former);

        void BringDevice(string key, string preference)
        {
            if (!saves.Exists(key) && preferences.Exists(preference)) saves.Save(key, preferences.Load(preference, ""));
        }
    }
}
