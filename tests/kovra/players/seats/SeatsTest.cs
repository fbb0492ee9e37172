/*
 * Checks how seats are taken, kept, lost and left, on a desktop, a phone and a headset. A seat is
 * a NetworkSit: a client wishes to sit or stand, the server decides, and the result returns to the
 * clients as the seat's owner and the player's networkSit. Most rooms here are built by AddSeats;
 * Sit takes a seat and waits for the answer, and SeatOf names it while checking that client and
 * server agree. Tests that call the Cmd or Server methods directly bypass that ordinary way to try
 * refusals and races.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests.Players;

public class SeatsTest
{
    [Fact]
    public void A_desktop_user_is_told_to_click_sits_cannot_walk_and_stands_up_with_the_key_twice()
    {
        using var room = new TestRoom(room: "Atrium");
        var mina = room.EnterDesktop();
        var seat = mina.Find<NetworkSitsManager>().sits[4];
        var aim = mina.Own<DesktopAim>();
        for (var time = 0; time < 2; time++)
        {
            // A point behind the seat, given in the seat's own coordinates. With the seat's yaw
            // the user looks at it from the back, and the pitch below lowers the aim onto it.
            var behind = seat.Transform.ToWorldPoint(new Vector3(0, 0.05f, -1.2f));
            mina.Player.ApplyTeleport(behind, applyYaw: true, seat.Transform.Angles.Y);
            mina.Turn(pitch: 40, yaw: 0);
            Assert.Equal("Click to sit down", Shown(aim.clickPrompt));

            mina.Click(new Vector2(400, 200));
            // Walking keys must not move a sitter. The client's position has to match exactly,
            // while the server's copy is allowed a centimetre.
            mina.Hold(0.3f, Key.W);
            Assert.Equal(seat.sitPoint!.Position, mina.Position);
            Assert.True(Vector3.Distance(seat.sitPoint.Position, mina.OnServer.Transform.Position) < 0.01f);
            // Up from the things on the table, which a sitter may take.
            mina.Turn(pitch: -40, yaw: 0);
            Assert.Equal((null, "Press Space to stand up"), (Shown(aim.clickPrompt), Shown(aim.seatPrompt)));
            mina.AssertNoAllocations();
            mina.Turn(pitch: 40, yaw: 0);

            mina.Tap(Key.Space);
            Assert.True(Vector3.Distance(seat.standPoint!.Position, mina.Position) < 0.1f);
            Assert.False(seat.HasOwner || Shown(aim.seatPrompt) != null);
        }

        // A hidden label may still hold its last text, so it counts as showing nothing.
        static string? Shown(Label? label) => label!.SceneObject.Active ? label.Text : null;
    }

    [Theory]
    [InlineData("Atrium")]
    [InlineData("Garden")]
    public void From_every_seat_of_a_room_one_stands_up_onto_free_floor(string name)
    {
        using var room = new TestRoom(room: name);
        var mina = room.Enter();
        // Assert.All goes through all the seats before it reports, so one run names each seat that
        // fails, with its place and how far off it was left.
        Assert.All(Search.All<NetworkSit>(), seat =>
        {
            seat.Sit();
            room.Until(() => mina.Player.networkSit == seat, mostSeconds: 1);
            mina.Tap(Key.Space);
            // Measured right after the key. Distance over the floor and difference in height have
            // their own limits, so being pushed aside by furniture and being dropped or lifted are
            // both caught.
            var miss = mina.Position - seat.standPoint!.Position;
            Assert.True(miss.Level().Length() < 0.15f && Math.Abs(miss.Y) < 0.1f, $"{seat.Transform.Position} is left {miss} off.");
        });
    }

    [Fact]
    public void Of_two_who_ask_at_once_one_sits_a_latecomer_sees_who_and_a_killed_sitter_frees_the_seat()
    {
        using var room = new TestRoom(scene: () => AddSeats("Window"));
        Person[] both = [room.Enter("Mina"), room.Enter("Jonas")];
        // No time passes between the two wishes, so both are made while the seat still looks free
        // to each client. The server has to pick one.
        foreach (var person in both) person.Find<NetworkSit>().Sit();
        room.Seconds(0.3f);
        var sitter = Assert.Single(both, person => person.Player.networkSit != null);
        var other = both.Single(person => person != sitter);
        // The loser must not be seated on the server either, or the two sides would disagree about
        // who may walk.
        Assert.Null(other.OnServer.networkSit);

        var late = room.Enter("Leyla");
        // The latecomer was not there when the seat was taken and must get its owner from the
        // state sent on joining. The owner has to be the very object that stands for the sitter in
        // the latecomer's scene.
        Assert.Same(sitter.SeenBy(late).NetworkObject, late.Find<NetworkSit>().ownerIdentity);

        sitter.Kill();
        // Nobody releases the seat here: the loss of the sitter alone must free it, and the one
        // who was refused before can then take it.
        room.Until(() => !late.Find<NetworkSit>().HasOwner);
        Sit(room, other, "Window");
        Assert.Same(other.SeenBy(late).NetworkObject, late.Find<NetworkSit>().ownerIdentity);
    }

    [Fact]
    public void Taking_a_second_seat_frees_the_first_and_nobody_can_throw_out_or_replace_a_sitter()
    {
        using var room = new TestRoom(scene: () => AddSeats("Window", "Door"));
        var (mina, eve) = (room.Enter("Mina"), room.Enter("Eve"));
        Sit(room, mina, "Window");
        // She does not stand up in between, so taking the second seat must itself release the
        // first.
        Sit(room, mina, "Door");
        // Sent as bare commands, past what the client would check. The server must refuse both,
        // since the seat belongs to somebody else.
        eve.Find<NetworkSit>("Door").CmdRelease();
        eve.Find<NetworkSit>("Door").CmdSit();
        // A release of a seat she has already left must not lift her off the one she holds now.
        mina.Find<NetworkSit>("Window").CmdRelease();
        room.Seconds(0.3f);

        Assert.Equal(("Door", null), (SeatOf(mina), SeatOf(eve)));
        Assert.Equal(mina.Find<NetworkSit>("Door").sitPoint!.Position, mina.Position);
        Assert.False(eve.Find<NetworkSit>("Window").HasOwner);
    }

    [Fact]
    public void Who_changes_seats_a_thousand_times_a_second_costs_the_others_little()
    {
        using var room = new TestRoom(scene: () => AddSeats("Window", "Door"));
        var (eve, jonas) = (room.Enter("Eve"), room.Enter("Jonas"));
        var before = jonas.Link.FromServer.Bytes;
        // Makes 120 * 20 * 2 = 4800 commands. The limit of 40,000 bytes leaves about 8 bytes for
        // each, so the bystander cannot be sent a full update for every change.
        for (var frame = 0; frame < 120; frame++)
        {
            for (var i = 0; i < 20; i++)
            {
                eve.Find<NetworkSit>("Window").CmdSit();
                eve.Find<NetworkSit>("Door").CmdSit();
            }
            room.Frames();
        }
        Assert.InRange(jonas.Link.FromServer.Bytes - before, 0, 40_000);
        eve.Leave();
        // Once the flood is over and its sender gone, the seat must be free and usable, with
        // nothing left behind from the many changes.
        Sit(room, jonas, "Door");
    }

    [Fact]
    public void Without_a_stand_point_the_sitter_is_only_lifted()
    {
        using var room = new TestRoom(scene: () => AddSeats("Window"));
        var mina = room.Enter();
        var seat = Sit(room, mina, "Window");
        // True means that the wish to stand up was accepted. The seat is left when networkSit
        // becomes null, hence the wait.
        Assert.True(seat.TryStandUp(mina.Player));
        room.Until(() => mina.Player.networkSit == null);
        // AddSeats makes no stand point, so the way out is 0.2 straight up from the sit point. The
        // position is read at once, before a fall could spoil the comparison.
        Assert.True(Vector3.Distance(seat.sitPoint!.Position + new Vector3(0, 0.2f, 0), mina.Position) < 0.02f);
    }

    [Fact]
    public void Whoever_presses_the_key_again_on_a_slow_line_stands_up_once()
    {
        using var room = new TestRoom(scene: () => AddSeats("Window"));
        var mina = room.Enter();
        Sit(room, mina, "Window");
        mina.Link.Set(delaySeconds: 0.2);
        // The second press follows about 0.2 seconds after the first, when the answer to the first
        // can still be on its way over the slow line.
        for (var press = 0; press < 2; press++)
        {
            mina.Input.FeedKey(Key.Space, true);
            room.Frames(2);
            mina.Input.FeedKey(Key.Space, false);
            room.Seconds(0.2f);
        }
        room.Until(() => mina.Player.networkSit == null);
        room.Until(() => mina.Position.Y < 0.01f);
        // Watches for 40 frames after landing. A late second answer would lift the user again, and
        // a press taken as a jump would also leave the range.
        for (var frame = 0; frame < 40; frame++)
        {
            room.Frames();
            Assert.InRange(mina.Position.Y, 0, 0.01f);
        }
    }

    [Theory]
    [InlineData(DeviceKind.Desktop)]
    [InlineData(DeviceKind.Phone)]
    public void In_a_room_that_forbids_walking_whoever_stands_up_or_is_fetched_does_not_hang_above_the_floor(DeviceKind device)
    {
        using var room = new TestRoom(scene: () =>
        {
            AddSeats("Window");
            // The test runs on a desktop and on a phone, which read separate rules, so walking is
            // forbidden in both.
            new SceneObject("Rules").Add<KovraRoomSettings>(rules => rules.windows.canWalk = rules.android.canWalk = false);
        });
        var mina = room.Enter(device: device);
        Sit(room, mina, "Window");
        mina.Tap(Key.Space);
        Assert.Null(SeatOf(mina));
        // Leaving the seat lifts by 0.2, and without walking no ordinary movement brings the user
        // down. The height must be settled as part of standing up.
        Assert.Equal(0, mina.Position.Y, 0.02f);

        // From 0.5 the floor is near and the user is set down on it; a height of 50 is kept as
        // given. Client and server must come to the same height.
        foreach (var (height, lands) in ((float, float)[])[(0.5f, 0), (50, 50)])
        {
            mina.OnServer.ServerTeleportTo(3, height, 3, applyYaw: false, 0);
            room.Seconds(0.5f);
            Assert.Equal(lands, mina.Position.Y, 0.02f);
            Assert.Equal(lands, mina.OnServer.Transform.Position.Y, 0.02f);
        }
    }

    [Theory]
    [InlineData(DeviceKind.Desktop)]
    [InlineData(DeviceKind.Phone)]
    public void The_key_that_stands_somebody_up_does_not_also_make_them_jump(DeviceKind device)
    {
        using var room = new TestRoom(scene: () => AddSeats("Window"));
        var mina = room.Enter(device: device);
        Sit(room, mina, "Window");
        mina.Link.Set(delaySeconds: 0.03);
        // The key stays down for the whole half second, well beyond the answer of the server. When
        // the seat is left the key is thus still held, and that must not start a jump.
        mina.Input.FeedKey(Key.Space, true);
        room.Seconds(0.5f);
        Assert.Null(mina.Player.networkSit);
        Assert.InRange(mina.Position.Y, 0, 0.1f);

        mina.Input.FeedKey(Key.Space, false);
        room.Frames();
        // A fresh press after a release is a jump again, so the block ends with the key that
        // caused it.
        mina.Input.FeedKey(Key.Space, true);
        room.Seconds(0.3f);
        Assert.InRange(mina.Position.Y, 1, 2);
    }

    [Fact]
    public void A_room_that_seats_everybody_lets_them_up_by_the_key_alone_and_leaves_the_last_one_standing()
    {
        using var room = new TestRoom(scene: () => AddSeats("Window").autoSitPlayers = true);
        var (mina, jonas) = (room.Enter("Mina"), room.Enter("Jonas"));
        // There is one seat for two people: the first to come gets it and the last is left
        // standing without an error.
        Assert.Equal(("Window", null), (SeatOf(mina), SeatOf(jonas)));
        // Where the room seats people itself, this call is refused for somebody seated, although
        // the key still works.
        Assert.False(mina.Find<NetworkSit>().TryStandUp(mina.Player));
        mina.Tap(Key.Space);
        Assert.Null(SeatOf(mina));
    }

    [Fact]
    public void A_newcomer_who_loses_the_first_free_seat_to_another_is_given_the_next_one()
    {
        using var room = new TestRoom(scene: () => AddSeats("Window", "Door", "Wall").autoSitPlayers = true);
        var mina = room.Enter("Mina");
        // She was seated on arrival and gets up again, so the first seat is free when the next
        // user joins.
        mina.Tap(Key.Space);
        var first = room.Server.Find<NetworkSit>("Window");
        // The rival waits in the newcomer's own scene. As soon as his player exists it gives the
        // first seat to her on the server, so his wish for that seat comes too late and he has to
        // end on the second.
        var jonas = room.Enter("Jonas", before: () => new SceneObject("Rival").Add<Rival>(rival =>
            rival.Arrived = () => room.Server.Do(() => first.ServerAssignIdentity(mina.OnServer.NetworkObject))));
        Assert.Equal(("Window", "Door"), (SeatOf(mina), SeatOf(jonas)));
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Whoever_the_server_puts_elsewhere_leaves_the_seat_free_for_others_and_can_walk_there(bool areSeatsLocked)
    {
        using var room = new TestRoom(scene: () => AddSeats("Window"));
        var mina = room.Enter();
        var seat = room.Enter("Jonas").Copy(Sit(room, mina, "Window"));
        // The lock is set on the server and on the sitter's client. It stops people from standing
        // up by themselves, but being moved by the server must free the seat in either case.
        foreach (var peer in (RoomPeer[])[room.Server, mina]) peer.Find<NetworkSitsManager>().SetSeatsLocked(areSeatsLocked);
        room.Seconds(0.3f);
        mina.OnServer.ServerTeleportTo(20, 0, 20, applyYaw: false, 0);
        mina.Hold(1, Key.W);
        Assert.Null(SeatOf(mina));
        Assert.False(seat.HasOwner);
        // Walking for one second at 7.5 leads from 20 to 27.5 along Z, which shows that she is no
        // longer held by the seat.
        Near.Equal(new Vector3(20, 0, 27.5f), mina.Position, 1);
    }

    [Theory]
    [InlineData(DeviceKind.Desktop)]
    [InlineData(DeviceKind.Headset)]
    public void Whoever_is_fetched_and_seated_in_one_moment_ends_on_the_seat(DeviceKind device)
    {
        using var room = new TestRoom(scene: () => AddSeats("Window"));
        var mina = room.Enter(device: device);
        var (player, seat) = (mina.OnServer, room.Server.Find<NetworkSit>());
        player.ServerTeleportTo(20, 0, 20, applyYaw: false, 0);
        // Follows the teleport without a frame in between. Both reach the client together, and the
        // later order must win there as well as on the server.
        seat.ServerAssignIdentity(player.NetworkObject);
        room.Seconds(0.5f);
        Assert.Equal("Window", SeatOf(mina));
        Near.Equal(seat.sitPoint!.Position, mina.Position, 0.05f);
        Near.Equal(seat.sitPoint.Position, player.Transform.Position, 0.05f);
    }

    [Theory]
    [InlineData(DeviceKind.Desktop)]
    [InlineData(DeviceKind.Phone)]
    [InlineData(DeviceKind.Headset)]
    public void Whoever_loses_the_seat_to_a_script_of_the_room_stands_at_full_height_and_may_walk(DeviceKind device)
    {
        using var room = new TestRoom(scene: () => AddSeats("Window"));
        var mina = room.Enter(device: device);
        Sit(room, mina, "Window");
        // The seat vanishes beneath the sitter, so no ordinary way of standing up is taken. The
        // player must notice the loss and undo what sitting changed.
        room.Server.Find<NetworkSit>().SceneObject.Destroy();
        room.Seconds(1);
        Assert.True(mina.Player.AllowsPlatformMotor);
        // The camera must be back at a standing eye height of 1.6.
        Assert.Equal(1.6f, mina.Do(() => Camera.Main!.Transform.Position.Y), 0.05f);
    }

    [Theory]
    [InlineData(DeviceKind.Phone)]
    [InlineData(DeviceKind.Headset)]
    public void Whoever_types_a_text_neither_stands_up_nor_takes_out_the_tablet(DeviceKind device)
    {
        using var room = new TestRoom(scene: () => AddSeats("Window"));
        var mina = room.Enter(device: device);
        Sit(room, mina, "Window");
        // With an active text field the keys belong to the text. Space would otherwise end the
        // sitting, and the tablet key would open the tablet.
        mina.Do(() => new SceneObject("Note", new SceneObject("Screen").Add<Canvas>().Transform).Add<TextField>().Activate());
        mina.Hold(0, Key.Space, Config.tabletKey);
        Assert.Equal("Window", SeatOf(mina));
        Assert.False(mina.OnServer is FirstPersonPlayer { IsTabletVisible: true });
    }

    [Fact]
    public void While_the_server_has_locked_the_seats_nobody_sits_down_or_gets_up_whatever_the_clients_believe()
    {
        using var room = new TestRoom(scene: () => AddSeats("Window", "Door"));
        var (mina, eve) = (room.Enter("Mina"), room.Enter("Eve"));
        Sit(room, mina, "Window");
        // The lock is set on the server's copy, so the wishes below must be refused there, even if
        // the clients still offer them.
        room.Server.Find<NetworkSit>().SetSeatsLocked(true);
        eve.Find<NetworkSit>("Door").Sit();
        mina.Tap(Key.Space);

        // The release of all seats respects the lock too and reports that it freed nobody.
        Assert.Equal(0, room.Server.Find<NetworkSit>().MafiaReleaseAllPlayerSeats());
        Assert.Equal(("Window", null), (SeatOf(mina), SeatOf(eve)));
    }

    [Fact]
    public void A_party_game_seats_all_but_its_master_as_far_as_the_seats_go_and_lets_them_up_again()
    {
        // The third seat is taken out of the manager's list but stays in the room. It must still
        // be found for the game, as the expected seats below show.
        using var room = new TestRoom(scene: () => AddSeats("Mafia_GodSit", "Listed", "Mafia_Sit3").sits.RemoveAt(2));
        Person[] people = [room.Enter("Master"), room.Enter("Mina"), room.Enter("Jonas"), room.Enter("Leyla")];
        Sit(room, people[0], "Mafia_GodSit");
        Sit(room, people[2], "Listed");
        double master = people[0].OnServer.NetworkObject!.NetworkId;

        // Asked on a client, the method does nothing and returns 0. Seating is up to the server.
        Assert.Equal(0, people[1].Find<NetworkSit>().MafiaAutoSitPlayers(master));
        // Two are seated besides the master: one is given the unlisted seat, and one already sits
        // and keeps his place. The fourth person finds no seat left and stays standing.
        Assert.Equal(2, room.Server.Find<NetworkSit>().MafiaAutoSitPlayers(master));
        // Counts all four, as the voice zone is set for the master and the standing person too.
        Assert.Equal(4, room.Server.Find<NetworkSit>().MafiaForceDayVoiceForAll());
        room.Seconds(0.3f);
        Assert.Equal(["Mafia_GodSit", "Mafia_Sit3", "Listed", null], people.Select(SeatOf));
        Assert.All(people, person => Assert.True(person.Player is { VoiceZoneId: 1, VoiceZoneLocked: true }));

        // The master is not counted among the released and stays seated.
        Assert.Equal(2, room.Server.Find<NetworkSit>().MafiaReleaseAllPlayerSeats());
        room.Seconds(0.3f);
        Assert.Equal(["Mafia_GodSit", null, null, null], people.Select(SeatOf));
    }

    /// <summary>On which the sitter's client and the server have to agree.</summary>
    private static string? SeatOf(Person person)
    {
        var seat = person.Player.networkSit?.Name;
        // The check sits inside the helper, so reading a seat also proves agreement. Call it after
        // the network had time to settle, or a change still on its way fails the test.
        Assert.Equal(seat, person.OnServer.networkSit?.Name);
        return seat;
    }

    private static NetworkSit Sit(TestRoom room, Person person, string name)
    {
        var seat = person.Find<NetworkSit>(name);
        seat.Sit();
        // Sitting is a request to the server, so the seat is held only when the client's player
        // has received the answer. The returned seat is that person's own copy.
        room.Until(() => person.Player.networkSit == seat);
        return seat;
    }

    private static NetworkSitsManager AddSeats(params string[] names)
    {
        var manager = new SceneObject("Seats").Add<NetworkSitsManager>();
        foreach (var name in names)
        {
            var seat = new SceneObject(name);
            // The count is read before the seat is added, so seats stand at X 0, 2, 4 and so on,
            // in the order of the names.
            seat.Transform.Position = new Vector3(2 * manager.sits.Count, 0, 4);
            // Gives the seat its sit point. A stand point is left out, and the tests on standing
            // up rely on that.
            _ = new SceneObject("SitPoint", seat.Transform);
            seat.Add<NetworkObject>();
            manager.sits.Add(seat.Add<NetworkSit>());
        }
        return manager;
    }

    /// <summary>Acts in the moment in which its client gets a player, so before the server hears of any wish of that player.</summary>
    private sealed class Rival : Behaviour
    {
        public Action? Arrived { get; set; }

        protected override void LateTick()
        {
            // Waits frame by frame until the client has its player, then acts a single time and
            // removes itself.
            if (NetworkClient.LocalPlayer == null) return;
            Arrived!();
            // The callback works in the server's world, so this object's own world must be entered
            // again before it is destroyed.
            SceneObject.World.Enter();
            SceneObject.Destroy();
        }
    }
}
