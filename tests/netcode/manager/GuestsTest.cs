/*
 * Checks that budget and place go with the person the authenticator names and not with the
 * connection. Join gives a new client its name, and several clients may carry the same one. Two
 * tests let such clients speak and count what others receive; the third cuts the link and follows
 * who gets a place in a full room. Time is counted in frames, 50 to the second.
 */
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Tests.Transport;

namespace Kovra.Tests.Netcode.Manager;

/// <summary>People whom the authenticator knows, whatever connection they come by.</summary>
public sealed class GuestsTest : IDisposable
{
    private readonly TestNetwork _network = new();

    public void Dispose() => _network.Dispose();

    [Fact]
    public void Who_connects_three_times_may_send_little_more_than_with_one_connection()
    {
        using var room = KnockAuthenticator.RoomFor(4, _network);
        var honest = Join(room, "Mina");
        // Made into a list at once: Select is lazy, and each walk through it would join three more
        // clients.
        var eves = Enumerable.Range(0, 3).Select(_ => Join(room, "Eve")).ToList();
        room.Seconds(1);
        var before = honest.Do(() => NetworkClient.BytesReceived);
        // Each stays just inside the budget of 200 KB a second.
        for (var frame = 0; frame < 250; frame++)
        {
            foreach (var eve in eves)
            {
                var guest = eve.Player!.SceneObject.Find<Guest>()!;
                eve.World.Enter();
                // 3600 bytes a frame make 180,000 a second for each connection.
                for (var i = 0; i < 3; i++) guest.CmdSpeak(0, new byte[1200]);
            }
            room.Frames();
        }
        // One connection alone sends about 900,000 bytes in these five seconds, all three
        // 2,700,000. The range allows about one share and a half, and the surplus is dropped
        // without closing anyone's connection.
        Assert.InRange(honest.Do(() => NetworkClient.BytesReceived) - before, 800_000, 1_400_000);
        Assert.All(eves, static eve => Assert.True(eve.Do(() => NetworkClient.Connected)));
    }

    [Fact]
    public void A_class_that_shares_an_account_is_heard_also_while_one_of_it_floods()
    {
        using var room = KnockAuthenticator.RoomFor(20, _network);
        var pupils = Enumerable.Range(0, 12).Select(_ => Join(room, "Class")).ToList();
        room.Until(() => pupils.TrueForAll(static pupil => pupil.Player != null));
        var voices = pupils.ConvertAll(static pupil => pupil.Player!.SceneObject.Find<Guest>()!);
        const int frames = 500;
        for (var frame = 0; frame < frames; frame++)
        {
            pupils[0].Do(() =>
            {
                // 12,000 bytes a frame or 600,000 a second from one pupil, while the eleven others
                // together send about 192,500.
                for (var i = 0; i < 10; i++) voices[0].CmdSpeak(frame, new byte[1200]);
            });
            for (var i = 1; i < pupils.Count; i++) pupils[i].Do(() => voices[i].CmdSpeak(frame, new byte[350]));
            room.Frames();
        }
        room.Seconds(0.2f);
        // Leaves out the flooder at 0 and the listener at 1. Nothing may be missing from the other
        // ten.
        Assert.All(voices[2..], voice => Assert.Equal(frames, pupils[1].Copy(voice)!.Heard.Count));
    }

    [Fact]
    public void Who_loses_the_line_in_a_full_room_keeps_the_place_while_the_client_tries_to_come_back()
    {
        using var room = KnockAuthenticator.RoomFor(2, _network);
        var mina = Join(room, "Mina");
        Join(room, "Jonas");
        room.Seconds(1);
        _network.IsCut = true;
        room.Seconds(7);
        _network.IsCut = false;
        // Both connections are gone by now, so what keeps the newcomer out afterwards is the kept
        // places.
        Assert.Empty(room.Server.Do(() => NetworkServer.Connections));

        var leyla = Join(room, "Leyla");
        var reasons = new List<DisconnectReason>();
        leyla.Manager.Failed += reasons.Add;
        room.Seconds(15);
        mina.Do(mina.Manager.StartClient);
        room.Seconds(1);
        // The second refusal: one lost guest is back, and the place of the other is still kept
        // about 16 seconds after the link returned. Ten seconds later it has to be free.
        leyla.Do(leyla.Manager.StartClient);
        room.Seconds(1);
        Assert.Equal([DisconnectReason.Full, DisconnectReason.Full], reasons);
        Assert.NotNull(mina.Player);

        // Jonas does not come back.
        room.Seconds(10);
        leyla.Do(leyla.Manager.StartClient);
        room.Seconds(1);
        Assert.NotNull(leyla.Player);
    }

    private static TestPeers.Peer Join(TestPeers room, string who)
    {
        var peer = room.Join();
        // The name must be set before frames run and the client introduces itself.
        peer.Do(() => peer.Manager.Find<KnockAuthenticator>()!.Who = who);
        return peer;
    }
}
