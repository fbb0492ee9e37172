using Kovra.Engine;
using static Kovra.UI.TabletSettingsApp;
using Store = ClientSessionManager;

namespace Kovra.UI;

/// <summary>The two lists of the audio tab. In each, the first entry leaves the choice to the system.</summary>
internal sealed class TabletAudioDevices(TabletSettingsApp app)
{
    private static readonly string[] Outputs = ["System Default", "Speaker", "Earpiece", "Bluetooth (if available)"];

    /// <summary>As they are listed; the system's own list changes when a plug is pulled.</summary>
    private string[] _microphones = [];

    public void SetUp(Listening controls)
    {
        Populate();
        controls.To(app.microphoneDropdown?.ValueChanged, OnMicrophoneChanged);
        controls.To(app.outputDeviceDropdown?.ValueChanged, OnOutputDeviceChanged);
    }

    /// <summary>Lists the devices anew, and takes up the chosen ones again.</summary>
    public void Refresh()
    {
        Populate();
        if (app.microphoneDropdown is { Value: > 0 and var microphone }) OnMicrophoneChanged(microphone);
        if (app.outputDeviceDropdown is { Value: > 0 and var output }) OnOutputDeviceChanged(output);
    }

    /// <summary>By name, as the voice chooses: the lobby stores places in other lists under the same keys.</summary>
    public void ShowStored()
    {
        app.microphoneDropdown?.SetQuietly(Array.IndexOf(_microphones, Store.MicrophoneDevice) + 1);
        app.outputDeviceDropdown?.SetQuietly(Array.IndexOf(Outputs, Store.AudioDevice));
    }

    private void Populate()
    {
        _microphones = [.. Microphones.Names];
        var hasAny = _microphones.Length > 0;
        if (!hasAny) Log.Warning("No microphone devices found!");
        app.microphoneDropdown?.Options = [Texts.Of(hasAny ? "Default Microphone" : "No Microphone Detected"), .. _microphones];
        app.microphoneDropdown?.Interactable = hasAny;
        app.outputDeviceDropdown?.Options = [.. Outputs.Select(name => Texts.Of(name))];
        ShowStored();
    }

    private void OnMicrophoneChanged(int index)
    {
        var selectedMicrophone = _microphones.ElementAtOrDefault(index - 1) ?? "";
        Store.MicDeviceIndex = index;
        Store.MicrophoneDevice = selectedMicrophone;
        if (NetworkVoiceChat.Local is { } voice) voice.SwitchMicrophone(selectedMicrophone);
        else Log.Warning("Local NetworkVoiceChat not found!");
        ShowStored();
    }

    private void OnOutputDeviceChanged(int index)
    {
        // What was refused is not stored: on a computer it would take the place of the device that was chosen in the lobby.
        if (index == 0 || SetAndroidAudioOutput((AndroidAudioOutput)(index - 1)))
        {
            Store.AudioDeviceIndex = index;
            Store.AudioDevice = Outputs[index];
        }
        ShowStored();
    }

    /// <summary>False where there is nothing to set.</summary>
    private static bool SetAndroidAudioOutput(AndroidAudioOutput output)
    {
        if (Config.currentRuntimePlatform is not (CustomRuntimePlatform.Android or CustomRuntimePlatform.Headset))
        {
            Log.Error("Failed to set Android audio output: this device does not run Android.");
            TabletNotice.ShowTrouble("On a computer, the system decides where the sound comes out.");
            return false;
        }
        var audio = World.Current.Service<IAndroidPlatform>(_ => new SimulatedAndroid()).AudioManager;
        if (output == AndroidAudioOutput.Bluetooth)
        {
            audio.SetBluetoothScoOn(true);
            audio.StartBluetoothSco();
            return true;
        }
        var isSpeaker = output == AndroidAudioOutput.Speaker;
        audio.SetSpeakerphoneOn(isSpeaker);
        audio.SetMode(isSpeaker ? IAndroidAudioManager.NormalMode : IAndroidAudioManager.InCallMode);
        return true;
    }
}
