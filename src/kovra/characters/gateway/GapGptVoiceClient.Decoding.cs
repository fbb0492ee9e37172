/*
 * Turns the bytes of a speech answer into a mono SoundClip. DecodeSpeechAudio picks the way: JSON
 * is thrown as an error, bytes without a WAV signature are read as PCM16 at the caller's rate, and
 * a WAV goes to WavToAudioClip. There WalkChunks finds the format and the samples, ReadSamples
 * checks and reads them, and the channels become one. If that throws InvalidOperationException,
 * the bytes behind the header are read as PCM16 after all. The methods are static and keep nothing
 * between calls.
 */
using System.Buffers;
using System.Buffers.Binary;
using System.Text;
using System.Text.Unicode;
using Kovra.Engine;
using static System.FormattableString;

namespace Kovra.Npc.GapGpt;

// Makes a clip of one channel from the answer to a speech request. That may be raw PCM, a WAV file with a header that is
// not quite right, or an error in JSON.
public sealed partial class GapGptVoiceClient
{
    /// <summary>
    /// The first chunk follows "RIFF", a size and "WAVE", of 4 bytes each. A chunk header is a
    /// four-letter id and a 32-bit size.
    /// </summary>
    private const int JsonPreviewBytes = 240, FirstChunk = 12, ChunkHeaderBytes = 8;
    private const float NearSilence = 0.00001f;

    /// <summary>Compressed audio that is read as samples is louder than this.</summary>
    private const float Noise = 0.4f;

    private readonly record struct WavFormat(int Code, int Channels, int Rate, int Bits);

    /// <param name="forceRawPcm">Only cuts a WAV header off, whatever it says.</param>
    /// <param name="quote">Hides keys in an error text. It comes before the cut, or half a key could remain.</param>
    public static SoundClip DecodeSpeechAudio(
        byte[]? bytes, int pcmSampleRate, string clipName, bool forceRawPcm, Func<string, string>? quote = null)
    {
        if (bytes is not { Length: >= 2 }) throw new InvalidOperationException("TTS audio empty.");
        if (LooksLikeJson(bytes))
        {
            var text = Encoding.UTF8.GetString(bytes);
            var shown = Encoding.UTF8.GetBytes(quote?.Invoke(text) ?? text);
            // The cut at 240 bytes may split a letter. GetString then puts a replacement character
            // there and does not throw.
            throw new InvalidOperationException("TTS returned JSON, not audio: " + Encoding.UTF8.GetString(Preview(shown)));
        }
        if (!WavFile.LooksLikeWav(bytes)) return CreatePcm16Clip(bytes, pcmSampleRate, clipName);
        if (forceRawPcm)
        {
            var offset = FindWavDataOffset(bytes);
            // An offset of 60 needs at least 63 bytes, since 60 must be less than the length minus
            // 2. If the test fails, all bytes are read as samples, the header included.
            var hasSamples = bytes.Length > WavFile.HeaderBytes && offset < bytes.Length - 2;
            return CreatePcm16Clip(bytes.AsSpan(hasSamples ? offset : 0), pcmSampleRate, clipName);
        }
        try { return WavToAudioClip(bytes, clipName); }
        catch (InvalidOperationException failure)
        {
            Log.Warning($"{LogPrefix}WAV parse failed, falling back to raw PCM16: {failure.Message}");
            // The rate is the caller's here, not the one in the file. CreatePcm16Clip may throw in
            // its turn, and that reaches the caller.
            return CreatePcm16Clip(bytes.AsSpan(bytes.Length > WavFile.HeaderBytes ? WavFile.HeaderBytes : 0), pcmSampleRate, clipName);
        }
    }

