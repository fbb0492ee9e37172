/*
 * Collects samples as 16-bit PCM until the buffer is full, then encodes them frame by frame and
 * hands each packet to the voice's network command. BufferFrameForPacket drives this: a full
 * buffer leads to FlushPacket, which takes frames from the front for as long as they encode. A
 * frame that fails, or whose packet is too large, stays at the front for the next call to retry.
 */
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>Encodes the owner's frames and sends each as one packet.</summary>
public sealed class VoiceSender(NetworkVoiceChat voice)
{
    private VoiceOpusCodec? _codec;
    private short[] _pcm = [];
    private int _buffered;

    public int PacketsSent { get; private set; }

    /// <summary>Collects <c>framesPerPacket</c> frames, which then leave together.</summary>
    public void BufferFrameForPacket(ReadOnlySpan<float> frame)
    {
        if (_pcm.Length != voice.PacketBufferCapacity)
        {
            // Samples collected for another capacity are dropped, not carried over.
            _pcm = new short[voice.PacketBufferCapacity];
            _buffered = 0;
        }
        // After a failed flush the buffer is still full: the old samples get another try, and the new frame is lost.
        if (_buffered == _pcm.Length) FlushPacket();
        if (_buffered == _pcm.Length) return;
        // Frames must fill the buffer exactly: with room for 1920 samples, the second frame of 960
        // fills it and flushes.
        foreach (var sample in frame) _pcm[_buffered++] = SoundSamples.FloatToPcm16(sample);
        if (_buffered == _pcm.Length) FlushPacket();
    }

    public void Clear() => _buffered = 0;

    public VoiceOpusCodec EnsureOpusEncoder()
    {
        if (_codec?.SampleRate == voice.sampleRate) return _codec;
        _codec = VoiceOpusCodec.CreateEncoderDecoder(voice.sampleRate, 1, voice.opusBitrate);
        if (voice.debugLogs)
            Log.Info($"[Voice] Opus encoder ready: {voice.sampleRate}Hz, frame={voice.frameSize}, bitrate={voice.opusBitrate}");
        return _codec;
    }

    private void FlushPacket()
    {
        while (_buffered >= voice.frameSize && EncodeFirstFrame() is { } packet)
        {
            if (voice.debugLogs) Log.Info($"[Voice] Sending Opus packet: samples={voice.frameSize}, bytes={packet.Length}");
            SendVoicePacket(packet);
            _buffered -= voice.frameSize;
            // Encoding starts at index 0, so the rest moves to the front: of 1920 samples, the
            // last 960 move down.
            Array.Copy(_pcm, voice.frameSize, _pcm, 0, _buffered);
        }
    }

    private byte[]? EncodeFirstFrame()
    {
        var codec = EnsureOpusEncoder();
        var length = codec.Encode(_pcm, 0, voice.frameSize);
        if (length <= 0)
        {
            Log.Error($"[Voice] Opus encode failed (rate={voice.sampleRate}, frame={voice.frameSize}).");
            return null;
        }
        var packet = VoicePacket.BuildVoicePacketOpus(codec.EncodeBuffer!, length, voice.frameSize, voice.sampleRate);
        if (packet.Length <= voice.maxNetworkMessageBytes) return packet;
        Log.Error($"[Voice] Opus packet exceeds limit. payload={packet.Length}, limit={voice.maxNetworkMessageBytes}");
        return null;
    }

    private void SendVoicePacket(byte[] packet)
    {
        // The packet is dropped here, but FlushPacket still removes its samples, so old speech is
        // not sent late.
        if (!NetworkClient.Active)
        {
            if (PacketsSent == 0) Log.Warning("[Voice] The client is not active — voice not sent.");
            return;
        }
        voice.CmdSendVoiceOpus(packet);
        if (++PacketsSent == 1) Log.Info("[Voice] First Opus packet sent to server.");
        else if (voice.logDevices && PacketsSent % 100 == 0) Log.Info($"[Voice] Sent {PacketsSent} Opus packets.");
    }
}
