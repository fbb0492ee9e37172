using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests.Netcode.Manager;

public sealed class BrokenMessagesTest
{
    [Fact]
    public void Whatever_a_client_sends_the_server_and_the_others_live_on()
    {
        using var room = new TestRoom(clients: 1);
        var honest = room.Clients[0];
        var samples = Record(room);
        var random = new Random(5);
        for (var round = 0; round < 500; round++)
        {
            using var attacker = new RawClient(room);
            for (var i = 0; i < 10; i++)
            {
                var channel = (Channel)random.Next(2);
                var sample = samples[random.Next(samples.Count)].ToArray();
                for (var changes = random.Next(4); changes > 0; changes--) sample[random.Next(sample.Length)] = (byte)random.Next(256);
                attacker.Send(sample[..random.Next(1, sample.Length + 1)], channel);
            }
            room.Server.World.Step(0.02f);
        }

        room.Frames(5);
        var connections = room.Server.Do(() => NetworkServer.Connections.Count);
        Assert.Equal(1, connections);
        honest.Do(() => honest.Player!.SceneObject.Find<Guest>()!.CmdSetName("Mina"));
        room.Frames(3);
        Assert.Equal("Mina", room.Server.Copy(honest.Player!.SceneObject.Find<Guest>()!)!.guestName);
        // A forged call in the wrong direction is an error by name, and nothing else is an error at all.
        room.ForgiveErrors("called on server.");
    }

    [Theory]
    [InlineData(float.NaN)]
    [InlineData(float.PositiveInfinity)]
    public void Numbers_that_are_none_change_nothing(float number)
    {
        using var room = new TestRoom(clients: 1);
        var guest = room.Clients[0].Player!.SceneObject.Find<Guest>()!;
        room.Clients[0].Do(() => guest.CmdSetSpeed(number));
        room.Frames(3);
        Assert.Equal(0, room.Server.Copy(guest)!.speed);
        Assert.Single(room.Server.Do(() => NetworkServer.Connections));
        Assert.Contains(room.Logged, static line => line.Contains("Refused from connection 1: Call with a number that is none"));
    }

    /// <summary>One of each message that an honest client sends.</summary>
    private static List<byte[]> Record(TestRoom room)
    {
        var samples = new List<byte[]>();
        using var other = new TestRoom(clients: 1, onSend: (message, _) => samples.Add(message));
        var guest = other.Clients[0].Player!;
        other.Clients[0].Do(() =>
        {
            guest.SceneObject.Find<Guest>()!.CmdSetName("Mina");
            guest.SceneObject.Find<Guest>()!.CmdSetSpeed(2);
            guest.Transform.Position = Vector3.One;
        });
        other.Seconds(1);
        Assert.True(samples.Count > 6);
        return samples;
    }

    private sealed class RawClient : IDisposable
    {
        private readonly IClientTransport _transport;

        public RawClient(TestRoom room)
        {
            _transport = room.NewClient();
            _transport.Connect("", 0);
        }

        public void Send(ReadOnlySpan<byte> message, Channel channel) => _transport.Send(message, channel);
        public void Dispose() => _transport.Dispose();
    }
}