    public static SoundClip CreatePcm16Clip(ReadOnlySpan<byte> pcm, int sampleRate, string clipName)
    {
        if (pcm.Length < 2) throw new InvalidOperationException("PCM audio empty.");
        var rate = sampleRate > 0 ? sampleRate : TalkingCharacter.SpeechRate;
        var samples = SoundSamples.ReadPcm16(pcm);
        // Some gateways send MP3 whatever they are asked for. It would be heard as a roar at full strength.
        if (BeginsLikeCompressedFile(pcm) && SoundSamples.ComputeRms(samples) > Noise)
            throw new InvalidOperationException("TTS returned noise. Is it compressed audio?");
        var peak = SoundSamples.ComputePeak(samples);
        // A silent clip is only logged; the caller still gets it.
        if (peak < NearSilence)
            Log.Warning(Invariant($"{LogPrefix}PCM clip is near-silent (peak={peak:F6}, bytes={pcm.Length}, rate={rate})"));
        var clip = new SoundClip(clipName, samples, 1, rate);
        Log.Info(Invariant($"{LogPrefix}PCM clip ready: samples={samples.Length} rate={rate} peak={peak:F3} dur={clip.Seconds:F2}s"));
        return clip;
    }

    public static SoundClip WavToAudioClip(ReadOnlySpan<byte> wav, string clipName)
    {
        if (wav.Length < FirstChunk) throw new InvalidOperationException("WAV too short.");
        if (!WavFile.LooksLikeWav(wav)) throw new InvalidOperationException("Not a RIFF/WAVE file.");
        var (stated, range) = WalkChunks(wav);
        // Without a data chunk, all that follows a standard header counts as samples. Math.Min
        // keeps the slice legal for a shorter file, which then comes out empty and is refused
        // below.
        var data = range is { } found ? wav[found] : wav[Math.Min(WavFile.HeaderBytes, wav.Length)..];
        if (data.IsEmpty)
            throw new InvalidOperationException($"WAV missing fmt/data chunk. bytes={wav.Length} head={ToHexPreview(wav, 16)}");
        if (stated == null) Log.Warning($"{LogPrefix}WAV missing fmt — assuming PCM16 mono @24kHz");

        var format = stated ?? new WavFormat(WavFile.Pcm, 1, TalkingCharacter.SpeechRate, 16);
        var samples = ReadSamples(data, format);
        if (samples.Length == 0) throw new InvalidOperationException("WAV data chunk empty.");
        // The second argument is the number of frames: 4800 samples in 2 channels are 2400.
        // Math.Max prevents a division by zero when the header states no channels.
        var mono = GapGptTtsAudioCleaner.ToMono(samples, samples.Length / Math.Max(format.Channels, 1), format.Channels);
        return new SoundClip(clipName, mono, 1, format.Rate > 0 ? format.Rate : TalkingCharacter.SpeechRate);
    }

    /// <summary>
    /// Searches byte by byte and trusts no chunk size. Without a "data" it returns the standard
    /// header length, which may lie beyond the end, so the caller has to compare it with the
    /// length.
    /// </summary>
    public static int FindWavDataOffset(ReadOnlySpan<byte> wav)
    {
        for (var offset = FirstChunk; offset + ChunkHeaderBytes <= wav.Length; offset++)
            if (wav[offset..].StartsWith("data"u8)) return offset + ChunkHeaderBytes;
        return WavFile.HeaderBytes;
    }

    /// <summary>Byte by byte, for a file whose sizes lead nowhere. -1 when there is none.</summary>
    public static int FindNextChunk(ReadOnlySpan<byte> wav, int start)
    {
        // Three letters of "fmt" are enough, because WalkChunks accepts both a space and a zero
        // byte as the fourth.
        for (var offset = Math.Max(FirstChunk, start); offset + ChunkHeaderBytes <= wav.Length; offset++)
            if (wav[offset..].StartsWith("data"u8) || wav[offset..].StartsWith("fmt"u8)) return offset;
        return -1;
    }

    public static string ToHexPreview(ReadOnlySpan<byte> bytes, int count) =>
        BitConverter.ToString(bytes[..Math.Min(count, bytes.Length)].ToArray()).Replace('-', ' ');

    private static ReadOnlySpan<byte> Preview(byte[] bytes) => bytes.AsSpan(0, Math.Min(JsonPreviewBytes, bytes.Length));

