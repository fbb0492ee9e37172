/*
 * Checks what the mixer makes of playing sources by reading the mixed samples themselves. A test
 * starts sources through Ear.Steady, whose callback sets them up, then pulls blocks with _ear.Hear
 * and compares left and right with worked-out values. A plain steady source is heard as a constant
 * 0.5, so a gain can be read off a single sample. Changes made between two pulls may still be
 * gliding in the next block, which is why several tests throw a block away before they measure.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Sounds;

public sealed class MixingTest : IDisposable
{
    /// <summary>
    /// Fade is a two-hundredth of a second in samples, the length of the ramp when a sound starts
    /// or stops.
    /// </summary>
    private const int Block = Ear.Block, Fade = Sound.Rate / 200;
    private readonly Ear _ear = new();

    public void Dispose() => _ear.Dispose();

    /// <summary>
    /// Between 1 and 20 metres the logarithmic share at 5 metres is (1/5 - 1/20) / (1 - 1/20) =
    /// 3/19 and the linear one (20 - 5) / (20 - 1) = 15/19, each times the 0.5 of the clip. Nearer
    /// than 1 metre nothing gets louder, so 0.5 metres must sound like 1.
    /// </summary>
    [Theory]
    [InlineData(RollOff.Logarithmic, 0.5f, 0.5f * 3 / 19, 0)]
    [InlineData(RollOff.Linear, 0.5f, 0.5f * 15 / 19, 0)]
    public void Loudness_falls_with_distance(RollOff rollOff, float at1Metre, float at5Metres, float at20Metres)
    {
        var source = Ear.Steady(prepare: source => (source.SpatialBlend, source.RollOff, source.DopplerLevel) = (1, rollOff, 0));
        foreach (var (metres, expected) in new[] { (1f, at1Metre), (5f, at5Metres), (20f, at20Metres), (0.5f, at1Metre) })
        {
            source.Transform.Position = new Vector3(0, 0, metres);
            _ear.Hear();
            var (left, right) = _ear.Hear();
            Assert.Equal(expected, left[^1], 0.0001f);
            Assert.Equal(expected, right[0], 0.0001f);
        }
    }

    /// <summary>
    /// With an infinite MaxDistance the plain linear formula would divide infinity by infinity, so
    /// full loudness has to come from a case of its own. The NaN position must give silence without
    /// staying behind in the gains: at 30 metres the 0.5 is back.
    /// </summary>
    [Fact]
    public void Without_a_farthest_distance_a_sound_is_heard_everywhere_also_after_it_was_nowhere()
    {
        var source = Ear.Steady(prepare: source =>
            (source.SpatialBlend, source.RollOff, source.MaxDistance) = (1, RollOff.Linear, float.PositiveInfinity));
        foreach (var (metres, expected) in new[] { (500f, 0.5f), (float.NaN, 0f), (30f, 0.5f) })
        {
            source.Transform.Position = new Vector3(0, 0, metres);
            _ear.Hear();
            Assert.Equal(expected, _ear.Hear().Left[^1], 0.0001f);
        }
    }

    [Theory]
    [InlineData(2, 0, 1)]
    [InlineData(-2, 0, -1)]
    [InlineData(2, 180, 0)]
    public void A_sound_comes_from_its_side_unless_it_is_spread_all_around(float metresToTheRight, float spread, int louderSide)
    {
        Ear.Steady(new Vector3(metresToTheRight, 0, 0), source => (source.SpatialBlend, source.Spread) = (1, spread));
        var (left, right) = _ear.Hear(2);
        // Rounding to one decimal turns a difference under 0.05 into 0, which is how the fully
        // spread sound counts as having no louder side.
        Assert.Equal(louderSide, Math.Sign(MathF.Round(right[^1] - left[^1], 1)));
        Assert.True(left[^1] > 0 && right[^1] > 0);
    }

    [Fact]
    public void A_sound_fades_in_and_out_sample_by_sample()
    {
        var source = Ear.Steady();
        var (heard, _) = _ear.Hear();
        // Sample 0 is silent, sample Fade / 2 has 0.25, and from sample Fade on the full 0.5 is
        // there.
        for (var i = 0; i < Block; i++) Assert.Equal(0.5f * Math.Min((float)i / Fade, 1), heard[i], 0.0001f);
        source.Stop();
        // The source counts as stopped at once, although its fade-out is only heard in the next
        // block.
        Assert.False(source.IsPlaying);
        (heard, _) = _ear.Hear();
        for (var i = 0; i < Block; i++) Assert.Equal(0.5f * Math.Max(1 - (float)i / Fade, 0), heard[i], 0.0001f);
        Assert.Equal(0, _ear.Hear().Left.Max());
    }

    [Fact]
    public void A_moved_source_and_a_new_volume_never_jump()
    {
        var source = Ear.Steady(prepare: source => source.SpatialBlend = 1);
        // This block uses up the fade-in, whose own slope would otherwise be measured below.
        _ear.Hear();
        source.Transform.Position = new Vector3(8, 0, 0);
        // Position and volume change between the same two blocks, so both glides overlap and must
        // stay under the limit together.
        Sound.Volume = 2;
        var (left, right) = _ear.Hear(2);
        for (var i = 1; i < left.Length; i++)
            Assert.True(Math.Abs(left[i] - left[i - 1]) < 0.002f && Math.Abs(right[i] - right[i - 1]) < 0.002f, $"A jump at sample {i}");
        Assert.True(right[^1] > 4 * left[^1], "It stands on the right now.");
    }

    [Fact]
    public void A_paused_clip_goes_on_where_it_was()
    {
        // The value of a heard sample tells its place in the clip: 0.25 comes from a quarter of a
        // second in.
        var ramp = Enumerable.Range(0, Sound.Rate).Select(i => (float)i / Sound.Rate).ToArray();
        var source = Ear.Steady(prepare: source => source.Clip = new SoundClip("Ramp", ramp, 1, Sound.Rate));
        _ear.Hear();
        source.Pause();
        Assert.False(source.IsPlaying);
        _ear.Hear(5);
        source.Resume();
        Assert.True(source.IsPlaying);
        // One block was heard before the pause and Fade more samples ran during the fade-out; the
        // silence after that moves nothing. Playing resumes at Block + Fade, and sample 500 lies
        // beyond the new fade-in.
        Assert.Equal(ramp[Block + Fade + 500], _ear.Hear().Left[500], 0.0001f);

        source.PlayedSeconds = 0.5f;
        Assert.Equal(0.5f, source.PlayedSeconds, 0.0001f);
        _ear.Hear();
        Assert.Equal(ramp[Sound.Rate / 2 + Block], _ear.Hear().Left[0], 0.0001f);
    }

    [Fact]
    public void A_source_plays_exactly_as_long_as_its_clip()
    {
        var source = Ear.Steady(prepare: source =>
            source.Clip = new SoundClip("Two blocks", Enumerable.Repeat(0.5f, 2 * Block).ToArray(), 1, Sound.Rate));
        source.Loop = false;
        _ear.Hear();
        Assert.True(source.IsPlaying);
        // The last sample has full loudness, so a clip that runs out gets no fade-out, and the
        // source is over with this very block.
        Assert.Equal(0.5f, _ear.Hear().Left[^1], 0.0001f);
        Assert.False(source.IsPlaying);
        Assert.Equal(0, _ear.Hear().Left.Max());

        source.Loop = true;
        source.Play();
        // Five blocks from a clip of two cross its seam twice. A gap or a new fade there would
        // leave samples other than 0.5.
        Assert.All(_ear.Hear(5).Left[Fade..], sample => Assert.Equal(0.5f, sample, 0.0001f));
        Assert.True(source.IsPlaying);
    }

    [Theory]
    [InlineData(48_000, 1, 440)]
    [InlineData(24_000, 1, 440)]
    [InlineData(44_100, 1.5f, 660)]
    public void Rate_and_pitch_decide_the_height_of_a_tone(int rate, float pitch, float expectedHertz)
    {
        var tone = Enumerable.Range(0, rate).Select(i => MathF.Sin(i * 440 * MathF.Tau / rate)).ToArray();
        Ear.Steady(prepare: source => (source.Clip, source.Pitch) = (new SoundClip("Tone", tone, 1, rate), pitch));
        var (heard, _) = _ear.Hear(47);
        // A wave crosses zero upwards once, so the rises divided by the heard seconds give its
        // hertz.
        var rises = Enumerable.Range(1, heard.Length - 1).Count(i => heard[i - 1] < 0 && heard[i] >= 0);
        Assert.Equal(expectedHertz, rises * Sound.Rate / (float)heard.Length, 2f);
        // Between the samples lies a smooth wave, not a staircase.
        var steepest = Enumerable.Range(1, heard.Length - 1).Max(i => Math.Abs(heard[i] - heard[i - 1]));
        // A full sine changes by at most 2 pi f / Rate per sample, and 5 % are left for error.
        // Merely repeating the samples of a clip at half the mixing rate would about double that
        // step.
        Assert.True(steepest < 1.05f * expectedHertz * MathF.Tau / Sound.Rate);
    }

    [Fact]
    public void An_approaching_source_sounds_higher()
    {
        var tone = Enumerable.Range(0, Sound.Rate).Select(i => MathF.Sin(i * 1000 * MathF.Tau / Sound.Rate)).ToArray();
        var source = Ear.Steady(new Vector3(0, 0, 100), source =>
        {
            source.Clip = new SoundClip("Siren", tone, 1, Sound.Rate);
            source.SpatialBlend = 1;
            source.MaxDistance = 200;
            // The source starts at 100 metres and comes nearer, so it stays within MinDistance and
            // distance never changes its loudness.
            source.MinDistance = 150;
        });
        var rises = 0;
        for (var block = 0; block < 94; block++)
        {
            // 34.3 metres per second is a tenth of the speed of sound, which raises 1000 hertz to
            // 1000 / (1 - 0.1), about 1111.
            source.Transform.Position -= new Vector3(0, 0, 34.3f * Block / Sound.Rate);
            var (heard, _) = _ear.Hear();
            // The first 47 blocks let the pitch settle. The other 47 last about a second, so their
            // rises nearly equal the hertz.
            if (block >= 47) rises += Enumerable.Range(1, Block - 1).Count(i => heard[i - 1] < 0 && heard[i] >= 0);
        }
        Assert.InRange(rises, 1090, 1130);
    }

    [Fact]
    public void What_matters_least_falls_silent_when_too_much_plays()
    {
        for (var i = 0; i < 64; i++) Ear.Steady(prepare: source => source.Volume = 0.01f);
        var unimportant = Ear.Steady(prepare: source => (source.Priority, source.Volume) = (200, 0.5f));
        // The quiet sources give 0.01 * 0.5 = 0.005 each, 0.32 together. The 65th would add 0.25
        // but is left out: priority goes before loudness, and a lower number matters more.
        Assert.Equal(64 * 0.005f, _ear.Hear().Left[^1], 0.001f);
        Assert.True(unimportant.IsPlaying);
        unimportant.Priority = 0;
        _ear.Hear();
        // Priority 0 pushes out one of the quiet sources: 63 * 0.005 + 0.25 = 0.565.
        Assert.Equal(63 * 0.005f + 0.25f, _ear.Hear().Left[^1], 0.001f);
    }

    [Fact]
    public void Too_loud_a_mix_is_turned_down_instead_of_cut_off()
    {
        var tone = Enumerable.Range(0, Sound.Rate).Select(i => MathF.Sin(i * 480 * MathF.Tau / Sound.Rate)).ToArray();
        for (var i = 0; i < 4; i++) Ear.Steady(prepare: source => source.Clip = new SoundClip("Tone", tone, 1, Sound.Rate));
        _ear.Hear(2);
        var heard = _ear.Hear().Left;
        Assert.InRange(heard.Max(), 0.99f, 1);
        // Four equal tones add up to a peak of 4. Cut off at 1, they would be flat for about 42 %
        // of the time; a wave scaled down whole is above 0.999 for about 1.4 %.
        Assert.True(heard.Count(sample => sample > 0.999f) < 30, "The tops of the wave are flat.");
    }

    [Fact]
    public void An_echo_outlives_its_sound_and_ends()
    {
        var random = new Random(1);
        var rain = Enumerable.Range(0, Sound.Rate).Select(_ => random.NextSingle() - 0.5f).ToArray();
        var source = Ear.Steady(prepare: source => source.Clip = new SoundClip("Rain", rain, 1, Sound.Rate));
        source.SceneObject.Add<ReverbFilter>().Preset = ReverbPreset.Hall;
        _ear.Hear(100);
        source.SceneObject.DestroyNow();
        _ear.Hear();
        var echo = Strength();
        Assert.InRange(echo, 0.03f, 0.3f);
        _ear.Hear(102);
        Assert.InRange(Strength(), echo / 3000, echo / 300); // After 2.2 seconds a thousandth is left.
        _ear.Hear(100);
        // An exact zero shows that the tail is ended, not left to shrink on.
        Assert.Equal(0, Strength());

        // Root mean square of a newly pulled block, so each call also moves the sound on by one
        // block.
        float Strength() => MathF.Sqrt(_ear.Hear().Left.Average(sample => sample * sample));
    }

    [Fact]
    public void A_loop_goes_on_when_its_object_comes_back_and_anything_else_is_over()
    {
        var (loop, other) = (Ear.Steady(), Ear.Steady());
        other.Loop = false;
        _ear.Hear();
        loop.SceneObject.ActiveSelf = other.SceneObject.ActiveSelf = false;
        Assert.False(loop.IsPlaying || other.IsPlaying);
        _ear.Hear();
        // The block before this one took the fade-out.
        Assert.Equal(0, _ear.Hear().Left.Max());
        loop.SceneObject.ActiveSelf = other.SceneObject.ActiveSelf = true;
        Assert.True(loop.IsPlaying);
        Assert.False(other.IsPlaying);
    }

    [Fact]
    public void Mixing_allocates_nothing()
    {
        for (var i = 0; i < 8; i++) Ear.Steady(new Vector3(i, 0, 1), source => source.SpatialBlend = 1).SceneObject.Add<ReverbFilter>();
        var mixer = Sound.MixByHand();
        var block = new float[2 * Block];
        // Sources, mixer and the two-channel block are made beforehand, so just stepping the world
        // and mixing are measured.
        Allocations.AssertNone(() =>
        {
            for (var i = 0; i < 50; i++)
            {
                _ear.World.Step(0.02f);
                mixer.Mix(block);
            }
        });
    }
}
