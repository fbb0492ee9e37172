/*
 * Puts a five-byte header before the Opus bytes and reads it back field by field; writer and
 * readers must keep the same offsets and rate codes.
 */
using System.Buffers.Binary;

/// <summary>What travels for 20 ms of voice: version, codec, sample count (16 bits), rate code, and one Opus frame.</summary>
public static class VoicePacket
{
    public const int PacketHeaderBytes = 5;
    public const byte VoiceMessageVersion = 1;
    public const byte VoiceCodecOpus = 2;

    public static byte[] BuildVoicePacketOpus(byte[] opusData, int opusLength, int decodedSampleCount, int rateHz)
    {
        var packet = new byte[PacketHeaderBytes + opusLength];
        packet[0] = VoiceMessageVersion;
        packet[1] = VoiceCodecOpus;
        // Low byte first: 960 samples become C0 03 in bytes 2 and 3.
        BinaryPrimitives.WriteUInt16LittleEndian(packet.AsSpan(2), (ushort)decodedSampleCount);
        packet[4] = SampleRateToHeader(rateHz);
        // Copied, because the codec overwrites its buffer with the next frame.
        opusData.AsSpan(0, opusLength).CopyTo(packet.AsSpan(PacketHeaderBytes));
        return packet;
    }

    /// <summary>Ask this before reading any field.</summary>
    public static bool HasKnownHeader(ReadOnlySpan<byte> packet) => packet.Length >= PacketHeaderBytes && packet[0] == VoiceMessageVersion;

    /// <summary>
    /// HasKnownHeader does not check this byte, so the caller has to compare it with
    /// VoiceCodecOpus.
    /// </summary>
    public static byte Codec(ReadOnlySpan<byte> packet) => packet[1];
    public static int SampleCount(ReadOnlySpan<byte> packet) => BinaryPrimitives.ReadUInt16LittleEndian(packet[2..]);
    public static int SampleRate(ReadOnlySpan<byte> packet) => HeaderToSampleRate(packet[4]);

    public static byte SampleRateToHeader(int rateHz) => rateHz switch { 8000 => 0, 12000 => 1, 16000 => 2, 24000 => 3, _ => 4 };

    /// <summary>
    /// Must mirror SampleRateToHeader. Code 4 and unknown codes give 48000.
    /// </summary>
    public static int HeaderToSampleRate(byte code) => code switch { 0 => 8000, 1 => 12000, 2 => 16000, 3 => 24000, _ => 48000 };
}
