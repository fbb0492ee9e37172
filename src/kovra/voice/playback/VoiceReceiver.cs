using Kovra.Engine;

/// <summary>Turns the packets of one speaker into samples at the listener's rate. Any of them may be broken on purpose.</summary>
public sealed class VoiceReceiver(NetworkVoiceChat voice)
{
    private const int LongestFrameMs = 120;

    private VoiceOpusCodec? _codec;
    private short[] _pcm = [];
    private float[] _samples = [];
    private double _nextWarning;

    public int PacketsReceived { get; private set; }

    /// <summary>Valid until the next call; empty when the packet is dropped.</summary>
    public ReadOnlySpan<float> Decode(ReadOnlySpan<byte> packet)
    {
        if (VoicePacket.Codec(packet) != VoicePacket.VoiceCodecOpus)
        {
            if (MayWarn()) Log.Warning($"[Voice] Unsupported codec {VoicePacket.Codec(packet)} — Opus only.");
            return [];
        }
        var announced = VoicePacket.SampleCount(packet);
        var rate = VoicePacket.SampleRate(packet);
        var opus = packet[VoicePacket.PacketHeaderBytes..];
        if (announced == 0 || opus.IsEmpty) return [];

        // The codec itself brings a voice to the listener's rate, with no seam between two packets.
        var codec = EnsureOpusDecoder();
        var most = Math.Min(announced * (codec.SampleRate / 1000) / (rate / 1000), codec.SampleRate * LongestFrameMs / 1000);
        if (_pcm.Length < most) _pcm = new short[most];
        var decoded = codec.Decode(opus, 0, opus.Length, _pcm, 0, most);
        if (decoded <= 0)
        {
            if (MayWarn()) Log.Warning($"[Voice] Opus decode failed on {voice.SpeakerName} (rate={rate}, frame={announced}).");
            return [];
        }
        Count(decoded, codec.SampleRate);
        return ToFloat(_pcm.AsSpan(0, decoded));
    }

    private ReadOnlySpan<float> ToFloat(ReadOnlySpan<short> pcm)
    {
        if (_samples.Length < pcm.Length) _samples = new float[pcm.Length];
        for (var i = 0; i < pcm.Length; i++) _samples[i] = SoundSamples.Pcm16ToFloat(pcm[i]);
        return _samples.AsSpan(0, pcm.Length);
    }

    private VoiceOpusCodec EnsureOpusDecoder() =>
        _codec?.SampleRate == voice.sampleRate ? _codec : _codec = VoiceOpusCodec.CreateDecoderOnly(voice.sampleRate, 1);

    // Once a second, so that a guest cannot fill the disks of the others.
    private bool MayWarn()
    {
        if (Time.UnscaledNow < _nextWarning) return false;
        _nextWarning = Time.UnscaledNow + 1;
        return true;
    }

    private void Count(int decoded, int rate)
    {
        if (++PacketsReceived == 1) Log.Info($"[Voice] First Opus packet received from {voice.SpeakerName}.");
        else if (voice.logDevices && PacketsReceived % 100 == 0)
            Log.Info($"[Voice] Received {PacketsReceived} packets on {voice.SpeakerName}.");
        if (voice.debugLogs) Log.Info($"[Voice] Received Opus: decoded={decoded}, rate={rate}Hz, object={voice.SpeakerName}");
    }
}
