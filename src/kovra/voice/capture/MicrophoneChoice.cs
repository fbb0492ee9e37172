/*
 * Picks a device in order of trust: the preferred name if it is listed, then a real device with
 * "microphone" in its name, then the first real one, and a virtual one only if there is nothing
 * else.
 */
using Kovra.Engine;

/// <summary>Which microphone to open. Systems also list loopback and virtual devices, which would send the room its own sound.</summary>
public static class MicrophoneChoice
{
    /// <summary>
    /// Entries must be lower case, because the device name is lowered before the search.
    /// </summary>
    private static readonly string[] VirtualMicNamePatterns =
    [
        "virtual mic", "virtual audio", "audiorelay", "audio relay", "vb-audio", "virtual cable", "voicemeeter", "steam streaming",
        "obs virtual", "stereo mix", "loopback", "what u hear", "wave link", "nvidia broadcast", "voice ai",
    ];

    public static string? ResolveMicrophoneDevice(IReadOnlyList<string> devices, string? preferred)
    {
        if (devices.Count == 0) return null;
        if (!string.IsNullOrWhiteSpace(preferred))
        {
            // A preferred device is taken even if its name looks virtual.
            if (Find(devices, preferred) is { } wanted) return wanted;
            Log.Warning($"[Voice] Preferred microphone not found: {preferred}");
        }
        var real = devices.Where(device => !IsLikelyVirtualMic(device)).ToList();
        // From "Stereo Mix", "Headset" and "USB Microphone" the first is filtered out and the
        // third wins; without the third it would be "Headset".
        if (real.Count > 0) return real.Find(device => device.Contains("microphone", StringComparison.OrdinalIgnoreCase)) ?? real[0];
        Log.Warning($"[Voice] Only virtual microphones found — using {devices[0]}");
        return devices[0];
    }

    /// <summary>The name as the system spells it.</summary>
    public static string? Find(IReadOnlyList<string> devices, string name) =>
        devices.FirstOrDefault(device => device.Equals(name, StringComparison.OrdinalIgnoreCase));

    /// <summary>
    /// A blank name counts as virtual, so it is chosen only as a last resort.
    /// </summary>
    public static bool IsLikelyVirtualMic(string? name) =>
        string.IsNullOrWhiteSpace(name) || VirtualMicNamePatterns.Any(name.ToLowerInvariant().Contains);

    /// <summary>
    /// The selected name is compared exactly, so pass it as spelled in the list.
    /// </summary>
    public static void LogMicrophones(IReadOnlyList<string> devices, string selected)
    {
        foreach (var (index, name) in devices.Index())
        {
            var skipped = IsLikelyVirtualMic(name) ? " [virtual, skipped]" : "";
            Log.Info($"[Voice] Mic[{index}] = {name}{skipped}{(name == selected ? " ← selected" : "")}");
        }
    }
}
