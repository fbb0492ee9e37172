/*
 * Checks what turning discs and a floor that was moved while inactive do to whoever stands on
 * them. The scenery is built in the TestRoom's lambda, and the test then changes scripts, clock or
 * active state on one client and compares before and after. Riders are measured in the disc's own
 * space, where a perfect ride means no change at all, and angles as differences, so the start
 * angle does not matter.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Rides;

public class RoundaboutTest
{
    [Theory]
    [InlineData(30)]
    [InlineData(120)]
    public void A_slow_roundabout_takes_along_its_rider_and_their_view(int framesPerSecond)
    {
        using var room = new TestRoom(() =>
        {
            var disc = Fair.AddBox("Disc", new Vector3(10, 0.1f, 0), new Vector3(6, 0.2f, 6));
            // The speed is in degrees per second, so the ten seconds below are a quarter turn.
            disc.Add<RotationScript>(script => script.rotationSpeed = 9);
        }, framesPerSecond: framesPerSecond);
        var mina = room.EnterDesktop();
        mina.Put(new Vector3(10, 0.3f, 2));
        var disc = mina.Find<RotationScript>().Transform;
        // Noted in the disc's space right after landing; the loop then demands that neither place
        // nor view drifts from it.
        var (place, look) = (disc.ToLocalPoint(mina.Position), Look());
        for (var frame = 0; frame < 10 * framesPerSecond; frame++)
        {
            room.Frames();
            Near.Equal(place, disc.ToLocalPoint(mina.Position), 0.01f);
            Assert.Equal(look, Look(), 0.5f);
        }

        // The view's angle relative to the disc, which stays the same only if the camera is turned
        // along with the rider.
        float Look() => Rotation.Difference(disc.Angles.Y, mina.Player.playerCamera!.Transform.Angles.Y);
    }

    /// <summary>It rests while nobody is near, and goes on from there.</summary>
    [Fact]
    public void Whoever_arrives_on_a_roundabout_long_after_the_room_has_opened_is_not_swept_round_it()
    {
        var place = new Vector3(60, 0.1f, 2);
        using var room = new TestRoom(() =>
            Fair.AddBox("Disc", new Vector3(60, 0, 0), new Vector3(6, 0.2f, 6)).Add<RotationScript>(script => script.rotationSpeed = 9));
        var mina = room.EnterDesktop();
        room.Seconds(10);
        mina.Put(place);
        // Ten seconds at 9 degrees would be 90 degrees, or about 2.8 m for somebody 2 m from the
        // centre. The 0.4 m allow a short normal ride, but not that turn made up at once.
        Near.Equal(place, mina.Position, 0.4f);
    }

    [Fact]
    public void A_room_that_slows_down_time_slows_down_its_roundabouts()
    {
        using var room = new TestRoom(() => Fair.AddBox("Disc", new Vector3(10, 0.1f, 0), new Vector3(6, 0.2f, 6)).Add<RotationScript>());
        var disc = room.EnterDesktop().Find<RotationScript>().Transform;
        disc.SceneObject.World.Clock.Scale = 0.1f;
        var angle = disc.Angles.Y;
        room.Seconds(2);
        // The script's default speed shows here: 60 degrees per second * 0.1 * 2 seconds = 12.
        Assert.Equal(12, Rotation.Difference(angle, disc.Angles.Y), 0.5f);
    }

    [Fact]
    public void A_script_can_turn_a_roundabout_the_other_way_and_let_nobody_ride()
    {
        using var room = new TestRoom(() =>
        {
            var disc = Fair.AddBox("Disc", new Vector3(10, 0.1f, 0), new Vector3(6, 0.2f, 6));
            disc.Add<RotationScript>(script => script.rotationSpeed = 9);
            disc.Add<RotatingKnockbackPlatform>();
        });
        var mina = room.EnterDesktop();
        mina.Put(new Vector3(10, 0.3f, 2));
        var disc = mina.Find<RotationScript>();
        disc.rotationSpeed = -20;
        mina.Find<RotatingKnockbackPlatform>().allowPlatformRide = false;
        // Gives both changes time to take effect before angle and place are noted.
        room.Seconds(0.5f);
        var (angle, place) = (disc.Transform.Angles.Y, mina.Position);
        room.Seconds(2);
        // -20 degrees per second for two seconds; the sign shows that the direction has changed,
        // too.
        Assert.Equal(-40, Rotation.Difference(angle, disc.Transform.Angles.Y), 1f);
        Near.Equal(place, mina.Position);
    }

    [Fact]
    public void A_floor_that_was_moved_while_it_was_switched_off_takes_nobody_the_same_way()
    {
        using var room = new TestRoom(() => Fair.AddBox("Stage", new(10, 0, 10), new(3, 0.02f, 3)).Add<PlatformSurface>());
        var mina = room.EnterDesktop();
        var stage = mina.Find<PlatformSurface>("Stage").Transform;
        mina.Do(() => stage.SceneObject.ActiveSelf = false);
        // Mina already stands where the stage will appear. If its jump from (10, 0, 10) counted as
        // movement, she would be carried 15 m along X and 10 m along Z.
        mina.Put(new(-5, 0.05f, 0));
        mina.Do(() =>
        {
            stage.Position = new Vector3(-5, 0, 0);
            stage.SceneObject.ActiveSelf = true;
        });
        room.Seconds(0.5f);
        Near.Equal(new Vector3(-5, 0, 0), mina.Position);
    }
}
