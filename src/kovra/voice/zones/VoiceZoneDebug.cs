/// <summary>Tells the log about voice zones, for whoever switches it on.</summary>
public static class VoiceZoneDebug
{
    public static bool Enabled { get; set; }

    public static void SetEnabled(bool on) => Enabled = on;

    public static void Log(string message)
    {
        // Callers need not check the switch, but they have built their message by then.
        if (Enabled) Kovra.Engine.Log.Info($"[VoiceZone] {message}");
    }

    public static void LogWarning(string message)
    {
        if (Enabled) Kovra.Engine.Log.Warning($"[VoiceZone] {message}");
    }

    public static void LogPlayback(NetworkVoiceChat speaker)
    {
        // Without a local voice there is no listener to compare with.
        if (!Enabled || NetworkVoiceChat.Local is not { } listener) return;
        Log($"Playback {speaker.SpeakerName}: speaker={DescribeZone(speaker.VoiceZoneId)} you={DescribeZone(listener.VoiceZoneId)}"
            + $" → {DescribeHear(listener, speaker)}");
    }

    /// <summary>
    /// Zero and below count as outside: 0 gives "OUT (0)", 3 gives "IN zone 3".
    /// </summary>
    public static string DescribeZone(int zoneId) => zoneId <= 0 ? "OUT (0)" : $"IN zone {zoneId}";

    public static string DescribeHear(NetworkVoiceChat? listener, NetworkVoiceChat? speaker)
    {
        if (listener == null || speaker == null) return "?";
        // The answer is for the local player; the listener passed in only has to exist.
        return NetworkVoiceChat.CanLocalPlayerHearSpeaker(speaker) ? "HEAR" : "MUTE";
    }
}