    // The first byte alone does not tell: one sentence of raw PCM in 128 begins with a bracket too.
    private static bool LooksLikeJson(byte[] bytes)
    {
        if (bytes[0] is not ((byte)'{' or (byte)'[')) return false;
        // UTF-8 never gives more UTF-16 units than it has bytes, so this holds the whole preview.
        Span<char> text = stackalloc char[JsonPreviewBytes];
        // With isFinalBlock false, a letter cut in two at the end of the preview gives
        // NeedMoreData. Only bytes that cannot be UTF-8 give InvalidData and speak against JSON.
        var result = Utf8.ToUtf16(Preview(bytes), text, out _, out var length, replaceInvalidSequences: false, isFinalBlock: false);
        foreach (var letter in text[..length])
            if (char.IsControl(letter) && letter is not ('\t' or '\r' or '\n')) return false;
        return result != OperationStatus.InvalidData;
    }

    /// <summary>
    /// Eleven set bits open an MPEG audio frame, but FF FF is also the quiet PCM sample -1. That is
    /// why CreatePcm16Clip asks for loudness as well.
    /// </summary>
    private static bool BeginsLikeCompressedFile(ReadOnlySpan<byte> bytes) =>
        bytes is [0xFF, >= 0xE0, ..] || bytes.StartsWith("ID3"u8) || bytes.StartsWith("OggS"u8) || bytes.StartsWith("fLaC"u8);

    /// <summary>
    /// Either part is null when it was not found. The first data chunk is kept, whereas a later fmt
    /// chunk replaces an earlier one.
    /// </summary>
    private static (WavFormat? Format, Range? Data) WalkChunks(ReadOnlySpan<byte> wav)
    {
        WavFormat? format = null;
        Range? data = null;
        for (var offset = FirstChunk; offset >= 0 && offset + ChunkHeaderBytes < wav.Length;)
        {
            var id = wav.Slice(offset, 4);
            var size = BinaryPrimitives.ReadInt32LittleEndian(wav[(offset + 4)..]);
            // A size of 2^31 or more reads as negative. It ends the walk, with whatever was found
            // before it.
            if (size < 0) break;
            var start = offset + ChunkHeaderBytes;
            var body = wav[start..];
            // ReadFormat reads up to byte 15, so a shorter body must not reach it.
            if ((id.SequenceEqual("fmt "u8) || id.SequenceEqual("fmt\0"u8)) && Math.Min(size, body.Length) >= 16) format = ReadFormat(body);
            else if (id.SequenceEqual("data"u8)) data ??= size >= 1 && size <= body.Length ? start..(start + size) : start..;

            // Chunks are padded to an even length: a size of 5 takes 6 bytes. The sum is a long
            // because a size near the int limit would overflow.
            var next = (long)start + size + size % 2;
            offset = next < wav.Length ? (int)next : FindNextChunk(wav, start);
        }
        return (format, data);
    }

    /// <summary>
    /// Bytes 8 to 13 hold the byte rate and the block size, which are not needed here.
    /// </summary>
    private static WavFormat ReadFormat(ReadOnlySpan<byte> body) => new(
        Code: BinaryPrimitives.ReadInt16LittleEndian(body),
        Channels: BinaryPrimitives.ReadInt16LittleEndian(body[2..]),
        Rate: BinaryPrimitives.ReadInt32LittleEndian(body[4..]),
        Bits: BinaryPrimitives.ReadInt16LittleEndian(body[14..]));

    private static float[] ReadSamples(ReadOnlySpan<byte> data, WavFormat format)
    {
        // Brought to the output's rate, a file that claims 1 Hz would fill the memory.
        var isRateSound = format.Rate is <= 0 or >= 1000 and <= 384_000;
        // A rate of 0 or less passes, because WavToAudioClip puts the speech rate in its place.
        // The exception must stay an InvalidOperationException, the only type DecodeSpeechAudio
        // catches.
        if (!isRateSound || (format.Code, format.Bits) is not ((WavFile.Pcm, 16 or 24 or 32) or (WavFile.Floats, 32)))
            throw new InvalidOperationException(
                $"Unsupported WAV format={format.Code} bits={format.Bits} ch={format.Channels} rate={format.Rate}");
        return WavFile.ReadSamples(data, format.Code, format.Bits);
    }
}
