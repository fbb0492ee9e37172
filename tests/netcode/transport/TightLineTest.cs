using Kovra.Netcode;

namespace Kovra.Tests.Transport;

public sealed class TightLineTest
{
    private const int Beginnings = 20, MessagesPerSecond = 50, MessagesToLearn = 15 * MessagesPerSecond, Messages = 45 * MessagesPerSecond;

    // 64 kbit/s: the messages of one speaker just fit in twice, two of them in each packet.
    private const double BytesPerSecond = 8000;

    // A message that gets lost and has no copy on its way is later.
    private const int MostInFlight = 10;

    /// <summary>
    /// A fiftieth gets lost, and without copies each loss delays five messages. On average over several beginnings, so that no single
    /// loss decides.
    /// </summary>
    [Fact]
    public void Where_all_that_one_speaker_sends_just_fits_in_twice_little_comes_late()
    {
        var late = Enumerable.Range(0, Beginnings).Select(CountLate).ToList();
        Assert.InRange(late.Average(), 0, 30);
    }

    private static int CountLate(int beginning)
    {
        using var network = new TestNetwork { Conditions = new(0.02, TimeSpan.FromMilliseconds(50), TimeSpan.FromMilliseconds(4)) };
        var server = network.Server();
        var client = network.Client();
        client.Connect("127.0.0.1", 7777);
        network.NarrowLastPort(BytesPerSecond);
        network.Step(1 + 0.02 * beginning);
        var (sent, arrived, late) = (0, 0, 0);
        client.MessageReceived += (_, _) =>
        {
            if (sent - arrived++ > MostInFlight && sent > MessagesToLearn) late++;
        };
        for (; sent < MessagesToLearn + Messages; sent++)
        {
            server.Send(1, new byte[58], Channel.Reliable);
            network.Step();
        }
        Assert.InRange(sent - arrived, 0, MessagesPerSecond);
        return late;
    }
}
