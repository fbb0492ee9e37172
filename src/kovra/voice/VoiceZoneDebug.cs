/// <summary>Tells the log about voice zones, for whoever switches it on.</summary>
public static class VoiceZoneDebug
{
    public static bool Enabled { get; set; }

    public static void Log(string message)
    {
        if (Enabled) Kovra.Engine.Log.Info($"[VoiceZone] {message}");
    }
}
