/*
 * Checks that a listener's voice buffer works off the delay a bad line has left, without clicks,
 * gaps or a changed pitch. One test measures this in a whole room, by when a regular shout reaches
 * the listener's ears. The others go through Play, which feeds a lone jitter buffer 20 ms frames
 * and starts reading late, so that the delay is known.
 */
using Kovra.Engine;

namespace Kovra.Tests;

/// <summary>How the delay goes away that a bad line has left behind.</summary>
public sealed class CatchUpTest
{
    private const int Frame = 960, FramesPerSecond = 50;

    [Fact]
    public void After_a_bad_half_minute_somebody_who_speaks_on_is_soon_heard_as_promptly_as_before_without_a_gap()
    {
        using var room = new TestRoom();
        var (mina, jonas) = (room.EnterShouting("Mina"), room.Enter("Jonas"));
        var ears = new Ears(room, jonas);
        SetLines(loss: 0, jitter: 0.01);
        mina.ReopenMicrophone();
        // Each wait from here on is a whole number of two-second shout periods, so a later time of
        // shout can only mean more delay.
        room.Seconds(2);
        var promptly = TimeOfShout();

        SetLines(loss: 0.1, jitter: 0.15);
        room.Seconds(30);
        // Stays on the bad line until a shout comes at least 0.1 s late, so that there is a delay
        // to work off. A missed shout gives a time just below zero and counts as prompt. The
        // twelfth prompt one fails the test.
        for (var shouts = 0; TimeOfShout() < promptly + 0.1f; shouts++) Assert.InRange(shouts, 0, 10);
        SetLines(loss: 0, jitter: 0.01);
        var gaps = jonas.VoiceOf(mina).Underruns;
        room.Seconds(10);
        Assert.Equal(promptly, TimeOfShout(), 0.06f);
        Assert.Equal(gaps, jonas.VoiceOf(mina).Underruns);

        float TimeOfShout() => ears.SecondsUntilLoud(VoiceKit.ShoutLevel, VoiceKit.SecondsPerShout);

        void SetLines(double loss, double jitter)
        {
            foreach (var person in (Person[])[mina, jonas]) person.Link.Set(loss, delaySeconds: 0.05, jitter);
        }
    }

    [Fact]
    public void A_voice_that_catches_up_does_not_click_and_keeps_its_pitch()
    {
        var spoken = VoiceKit.Vowel(seconds: 10);
        var (heard, framesLeft) = Play(spoken, framesLate: 20);
        Assert.InRange(framesLeft, 0, 2);
        Assert.InRange(VoiceKit.SharpestBend(heard), 0, 1.01f * VoiceKit.SharpestBend(spoken));
        Assert.Equal(PeriodsPerSecond(spoken), PeriodsPerSecond(heard), 1f);
    }

    [Theory]
    [InlineData("a pause", 0.001f, 10, false, 1)]
    [InlineData("a pause on a line that stalls every four seconds", 0.001f, 10, true, 10)]
    [InlineData("noise, which has no pitch, above the 240 ms that are the most", 0.1f, 20, false, 12)]
    public void The_delay_that_stays_after_ten_seconds_of(string sound, float level, int framesLate, bool stalls, int framesLeft)
    {
        var random = new Random(1);
        var noise = Enumerable.Range(0, 10 * Sound.Rate).Select(_ => level * (2 * random.NextSingle() - 1));
        Assert.True(Math.Abs(Play([.. noise], framesLate, stalls).FramesLeft - framesLeft) <= 1, sound);
    }

    /// <summary>A listener hears the sound so many frames late. Gives what is heard, and how late the end is.</summary>
    private static (float[] Heard, float FramesLeft) Play(float[] sound, int framesLate, bool stalls = false)
    {
        using var world = new TestWorld();
        var buffer = new VoiceJitterBuffer(new SceneObject("Voice").Add<NetworkVoiceChat>());
        var heard = new List<float>();
        var block = new float[Frame];
        var onTheWay = new Queue<float[]>();
        foreach (var (number, frame) in sound.Chunk(Frame).Index())
        {
            onTheWay.Enqueue(frame);
            // With 10 frames late, frames 191 to 199 of each 200 are held back and arrive together
            // with the next one. Only a buffer that has kept its ten frames covers these nine
            // reads without a write.
            var isStalled = stalls && number % (4 * FramesPerSecond) > 4 * FramesPerSecond - framesLate;
            while (!isStalled && onTheWay.TryDequeue(out var arrived)) buffer.Write(arrived);
            if (number < framesLate) continue;
            buffer.Read(block);
            heard.AddRange(block);
        }
        Assert.Equal(0, buffer.Underruns);
        return ([.. heard], (float)buffer.Count / Frame);
    }

    /// <summary>
    /// Counts rising zero crossings and divides by the length, so that the shortened sound compares
    /// with the longer one.
    /// </summary>
    private static float PeriodsPerSecond(float[] samples) =>
        (float)Sound.Rate / samples.Length * Enumerable.Range(1, samples.Length - 1).Count(i => samples[i - 1] < 0 && samples[i] >= 0);
}
