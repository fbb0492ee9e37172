/*
 * Checks clips whose samples come from a callback while they play. Play starts such a clip with a
 * nominal length of one second, and the tests count how often the callback is asked and what
 * arrives in the ear. The callback runs while a block is mixed, so its calls follow the blocks
 * pulled with _ear.Hear.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Sounds;

public sealed class StreamTest : IDisposable
{
    private readonly Ear _ear = new();
    public void Dispose() => _ear.Dispose();

    private static SoundSource Play(int rate, Action<float[]> fill) =>
        Ear.Steady(prepare: source => source.Clip = SoundClip.Streamed("Voice", rate, 1, rate, fill));

    [Theory]
    [InlineData(48_000, 1, 1)]
    [InlineData(48_000, 1.5f, 1.5f)]
    [InlineData(16_000, 1, 1)]
    public void A_stream_is_asked_for_as_much_as_is_played_and_never_twice_for_the_same(int rate, float pitch, float callsPerBlock)
    {
        var (calls, next) = (0, 0);
        var source = Play(rate, samples =>
        {
            calls++;
            // A running number makes a lost or repeated buffer visible as a jump in the heard
            // slope.
            for (var i = 0; i < samples.Length; i++) samples[i] = next++ / 1_000_000f;
        });
        source.Pitch = pitch;
        var (heard, _) = _ear.Hear(100);
        Assert.Equal(100 * callsPerBlock, calls, 2f);
        // The first block is skipped because of its fade-in. At 16,000 hertz and 48,000 mixed, the
        // slope is a third of a millionth per sample.
        for (var i = Ear.Block; i < heard.Length; i++)
            Assert.Equal(heard[i - 1] + pitch * rate / Sound.Rate / 1_000_000f, heard[i], 0.000001f);
        Assert.True(source.IsPlaying, "It loops, so it goes on past its nominal second.");
    }

    [Fact]
    public void A_stream_flows_on_while_nobody_hears_it()
    {
        var calls = 0;
        var source = Play(Sound.Rate, _ => calls++);
        source.Mute = true;
        source.SpatialBlend = 1;
        source.Transform.Position = new Vector3(0, 0, 1000);
        _ear.Hear(50);
        Assert.Equal(50, calls);
    }

    [Fact]
    public void A_failing_stream_stops_its_own_source_only()
    {
        _ear.ExpectError("the stream Voice failed and was stopped. System.InvalidOperationException: no decoder");
        var failing = Play(Sound.Rate, _ => throw new InvalidOperationException("no decoder"));
        var other = Ear.Steady();
        // The exception does not come out of Hear, and the other source keeps its full 0.5.
        Assert.Equal(0.5f, _ear.Hear(2).Left[^1], 0.0001f);
        Assert.False(failing.IsPlaying);
        Assert.True(other.IsPlaying);
    }

    [Fact]
    public void A_destroyed_clip_is_asked_no_more()
    {
        var calls = 0;
        var source = Play(Sound.Rate, _ => calls++);
        _ear.Hear();
        source.Clip!.Destroy();
        Assert.False(source.IsPlaying);
        _ear.Hear(3);
        // The one call belongs to the block before the clip was destroyed.
        Assert.Equal(1, calls);
    }
}
