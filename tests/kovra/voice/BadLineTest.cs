using Kovra.Netcode;

namespace Kovra.Tests;

/// <summary>How late somebody is heard over Wi-Fi, phones and narrow lines: from the mouth to the other's ear.</summary>
public sealed class BadLineTest
{
    private const double SecondsEachWay = 0.05, Jitter = 0.004;
    private const int ShoutsToLearn = 3, Shouts = 11;

    // Words, frames and losses meet differently at each. Everybody comes over a perfect line, and it takes some seconds until
    // the transport has got used to the other one.
    private static readonly float[] Beginnings = [8, 8.35f, 8.8f];

    /// <summary>Losses may cost 60 ms, and on a narrow line each packet takes up to 20 ms more.</summary>
    /// <param name="bitsPerSecond">Of the speaker's way to the server, which never gets more than it takes; 0 for no limit.</param>
    [Theory]
    [InlineData(0, Jitter, 0, 0.26f, 0)]
    [InlineData(0.05, Jitter, 0, 0.3f, 1)]
    [InlineData(0.1, 0.15, 0, 0.5f, 5)]
    [InlineData(0.02, Jitter, 100_000, 0.32f, 4)]
    [InlineData(0.02, Jitter, 64_000, 0.4f, 6)]
    public void Somebody_is_heard_soon_and_with_few_gaps(double loss, double jitter, int bitsPerSecond, float mostSeconds, int mostGaps)
    {
        var (delay, gaps) = Speak(loss, jitter, bitsPerSecond);
        Assert.InRange(delay, 0.2f, mostSeconds);
        Assert.InRange(gaps, 0, mostGaps);
    }

    [Fact]
    public void Somebody_whose_line_becomes_narrow_is_still_heard_soon() =>
        Assert.InRange(Speak(0.02, Jitter, 64_000, isNarrowAtFirst: false).Delay, 0.2f, 0.4f);

    /// <summary>The median delay, and how often the voice broke off: both as at the middle one of the beginnings.</summary>
    private static (float Delay, int Gaps) Speak(double loss, double jitter, double bitsPerSecond, bool isNarrowAtFirst = true)
    {
        var heard = Beginnings.Select(beginning => SpeakFrom(beginning, loss, jitter, bitsPerSecond, isNarrowAtFirst)).ToList();
        return (Middle(heard.Select(one => one.Delay)), Middle(heard.Select(one => one.Gaps)));
    }

    private static (float Delay, int Gaps) SpeakFrom(float beginning, double loss, double jitter, double bitsPerSecond,
        bool isNarrowAtFirst)
    {
        using var room = new TestRoom();
        var (mina, jonas) = (room.EnterShouting("Mina"), room.Enter("Jonas"));
        var ears = new Ears(room, jonas);
        foreach (var person in (Person[])[mina, jonas]) person.Link.Set(loss, SecondsEachWay, jitter);
        if (isNarrowAtFirst) mina.Link.ToServer.BitsPerSecond = bitsPerSecond;
        room.Seconds(beginning);
        mina.ReopenMicrophone();

        for (var shout = 0; shout < ShoutsToLearn; shout++) Delay();
        mina.Link.ToServer.BitsPerSecond = bitsPerSecond;
        var (gaps, bytes) = (jonas.VoiceOf(mina).Underruns, mina.Link.ToServer.Bytes);
        var delay = Middle(Enumerable.Range(0, Shouts).Select(_ => Delay()));
        var bitsSent = 8 * (mina.Link.ToServer.Bytes - bytes) / (Shouts * VoiceKit.SecondsPerShout);
        if (bitsPerSecond > 0) Assert.InRange(bitsSent, 0, bitsPerSecond);
        return (delay, jonas.VoiceOf(mina).Underruns - gaps);

        float Delay() => ears.SecondsUntilLoud(VoiceKit.ShoutLevel, VoiceKit.SecondsPerShout) - VoiceKit.SecondsPerShout / 2;
    }

    private static T Middle<T>(IEnumerable<T> values)
    {
        var sorted = values.Order().ToList();
        return sorted[sorted.Count / 2];
    }
}
