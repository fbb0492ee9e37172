using Kovra.Netcode;

namespace Kovra.Tests;

/// <summary>How late somebody is heard over Wi-Fi, phones and narrow lines: from the mouth to the other's ear.</summary>
public sealed class BadLineTest
{
    private const double SecondsEachWay = 0.05, Jitter = 0.004;
    private const int ShoutsToLearn = 8, Shouts = 25;

    /// <param name="bitsPerSecond">Of the speaker's way to the server, which never gets more than it takes; 0 for no limit.</param>
    [Theory]
    [InlineData(0, Jitter, 0, 0.25f, 0)]
    [InlineData(0.05, Jitter, 0, 0.3f, 1)]
    [InlineData(0.1, 0.15, 0, 0.5f, 5)]
    [InlineData(0.02, Jitter, 100_000, 0.3f, 4)]
    [InlineData(0.02, Jitter, 64_000, 0.4f, 12)]
    public void Somebody_is_heard_soon_and_with_few_gaps(double loss, double jitter, int bitsPerSecond, float mostSeconds, int mostGaps)
    {
        var (delay, gaps, bytesPerSecond) = Speak(loss, jitter, bitsPerSecond);
        Assert.InRange(delay, 0.2f, mostSeconds);
        Assert.InRange(gaps, 0, mostGaps);
        if (bitsPerSecond > 0) Assert.InRange(bytesPerSecond * 8, 0, bitsPerSecond);
    }

    [Fact]
    public void Somebody_whose_line_becomes_narrow_is_still_heard_soon()
    {
        var (delay, _, bytesPerSecond) = Speak(0.02, Jitter, 64_000, isNarrowAtFirst: false);
        Assert.InRange(delay, 0.2f, 0.45f);
        Assert.InRange(bytesPerSecond * 8, 0, 64_000);
    }

    /// <summary>The median delay, how often the voice broke off, and what the speaker has sent.</summary>
    private static (float Delay, int Gaps, double BytesPerSecond) Speak(double loss, double jitter, double bitsPerSecond,
        bool isNarrowAtFirst = true)
    {
        using var room = new TestRoom();
        var (mina, jonas) = (room.EnterShouting("Mina"), room.Enter("Jonas"));
        var ears = new Ears(room, jonas);
        foreach (var person in (Person[])[mina, jonas]) person.Link.Set(loss, SecondsEachWay, jitter);
        if (isNarrowAtFirst) mina.Link.ToServer.BitsPerSecond = bitsPerSecond;
        mina.ReopenMicrophone();

        for (var shout = 0; shout < ShoutsToLearn; shout++) Delay();
        mina.Link.ToServer.BitsPerSecond = bitsPerSecond;
        var (gaps, bytes) = (jonas.VoiceOf(mina).Underruns, mina.Link.ToServer.Bytes);
        var delays = Enumerable.Range(0, Shouts).Select(_ => Delay()).Order().ToList();
        return (delays[Shouts / 2], jonas.VoiceOf(mina).Underruns - gaps,
            (mina.Link.ToServer.Bytes - bytes) / (Shouts * VoiceKit.SecondsPerShout));

        float Delay() => ears.SecondsUntilLoud(VoiceKit.ShoutLevel, VoiceKit.SecondsPerShout) - VoiceKit.SecondsPerShout / 2;
    }
}
