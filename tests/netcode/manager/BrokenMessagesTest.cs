/*
 * Sends damaged copies of real messages, first from a client to the server and then from the
 * server to a client. Each round clears _samples, does ordinary things so that Keep collects what
 * passes, and sends what Damage makes of it straight through the session. Most damaged messages
 * should be refused or do no harm, and the tests then check the bystander, the log or the absence
 * of errors. _random drives the choices, so their order belongs to the test.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Tests.Transport;

namespace Kovra.Tests.Netcode.Manager;

/// <summary>Real messages with some bytes changed, from a peer that was let in: they reach the readers behind all checks.</summary>
public sealed class BrokenMessagesTest
{
    /// <summary>
    /// Counts messages, not rounds: the loops below go up by the 5 or 10 messages that a round
    /// sends.
    /// </summary>
    private static readonly int Messages = FuzzTest.Packets / 20;

    private readonly Random _random = new(5);
    private readonly List<byte[]> _samples = [];

    [Fact]
    public void Whatever_a_client_sends_the_server_and_the_others_live_on()
    {
        using var room = new TestPeers(clients: 2, onSend: Keep);
        var (honest, attacker) = (room.Clients[0], room.Clients[1]);
        var lamp = room.SpawnLamp();
        for (var sent = 0; sent < Messages; sent += 5)
        {
            // A message of the round before may have closed the connection. The wait that follows
            // is needed because the round uses both the player and the copy of the lamp.
            if (!attacker.Do(() => NetworkClient.Active)) attacker.Do(attacker.Manager.StartClient);
            room.Until(() => attacker.Player != null && attacker.Copy(lamp) != null);
            _samples.Clear();
            attacker.Do(() =>
            {
                var guest = attacker.Player!.SceneObject.Find<Guest>()!;
                guest.CmdSetName("Mallory");
                guest.CmdSetSpeed(2);
                guest.Transform.Position += Vector3.One;
                // Now and then a jump, so that this kind of message is among the samples as well.
                if (_random.Next(2) == 0) guest.Find<NetworkTransform>()!.Jump();
                attacker.Copy(lamp)!.CmdSwitch(true);
            });
            // The calls go out in this frame and only then reach Keep; without it there might be
            // nothing to damage.
            room.Frames();
            var real = _samples.ToArray();
            // The channel is drawn too, so a message can come by another one than it was made for.
            for (var i = 0; i < 5; i++) ClientSession.Of(attacker.World).Send(Damage(real), (Channel)_random.Next(2));
            room.Frames(3);
        }

        honest.Do(() => honest.Player!.SceneObject.Find<Guest>()!.CmdSetName("Mina"));
        room.Frames(3);
        Assert.Equal("Mina", room.Server.Copy(honest.Player!.SceneObject.Find<Guest>()!)!.guestName);
        Assert.DoesNotContain("disconnected", honest.Manager.Notices);
        // The bystander never moved, so any other place would come from a message of the other
        // client.
        Assert.Equal(Vector3.Zero, honest.Player.Transform.Position);
        // A forged call in the wrong direction is an error by name, and nothing else is an error at all.
        var lines = room.Logged.Count(static line => line.EndsWith("connection closed.") || line.EndsWith("called on server."));
        // Each of these log lines must go with one lost connection of the sending client, and the
        // reverse.
        Assert.Equal(attacker.Manager.Notices.Count(static notice => notice == "disconnected"), lines);
        // With 2000 messages, 100 to 400 such lines are expected. Fewer would suggest that the
        // damage hardly reaches the readers.
        Assert.InRange(lines, Messages / 20, Messages / 5);
        room.ForgiveErrors("called on server.");
    }

    [Fact]
    public void Whatever_a_server_sends_nothing_fails_on_the_client()
    {
        using var room = new TestPeers(clients: 1);
        var client = room.Clients[0];
        // Takes effect at the next StartClient, which is why each round stops the client and
        // starts it again. The received bytes are copied because they are kept beyond the event.
        client.Manager.NewClientTransport = () =>
        {
            var transport = room.NewClient();
            transport.MessageReceived += (bytes, channel) => Keep(bytes.ToArray(), channel);
            return transport;
        };
        var lamp = room.SpawnLamp();
        for (var sent = 0; sent < Messages; sent += 10)
        {
            // Cleared before the client starts, so that the messages of joining and spawning are
            // among the samples.
            _samples.Clear();
            client.Do(client.Manager.StopClient);
            client.Do(client.Manager.StartClient);
            room.Until(() => client.Player != null);
            // The newest connection is the last one, and that is the client that has just come
            // back.
            var connection = room.Server.Do(() => NetworkServer.Connections[^1]);
            // Given and taken back for the sake of the messages about ownership; the lines after
            // it add values, a pose and a targeted call.
            lamp.NetworkObject!.GiveTo(connection);
            lamp.NetworkObject.TakeBack();
            lamp.Use(connection.Player);
            (lamp.cable, lamp.switches["on"], lamp.Transform.Position) = ([new Vector3(sent)], true, new Vector3(sent % 100));
            lamp.TargetThank(connection, "a lot");
            room.Frames(3);
            var real = _samples.ToArray();
            for (var i = 0; i < 10; i++) ServerSession.Of(room.Server.World).Outbox.Send(connection, Damage(real), Channel.Reliable);
            room.Frames(2);
        }
        // What the client cannot find or run it says in a sentence of its own.
        foreach (var sentence in new[] { "cannot appear", "scene lacks", "called on client." }) room.ForgiveErrors(sentence);
    }

    [Theory]
    [InlineData(float.NaN)]
    [InlineData(float.PositiveInfinity)]
    public void Numbers_that_are_none_change_nothing(float number)
    {
        using var room = new TestPeers(clients: 1);
        var guest = room.Clients[0].Player!.SceneObject.Find<Guest>()!;
        room.Clients[0].Do(() => guest.CmdSetSpeed(number));
        room.Frames(3);
        Assert.Equal(0, room.Server.Copy(guest)!.speed);
        // The call is refused but the sender stays connected.
        Assert.Single(room.Server.Do(() => NetworkServer.Connections));
        Assert.Contains(room.Logged, static line => line.Contains("Refused from connection 1: Call with a number that is none"));
    }

    /// <summary>
    /// Splits a reliable batch into its messages, so that damage hits their contents and not the
    /// lengths between them. An unreliable packet is kept whole as one message.
    /// </summary>
    private void Keep(byte[] bytes, Channel channel)
    {
        if (channel == Channel.Unreliable) _samples.Add(bytes);
        for (var rest = new MessageReader(bytes); channel == Channel.Reliable && rest.Remaining > 0;)
        {
            var message = rest.ReadBlock();
            _samples.Add(message.ReadRaw(message.Remaining).ToArray());
        }
    }

    /// <summary>
    /// Changes none, one or two bytes in a copy, so the sample itself stays real. It needs at least
    /// one sample, and one that is not empty.
    /// </summary>
    private byte[] Damage(byte[][] real)
    {
        var message = real[_random.Next(real.Length)].ToArray();
        for (var changes = _random.Next(3); changes > 0; changes--) message[_random.Next(message.Length)] = (byte)_random.Next(256);
        // One message in eight is cut short, to at least one byte. A message of a single byte
        // stays whole, because Next(1, 1) gives 1.
        return _random.Next(8) == 0 ? message[.._random.Next(1, message.Length)] : message;
    }
}
