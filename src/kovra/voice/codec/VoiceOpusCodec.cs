using Concentus;
using Concentus.Enums;

/// <summary>One Opus encoder and decoder for frames of 20 ms. The only file that calls the codec's library.</summary>
public sealed class VoiceOpusCodec : IDisposable
{
    public const int MaxEncodedFrameBytes = 1275;

    private const int FramesPerSecond = 50, SmallestFrameSize = 80, Complexity = 5;

    private readonly IOpusEncoder? _encoder;
    private readonly IOpusDecoder _decoder;

    // A native codec is used only where one happens to be installed, and treats broken frames differently.
    static VoiceOpusCodec() => OpusCodecFactory.AttemptToUseNativeLibrary = false;

    private VoiceOpusCodec(int sampleRate, int channels, int? bitrate)
    {
        if (!IsSupportedSampleRate(sampleRate)) throw new ArgumentException($"Opus sample rate {sampleRate} is not supported.");
        SampleRate = sampleRate;
        _decoder = OpusCodecFactory.CreateDecoder(sampleRate, channels);
        if (bitrate == null) return;
        _encoder = OpusCodecFactory.CreateEncoder(sampleRate, channels, OpusApplication.OPUS_APPLICATION_VOIP);
        _encoder.Bitrate = bitrate.Value;
        _encoder.SignalType = OpusSignal.OPUS_SIGNAL_VOICE;
        _encoder.Complexity = Complexity;
        EncodeBuffer = new byte[MaxEncodedFrameBytes];
    }

    /// <summary>Best first: microphones are tried in this order, and it breaks ties when a rate is snapped.</summary>
    public static IReadOnlyList<int> SupportedSampleRates { get; } = [48000, 24000, 16000, 12000, 8000];

    public int SampleRate { get; }
    public bool HasEncoder => _encoder != null;
    public bool HasDecoder => _decoder != null;

    /// <summary>Holds the last encoded frame until the next one. Null without an encoder.</summary>
    public byte[]? EncodeBuffer { get; }

    public static bool IsSupportedSampleRate(int rate) => SupportedSampleRates.Contains(rate);

    public static int SnapSampleRate(int requestedHz) => SupportedSampleRates.MinBy(rate => Math.Abs((long)rate - requestedHz));

    public static int FrameSizeForSampleRate(int rate) => Math.Max(rate / FramesPerSecond, SmallestFrameSize);

    public static VoiceOpusCodec CreateEncoderDecoder(int sampleRate, int channels, int bitrate) => new(sampleRate, channels, bitrate);

    public static VoiceOpusCodec CreateDecoderOnly(int sampleRate, int channels) => new(sampleRate, channels, null);

    /// <summary>The first frames cost the JIT some 150 ms. Call it on another thread before anybody speaks.</summary>
    public static void WarmUp()
    {
        var codec = CreateEncoderDecoder(48000, 1, 24000);
        var pcm = new short[FrameSizeForSampleRate(codec.SampleRate)];
        for (var frame = 0; frame < FramesPerSecond; frame++)
        {
            for (var i = 0; i < pcm.Length; i++) pcm[i] = (short)(8000 * MathF.Sin(i * 0.002f * frame));
            var length = codec.Encode(pcm, 0, pcm.Length);
            codec.Decode(codec.EncodeBuffer, 0, length, pcm, 0, pcm.Length);
        }
    }

    /// <summary>Into <see cref="EncodeBuffer"/>. Gives the number of bytes, or 0 when it failed.</summary>
    public int Encode(short[] pcm, int pcmOffset, int frameSize)
    {
        try { return _encoder?.Encode(pcm.AsSpan(pcmOffset), frameSize, EncodeBuffer, MaxEncodedFrameBytes) ?? 0; }
        catch (Exception failure) when (IsCodecError(failure)) { return 0; }
    }

    /// <summary>Gives the number of samples of one channel, or 0 when the frame is broken or longer than allowed.</summary>
    public int Decode(ReadOnlySpan<byte> opus, int opusOffset, int opusLength, short[] pcm, int pcmOffset, int maxFrameSize)
    {
        try { return _decoder.Decode(opus.Slice(opusOffset, opusLength), pcm.AsSpan(pcmOffset), maxFrameSize, decode_fec: false); }
        catch (Exception failure) when (IsCodecError(failure)) { return 0; }
    }

    /// <summary>There is nothing to release: a codec may simply be dropped.</summary>
    public void Dispose() { }

    private static bool IsCodecError(Exception failure) => failure is OpusException or ArgumentException or IndexOutOfRangeException;
}
