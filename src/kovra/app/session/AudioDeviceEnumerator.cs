using Kovra.Engine;

/// <summary>The devices that a settings screen offers for sound.</summary>
public static class AudioDeviceEnumerator
{
    private const string NoDevice = "No Device";

    /// <summary>Never empty. On Android the system itself decides where sound goes.</summary>
    public static List<string> GetAudioDevices()
    {
        var names = DevicePlatform.Reported == CustomRuntimePlatform.Android ? [] : Sound.Outputs;
        return names.Count > 0 ? [.. names] : [NoDevice];
    }
}
