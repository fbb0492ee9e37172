/*
 * Checks a world without any sound output: time alone, moved on by test.Seconds, ends a clip of
 * half a second between 0.4 and 0.6 seconds, while a looping stream keeps playing and its
 * callback, which fails the test, is not called.
 */
using Kovra.Engine;

namespace Kovra.Tests.Sounds;

public sealed class UnheardWorldTest
{
    [Fact]
    public void On_a_server_clips_end_in_their_time_and_streams_are_left_alone()
    {
        using var test = new TestWorld();
        var source = new SceneObject("Bell").Add<SoundSource>();
        source.Clip = new SoundClip("Bell", new float[Sound.Rate / 2], 1, Sound.Rate);
        source.Play();
        var voice = new SceneObject("Voice").Add<SoundSource>();
        voice.Clip = SoundClip.Streamed("Voice", Sound.Rate, 1, Sound.Rate, _ => Assert.Fail("There is nobody to hear it."));
        voice.Loop = true;
        voice.Play();
        test.Seconds(0.4f);
        Assert.True(source.IsPlaying);
        Assert.Equal(0.4f, source.PlayedSeconds, 0.001f);
        test.Seconds(0.2f);
        Assert.False(source.IsPlaying);
        test.Seconds(2);
        Assert.True(voice.IsPlaying);
    }
}
