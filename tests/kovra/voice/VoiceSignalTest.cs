/*
 * Checks the calculations and choices of the voice chat by calling them directly, with made-up
 * samples in place of a microphone. xunit builds a new instance for each test case, so the world
 * and the voice settings in it start fresh, and Dispose ends that world. Codec, receiver, gate,
 * filters and jitter buffer carry state from one call to the next, so their tests feed a single
 * instance in playing order. Zones and room settings are components, and take effect by being
 * added to the world.
 */
using Kovra.Engine;

namespace Kovra.Tests;

/// <summary>The parts of the voice that need no room.</summary>
public sealed class VoiceSignalTest : IDisposable
{
    /// <summary>
    /// Has to stay above _settings: initialisers run in textual order, and the SceneObject there is
    /// handed no world, so one must exist by then.
    /// </summary>
    private readonly TestWorld _world = new();
    private readonly NetworkVoiceChat _settings = new SceneObject("Voice").Add<NetworkVoiceChat>();

    public void Dispose() => _world.Dispose();

    /// <summary>
    /// 36000 lies 12000 from both 24000 and 48000, and 10000 lies 2000 from both 8000 and 12000, so
    /// these two pin the rule for ties. The distance from int.MinValue to 8000 does not fit in an
    /// int and would wrap round if reckoned in one.
    /// </summary>
    [Theory]
    [InlineData(44100, 48000)]
    [InlineData(36000, 48000)]
    [InlineData(10000, 12000)]
    [InlineData(int.MinValue, 8000)]
    public void A_rate_snaps_to_the_nearest_and_a_tie_to_the_higher(int rate, int snapped) =>
        Assert.Equal(snapped, VoiceOpusCodec.SnapSampleRate(rate));

    [Fact]
    public void A_packet_is_five_bytes_of_header_and_the_frame()
    {
        // 960 is 0x03C0 and travels low byte first, as 0xC0, 3. The rate 44100 snaps to 48000,
        // which is number 4. The length 2 takes 7 and 8 from the buffer and leaves 9 behind.
        Assert.Equal([1, 2, 0xC0, 3, 4, 7, 8], VoicePacket.BuildVoicePacketOpus([7, 8, 9], 2, 960, 44100));
        Assert.Equal([1, 2, 0x40, 1, 2], VoicePacket.BuildVoicePacketOpus([], 0, 320, 16000));
        // Number 9 belongs to no rate and is read as 48000 instead of raising an exception.
        Assert.Equal([8000, 12000, 16000, 24000, 48000, 48000], new byte[] { 0, 1, 2, 3, 4, 9 }.Select(VoicePacket.HeaderToSampleRate));
    }

    [Fact]
    public void A_codec_refuses_other_rates_and_a_decoder_encodes_nothing()
    {
        var refusal = Assert.Throws<ArgumentException>(() => VoiceOpusCodec.CreateDecoderOnly(44100, 1));
        Assert.Equal("Opus sample rate 44100 is not supported.", refusal.Message);
        Assert.Equal(0, VoiceOpusCodec.CreateDecoderOnly(48000, 1).Encode(new short[960], 0, 960));
    }

    [Theory]
    [InlineData(8000)]
    [InlineData(24000)]
    public void A_voice_from_a_microphone_with_another_rate_has_no_seams(int rate)
    {
        var codec = VoiceOpusCodec.CreateEncoderDecoder(rate, 1, 24000);
        var tone = Array.ConvertAll(VoiceKit.Tone(0.3f, rate, hertz: 400, rate), SoundSamples.FloatToPcm16);
        var receiver = new VoiceReceiver(_settings);
        var heard = new List<float>();
        for (var start = 0; start < rate; start += rate / 50)
        {
            var length = codec.Encode(tone, start, rate / 50);
            heard.AddRange(receiver.Decode(VoicePacket.BuildVoicePacketOpus(codec.EncodeBuffer!, length, rate / 50, rate)));
        }
        Assert.Equal(Sound.Rate, heard.Count);
        // A break where two 20 ms frames meet would bend the curve more sharply than the tone
        // itself does, hence a limit of twice the bend of a pure tone. The first half second is
        // left out of the measurement.
        Assert.InRange(VoiceKit.SharpestBend(heard[(Sound.Rate / 2)..]), 0, 2 * VoiceKit.SharpestBend(VoiceKit.Tone(0.3f, hertz: 400)));
    }

