using Kovra.Netcode;

namespace Kovra.Tests.Transport;

public sealed class TightLineTest
{
    private const int Beginnings = 20, WordsPerSecond = 50, WordsToLearn = 15 * WordsPerSecond, Words = 45 * WordsPerSecond;

    // One speaker's words just fit in twice, two of them in each packet.
    private const double BytesPerSecond = 7000;

    // On the way at the same time: a lost word that has left only once needs longer.
    private const int UsualWordsOnTheWay = 14;

    [Fact]
    public void Where_the_words_of_one_speaker_just_fit_in_twice_few_come_late_whenever_the_speaker_begins()
    {
        var late = Enumerable.Range(0, Beginnings).Select(CountLateWords).ToList();
        Assert.InRange(late.Average(), 0, WordsPerSecond / 4);
    }

    private static int CountLateWords(int beginning)
    {
        using var network = new TestNetwork { Weather = new(0.02, TimeSpan.FromMilliseconds(50), TimeSpan.FromMilliseconds(4)) };
        var server = network.Server();
        var client = network.Client();
        client.Connect("127.0.0.1", 7777);
        network.NarrowLastPort(BytesPerSecond);
        network.Step(1 + 0.02 * beginning);
        var (said, heard, late) = (0, 0, 0);
        client.MessageReceived += (_, _) =>
        {
            if (said - heard++ > UsualWordsOnTheWay && said > WordsToLearn) late++;
        };
        for (; said < WordsToLearn + Words; said++)
        {
            server.Send(1, new byte[58], Channel.Reliable);
            network.Step();
        }
        Assert.InRange(said - heard, 0, WordsPerSecond);
        return late;
    }
}
