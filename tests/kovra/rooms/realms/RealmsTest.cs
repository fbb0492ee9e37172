/*
 * Tests that people see and hear those in their own realm and not those in another, from the bare
 * rule in RealmVisibility up to rooms with a server and several clients. A realm follows from
 * where a person stands: RealmZone picks the zone around a point, and 0 stands for being in none.
 * AddRealms builds the usual two zones, AddZone adds single ones, and Go moves a person and waits
 * until the server and the other clients have caught up. Assertions therefore belong after Go or
 * after a wait of their own, since a realm does not change within the call.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests.Network;

/// <summary>Two realms of 4 by 4 metres lie left and right of where people arrive.</summary>
public class RealmsTest
{
    /// <summary>
    /// The zones around First and Second reach 2 metres from their middle, so First covers x from
    /// -12 to -8 and Outside lies 8 metres from either border.
    /// </summary>
    internal static readonly Vector3 Outside = new(0, 0.05f, 0), First = new(-10, 0.05f, 0), Second = new(10, 0.05f, 0);

    /// <summary>
    /// Being outside is a realm like the others: a thing in 0 is hidden from an observer in 2, and
    /// the other way round. A thing in -1 is seen from 0 as if it were there.
    /// </summary>
    [Theory]
    [InlineData(0, 0, true), InlineData(-1, 0, true), InlineData(2, 2, true)]
    [InlineData(0, 2, false), InlineData(2, 0, false), InlineData(2, 3, false)]
    public void Only_the_same_realm_is_seen(int thing, int observer, bool isSeen) =>
        Assert.Equal(isSeen, RealmVisibility.ShouldObserve(thing, observer));

    [Fact]
    public void The_smallest_zone_that_is_switched_on_and_holds_the_point_decides()
    {
        using var test = new TestWorld();
        // The three zones share one middle and reach 2, 1 and 1 metres. At 0 zones 2 and 3 are
        // equally small, and the earlier one wins. At 1.5 only zone 1 is left. A point 5
        // millimetres past its border still counts as inside, one 20 millimetres past it does not.
        RealmZone[] zones = [AddZone(1, default, 4), AddZone(2, default, 2), AddZone(3, default, 2)];
        Assert.Equal([2, 1, 1, 0], ((float[])[0, 1.5f, 2.005f, 2.02f]).Select(At));
        // Switching off the collider takes out zone 2 and lets its twin, zone 3, decide. Switching
        // off the zone itself has the same effect, which leaves the large one.
        zones[1].ZoneCollider!.Enabled = false;
        Assert.Equal(3, At(0));
        zones[2].Enabled = false;
        Assert.Equal(1, At(0));

        int At(float x) => RealmZone.ResolveRealmIdAtPosition(new Vector3(x, 0, 0), zones);
    }

    [Fact]
    public void In_the_Garden_a_step_over_a_border_changes_who_is_seen_and_heard_within_a_quarter_second()
    {
        using var room = new TestRoom(room: "Garden");
        var (mina, jonas) = (room.EnterSpeaking("Mina"), room.Enter("Jonas"));
        var ears = new Ears(room, jonas);
        var zones = mina.Find<RealmZoneManager>().Zones;
        Assert.Equal([1, 2], zones.Select(zone => zone.RealmId).Order());
        foreach (var zone in zones)
        {
            // Puts Mina in front of the zone with her face towards it, so that W leads in and S
            // backs out again.
            mina.Player.ApplyTeleport(zone.Transform.ToWorldPoint(new Vector3(0, 0.05f, 3.6f)), true, zone.Transform.Angles.Y + 180);
            room.Seconds(0.5f);
            Cross(Key.W, isInside: true);
            Cross(Key.S, isInside: false);

            void Cross(Key key, bool isInside)
            {
                // Checks the state before the step: she is still seen when about to go in, and
                // still hidden when about to come out.
                Assert.Equal(isInside, jonas.Sees(mina));
                mina.Input.FeedKey(key, true);
                // The comparison with 0 binds first, so this waits until being in some realm
                // agrees with isInside.
                room.Until(() => mina.Do(() => RealmZoneManager.ResolveRealmForPlayer(NetworkClient.LocalPlayer)) > 0 == isInside, 2);
                mina.Input.FeedKey(key, false);
                room.Seconds(0.2f);
                // Hearing, sight in both directions and 3D voice change together: all four hold
                // outside and none of them inside.
                Assert.All([ears.HearAnything(), jonas.Sees(mina), mina.Sees(jonas), mina.Do(() => KovraRoomSettings.Use3DVoice)],
                    isSo => Assert.Equal(!isInside, isSo));
                Assert.Equal(isInside ? OwnVoiceState.HeardInCircle : OwnVoiceState.Heard, mina.Own<VoiceIndicator>().State);
                room.Seconds(0.5f);
            }
        }
        mina.Leave();
        jonas.AssertNoAllocations();
        room.Server.AssertNoAllocations();
    }

    [Fact]
    public void Within_a_realm_voices_turn_flat_where_a_zone_asks_for_it_and_only_there()
    {
        using var room = new TestRoom(scene: () =>
        {
            new SceneObject("Rules").Add<KovraRoomSettings>(rules => rules.voiceMode = RoomVoiceMode.Voice3D);
            AddRealms();
            // A second, larger zone of the same realm reaches 4 metres from First and leaves
            // voices in 3D. At 1 metre the smaller zone decides and the blend is 0; at 3 metres
            // only this one is left and it is 1; back at 1 metre it is 0 again.
            AddZone(1, First, 8).force2DVoiceInside = false;
        });
        var (mina, jonas) = (room.EnterSpeaking("Mina"), room.Enter("Jonas"));
        Go(room, mina, First);
        Assert.Equal([0, 1, 0], ((float[])[1, 3, 1]).Select(BlendAt));

        float BlendAt(float x)
        {
            Go(room, jonas, First + x * Vector3.UnitX);
            return jonas.VoiceOf(mina).Find<SoundSource>()!.SpatialBlend;
        }
    }

    [Fact]
    public void Each_gets_the_things_of_the_own_realm_and_those_that_are_open_to_all_also_when_coming_late()
    {
        using var room = new TestRoom(scene: () =>
        {
            AddRealms();
            // The four things cover the cases: without a realm of its own it is open to everybody,
            // a TV with realm 0 is for those outside, one in realm 1 is for that realm, and
            // forceShown opens it to everybody despite its realm.
            AddThing("Plain");
            AddThing("Outer TV").Add<Tv>();
            AddThing("Note").Add<NetworkRealm>().realmId = 1;
            AddThing("Beacon").Add<NetworkRealm>(realm => (realm.realmId, realm.forceShown) = (1, true));
        });
        var (mina, jonas) = (room.Enter("Mina"), room.Enter("Jonas"));
        Go(room, mina, First);
        Go(room, jonas, Second);
        var late = room.Enter("Leyla");
        Assert.Equal(["Beacon Note Plain", "Beacon Plain", "Beacon Outer TV Plain"], new[] { mina, jonas, late }.Select(ThingsOf));
        Assert.False(late.Sees(mina) || late.Sees(jonas) || mina.Sees(jonas) || mina.Sees(late));

        // Jonas is in realm 2, so the note moves there from realm 1: Mina has to lose it and Jonas
        // to get it, though neither of them moves.
        RealmNetworkSpawn.AssignRealmFromPlayer(room.Server.Find<NetworkObject>("Note").SceneObject, jonas.OnServer.Owner);
        room.Seconds(0.2f);
        Assert.Equal(["Beacon Plain", "Beacon Note Plain"], new[] { mina, jonas }.Select(ThingsOf));

        // The filter leaves root objects with a scene id, which keeps players out of the list.
        // Sorting makes the result independent of the order of spawning.
        static string ThingsOf(Person person) => string.Join(' ', person.Do(() => NetworkClient.Spawned.Values)
            .Where(thing => thing.SceneId != 0 && thing.Transform.Parent == null).Select(thing => thing.Name).Order());
    }

    [Fact]
    public void A_locked_player_keeps_the_realm_and_is_back_where_it_stands_as_soon_as_the_lock_ends()
    {
        using var room = new TestRoom(scene: AddRealms);
        var mina = room.Enter();
        // No zone has realm 7, so neither the walk into First nor the client's own command can
        // lead to it by chance.
        mina.OnServer.ServerSetRealm(7, lockFromClientOverride: true);
        Go(room, mina, First);
        mina.Player.CmdSetRealm(2);
        room.Seconds(0.3f);
        Assert.Equal(7, mina.OnServer.RealmId);

        // Falls to 1, the zone Mina stands in, and not to the 2 that she asked for during the
        // lock.
        mina.OnServer.ServerUnlockRealm();
        room.Seconds(0.3f);
        Assert.Equal(1, mina.OnServer.RealmId);
        mina.OnServer.ServerForceOpenRealm();
        room.Seconds(0.4f);
        Assert.Equal(1, mina.OnServer.RealmId);
    }

    [Fact]
    public void Realms_that_come_while_people_are_there_hold_for_them_too()
    {
        using var room = new TestRoom();
        var (mina, jonas) = (room.Enter("Mina"), room.Enter("Jonas"));
        room.Server.Do(AddRealms);
        room.Frames(2);
        // Locked, because Mina stands outside both zones and her position would otherwise take her
        // back to realm 0.
        mina.OnServer.ServerSetRealm(1, lockFromClientOverride: true);
        room.Seconds(0.2f);
        Assert.False(mina.Sees(jonas) || jonas.Sees(mina));
    }

    [Fact]
    public void A_guest_who_hops_between_realms_costs_the_others_next_to_nothing()
    {
        using var room = new TestRoom(scene: AddRealms);
        var (eve, jonas) = (room.Enter("Eve"), room.Enter("Jonas"));
        var before = jonas.Link.FromServer.Bytes;
        // Multiplies the remainder by i, which gives 1, 0, 3, 0, 5 and so on: every second command
        // names a new realm. The last is 0, so Jonas has to see Eve in the end.
        for (var i = 1; i <= 200; i++) eve.Player.CmdSetRealm(i % 2 * i);
        room.Seconds(1);
        Assert.True(jonas.Sees(eve));
        Assert.InRange(jonas.Link.FromServer.Bytes - before, 0, 5000);
    }

    [Fact]
    public void Who_sways_in_a_headset_on_the_border_does_not_come_and_go_but_a_step_counts()
    {
        using var room = new TestRoom(scene: () =>
        {
            AddRealms();
            new SceneObject("Audio").Add<VoiceRoomAudioSettings>();
            new SceneObject("Circle").Add<VoiceZone>(circle => circle.radius = 2).Transform.Position = First;
        });
        // The border is at x = -8, where both the realm's box and the circle of radius 2 end, so
        // one movement tests the two together.
        var (sara, border) = (room.EnterHeadset(), First + new Vector3(2, 1.55f, 0));
        Go(room, sara, border with { Y = First.Y });
        var (where, changes) = (Where(), 0);
        for (var time = 0; time < 40; time++)
        {
            StandAt(time % 2 == 0 ? 0.05f : -0.05f);
            if (Where() == where) continue;
            where = Where();
            changes++;
        }
        // One change is allowed, as the first sway may settle on the other side from where the
        // teleport put her.
        Assert.InRange(changes, 0, 1);
        for (var time = 0; time < 2; time++)
        {
            StandAt(0.5f);
            Assert.Equal((0, 0), Where());
            StandAt(-0.5f);
            Assert.Equal((1, 1), Where());
        }

        (int Realm, int VoiceZone) Where() => (sara.OnServer.RealmId, sara.OnServer.VoiceZoneId);

        // Positive values lead out of First and negative ones into it: 0.5 puts the head at x =
        // -7.5, outside.
        void StandAt(float beyondBorder)
        {
            sara.MoveHead(border + beyondBorder * Vector3.UnitX);
            room.Seconds(0.25f);
        }
    }

    [Fact]
    public void Who_hops_on_and_on_appears_to_the_others_a_few_times_and_ends_up_where_they_stand()
    {
        using var room = new TestRoom(scene: AddRealms);
        var (eve, jonas) = (room.Enter("Eve"), room.Enter("Jonas"));
        var (isSeen, changes) = (true, 0);
        for (var i = 1; i <= 300; i++)
        {
            eve.Player.CmdSetRealm(i % 2);
            room.Frames();
            if (jonas.Sees(eve) == isSeen) continue;
            isSeen = !isSeen;
            changes++;
        }
        // Up to 300 changes are asked for, one per frame. The lower bound shows that hops do get
        // through, the upper one that most are swallowed.
        Assert.InRange(changes, 2, 22);
        room.Seconds(3);
        Assert.True(jonas.Sees(eve));
    }

    [Fact]
    public void A_host_hides_what_is_in_another_realm_and_later_shows_only_what_was_shown_before()
    {
        using var room = new TestRoom(scene: AddRealms);
        var host = room.Enter("Host", before: TestRoom.BecomeHost);
        var guest = host.Manager.PlayerTemplate!.Instantiate(First, Quaternion.Identity);
        var parts = guest.FindAllInChildren<Component>(alsoInactive: true).FindAll(part => part is Renderer or Canvas);
        // One part is off before the guest is hidden, so showing the guest again must not switch
        // on everything it finds.
        parts[0].Enabled = false;
        NetworkServer.Spawn(guest);
        // The second round would fail if hiding took the parts it had switched off itself for the
        // state to restore.
        for (var time = 0; time < 2; time++)
        {
            room.Seconds(0.3f);
            Assert.DoesNotContain(parts, part => part.Enabled);
            Go(room, host, First);
            Assert.Equal([parts[0]], parts.Where(part => !part.Enabled));
            Go(room, host, Outside);
        }
    }

    internal static void AddRealms()
    {
        new SceneObject("Realms").Add<RealmRoomSettings>();
        AddZone(1, First, 4);
        AddZone(2, Second, 4);
    }

    /// <summary>
    /// The wait gives the new place time to reach the server and the others. As applyYaw is false,
    /// the angle of 0 has no effect.
    /// </summary>
    internal static void Go(TestRoom room, Person person, Vector3 place)
    {
        person.Player.ApplyTeleport(place, applyYaw: false, 0);
        room.Seconds(0.25f);
    }

    /// <summary>
    /// Tests may call this more than once for the same realm, to give it zones of different sizes.
    /// The volume is a trigger, so people can walk through its border.
    /// </summary>
    private static RealmZone AddZone(int realm, Vector3 middle, float size)
    {
        var zone = new SceneObject($"Realm {realm}");
        zone.Transform.Position = middle;
        zone.Add<MeshCollider>(volume =>
        {
            volume.Mesh = SimpleMesh.Box(new Vector3(size));
            volume.Convex = true;
            volume.IsTrigger = true;
        });
        return zone.Add<RealmZone>(one => one.realmId = realm);
    }

    private static SceneObject AddThing(string name) => new SceneObject(name).Add<NetworkObject>().SceneObject;

    private sealed class Tv : Behaviour, IRoomTvRealm
    {
        public int TvRealmId => 0;
    }
}
