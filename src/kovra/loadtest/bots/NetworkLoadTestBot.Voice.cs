using Kovra.Engine;
using Kovra.Netcode;

// The voice: a tone that the server sends, and every client plays through the bot's own voice chat.
public sealed partial class NetworkLoadTestBot
{
    private bool _stressVoiceActive;
    private double _voiceNextSend;
    private int _voicePacketsSent;
    private NetworkVoiceChat? _voice;

    /// <summary>On a client: packets that have come from all bots together.</summary>
    public static ref long VoicePacketsHeard => ref World.Current.Service<Heard>().Packets;

    [ClientCall(ExceptOwner = true, Skippable = true)] public partial void RpcLoadTestVoice(ReadOnlySpan<byte> payload);

    public void SetVoiceLoadTestActive(bool active, float packetsPerSecondOverride)
    {
        _stressVoiceActive = active;
        if (active) _meetingMode = false;
        if (packetsPerSecondOverride > 0) voicePacketsPerSecond = packetsPerSecondOverride;
        _voiceNextSend = 0;
    }

    /// <summary>At most one in a frame, so a slow server sends fewer.</summary>
    private void SendVoicePackets(float perSecond)
    {
        // Whichever frame is nearest, counted from when the last one was due: or the wait for the next frame would add up, and a
        // server of 60 frames a second send 30 packets in place of 50.
        var now = Time.Now;
        if (now < _voiceNextSend - Time.Delta / 2) return;
        var interval = 1 / Math.Max(perSecond, 1);
        _voiceNextSend = Math.Max(_voiceNextSend, now - interval) + interval;
        RpcLoadTestVoice(BotTone.Packet(_voicePacketsSent++));
    }

    private void RunRpcLoadTestVoice(ReadOnlySpan<byte> payload)
    {
        VoicePacketsHeard++;
        _voice ??= NetworkVoiceChat.ResolveFrom(NetworkObject);
        _voice?.ClientProcessVoicePacket(payload);
    }

    private sealed class Heard
    {
        public long Packets;
    }
}
