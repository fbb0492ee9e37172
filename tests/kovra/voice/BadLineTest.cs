using Kovra.Netcode;

namespace Kovra.Tests;

/// <summary>How late somebody is heard over Wi-Fi, phones and narrow lines: from the mouth to the other's ear.</summary>
public sealed class BadLineTest
{
    private const double SecondsEachWay = 0.05, Jitter = 0.004;
    private const int ShoutsToLearn = 8, Shouts = 25;

    [Fact]
    public void Where_every_twentieth_packet_is_lost_somebody_is_heard_almost_as_soon_as_on_a_clean_line()
    {
        var clean = Speak(loss: 0);
        var lossy = Speak(loss: 0.05);
        Assert.InRange(lossy.Delay, clean.Delay - 0.02f, clean.Delay + 0.06f);
        Assert.InRange(lossy.Gaps, 0, 1);
    }

    [Fact]
    public void A_narrow_line_that_loses_packets_carries_a_speaker_and_never_gets_more_than_it_takes()
    {
        const int BitsPerSecond = 64_000;
        var (delay, _, bytesPerSecond) = Speak(loss: 0.02, BitsPerSecond);
        Assert.InRange(delay, 0.2f, 0.5f);
        Assert.InRange(bytesPerSecond * 8, 0, BitsPerSecond);
    }

    /// <summary>The median delay, how often the voice broke off, and what the speaker has sent.</summary>
    /// <param name="bitsPerSecond">Of the speaker's way to the server; 0 for no limit.</param>
    private static (float Delay, int Gaps, double BytesPerSecond) Speak(double loss, double bitsPerSecond = 0)
    {
        using var room = new TestRoom();
        var (mina, jonas) = (room.EnterShouting("Mina"), room.Enter("Jonas"));
        var ears = new Ears(room, jonas);
        foreach (var person in (Person[])[mina, jonas]) person.Link.Set(loss, SecondsEachWay, Jitter);
        mina.Link.ToServer.BitsPerSecond = bitsPerSecond;
        mina.ReopenMicrophone();

        for (var shout = 0; shout < ShoutsToLearn; shout++) Delay();
        var (gaps, bytes) = (jonas.VoiceOf(mina).Underruns, mina.Link.ToServer.Bytes);
        var delays = Enumerable.Range(0, Shouts).Select(_ => Delay()).Order().ToList();
        return (delays[Shouts / 2], jonas.VoiceOf(mina).Underruns - gaps,
            (mina.Link.ToServer.Bytes - bytes) / (Shouts * VoiceKit.SecondsPerShout));

        float Delay() => ears.SecondsUntilLoud(VoiceKit.ShoutLevel, VoiceKit.SecondsPerShout) - VoiceKit.SecondsPerShout / 2;
    }
}
