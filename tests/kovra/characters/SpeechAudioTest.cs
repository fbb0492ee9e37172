/*
 * Feeds small hand-made sounds to the audio code of the voice characters and compares the results
 * with values that can be worked out on paper. It follows speech from the gateway's bytes to a
 * clip, through resampling, cleanup and fades, and covers the packing of questions, the ring for
 * streamed sound and the voice filter. Wav, Chunk and Format build files whose headers may be
 * wrong on purpose. Steady gives a constant level, so the last sample shows where a stage settles.
 */
using System.Text;
using Kovra.Engine;
using Kovra.Npc.GapGpt;
using Kovra.Npc.Realtime;
using static Kovra.Npc.GapGpt.GapGptTtsAudioCleaner;

namespace Kovra.Tests.Characters;

public sealed class SpeechAudioTest
{
    /// <summary>
    /// Little-endian 0x4000, which is 16384 / 32768 = 0.5.
    /// </summary>
    private static readonly byte[] Half = [0, 0x40];

    /// <summary>
    /// The rate shows which way was taken: 8000 comes from the header, 24,000 is used when there is
    /// none, when it is unusable or when raw PCM is forced. Even with an unusable format only the
    /// data chunk becomes sound, not the header. Stereo is averaged, (0.5 + 0) / 2 = 0.25, but
    /// forced raw PCM yields both values one after the other. An odd byte at the end is dropped.
    /// </summary>
    public static TheoryData<string, byte[], bool, int, float[]> Answers => new()
    {
        { "raw, with an odd byte", [0, 0x80, 0, 0x40, 1], false, 24_000, [-1, 0.5f] },
        { "raw that begins like JSON", [0x7B, 0, 0, 0x40], false, 24_000, [123 / 32768f, 0.5f] },
        { "stereo", Wav(Format(channels: 2), Chunk("data", [.. Half, 0, 0])), false, 8000, [0.25f] },
        { "24 bits", Wav(Format(bits: 24), Chunk("data", [0, 0, 0x80])), false, 8000, [-1] },
        { "32 bits", Wav(Format(bits: 32), Chunk("data", [0, 0, 0, 0xC0])), false, 8000, [-0.5f] },
        { "floats", Wav(Format(code: 3, bits: 32), Chunk("data", BitConverter.GetBytes(0.3f))), false, 8000, [0.3f] },
        { "size of all ones", Wav(Format(), Chunk("data", Half, -1)), false, 8000, [0.5f] },
        { "size 0", Wav(Format(), Chunk("data", Half, 0)), false, 8000, [0.5f] },
        { "odd chunk first", Wav(Chunk("LIST", [1, 0], 1), Format(), Chunk("data", Half)), false, 8000, [0.5f] },
        { "size that overflows", Wav(Chunk("LIST", [], int.MaxValue), Format(), Chunk("data", Half)), false, 8000, [0.5f] },
        { "no format", Wav(Chunk("data", Half)), false, 24_000, [0.5f] },
        { "8 bits", Wav(Format(bits: 8), Chunk("data", Half)), false, 24_000, [0.5f] },
        { "1 Hz", Wav(Format(rate: 1), Chunk("data", Half)), false, 24_000, [0.5f] },
        { "header ignored", Wav(Format(channels: 2), Chunk("data", [.. Half, 0, 0])), true, 24_000, [0.5f, 0] },
    };

    [Theory, MemberData(nameof(Answers))]
    public void Whatever_the_gateway_sends_becomes_a_clip(string name, byte[] bytes, bool forceRawPcm, int rate, float[] expected)
    {
        var clip = GapGptVoiceClient.DecodeSpeechAudio(bytes, 0, name, forceRawPcm);
        var samples = new float[clip.Frames];
        clip.Read(samples);
        Assert.Equal(rate, clip.Rate);
        Assert.Equal(expected, samples);
    }

    [Fact]
    public void An_error_in_JSON_is_known_although_its_preview_ends_within_a_letter()
    {
        // The opening takes 3 bytes and each letter 2, so 118 letters end at byte 239. The preview
        // stops one byte later, within a letter, and the last dot in the pattern matches what that
        // half is decoded to. JSON is refused although raw PCM is forced.
        var body = Encoding.UTF8.GetBytes($"[\"x{new string('س', 500)}\"]");
        var failure = Assert.Throws<InvalidOperationException>(() => GapGptVoiceClient.DecodeSpeechAudio(body, 0, "", true));
        Assert.Matches("^TTS returned JSON, not audio: \\[\"xس{118}.$", failure.Message);
    }

