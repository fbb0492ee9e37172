using Kovra.Engine;

/// <summary>
/// What all bots say: one second of a tone, encoded once. An encoder for each bot would fill the server's loop long before the
/// room is full.
/// </summary>
internal static class BotTone
{
    private const int SampleRate = 48000, Bitrate = 24000, PacketsPerSecond = 50;

    private static readonly Lazy<byte[][]> Packets = new(Encode);

    /// <summary>So that the first word does not hold up the room while the codec is compiled.</summary>
    public static void WarmUp() => _ = Task.Run(static () => Packets.Value);

    /// <summary>One after the other they go round without a click.</summary>
    public static ReadOnlySpan<byte> Packet(int number) => Packets.Value[number % PacketsPerSecond];

    private static byte[][] Encode()
    {
        using var codec = VoiceOpusCodec.CreateEncoderDecoder(SampleRate, 1, Bitrate);
        var tone = new SyntheticTone();
        var pcm = new short[VoiceOpusCodec.FrameSizeForSampleRate(SampleRate)];
        var packets = new byte[PacketsPerSecond][];
        // The encoder begins in silence. In its second round it comes from the end of the first, as a listener does.
        for (var i = 0; i < 2 * PacketsPerSecond; i++)
        {
            var frame = tone.NextFrame(now: i, SampleRate);
            for (var sample = 0; sample < pcm.Length; sample++) pcm[sample] = SoundSamples.FloatToPcm16(frame[sample]);
            var length = codec.Encode(pcm, 0, pcm.Length);
            packets[i % PacketsPerSecond] = VoicePacket.BuildVoicePacketOpus(codec.EncodeBuffer!, length, pcm.Length, SampleRate);
        }
        return packets;
    }
}
