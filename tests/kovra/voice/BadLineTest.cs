namespace Kovra.Tests;

/// <summary>How late each word comes over Wi-Fi and phones, before the listener's buffer evens it out.</summary>
public sealed class BadLineTest : IDisposable
{
    private const double SecondsEachWay = 0.05, Jitter = 0.004;
    private const int FramesPerSecond = 60, SecondsToLearn = 8, Seconds = 30;

    private readonly TestRoom _room = new();

    public void Dispose() => _room.Dispose();

    [Fact]
    public void Where_every_twentieth_packet_is_lost_hardly_a_word_is_late()
    {
        var (delays, _) = Speak(loss: 0.05);
        Assert.InRange(delays.Count(delay => delay > 0.2f), 0, delays.Count / 50);
    }

    [Fact]
    public void A_narrow_line_that_loses_packets_carries_a_speaker_and_never_gets_more_than_it_takes()
    {
        const int BitsPerSecond = 50_000;
        var (delays, bytesSent) = Speak(loss: 0.02, BitsPerSecond);
        Assert.InRange(delays.Order().ElementAt(delays.Count / 2), 0, 0.4f);
        Assert.InRange(bytesSent * 8 / Seconds, 0, BitsPerSecond);
    }

    /// <summary>The seconds that each word took from one to the other, and what the speaker has sent meanwhile.</summary>
    /// <param name="bitsPerSecond">Of the speaker's way to the server; 0 for no limit.</param>
    private (List<float> Delays, long BytesSent) Speak(double loss, double bitsPerSecond = 0)
    {
        var (mina, jonas) = (_room.Enter("Mina"), _room.Enter("Jonas"));
        foreach (var person in (Person[])[mina, jonas]) person.Link.Set(loss, SecondsEachWay, Jitter);
        mina.Link.ToServer.BitsPerSecond = bitsPerSecond;
        mina.Voice().SetLoadTestSyntheticTransmit(true);

        var (spoken, heard) = (mina.Voice(), jonas.VoiceOf(mina));
        var delays = new List<float>();
        var sentAt = new List<int>();
        var (received, bytesBefore) = (0, 0L);
        for (var frame = 0; frame < (SecondsToLearn + Seconds) * FramesPerSecond; frame++)
        {
            if (frame == SecondsToLearn * FramesPerSecond)
            {
                delays.Clear();
                bytesBefore = mina.Link.ToServer.Bytes;
            }
            _room.Frames();
            while (sentAt.Count < spoken.PacketsSent) sentAt.Add(frame);
            for (; received < heard.PacketsReceived; received++) delays.Add((frame - sentAt[received]) / (float)FramesPerSecond);
        }
        return (delays, mina.Link.ToServer.Bytes - bytesBefore);
    }
}
