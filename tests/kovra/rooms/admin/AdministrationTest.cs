/*
 * Plays through what a host can do to a room and its guests: lock, reset, delete everything and
 * gather people. A TestRoom holds the server and the clients; Ask sends a request from the host's
 * client and lets time pass, after which the tests compare what the server and the guests have.
 * Several tests let somebody enter only afterwards, because a newcomer has to get the state
 * without having heard the request. Where people are set down is tested through the request and
 * also by sampling many points on the server.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Network;
using Kovra.Tests.Interaction;
using Kovra.Tests.Media;
using Kovra.Tests.Rides;
using Kovra.Tests.Scripting;
using Kovra.UI;

namespace Kovra.Tests.Network;

public class AdministrationTest
{
    /// <summary>
    /// Lock, reset and deletion follow each other in one room, each while Mina holds the box. Late
    /// enters after the lock, Later after the reset and Last after the deletion.
    /// </summary>
    [Theory, InlineData(DeviceKind.Desktop), InlineData(DeviceKind.Phone), InlineData(DeviceKind.Headset)]
    public void A_held_thing_is_locked_reset_and_deleted_for_its_holder_and_for_those_who_come_later(DeviceKind device)
    {
        using var room = new TestRoom(scene: () => Things.AddBox());
        var mina = Holder.Enter(room, device);
        var host = EnterFarAway(room, "Host", admin: true);
        TakeAway();
        Ask(room, host, admin => admin.RequestToggleLock());
        var late = EnterFarAway(room, "Late");
        Assert.False(mina.Owns || mina.IsHolding);
        Things.AssertSameForAll(room.Server, mina.Person, host, late);
        Assert.All([room.Server, mina.Person, late], peer => Assert.False(peer.Box().Find<Collider>()!.Enabled));

        Ask(room, host, admin => admin.RequestToggleLock());
        // Unlocking gives the collider back but does not put the box back: it is still above 1,
        // where Mina had carried it.
        Assert.True(late.Box().Find<Collider>()!.Enabled && room.Server.Box().Position.Y > 1);
        // The lock took the box but did not open the headset's grip, so that is let go before the
        // next Take.
        if (device == DeviceKind.Headset) mina.LetGo();
        TakeAway();
        Ask(room, host, admin => admin.RequestResetScene());
        Assert.False(mina.Owns || mina.IsHolding);
        Near.Equal(Things.Start, room.Server.Box().Position, 0.03f);
        Things.AssertSameForAll(room.Server, mina.Person, host, late, EnterFarAway(room, "Later"));

        if (device == DeviceKind.Headset) mina.LetGo();
        mina.Person.Player.ApplyTeleport(mina.Person.Position, applyYaw: true, 0);
        room.Frames(2);
        mina.Take();
        Ask(room, host, admin => admin.RequestDeleteAll());
        // The reset after the deletion is there to show that it does not bring the box back,
        // neither for those present nor for Last.
        Ask(room, host, admin => admin.RequestResetScene());
        Assert.False(mina.Person.Player.IsGrabbing);
        Assert.All([room.Server, mina.Person, late, room.Enter("Last")], peer => Assert.Null(peer.Do(() => Search.ByName("Box"))));

        // The pause lets the grab and the movement reach the server, so that the host's next
        // request meets a box that is really held.
        void TakeAway()
        {
            mina.Take();
            mina.Carry();
            room.Seconds(0.3f);
        }
    }

    /// <summary>
    /// A lock covers what is in the room when it is set. The note is spawned after it, and a late
    /// guest must tell the two apart: the box without its collider, the note with it.
    /// </summary>
    [Fact]
    public void What_comes_into_a_locked_room_is_free_also_for_those_who_come_later()
    {
        using var room = new TestRoom(scene: () => Things.AddBox());
        var host = room.Enter("Host", admin: true);
        Ask(room, host, admin => admin.RequestToggleLock());
        host.Find<NetworkNoteSpawner>().CmdSpawnNote("New", Color.White, Vector3.One, Quaternion.Identity);
        room.Seconds(0.3f);
        var late = room.Enter("Late");
        Assert.All([room.Server, host, late], peer =>
        {
            Assert.False(peer.Box().Find<Collider>()!.Enabled);
            Assert.True(peer.Find<NetworkNote>().Find<Collider>()!.Enabled);
        });
    }

    /// <summary>
    /// Eve's commands are sent directly, without the aiming and taking by which her own client
    /// could hold them back, so the refusal has to come from the server.
    /// </summary>
    [Fact]
    public void A_locked_thing_can_be_neither_taken_nor_deleted_by_a_request_that_comes_late()
    {
        using var room = new TestRoom(scene: () => Things.AddBox());
        var host = EnterFarAway(room, "Host", admin: true);
        var eve = EnterFarAway(room, "Eve");
        Ask(room, host, admin => admin.RequestToggleLock());
        Grab();
        eve.Own<Windows_InteractionSystem>().CmdDestroyObject(eve.Box().Find<SharedBody>()!.NetworkObject);
        room.Seconds(0.3f);
        // No owner means that neither grab went through. The line also needs the box to be there
        // still, so it covers the deletion as well.
        Assert.Null(room.Server.Box().Find<SharedBody>()!.Owner);

        // The same grabs succeed once the lock is off, which shows that it was the lock that
        // refused them and not Eve's distance or a malformed request.
        Ask(room, host, admin => admin.RequestToggleLock());
        Grab();
        Assert.NotNull(room.Server.Box().Find<SharedBody>()!.Owner);

        void Grab()
        {
            // There are two commands by which a thing can be taken, and either one getting through
            // would give the box an owner.
            eve.Box().Find<NetworkGrabbableObject>()!.CmdGrab();
            eve.Box().Find<Android_GrabbableObject>()!.CmdGrab();
            room.Seconds(0.3f);
        }
    }

    [Fact]
    public void People_are_gathered_in_batches_and_a_second_call_has_to_wait()
    {
        using var room = new TestRoom(scene: () => new SceneObject("Rules").Add<KovraRoomSettings>(rules =>
        {
            rules.enableAdminGatherTeleport = true;
            rules.adminGatherTeleportRadius = 3;
            // A batch size of zero still moves one guest at a time, as the Single below shows.
            rules.adminGatherTeleportBatchSize = 0;
        }));
        var host = room.Enter("Host", admin: true);
        Person[] guests = [EnterFarAway(room, "Mina"), EnterFarAway(room, "Jonas"), EnterFarAway(room, "Leyla")];
        Ask(room, host, admin => admin.RequestGatherPlayersToAdmin());
        // This comes while the first call still has guests waiting. Had it begun a round of its
        // own, a second guest would stand near the host already.
        Ask(room, host, admin => admin.RequestGatherPlayersToAdmin());
        var first = Assert.Single(guests, guest => IsNear(guest, host));

        var waiting = guests.Except([first]).ToList();
        // One who leaves before their turn must not stall the rest: of three guests two are moved,
        // hence "(2/3)", and the call still finishes.
        waiting[0].Leave();
        room.Seconds(4);
        Assert.True(IsNear(waiting[1], host) && room.Logged("(2/3), finished=True"));
    }

    [Theory, InlineData(DeviceKind.Desktop), InlineData(DeviceKind.Phone), InlineData(DeviceKind.Headset)]
    public void Who_sits_is_gathered_onto_their_feet_and_leaves_the_seat_free(DeviceKind device)
    {
        using var room = new TestRoom(room: "Atrium");
        var host = room.Enter("Host", admin: true);
        var mina = room.Enter("Mina", device);
        // The farthest seat is chosen so that whoever sits there is not near the host to begin
        // with; otherwise the check after the gathering would prove nothing.
        var seat = mina.Find<NetworkSitsManager>().sits.MaxBy(seat => Vector3.Distance(seat.Transform.Position, host.Position))!;
        // The second round sits down on the same seat, which works only if the first gathering has
        // really freed it.
        for (var time = 0; time < 2; time++)
        {
            mina.Do(seat.Sit);
            room.Seconds(0.6f);
            Assert.False(IsNear(mina, host));
            Ask(room, host, admin => admin.RequestGatherPlayersToAdmin());
            Assert.True(IsNear(mina, host));
            Assert.False(seat.HasOwner || mina.Player.networkSit != null);
        }
    }

    /// <summary>
    /// The guest starts only 1.8 away from the host in the Garden (from -7.5 to -9.3) and 1.7 in
    /// the Atrium, so distance cannot tell whether the gathering did anything. What counts is
    /// whether they see each other and share a voice zone.
    /// </summary>
    [Theory, InlineData("Garden", -7.5f, -3.5f, -9.3f, -3.5f), InlineData("Atrium", 5, 0.3f, 5, 2)]
    public void Who_is_in_a_circle_a_step_away_is_gathered_too_and_nobody_is_set_down_in_one(
        string scene, float hostsX, float hostsZ, float guestsX, float guestsZ)
    {
        using var room = new TestRoom(room: scene);
        var (host, jonas) = (room.Enter("Host", admin: true), room.Enter("Jonas"));
        RealmsTest.Go(room, host, new Vector3(hostsX, 0.05f, hostsZ));
        // The place is sampled anew at each gathering, so one good landing would prove little.
        for (var time = 0; time < 8; time++)
        {
            RealmsTest.Go(room, jonas, new Vector3(guestsX, 0.05f, guestsZ));
            Assert.False(IsWithHost());
            Ask(room, host, admin => admin.RequestGatherPlayersToAdmin());
            Assert.True(IsWithHost());
        }

        bool IsWithHost() => jonas.Sees(host) && jonas.Player.VoiceZoneId == host.Player.VoiceZoneId;
    }

    [Fact]
    public void Nobody_is_set_down_beyond_the_fence_of_the_garden()
    {
        using var room = new TestRoom(room: "Garden");
        // Around 17 with a radius of 4, points could lie as far as 21 from the middle. The largest
        // distance may not pass 18.1 but must reach 16, so keeping clear of the whole edge would
        // fail too. A sample that finds nothing counts as the middle, with length 0, and cannot
        // raise the maximum.
        var points = Enumerable.Range(0, 200).Select(attempt =>
            room.Server.Do(() => Gathering.TrySampleGroundedPointNear(new Vector3(17, 0, 0), 4, out var point) ? point : default));
        Assert.InRange(points.Max(point => (point with { Y = 0 }).Length()), 16, 18.1f);
    }

    [Fact]
    public void Nobody_is_set_down_on_the_table_at_which_the_host_sits_or_half_in_the_host()
    {
        using var room = new TestRoom(room: "Atrium");
        var host = room.Enter("Host", admin: true);
        host.Do(host.Find<NetworkSitsManager>().sits[0].Sit);
        room.Seconds(0.6f);
        var place = host.OnServer.Transform.Position;
        // A sample that finds nothing yields the host's own place here, and its distance of 0
        // fails the check below. So all 200 have to find a spot.
        var points = Enumerable.Range(0, 200).Select(attempt =>
            room.Server.Do(() => Gathering.TrySampleGroundedPointNear(place, 3, out var point) ? point : place));
        Assert.All(points, point =>
        {
            // The narrow range lets only one level through, which keeps out points on top of the
            // table.
            Assert.InRange(point.Y, 0.45f, 0.55f);
            Assert.True(((point - place) with { Y = 0 }).Length() > 0.55f);
        });
    }

    [Theory, InlineData("Atrium", 3.3f, 6.6f, "Palm"), InlineData("Garden", 3.2f, -3.3f, "Bed 2")]
    public void Nobody_is_set_down_among_leaves_or_flowers(string scene, float x, float z, string plant)
    {
        using var room = new TestRoom(room: scene);
        var place = new Vector3(x, 0, z);
        // Single demands that exactly one plant of this name stands over the place, so the test
        // fails if the scene is rearranged and the numbers no longer fit.
        var green = room.Server.All<MeshRenderer>().Single(one => one.Name == plant && one.Bounds.Contains(place + Vector3.UnitY * 0.5f));
        // The centre lies about 2.24 from the place in the plant, and the radius is 2, so the
        // circle ends just short of that place and overlaps the plant, if at all, from one side.
        var points = Enumerable.Range(0, 200).Select(attempt =>
            room.Server.Do(() => Gathering.TrySampleGroundedPointNear(place + new Vector3(-2, 0, -1), 2, out var point) ? point : place));
        Assert.All(points, point => Assert.False(green.Bounds.Contains(point)));
    }

    [Fact]
    public void People_who_are_gathered_at_once_stand_beside_each_other()
    {
        // A batch of 20 is more than the six guests, so all are set down in one go, within a
        // radius of 1.5.
        using var room = new TestRoom(scene: () => new SceneObject("Rules").Add<KovraRoomSettings>(rules =>
            (rules.enableAdminGatherTeleport, rules.adminGatherTeleportRadius, rules.adminGatherTeleportBatchSize) = (true, 1.5f, 20)));
        var host = room.Enter("Host", admin: true);
        // EnterFarAway uses the length of the name as a coordinate, so names of one to six letters
        // give each guest a starting place of their own.
        var guests = Enumerable.Range(1, 6).Select(number => EnterFarAway(room, new string('G', number))).Append(host).ToList();
        Ask(room, host, admin => admin.RequestGatherPlayersToAdmin());
        var places = guests.ConvertAll(guest => guest.Position.Level());
        // Each pair is compared once. Two points within 1.5 of the host are at most 3 apart, which
        // with a little slack gives the upper bound of 3.1; the lower one keeps people from
        // standing in each other.
        foreach (var (index, place) in places.Index())
            Assert.All(places.Skip(index + 1), other => Assert.InRange(Vector3.Distance(place, other), 0.5f, 3.1f));
    }

    [Theory, InlineData(DeviceKind.Desktop), InlineData(DeviceKind.Phone), InlineData(DeviceKind.Headset)]
    public void Guests_are_told_what_a_host_has_done_to_them_and_to_the_room(DeviceKind device)
    {
        using var room = new TestRoom(scene: () =>
        {
            Things.AddBox();
            new SceneObject("Rules").Add<KovraRoomSettings>(rules => rules.enableAdminGatherTeleport = true);
        });
        var host = room.Enter("Host", admin: true);
        var mina = room.Enter("Mina", device);
        RealmsTest.Go(room, mina, new Vector3(12, 0.05f, 0));
        Assert.Null(Told(mina));
        Ask(room, host, admin => admin.RequestGatherPlayersToAdmin());
        Assert.Equal("You have been brought to Host.", Told(mina));
        Assert.Null(Told(host));
        Ask(room, host, admin => admin.RequestToggleLock());
        // Late was not there when the lock was set and has to be told on entering.
        Assert.Equal("The things in this room are locked.", Told(room.Enter("Late")));
        room.Seconds(3);
        // By now the notice of the lock has followed that of the gathering on Mina's plate; six
        // seconds later it is gone as well.
        Assert.Equal("The things in this room are locked.", Told(mina));
        room.Seconds(6);
        Assert.Null(Told(mina));
    }

    [Theory]
    [InlineData(DeviceKind.Desktop), InlineData(DeviceKind.Phone), InlineData(DeviceKind.Headset)]
    public void Who_reaches_for_a_locked_thing_reads_again_that_it_is_locked(DeviceKind device)
    {
        using var room = new TestRoom(scene: () => Things.AddBox());
        var host = EnterFarAway(room, "Host", admin: true);
        Ask(room, host, admin => admin.RequestToggleLock());
        var late = Holder.Enter(room, device);
        room.Seconds(7); // They have read it once.
        // Aiming three above the box is the counter-check: a reach into the air must not bring the
        // notice up.
        Reach(late.Box.Position + Vector3.UnitY * 3);
        Assert.Null(Told(late.Person));
        Reach(late.Box.Position);
        Assert.Equal("The things in this room are locked.", Told(late.Person));
        // A headset can also take things from afar. Once the notice has gone, the hand is held
        // near the eyes and pointed at the box, so the grip acts along the ray and not by touch.
        if (device != DeviceKind.Headset) return;
        room.Seconds(7);
        Assert.Null(Told(late.Person));
        late.Person.MoveHand(late.Person.Eyes.Position + new Vector3(0.2f, -0.2f, 0.4f));
        late.Person.PointAt(late.Box.Position);
        late.Person.Grip();
        Assert.Equal("The things in this room are locked.", Told(late.Person));

        void Reach(Vector3 place)
        {
            late.AimAt(place);
            // No button offers a phone's user what is locked, so they tap it.
            if (late is PhoneHolder) late.Person.Click(late.Person.Input.WindowSize / 2);
            else late.Ask();
            room.Frames(2);
            // The hand is opened again so that the next reach is a new grip.
            if (late is HeadsetHolder) late.LetGo();
        }
    }

    [Fact]
    public void After_a_reset_a_note_still_hangs_in_the_air_where_it_was_put_first()
    {
        using var room = new TestRoom();
        var host = new DesktopHolder(room, room.Enter("Host", admin: true));
        host.Person.Find<NetworkNoteSpawner>().CmdSpawnNote("Stay", Color.White, Things.Start, Quaternion.Identity);
        room.Seconds(0.3f);
        // The holder finds its thing by name, so under this name Take, Carry and Box work on the
        // note.
        host.Person.Find<NetworkNote>().SceneObject.Name = host.Thing;
        host.Take();
        host.Carry();
        Ask(room, host.Person, admin => admin.RequestResetScene());
        // A second is long enough for a note that had begun to fall to be well away from its
        // place.
        room.Seconds(1);
        Near.Equal(Things.Start, host.Box.Position);
    }

    /// <summary>
    /// Before the reset, the box is snapped into the zone and doubled in size, and the Stage, which
    /// does not run by itself, is started. Afterwards the zone is free, the scale is 1 and the
    /// Stage is back at 0, while the Lift, which runs from the beginning, must still be moving.
    /// </summary>
    [Theory, InlineData(false), InlineData(true)]
    public void The_button_of_a_room_and_that_of_the_tablet_do_the_same_reset(bool isOfRoom)
    {
        using var room = new TestRoom(scene: () =>
        {
            Things.AddBox("SnapPiece");
            Things.Add("SnapZone", "Zone", Things.Start);
            Fair.AddPlatform("Lift", new(10, 0, 0), new(0, 4, 0));
            Fair.AddPlatform("Stage", new(20, 0, 0), new(0, 4, 0), runs: false);
        });
        var host = room.Enter("Host", admin: true);
        host.Find<XRSnapPlaceable>().CmdRequestSnap(0, default, Quaternion.Identity);
        room.Server.Box().LocalScale *= 2;
        room.Server.Find<PongPong>("Stage").StartLoop();
        room.Until(() => room.Server.Find<PongPong>("Stage").Transform.Position.Y > 2);
        Assert.True(room.Server.Find<XRSnapZone>().IsOccupied);

        if (isOfRoom) host.Do(() => host.Find<RoomResetManager>().ResetRoom());
        else Ask(room, host, admin => admin.RequestResetScene());
        room.Seconds(4);
        Assert.Equal((false, 1f), (host.Find<XRSnapZone>().IsOccupied, host.Box().LocalScale.X));
        Assert.Equal(0, host.Find<PongPong>("Stage").Transform.Position.Y, 0.01f);
        Assert.True(host.Find<PongPong>("Lift").Transform.Position.Y > 0.1f);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void A_downloaded_room_is_not_loaded_again_by_a_reset(bool isOfRoom)
    {
        using var room = new TestRoom(room: "Atrium");
        // Both switches ask for the scene to be loaded again, one for each way to reset. The host
        // must stay in the room all the same, and the log must give the downloaded content as the
        // reason.
        room.Server.Find<RoomResetManager>().reloadSceneInsteadOfMoveObjects = true;
        room.Server.Find<NetworkAdminManager>().reloadSceneWithServerOnReset = true;
        var host = room.Enter("Host", admin: true);
        if (isOfRoom) host.Do(() => host.Find<RoomResetManager>().ResetRoom());
        else Ask(room, host, admin => admin.RequestResetScene());
        room.Seconds(1);
        Assert.True(host.IsIn && room.Logged("the room was loaded from downloaded content"));
    }

    [Fact]
    public void A_reset_tells_the_scripts_of_the_server_and_of_each_client()
    {
        using var scripts = new ScriptFolder("Floor", ("reset.lua", """
            heard = ""
            function CmdServerRandomizeRoom() heard = heard .. "shuffle" end
            function CmdResetRoom() heard = heard .. "reset" end
            """));
        using var room = Scripts.RoomWith(scripts);
        var host = room.Enter("Host", admin: true);
        Ask(room, host, admin => admin.RequestResetScene());
        // The server hears only the shuffle and the client only the reset. As the words are
        // appended, a function called twice would show as "resetreset".
        Assert.Equal(("shuffle", "reset"), (room.Server.Run("return heard"), host.Run("return heard")));
    }

    [Fact]
    public void The_screen_is_cleared_by_a_reset_and_when_the_last_one_has_left()
    {
        using var room = new TestRoom(scene: () => MediaKit.AddTv());
        var host = room.Enter("Host", admin: true);
        var mina = room.Enter();
        Cast();
        Ask(room, host, admin => admin.RequestResetScene());
        Assert.Empty(mina.Pdf().pdfUrl ?? "");

        Cast();
        host.Leave();
        // The one who put the document up has gone, but Mina is still there, so it stays until she
        // leaves too.
        Assert.NotEmpty(room.Server.Pdf().pdfUrl ?? "");
        mina.Leave();
        Assert.Empty(room.Server.Pdf().pdfUrl ?? "");

        // Waiting until Mina has the document makes sure that there is something to clear.
        void Cast()
        {
            host.Pdf().CmdSetPdf("demo-sample.pdf", 3);
            room.Until(() => mina.Pdf().pdfUrl is { Length: > 0 });
        }
    }

    /// <summary>
    /// The length of the name sets the place along Z: Eve stands at 3, Host at 4. Names of equal
    /// length, such as Jonas and Leyla, share one spot.
    /// </summary>
    internal static Person EnterFarAway(TestRoom room, string name, bool admin = false)
    {
        var person = room.Enter(name, admin: admin);
        RealmsTest.Go(room, person, new Vector3(12, 0.05f, name.Length));
        return person;
    }

    /// <summary>
    /// The wait covers the way to the server and back to the clients; checks that follow at once
    /// rely on it.
    /// </summary>
    private static void Ask(TestRoom room, Person host, Action<NetworkAdminManager> request)
    {
        request(host.Find<NetworkAdminManager>());
        room.Seconds(0.6f);
    }

    /// <summary>
    /// Null stands both for a guest without a notice and for a hidden plate, so words left on a
    /// hidden plate do not count as told.
    /// </summary>
    internal static string? Told(Person guest) =>
        guest.Own<RoomNotice>() is { plate.ActiveSelf: true } notice ? notice.words!.Text : null;

    /// <summary>
    /// The guest's place is taken as the host's client shows it, so a move counts only once it has
    /// come over the network. The limit leaves some room above the gathering radius of 3.
    /// </summary>
    private static bool IsNear(Person guest, Person host) => Vector3.Distance(guest.SeenBy(host).Transform.Position, host.Position) < 3.6f;
}
