using System.Runtime.InteropServices;

/// <summary>
/// How bots sit in a simulated meeting. Times are seconds, lengths metres, and a ratio is the chance that a bot begins to talk
/// or to walk when its last pause ends.
/// </summary>
[StructLayout(LayoutKind.Sequential)]
public struct MeetingSimulationSettings
{
    // The order is that on the wire.
    public float SyncInterval;
    public float VoicePacketsPerSecond;
    public float ActiveSpeakerRatio;
    public float TalkMinSeconds;
    public float TalkMaxSeconds;
    public float SilentMinSeconds;
    public float SilentMaxSeconds;
    public float LookJitterDegrees;
    public float LookJitterInterval;
    public float MoveRadius;
    public float MoveSpeed;
    public float MoveActiveRatio;
    public float WalkMinSeconds;
    public float WalkMaxSeconds;
    public float SeatedBetweenWalksMin;
    public float SeatedBetweenWalksMax;

    /// <summary>Ten people at a table: about three of them speak, and three or four are on their feet.</summary>
    public static MeetingSimulationSettings Default10SitStyle => new()
    {
        SyncInterval = 0.05f,
        VoicePacketsPerSecond = 50,
        ActiveSpeakerRatio = 0.3f,
        TalkMinSeconds = 3,
        TalkMaxSeconds = 12,
        SilentMinSeconds = 8,
        SilentMaxSeconds = 25,
        LookJitterDegrees = 8,
        LookJitterInterval = 0.33f,
        MoveRadius = 5,
        MoveSpeed = 2.2f,
        MoveActiveRatio = 0.35f,
        WalkMinSeconds = 5,
        WalkMaxSeconds = 18,
        SeatedBetweenWalksMin = 8,
        SeatedBetweenWalksMax = 28,
    };

    /// <summary>All of them, in their order.</summary>
    [System.Diagnostics.CodeAnalysis.UnscopedRef]
    internal Span<float> Values => MemoryMarshal.CreateSpan(ref SyncInterval, 16);
}