    [Theory]
    [InlineData("MP3", new byte[] { 0xFF, 0xFB }, true)]
    [InlineData("MP3 with a title", new byte[] { (byte)'I', (byte)'D', (byte)'3', 4 }, true)]
    [InlineData("Ogg", new byte[] { (byte)'O', (byte)'g', (byte)'g', (byte)'S' }, true)]
    [InlineData("loud speech", new byte[] { 0xFF, 0x0B }, false)]
    public void Only_what_is_loud_and_begins_like_a_compressed_file_is_refused(string what, byte[] head, bool isRefused)
    {
        // The pairs are 0x7000 and 0x9000, or 0.875 and -0.875. The heads have an even number of
        // bytes, so the samples after them stay aligned.
        byte[] loud = [.. head, .. Enumerable.Repeat<byte[]>([0, 0x70, 0, 0x90], 3000).SelectMany(pair => pair)];
        byte[] quiet = [.. head, .. new byte[12_000]];
        // The last head lacks the eleven set bits that begin an MPEG frame, so loudness alone does
        // not get it refused.
        Assert.Equal(isRefused, Record.Exception(() => Decode(loud)) is InvalidOperationException);
        Assert.Equal(quiet.Length / 2, Decode(quiet).Frames);
        // Read as 16 bits, even its silence is loud.
        Assert.Equal(3000, Decode(Wav(Format(bits: 8), Chunk("data", [.. Enumerable.Repeat((byte)0x80, 6000)]))).Frames);

        SoundClip Decode(byte[] bytes) => GapGptVoiceClient.DecodeSpeechAudio(bytes, 0, what, forceRawPcm: false);
    }

    /// <summary>
    /// The scale is 32767: 1.5 is clipped to 0x7FFF, -1.5 to -32767 or 0x8001, and 0.5 gives
    /// 16383.5, which is rounded to 0x4000.
    /// </summary>
    [Fact]
    public void A_question_is_packed_with_clipped_and_rounded_samples() => Assert.Equal(
        Wav(Format(), Chunk("data", [0xFF, 0x7F, 0x01, 0x80, .. Half])), GapGptVoiceClient.BuildWav([1.5f, -1.5f, 0.5f], 8000));

    [Fact]
    public void A_clip_is_brought_to_the_output_rate_and_faded()
    {
        Assert.Equal([0, 0.5f, 1, 1], ResampleLinear([0, 1], 24_000, 48_000));
        Assert.Equal(184, ResampleLinear(new float[100], 24_000, 44_100).Length);

        var source = new SoundClip("", Steady(0.5f, 400), 2, 24_000);
        var samples = new float[400];
        Assert.True(BuildSmoothPlaybackClip(source, "", false, 0, 0, 0, 1, false, 1, 0).Read(samples));
        // The fade-in is linear: half the level at index 48 and all of it at 96. The fade-out ends
        // at exactly 0.
        Assert.Equal((0, 0.25f, 0.5f, 0), (samples[0], samples[48], samples[96], samples[^1]));
    }

    /// <summary>
    /// Normalizing raises 0.1 only fourfold and leaves near silence as it is. The limiter holds
    /// -1.5 at -0.98, the gate lowers 0.025 to a quarter, and the high pass removes a constant
    /// level altogether.
    /// </summary>
    [Theory]
    [InlineData(0.1f, 0, 0, true, 0.4f)]
    [InlineData(0.00005f, 0, 0, true, 0.00005f)]
    [InlineData(-1.5f, 0, 0, false, -0.98f)]
    [InlineData(0.025f, 0, 0.2f, false, 0.00625f)]
    [InlineData(0.5f, 60, 0, false, 0)]
    public void Each_stage_of_the_cleanup_settles_where_it_should(float level, float highPassHz, float gate, bool normalize, float settled)
    {
        var samples = Steady(level, 4800);
        CleanInPlace(samples, 24_000, highPassHz, 11_000, gate, softClip: 1, normalize, 0.85f, 0);
        Assert.Equal(settled, samples[^1], 0.00001f);
    }

