/*
 * Rides a Ferris wheel with several people and compares what their screens show. The wheel keeps
 * moving, so places in a wagon are taken relative to its floor on the same screen, while places on
 * the ground are compared in the room. Most tests board wagon 3, let time pass under delay, loss
 * or a low frame rate, and then check where the rider is seen. Others check who must not count as
 * a rider, and that riding and watching allocate nothing.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Rides;

public class FerrisWheelTest
{
    [Theory]
    [InlineData(DeviceKind.Phone, 30)]
    [InlineData(DeviceKind.Headset, 60)]
    [InlineData(DeviceKind.Desktop, 120)]
    public void Two_people_stand_still_in_a_wagon_for_a_full_turn_on_every_screen(DeviceKind device, int framesPerSecond)
    {
        using var room = new TestRoom(Fair.AddWheel, framesPerSecond: framesPerSecond);
        var (mina, jonas) = (room.EnterDesktop("Mina"), room.Enter("Jonas", device));
        foreach (var person in (Person[])[mina, jonas]) person.Link.Set(delaySeconds: 0.1);
        mina.Board(3, -0.5f);
        jonas.Board(3, 0.5f);
        // Sara enters when both are already aboard, so she has to learn of the rides from the
        // present state and not from the moment of boarding.
        var late = room.EnterDesktop("Sara");
        late.Link.Set(delaySeconds: 0.1);
        room.Seconds(1);

        var places = new Dictionary<(Person, Person), Vector3>();
        var lowest = float.MaxValue;
        var highest = float.MinValue;
        for (var frame = 0; frame < 30 * framesPerSecond; frame++)
        {
            room.Frames();
            foreach (var screen in (Person[])[mina, jonas, late])
                foreach (var rider in (Person[])[mina, jonas])
                {
                    var floor = screen.Find<PlatformSurface>("Wagon 3").Transform;
                    var place = floor.ToLocalPoint(rider.SeenBy(screen).Transform.Position);
                    // The first frame sets the reference for each pair of screen and rider, six in
                    // all. Later frames are held against it, so a slow drift shows up as well as a
                    // jump.
                    if (!places.TryGetValue((screen, rider), out var first)) places[(screen, rider)] = first = place;
                    Near.Equal(first, place, 0.01f);
                    Assert.InRange(place.Y, 0.04f, 0.07f);
                    (lowest, highest) = (Math.Min(lowest, floor.Position.Y), Math.Max(highest, floor.Position.Y));
                }
        }
        // The floor must have passed both the bottom and the top, two radii apart. Otherwise the
        // thirty seconds were no full turn and the checks above prove less.
        Assert.InRange(highest - lowest, 2 * Fair.WheelRadius - 0.1f, 2 * Fair.WheelRadius);
    }

    [Theory]
    [InlineData(30)]
    [InlineData(60)]
    [InlineData(120)]
    public void Who_jumps_in_a_wagon_comes_down_where_they_stood(int framesPerSecond)
    {
        using var room = new TestRoom(Fair.AddWheel, framesPerSecond: framesPerSecond);
        var mina = room.EnterDesktop();
        mina.Board(3);
        var floor = mina.Find<PlatformSurface>("Wagon 3").Transform;
        var place = floor.ToLocalPoint(mina.Position);
        mina.Hold(4, Key.Space);
        // This leaves time to land from the last jump before the places are compared.
        room.Seconds(1);
        Near.Equal(place, floor.ToLocalPoint(mina.Position));
    }

    [Fact]
    public void The_word_that_a_ride_is_over_gets_lost_and_the_rider_is_released_all_the_same()
    {
        using var room = new TestRoom(Fair.AddWheel);
        var (mina, jonas) = (room.EnterDesktop(), room.EnterDesktop("Jonas"));
        mina.Board(3);
        Assert.True(mina.SeenBy(jonas).IsNetworkRidingFerrisWagon);

        // She walks out while unreliable messages are dropped, so Jonas still sees her as riding.
        mina.Link.DropsUnreliable = true;
        mina.Hold(0.5f, Key.W);
        Assert.True(mina.SeenBy(jonas).IsNetworkRidingFerrisWagon);
        mina.Link.DropsUnreliable = false;
        // Mina does nothing more here, so her release reaches Jonas without a new act of hers.
        room.Seconds(0.5f);
        Assert.False(mina.SeenBy(jonas).IsNetworkRidingFerrisWagon);
        Near.Equal(mina.Position, mina.SeenBy(jonas).Transform.Position);
    }

    [Theory]
    [InlineData(0, 3, 0, 0, 0)]      // no such wheel
    [InlineData(1, 4, 0, 0, 0)]      // no such wagon
    [InlineData(1, -2, 0, 0, 0)]
    [InlineData(1, 1, 0, 0, 0)]      // on the other side of the wheel
    [InlineData(1, 3, 0, 0, 5)]      // beside the wagon
    [InlineData(1, 3, 1e30f, 0, 0)]
    public void Nobody_is_shown_where_they_cannot_ride(int wheels, int wagon, float x, float y, float z)
    {
        using var room = new TestRoom(Fair.AddWheel);
        var (mina, jonas) = (room.EnterDesktop(), room.EnterDesktop("Jonas"));
        var id = mina.Find<FerrisWheelRotator>().WheelId;
        // She stands about 4.2 m from wagon 3, so that the cases differ in what they ask for and
        // not in where she is.
        mina.Put(mina.Find<PlatformSurface>("Wagon 3").Transform.Position + new Vector3(0, -3, -3));
        var before = mina.SeenBy(jonas).Transform.Position;
        for (var i = 0; i < 100; i++)
        {
            // With wheels = 1 this is the true id, and with wheels = 0 it is 1, which stands for a
            // wheel that does not exist. The check follows each request by a frame, so that not
            // even a brief ride goes unnoticed.
            mina.Do(() => mina.Player.CmdSetFerrisWagonRide(id * wheels + 1 - wheels, wagon, new Vector3(x, y, z)));
            room.Frames();
            Assert.False(mina.SeenBy(jonas).IsNetworkRidingFerrisWagon);
        }
        Near.Equal(before, mina.SeenBy(jonas).Transform.Position);
    }

    [Fact]
    public void Who_sits_down_or_is_taken_elsewhere_has_left_the_wagon_for_everybody()
    {
        using var room = new TestRoom(() =>
        {
            Fair.AddWheel();
            Fair.AddSeat(new Vector3(5, 0, 0));
        });
        var (mina, jonas) = (room.EnterDesktop(), room.EnterDesktop("Jonas"));
        mina.Link.Set(delaySeconds: 0.1);
        mina.Board(3);
        mina.Find<NetworkSit>().Sit();
        AssertStandsAt(new Vector3(5, 0, 0));

        // She gets up from the seat first, then boards again for the next case.
        mina.Tap(Key.Space);
        mina.Board(3);
        mina.Put(new Vector3(-5, 0, 0));
        AssertStandsAt(new Vector3(-5, 0, 0));

        mina.Board(3);
        mina.Leave();
        Assert.False(jonas.Sees(mina));

        // Waits for the delayed line, then looks at thirty frames in a row on both screens. A
        // single look could miss a rider who flickers back to the wagon.
        void AssertStandsAt(Vector3 place)
        {
            room.Seconds(0.5f);
            foreach (var screen in (Person[])[mina, jonas])
                for (var frame = 0; frame < 30; frame++)
                {
                    Near.Equal(place, mina.SeenBy(screen).Transform.Position, 0.05f);
                    room.Frames();
                }
        }
    }

    [Fact]
    public void The_wearer_of_a_headset_who_loses_the_line_high_up_waits_at_the_entrance_and_does_not_fall()
    {
        using var room = new TestRoom(Fair.AddWheel);
        var sara = room.EnterHeadset();
        sara.Board(3);
        var rig = sara.Rig;
        // The line is cut above 8 m, where a rider without a wagon would have far to fall.
        room.Until(() => rig.Feet.Y > 8);
        sara.Link.Set(loss: 1);
        room.Until(() => !sara.IsIn);
        room.Frames();
        // The rig was fetched before the line was lost and is still the one to ask while she is
        // out. After her return it is fetched anew.
        Near.Equal(default, rig.Feet, 0.1f);
        sara.Link.Set();
        room.Await(() => sara.IsIn);
        room.Seconds(1);
        Near.Equal(default, sara.Rig.Feet, 0.1f);
    }

    [Fact]
    public void Who_comes_back_from_another_realm_finds_the_rider_in_the_wagon()
    {
        using var room = new TestRoom(() =>
        {
            Fair.AddWheel();
            Network.RealmsTest.AddRealms();
        });
        var (mina, jonas) = (room.EnterDesktop(), room.EnterDesktop("Jonas"));
        mina.Board(3);
        var home = jonas.Position;
        jonas.Put(Network.RealmsTest.First);
        // He must have lost sight of her first, or the wait after his return would end at once and
        // prove nothing.
        room.Until(() => !jonas.Sees(mina));
        jonas.Put(home);
        room.Until(() => jonas.Sees(mina));
        room.Seconds(1);
        Near.Equal(InWagon(mina), InWagon(jonas), 0.01f);

        // Both places are relative to the wagon on the same screen, so it does not matter if the
        // wheels of two screens are at slightly different angles.
        Vector3 InWagon(Person screen) =>
            screen.Find<PlatformSurface>("Wagon 3").Transform.ToLocalPoint(mina.SeenBy(screen).Transform.Position);
    }

    [Fact]
    public void A_fair_allocates_nothing_for_a_rider_and_who_watches()
    {
        using var room = new TestRoom(() =>
        {
            Fair.AddWheel();
            Fair.AddPlatform("Lift", new(5, 0.5f, 20), new(0, 3, 0));
            Fair.AddBox("Bar", new(-5, 0.5f, 20), new(0.3f, 0.3f, 3)).Add<ObstacleKnockback>();
            Fair.AddBox("Spinner", new(-8, 0.5f, 20), new(0.3f, 0.3f, 3)).Add<RotatingKnockbackPlatform>();
        });
        var (mina, jonas) = (room.EnterDesktop(), room.EnterDesktop("Jonas"));
        mina.Board(3);
        // Boarding and the first frames may allocate, so the counting begins after them, for the
        // rider and then for the one who watches.
        room.Seconds(2);
        mina.AssertNoAllocations();
        jonas.AssertNoAllocations();
    }

    [Fact]
    public void A_wagon_takes_nobody_along_who_stands_on_the_ground_beside_it()
    {
        using var room = new TestRoom(() =>
        {
            Fair.AddWheel();
            // Its edge is 0.1 m from wagon 3, as long as that is at the bottom.
            Fair.AddBox("Landing", Fair.WheelCenter - new Vector3(0, Fair.WheelRadius, 2.1f), new Vector3(4, 0.1f, 2));
        });
        var mina = room.EnterDesktop();
        // The landing ends 1.1 m from the middle of the wheel and she stands at 1.2 m, on its top,
        // which is 0.05 m above its centre. That puts her 0.2 m from the wagon, with her feet on
        // the landing.
        var place = Fair.WheelCenter - new Vector3(0, Fair.WheelRadius - 0.05f, 1.2f);
        mina.Put(place);
        // Until the next wagon has come by.
        for (var frame = 0; frame < 600; frame++)
        {
            room.Frames();
            Near.Equal(place, mina.Position);
        }
    }
}