    [Theory]
    [InlineData("high", 120, 0.707f)]
    [InlineData("high", 30, 0.062f)]
    [InlineData("low", 7000, 0.707f)]
    [InlineData("low", 500, 1)]
    [InlineData("band", 1850, 1)]
    [InlineData("band", 100, 0.087f)]
    public void Filters_pass_their_band(string kind, float hertz, float share)
    {
        BiquadFilter filter = kind switch
        {
            "high" => new HighPassFilter(48000, 120),
            "low" => new LowPassFilter(48000, 7000),
            _ => new BandpassFilterOld(48000, 300, 3400),
        };
        // A sine with a peak of √2 has an RMS of 1, so the RMS that comes out is the share that
        // passed. At a cutoff that is 0.707; two octaves below 120 Hz a second-order filter leaves
        // about (30/120)² = 0.062.
        var filtered = Array.ConvertAll(VoiceKit.Tone(MathF.Sqrt(2), 48000, hertz), filter.Process);
        Assert.Equal(share, SoundSamples.ComputeRms(filtered.AsSpan(24000)), 0.01f);
    }

    /// <summary>
    /// L opens the gate, m merely keeps it open, and q lets it close. In the first row q restarts
    /// the count, and the m after two more L does not complete it. In the last row the 17 quiet
    /// frames start at the fourth place: ten pass as before, five more are still sent, and the last
    /// two are held back.
    /// </summary>
    [Theory]
    [InlineData("LLqLLmm", "0000000")]
    [InlineData("LLLmmmmmmmmmmmmmmmmm", "00111111111111111111")]
    [InlineData("LLLqqqqqqqqqqqqqqqqq", "00111111111111111100")]
    public void The_gate_opens_on_the_third_loud_frame_and_sends_five_from_the_eleventh_quiet_one(string frames, string sent)
    {
        _settings.useVoiceActivation = true;
        var gate = new VoiceGate(_settings, 48000);
        var levels = frames.Select(frame => frame switch { 'L' => 0.1f, 'm' => 0.01f, _ => 0.001f });
        Assert.Equal(sent, string.Concat(levels.Select(level => gate.Process(Steady(level)) ? 1 : 0)));
    }

    [Fact]
    public void Lip_sync_rises_in_one_block_falls_slower_and_decays_when_blocks_stop()
    {
        var levels = new LipSyncLevels();
        levels.UpdateLipSyncFromSamples(Steady(1), 48000, now: 0);
        Assert.Equal((1, 1, 0), (levels.Level, levels.Low, levels.High));
        levels.UpdateLipSyncFromSamples(Steady(0), 48000, now: 0.02);
        levels.DecayWhenIdle(now: 0.07, 0.01f);
        Assert.Equal(0.24f, levels.Level, 0.001f);
        // Between the two checks nothing but this call touches the level, so the drop from 0.24 to
        // 0.02 is the idle decay alone.
        levels.DecayWhenIdle(now: 0.09, 0.01f);
        Assert.Equal(0.02f, levels.Level, 0.001f);
    }

    [Fact]
    public void Playback_fades_in_with_the_first_frame_and_out_when_it_runs_dry()
    {
        var buffer = new VoiceJitterBuffer(_settings);
        buffer.Write(Steady(0.5f));
        var heard = Read(buffer, 1400);
        // Both fades last 256 samples, and halfway the gain is sin 45°, so 0.5 becomes 0.354. The
        // frame ends at 960, and the fade-out follows after it, up to 1216.
        Assert.Equal([0, 0.354f, 0.5f, 0.5f, 0.354f, 0], new[] { 0, 128, 256, 960, 1088, 1216 }.Select(at => MathF.Round(heard[at], 3)));

        buffer.Write(Steady(0.5f));
        Assert.Equal(0, Read(buffer, 1000)[0]);
        // The last read took 960 samples and 40 of the fade-out, which was therefore unfinished. A
        // frame that comes in time is heard at full strength at once, without a new fade from 0.
        buffer.Write(Steady(0.25f));
        Assert.Equal(0.25f, Read(buffer, 1)[0]);
    }