    [Fact]
    public void The_ring_gathers_before_it_plays_interpolates_and_gathers_again_when_it_ran_dry()
    {
        var ring = new SmoothPcmRing(100, 10);
        var heard = new float[6];
        // These are 5999 samples, one too few to start. The three bytes below add a sample of -1,
        // their odd byte is dropped, and playback begins.
        ring.WriteFloats([0.2f, .. Steady(0.4f, 5998)]);
        Assert.Equal(0, ring.ReadResampled(heard, 2, 48_000));
        ring.WritePcm16Le([0, 0x80, 1]);
        Assert.Equal(3, ring.ReadResampled(heard, 2, 48_000));
        // At twice the source rate each frame moves on by half a sample: 0.2, 0.3, 0.4, each
        // written to both channels.
        Assert.Equal([0.2f, 0.2f, 0.3f, 0.3f, 0.4f, 0.4f], heard.Select(sample => MathF.Round(sample, 5)));

        // Filled with ones, so that the silence after the end must really be written. Reading goes
        // on at position 1.5, hence index 5998 lies at 5999.5 and holds the last sample, -1.
        heard = Steady(1, 6100);
        ring.ReadResampled(heard, 1, 24_000);
        Assert.Equal((-1, 0, false), (heard[5998], heard[5999], ring.IsPrimed));

        // 48,001 samples are one more than the ring holds, so the oldest, 0.1, is lost and 0.7 is
        // heard first.
        ring.WriteFloats([0.1f, .. Steady(0.7f, 48_000)]);
        ring.ReadResampled(heard, 1, 24_000);
        Assert.Equal((0.7f, 48_000 - 6100), (heard[0], ring.Count));
    }

    [Fact]
    public void The_ring_interpolates_where_its_end_meets_its_beginning()
    {
        var ring = new SmoothPcmRing(48_000, 0);
        ring.WriteFloats(new float[48_000]);
        // Leaves one sample in the last place of the ring. The next one written goes to the first
        // place, and the value between them needs both.
        ring.ReadResampled(new float[47_999], 1, 24_000);
        ring.WriteFloats([1]);
        var heard = new float[3];
        ring.ReadResampled(heard, 1, 48_000);
        Assert.Equal([0, 0.5f, 1], heard);
    }

    /// <summary>
    /// 0.8 * 1.35 = 1.08 is limited to 1, yet with a gain of 1.0005 a level of 1.5 passes without a
    /// limit, and a high pass of 1 Hz does not wear it down. At 70 Hz a constant level vanishes.
    /// </summary>
    [Theory]
    [InlineData(0.5f, 1.35f, 0, 0, 0, 0.675f)]
    [InlineData(0.8f, 1.35f, 0, 0, 0, 1)]
    [InlineData(1.5f, 1.0005f, 0, 0, 1, 1.5f)]
    [InlineData(0.5f, 1, 1, 0, 0, 0.5347f)]
    [InlineData(0.2f, 1, 0, 0.5f, 0, 0.34f)]
    [InlineData(0.5f, 1, 0, 0, 70, 0)]
    public void The_voice_filter_settles_where_it_should_without_allocating(
        float level, float gain, float compression, float warmth, float highPassHz, float settled)
    {
        var npc = new RealtimeNpcTalker { playbackGain = gain, compression = compression, warmth = warmth, rumbleHighPassHz = highPassHz };
        var filter = new VoiceCharacterFilter(npc);
        var samples = new float[48_000];
        Allocations.AssertNone(() =>
        {
            // The filter works in place, so the level is set anew within the measured action.
            Array.Fill(samples, level);
            filter.ApplyVoiceCharacter(samples);
        });
        Assert.Equal(settled, samples[^1], 0.001f);
    }

    private static float[] Steady(float level, int count) => [.. Enumerable.Repeat(level, count)];

    private static byte[] Wav(params byte[][] chunks) => Chunk("RIFF", [.. "WAVE"u8, .. chunks.SelectMany(chunk => chunk)]);

    /// <summary>
    /// A size of its own lets a header lie: -1 is written as four bytes of 0xFF. With a size of 1
    /// and a body of 2, the second byte is the padding that RIFF demands after an odd chunk.
    /// </summary>
    private static byte[] Chunk(string id, byte[] body, int? size = null) =>
        [.. Encoding.ASCII.GetBytes(id), .. BitConverter.GetBytes(size ?? body.Length), .. body];

    private static byte[] Format(int code = 1, int channels = 1, int rate = 8000, int bits = 16)
    {
        var frameBytes = channels * bits / 8;
        // Each word holds a 32-bit field or two 16-bit ones, the first in the lower half. The
        // defaults give 1 and 1, 8000, 16,000, then 2 and 16.
        int[] words = [code | channels << 16, rate, rate * frameBytes, frameBytes | bits << 16];
        return Chunk("fmt ", [.. words.SelectMany(BitConverter.GetBytes)]);
    }
}
