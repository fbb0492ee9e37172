/*
 * Checks who is taken through a pair of portals, how often, and who is refused. AddPortals links
 * two portals 30 m apart, and Crossings performs an act and counts how often the person changes
 * from one half to the other. The tests vary the device, the frame rate and the side that notices
 * the step: the person's own screen or the server.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests.Rides;

public class PortalTest
{
    private static readonly Vector3 Here = new(0, 0, 10), There = new(0, 0, 40);

    /// <summary>Each leads into the other.</summary>
    private static void AddPortals()
    {
        // Both portals are made inactive and switched on at the end, so that each has its
        // destination before it begins to work.
        var (one, other) = (Add("One", Here), Add("Other", There));
        (one.destination, other.destination) = (other.Transform, one.Transform);
        (one.SceneObject.ActiveSelf, other.SceneObject.ActiveSelf) = (true, true);

        static PortalTeleport Add(string name, Vector3 place)
        {
            var portal = new SceneObject(name, active: false);
            portal.Transform.Position = place;
            portal.Add<NetworkObject>();
            portal.Add<BoxCollider>(box => (box.Size, box.Center) = (new(2, 3, 1), new(0, 1.5f, 0)));
            portal.Add<Interactable>();
            return portal.Add<PortalTeleport>();
        }
    }

    /// <summary>
    /// Counts changes of side at z = 25, midway between the portals. The side is noted before the
    /// act, so a jump within the act counts too, but a trip there and back between two frames would
    /// not be seen.
    /// </summary>
    private static int Crossings(TestRoom room, Person person, Action act, float seconds = 1.2f)
    {
        var (crossings, before) = (0, person.Position.Z > 25);
        act();
        for (var frame = 0; frame < seconds * 60; frame++)
        {
            room.Frames();
            if (person.Position.Z > 25 == before) continue;
            before = !before;
            crossings++;
        }
        return crossings;
    }

    [Theory]
    [InlineData(DeviceKind.Desktop)]
    [InlineData(DeviceKind.Phone)]
    public void Whoever_walks_in_is_taken_across_once_and_can_go_back(DeviceKind device)
    {
        using var room = new TestRoom(AddPortals);
        var (mina, jonas) = (room.Enter("Mina", device), room.EnterDesktop("Jonas"));
        mina.Link.Set(delaySeconds: 0.1);
        for (var i = 0; i < 2; i++)
        {
            // Beside the portal, and then a step into it.
            var (from, to) = i == 0 ? (Here, There) : (There, Here);
            // The portal is 2 m wide, so 4 m to the side is well clear of it. In the second round
            // this takes her out of the portal in which she arrived.
            mina.Put(from + Vector3.UnitX * 4);
            room.Seconds(2);
            // Exactly one crossing means that arriving inside the other portal does not send her
            // straight back, in spite of the delay on her line.
            Assert.Equal(1, Crossings(room, mina, () => mina.Do(() => mina.Player.Transform.Position = from)));
            Near.Equal(to, mina.Position, 0.1f);
            Near.Equal(to, mina.SeenBy(jonas).Transform.Position, 0.1f);
        }
    }

    /// <summary>No frame shows them in it, and the server hears of it when they are far behind it.</summary>
    [Theory]
    [InlineData(3)]
    [InlineData(5)]
    public void Whoever_runs_over_a_portal_on_a_slow_machine_is_taken_across_too(int framesPerSecond)
    {
        using var room = new TestRoom(AddPortals, framesPerSecond: framesPerSecond);
        var jonas = room.EnterDesktop("Jonas");
        jonas.Input.FeedKey(Key.LeftShift, true);
        // The portal is 1 m deep and a step at this rate can be longer. Different starts let the
        // frames fall at different points around it.
        foreach (var distance in (float[])[1, 1.8f, 2.6f])
        {
            jonas.Put(Here - Vector3.UnitZ * distance);
            room.Seconds(2);
            jonas.Input.FeedKey(Key.W, true);
            // On foot he would be at 27 by then.
            room.Until(() => jonas.Position.Z > 30, mostSeconds: 1.5f);
            jonas.Input.FeedKey(Key.W, false);
        }
    }

    [Fact]
    public void The_server_takes_along_whom_it_sees_in_the_portal_also_where_only_their_own_step_counts_on_screens()
    {
        using var room = new TestRoom(AddPortals);
        var mina = room.EnterDesktop();
        room.Server.Find<PortalTeleport>("One").onlyLocalPlayerTrigger = true;
        // Her own portal is inactive, so just the server can take her across.
        mina.Find<PortalTeleport>("One").SceneObject.ActiveSelf = false;
        Assert.Equal(1, Crossings(room, mina, () => mina.Do(() => mina.Player.Transform.Position = Here), 0.7f));
    }

    [Fact]
    public void A_headset_walks_through_and_travels_when_it_selects_the_portal()
    {
        using var room = new TestRoom(AddPortals);
        var sara = room.EnterHeadset();
        sara.Put(Here);
        // Three seconds in the portal do nothing for a headset. It has to point at the portal and
        // grip, which works from 4 m away.
        Assert.Equal(0, Crossings(room, sara, () => { }, 3));
        sara.Put(Here - Vector3.UnitZ * 4);
        sara.PointAt(Here + Vector3.UnitY);
        Assert.Equal(1, Crossings(room, sara, () => sara.Grip()));
        Near.Equal(There, sara.Position, 0.1f);
    }

    [Fact]
    public void Requests_from_afar_do_nothing_and_a_thousand_at_the_portal_little_more_than_one()
    {
        using var room = new TestRoom(AddPortals);
        var mina = room.EnterDesktop();
        var portals = new[] { mina.Find<PortalTeleport>("One"), mina.Find<PortalTeleport>("Other") };
        // At z = 25 she is 15 m from both portals, too far for either to accept her.
        mina.Put(new Vector3(0, 0, 25));
        Assert.Equal(0, Crossings(room, mina, Flood));
        mina.Put(Here + Vector3.UnitX * 3);
        // She is 3 m from the first portal. A second crossing is allowed, because the flood also
        // asks for the portal at which she arrives.
        Assert.InRange(Crossings(room, mina, Flood), 1, 2);

        void Flood()
        {
            for (var i = 0; i < 500; i++)
                foreach (var portal in portals) mina.Do(portal.CmdRequestTeleport);
        }
    }
}
