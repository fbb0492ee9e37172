using Kovra.Engine;

/// <summary>
/// For one speaker on the server. Every relayed packet is copied to the whole room and decoded by everybody, so nobody gets to
/// send much more than a microphone can.
/// </summary>
internal static class VoiceRelayLimit
{
    // What a stalled link may deliver at once.
    private const double SecondsOfBurst = 2;

    /// <param name="packetsPerSecond">A little above what an honest client sends.</param>
    public static TokenBucket Of(double packetsPerSecond) => new(SecondsOfBurst * packetsPerSecond, packetsPerSecond);
}
