/*
 * Runs whole rooms, with a server and people on several kinds of device, against moving platforms,
 * and checks where riders, the things they hold and bystanders end up. A TestRoom is built from a
 * lambda that adds the scenery, then people enter, are placed with Put, and time passes only as
 * the test steps it by frames, by seconds or until a condition holds. Riders are mostly measured
 * against the platform as the same screen shows it, so that a delay between screens does not count
 * as slipping. Low frame rates are chosen on purpose where a long frame could carry somebody past
 * a check.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Tests.Interaction;

namespace Kovra.Tests.Rides;

public class MovingPlatformTest
{
    /// <summary>
    /// Up and Sideways are the way a platform travels from Place, not its end: a lift from Place
    /// turns at a height of 1 + 5 = 6.
    /// </summary>
    private static readonly Vector3 Place = new(10, 1, 0), Up = new(0, 5, 0), Sideways = new(0, 0, 5);

    [Theory]
    [InlineData(DeviceKind.Desktop, 30)]
    [InlineData(DeviceKind.Desktop, 120)]
    [InlineData(DeviceKind.Phone, 60)]
    [InlineData(DeviceKind.Headset, 60)]
    public void A_lift_and_a_sideways_platform_take_everybody_along_once_on_both_screens(DeviceKind device, int framesPerSecond)
    {
        foreach (var way in (Vector3[])[Up, Sideways])
        {
            using var room = new TestRoom(() => Fair.AddPlatform("Platform", Place, way), framesPerSecond: framesPerSecond);
            var (mina, jonas) = (room.Enter("Mina", device), room.EnterDesktop("Jonas"));
            // The delay makes Mina's messages arrive late, so her position and that of the
            // platform can only agree on Jonas's screen if she is shown as riding there, too.
            mina.Link.Set(delaySeconds: 0.1);
            // Feet come to rest 0.1 above the platform's centre, so she starts half a metre above
            // its surface and needs the second that follows to land.
            mina.Put(Place + Vector3.UnitY * 0.6f);
            room.Seconds(1);

            var (start, farthest) = (mina.Position, 0f);
            // Counting in frames per second keeps the ride at eight seconds at any rate: 240
            // frames at 30, 960 at 120.
            for (var frame = 0; frame < 8 * framesPerSecond; frame++)
            {
                room.Frames();
                Near.Equal(Vector3.UnitY * 0.1f, OnPlatform(mina), 0.02f);
                Near.Equal(Vector3.UnitY * 0.1f, OnPlatform(jonas), 0.03f);
                farthest = Math.Max(farthest, Vector3.Distance(start, mina.Position));
            }
            // The loop would also pass on a platform that stands still; this demands at least half
            // of the 5 m it travels.
            Assert.True(farthest > 2.5f);

            // Both positions must come from the same screen. Mixing Mina's copy on one with the
            // platform of another would measure the delay instead of the ride.
            Vector3 OnPlatform(Person screen) =>
                mina.SeenBy(screen).Transform.Position - screen.Find<MovingPlatform>().Transform.Position;
        }
    }

    [Fact]
    public void The_feet_of_a_rider_in_a_headset_stay_on_the_floor_for_the_others()
    {
        foreach (var way in (Vector3[])[Up, Sideways])
        {
            using var room = new TestRoom(() => Fair.AddPlatform("Platform", Place, way));
            var (sara, jonas) = (room.EnterHeadset(), room.EnterDesktop("Jonas"));
            sara.Put(Place + Vector3.UnitY * 0.6f);
            room.Seconds(1);
            for (var frame = 0; frame < 480; frame++)
            {
                room.Frames();
                // Compares Sara's own avatar with the copy Jonas sees, each against the platform
                // on its own screen, so a foot that sinks or floats only for others shows up.
                Near.Equal(OnPlatform(sara, sara.Rig.Avatar!), OnPlatform(jonas, sara.SeenBy(jonas).Avatar!), 0.03f);
            }
        }

        // Measures the second bone from the end, so the test depends on the order of Bones: one
        // more bone at the end would shift which one is compared.
        static Vector3 OnPlatform(Person screen, SceneObject avatar) =>
            PersonRig.Find(avatar.Transform)!.Bones[^2].Position - screen.Find<MovingPlatform>().Transform.Position;
    }

    [Theory]
    [InlineData(DeviceKind.Desktop)]
    [InlineData(DeviceKind.Phone)]
    [InlineData(DeviceKind.Headset)]
    public void What_a_rider_holds_stays_in_the_hand_for_the_others(DeviceKind device)
    {
        using var room = new TestRoom(() =>
        {
            Fair.AddPlatform("Platform", Place, Up);
            Things.AddBox();
        });
        var (mina, jonas) = (Holder.Enter(room, device), room.EnterDesktop("Jonas"));
        mina.Person.Link.Set(delaySeconds: 0.1);
        // The box is taken before Mina is put on the platform, so it has to make the jump in her
        // hand as well as the ride.
        mina.Take();
        mina.Person.Put(Place + Vector3.UnitY * 0.6f);
        if (device == DeviceKind.Headset) mina.Person.PressButton();
        room.Seconds(1);
        for (var frame = 0; frame < 480; frame++)
        {
            room.Frames();
            // The box is measured from Mina as each screen shows her. Her delay on Jonas's screen
            // thus cancels out, and only a box that lags behind her hand is left over.
            Near.Equal(FromMina(mina.Person, mina.Box), FromMina(jonas, jonas.Box()), 0.08f);
            // Matches only a headset rig whose tablet is not null; for the other devices there is
            // nothing to compare.
            if (mina.Person.Player is Headset_NetworkPlayerRig { tablet: { } tablet } sara)
                Near.Equal(FromMina(mina.Person, tablet), FromMina(jonas, jonas.Copy(sara).tablet!), 0.08f);
        }
        mina.LetGo();
        room.Seconds(2);
        // Once let go, the box no longer follows a hand, so server and viewer are compared by
        // plain position after two seconds to settle.
        Near.Equal(room.Server.Box().Position, jonas.Box().Position, 0.1f);

        Vector3 FromMina(Person screen, Transform thing) => thing.Position - mina.Person.SeenBy(screen).Transform.Position;
    }

    [Theory]
    [InlineData(DeviceKind.Desktop)]
    [InlineData(DeviceKind.Phone)]
    [InlineData(DeviceKind.Headset)]
    public void A_lift_takes_no_passer_by_and_comes_down_on_nobody(DeviceKind device)
    {
        using var room = new TestRoom(() => Fair.AddPlatform("Lift", new(10, 0.1f, 0), Up));
        var (mina, jonas) = (room.Enter("Mina", device), room.Enter("Jonas", device));
        var lift = mina.Find<MovingPlatform>().Transform;
        // One stands just beside it; over the other it comes down.
        mina.Put(new(10, 0.05f, 1.9f));
        // Jonas may only be put below once the lift is well above his head; earlier he would land
        // on it or touch it.
        room.Until(() => lift.Position.Y > 4);
        jonas.Put(new(10, 0.05f, 0));
        for (var frame = 0; frame < 600; frame++)
        {
            room.Frames();
            Assert.InRange(mina.Position.Y, -0.01f, 0.01f);
            // The upper limit leaves room for a ride: the lift turns at 5.1 and feet stand 0.1
            // higher, at 5.2.
            Assert.InRange(jonas.Position.Y, -0.01f, 6);
        }
        // Rules out that Jonas was merely pushed aside: he has become a rider of the lift that
        // came down over him.
        Assert.True(jonas.Find<MovingPlatform>().HasLocalRider);
    }

    [Theory]
    [InlineData(DeviceKind.Desktop)]
    [InlineData(DeviceKind.Phone)]
    [InlineData(DeviceKind.Headset)]
    public void A_platform_leaves_alone_who_waits_for_it_at_the_edge_of_a_landing(DeviceKind device)
    {
        // Pairs each way with the point where the platform is level with the landing: a lift at
        // its upper end, a sideways platform at its start.
        foreach (var (way, stop) in ((Vector3, Vector3)[])[(Up, Place + Up), (Sideways, Place)])
        {
            using var room = new TestRoom(() =>
            {
                Fair.AddPlatform("Platform", Place, way);
                // It begins 5 cm from the platform's edge, as high as that.
                Fair.AddBox("Landing", stop - Vector3.UnitZ * 2.55f, new Vector3(3, 0.2f, 2));
            });
            var mina = room.Enter("Mina", device);
            // The landing's edge is at -2.55 + 1 = -1.55 and the platform's at -1.5, so at -1.6
            // Mina stands 5 cm inside the landing and 10 cm from the platform.
            mina.Put(stop + new Vector3(0, 0.15f, -1.6f));
            var place = stop + new Vector3(0, 0.1f, -1.6f);
            for (var frame = 0; frame < 900; frame++)
            {
                room.Frames();
                Near.Equal(place, mina.Position, 0.05f);
            }
        }
    }

    [Fact]
    public void Whoever_has_left_a_lift_with_real_steps_is_not_taken_down_again()
    {
        using var room = new TestRoom(() =>
        {
            Fair.AddPlatform("Lift", Place, Up);
            Fair.AddBox("Landing", Place + Up + Vector3.UnitZ * 3.05f, new Vector3(3, 0.2f, 3));
        });
        var sara = room.EnterHeadset();
        sara.Put(Place + new Vector3(0, 0.6f, 0.8f));
        var lift = sara.Find<MovingPlatform>().Transform;
        // The lift has to be level with the landing, to within a centimetre, before Sara steps
        // across.
        room.Until(() => lift.Position.Y > Place.Y + Up.Y - 0.01f);
        // Moves the head itself, as real steps do, from Z 0.8 to about 2.3. The landing begins at
        // 3.05 - 1.5 = 1.55, so she ends up over it.
        sara.MoveHead(sara.Eyes.Position + Vector3.UnitZ * 1.5f);
        // Taken after the step and before the lift leaves, so any later pull by the lift shows as
        // a difference.
        var place = sara.Rig.Feet;
        room.Until(() => lift.Position.Y < Place.Y + 1);
        Near.Equal(place, sara.Rig.Feet);
    }

    [Theory]
    [InlineData(DeviceKind.Desktop)]
    [InlineData(DeviceKind.Phone)]
    [InlineData(DeviceKind.Headset)]
    public void A_lift_that_goes_down_pushes_nobody_into_the_ground_who_has_run_off_it(DeviceKind device)
    {
        using var room = new TestRoom(() => Fair.AddPlatform("Lift", new(10, 0.1f, 0), Up), framesPerSecond: 3);
        var mina = room.Enter("Mina", device);
        var lift = mina.Find<MovingPlatform>();
        // The lift turns at 5.1, so it is close to its upper end here; the next wait then catches
        // the start of the way down.
        room.Until(() => lift.Transform.Position.Y > 5);
        room.Until(() => lift.IsMovingDown);
        // Whoever is on it and far away again within two long frames may have been noticed by its zone alone.
        mina.Do(() => mina.Player.RegisterMovingPlatform(lift.Transform));
        room.Frames(5);
        // A guard for the two checks below: five frames at three a second take 1.7 seconds, and
        // they would prove little if the lift had already turned.
        Assert.True(lift.IsMovingDown);
        Assert.False(mina.Player.IsRidingMovingPlatform);
        Assert.InRange(mina.Position.Y, -0.01f, 0.01f);
    }

    [Fact]
    public void A_ride_ends_with_the_twelfth_frame_without_a_floor()
    {
        using var room = new TestRoom(() => Fair.AddBox("Stage", new(10, 5, 0), new(3, 0.2f, 3)).Add<PlatformSurface>());
        var mina = room.EnterDesktop();
        mina.Put(new(10, 5.2f, 0));
        var motor = mina.Own<CharacterPlatformMotor>();
        // The stage reaches 1.5 m from its centre, so 3 m along Z leaves nothing underfoot.
        mina.Do(() => mina.Player.Transform.Position += 3 * Vector3.UnitZ);
        // Eleven frames and then one more pin the limit from both sides: a ride that ended earlier
        // fails the first check, one that ended later the second.
        room.Frames(11);
        Assert.True(motor.IsRidingRideableSurface);
        room.Frames();
        Assert.False(motor.IsRidingRideableSurface);
    }

    /// <summary>Twelve such frames would be four seconds, in which a lift on its way down pushes them through the ground.</summary>
    [Fact]
    public void Whoever_has_run_off_a_lift_at_three_frames_a_second_comes_down_on_thin_ground()
    {
        const float Ground = 6;
        using var room = new TestRoom(() =>
        {
            // The box is 2 cm thick with its centre 1 cm below Ground, so its top is at 6 exactly.
            // Whoever is pushed through it falls on and misses the height checked at the end.
            Fair.AddBox("Ground", new(10, Ground - 0.01f, 0), new(60, 0.02f, 60));
            // Travels 1.06 * 5 = 5.3 m, from 6.1 up to 11.4, so the wait for more than 11 ends
            // near the top.
            Fair.AddPlatform("Lift", new(10, Ground + 0.1f, 0), 1.06f * Up, speed: 3);
        }, framesPerSecond: 3);
        var mina = room.EnterDesktop();
        var lift = mina.Find<MovingPlatform>();
        mina.Put(new(10, Ground + 0.4f, 1));
        room.Until(() => lift.Transform.Position.Y > Ground + 5);
        room.Until(() => lift.IsMovingDown);
        mina.Turn(0, 90);
        // At three frames a second 0.67 seconds are two frames, and in these she covers the 5 m
        // from X 10 to 15.
        mina.Hold(0.67f, Key.W);
        room.Seconds(3);
        Near.Equal(new(15, Ground, 1), mina.Position, 0.1f);
    }

    [Theory]
    [InlineData(DeviceKind.Desktop)]
    [InlineData(DeviceKind.Headset)]
    public void A_low_platform_takes_along_who_stands_at_its_edge_also_in_long_frames(DeviceKind device)
    {
        using var room = new TestRoom(() => Fair.AddPlatform("Platform", new(10, 0.1f, 0), Sideways), framesPerSecond: 10);
        var mina = room.Enter("Mina", device);
        var platform = mina.Find<MovingPlatform>().Transform;
        foreach (var edge in (float[])[-1.3f, 1.3f])
        {
            // 1.3 m is 20 cm inside the platform's edge. Its current position is read anew for
            // each side, as it has moved on during the first ride.
            mina.Put(platform.Position + new Vector3(0, 0.15f, edge));
            room.Seconds(10);
            // Z is the direction of travel, so any slipping in a long frame adds up here over the
            // ten seconds.
            Assert.InRange(mina.Position.Z - platform.Position.Z, edge - 0.1f, edge + 0.1f);
        }
    }

    [Fact]
    public void Whoever_has_run_off_a_platform_in_long_frames_is_not_dragged_along_beside_it()
    {
        using var room = new TestRoom(() => Fair.AddPlatform("Platform", new(10, 0.1f, 0), Sideways), framesPerSecond: 3);
        var mina = room.EnterDesktop();
        var platform = mina.Find<MovingPlatform>().Transform;
        mina.Put(new(10, 0.25f, 0));
        room.Until(() => platform.Position.Z > 4.9f);
        // First past 4.9 and then back below 4.5 means that the platform has turned and is on its
        // way back when Mina runs off.
        room.Until(() => platform.Position.Z < 4.5f);
        mina.Input.FeedKey(Key.D, true);
        room.Frames(2);
        mina.Input.FeedKey(Key.D, false);
        // One more frame after the key is released lets her own movement end, so that only a drag
        // by the platform can change the place noted next.
        room.Frames();
        var place = mina.Position;
        room.Frames(4);
        Near.Equal(place, mina.Position, 0.1f);
    }

    [Fact]
    public void Loose_things_on_a_lift_come_down_with_it()
    {
        using var room = new TestRoom(() => Fair.AddPlatform("Lift", Place, Up));
        room.Server.Do(() =>
        {
            // Half the crate is 0.25 and the surface lies 0.1 above the lift's centre, so it
            // should rest 0.35 above that, inside the range checked below.
            var crate = Fair.AddBox("Crate", Place + Vector3.UnitY * 0.4f, new Vector3(0.5f));
            crate.Add<RigidBody>();
        });
        var lift = room.Server.Find<PongPong>().Transform;
        var crate = room.Server.Find<RigidBody>("Crate").Transform;
        room.Seconds(1);
        for (var frame = 0; frame < 900; frame++)
        {
            room.Frames();
            Assert.InRange(crate.Position.Y - lift.Position.Y, 0.25f, 0.5f);
        }
    }

    [Fact]
    public void A_reset_and_a_teleport_leave_nobody_on_a_lift_that_is_gone()
    {
        using var room = new TestRoom(() =>
        {
            Fair.AddPlatform("Lift", Place, Up);
            Fair.AddReset();
        });
        var mina = room.EnterDesktop(admin: true);
        mina.Put(Place + Vector3.UnitY * 0.6f);
        var lift = mina.Find<MovingPlatform>();
        room.Until(() => lift.Transform.Position.Y > 4);
        mina.Do(() => mina.Find<RoomResetManager>().ResetRoom());
        // The reset comes while the lift is above 4. Half a second later Mina has to stand on it
        // at its start, not hang in the air or lie below.
        room.Seconds(0.5f);
        Near.Equal(Place + Vector3.UnitY * 0.1f, mina.Position, 0.05f);

        room.Until(() => lift.Transform.Position.Y > 4);
        // Puts her on the ground straight below the raised lift, where only a ride that was not
        // ended could still lift her.
        mina.Put(Place with { Y = 0.05f });
        Assert.False(lift.HasLocalRider);
        Near.Equal(Place with { Y = 0 }, mina.Position);
    }
}