    /// <summary>
    /// Names that tell of a loopback or a mix are passed over even if they contain "microphone",
    /// but are taken when nothing else is there. A preferred name is compared without regard to
    /// case and beats that rule; one that is not plugged in is ignored.
    /// </summary>
    [Theory]
    [InlineData("Stereo Mix;Camera;Headset Microphone", "", "Headset Microphone")]
    [InlineData("Loopback microphone;Camera", "", "Camera")]
    [InlineData("Virtual Cable", "", "Virtual Cable")]
    [InlineData("Microphone;Stereo Mix", "stereo MIX", "Stereo Mix")]
    [InlineData("Camera;Microphone", "Lost", "Microphone")]
    public void A_real_microphone_is_chosen_unless_the_user_wants_another(string devices, string preferred, string chosen) =>
        Assert.Equal(chosen, MicrophoneChoice.ResolveMicrophoneDevice(devices.Split(';'), preferred));

    [Theory]
    [InlineData(0, 0, true)]
    [InlineData(0, -1, true)]
    [InlineData(3, 3, true)]
    [InlineData(0, 90, false)]
    [InlineData(90, 100, true)]
    [InlineData(199, 90, true)]
    [InlineData(90, 200, false)]
    [InlineData(150, 160, false)]
    public void Zones_keep_voices_apart_only_where_the_room_says_so(int listener, int speaker, bool hears)
    {
        Assert.True(VoiceAudibility.ShouldZonesAllowHearing(listener, speaker));
        new SceneObject("Audio").Add<VoiceRoomAudioSettings>();
        Assert.Equal(hears, VoiceAudibility.ShouldZonesAllowHearing(listener, speaker));
    }

    [Fact]
    public void The_smallest_zone_counts_and_its_circle_is_drawn_where_it_ends_whatever_the_scale()
    {
        VoiceZone[] zones = [Zone(4, radius: 20, scale: 1), Zone(3, radius: 5, scale: 2), Zone(2, radius: 5, scale: 1)];
        // All three points are 10 up, beyond the radius of 5, so height does not count. At 5.1 the
        // answer is 4 although zone 3 has the scale 2: a radius is in world units.
        Assert.Equal([3, 4, 0], new[] { 4.9f, 5.1f, 21 }.Select(x => VoiceZone.ResolveZoneIdAtPosition(new(x, 10, 0), zones)));
        var circle = zones[1].SceneObject.FindInChildren<LineRenderer>()!;
        Assert.Equal(5, circle.Transform.ToWorldPoint(circle.Points[0]).X, 0.001f);

        // A script may change all of it later.
        (zones[1].radius, zones[1].zoneColor, zones[1].lineWidth) = (8, Color.White, 0.1f);
        Assert.Equal(8, circle.Transform.ToWorldPoint(circle.Points[0]).X, 0.001f);
        // The collider is scaled with its object, so 4 times the scale 2 gives the 8 in the world.
        Assert.Equal(4, zones[1].Find<SphereCollider>()!.Radius);
        Assert.Equal((Color.White, 0.1f), (circle.Colors.Evaluate(0), circle.StartWidth));
        zones[1].showZoneInScene = false;
        Assert.False(circle.SceneObject.Active);

        static VoiceZone Zone(int id, float radius, float scale)
        {
            var place = new SceneObject("Zone");
            place.Transform.LocalScale = new(scale);
            return place.Add<VoiceZone>(zone => (zone.zoneId, zone.radius) = (id, radius));
        }
    }

    [Theory]
    [InlineData(3, 8)]
    [InlineData(int.MaxValue, 512)]
    public void A_circle_has_only_so_many_points_whatever_a_downloaded_room_asks_for(int wished, int drawn)
    {
        var zone = new SceneObject("Zone").Add<VoiceZone>(made => made.circleSegments = wished);
        Assert.Equal(drawn, zone.SceneObject.FindInChildren<LineRenderer>()!.Points.Count);
    }

    private static float[] Steady(float value, int samples = 960) => [.. Enumerable.Repeat(value, samples)];

    private static float[] Read(VoiceJitterBuffer buffer, int samples)
    {
        var heard = new float[samples];
        buffer.Read(heard);
        return heard;
    }
}
