/*
 * Sends simulated visitors through the room "Playground" and checks where its course, wheel, lift,
 * portal and slide leave them. A test opens its own TestRoom, lets people enter, puts them at a
 * spot and lets time pass with Seconds or Until before it asserts. The rides move while the test
 * runs, so several tests first wait for a phase, such as an angle of the wheel or a height of the
 * lift, and then act; that order must stay. FinishesCourse and RunTo steer a person by the
 * keyboard and answer false when a run fails, so that the caller can decide whether to try again.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Rides;

/// <summary>The shipped room, used as its visitors use it.</summary>
public class PlaygroundTest
{
    /// <summary>
    /// The course is run along Z at X = CourseX, and who finishes must stand at the height Deck.
    /// TowerDeck is the height to which the lift must carry a rider and at which the slide begins.
    /// </summary>
    private const float CourseX = -13, Deck = 1.4f, TowerX = 13, TowerDeck = 4.2f;
    /// <summary>
    /// Serves as a limit for waiting. The tests take the wheel to repeat itself after 45 degrees,
    /// so 7.5 seconds mean 6 degrees a second and 60 seconds for a full turn.
    /// </summary>
    private const float SecondsBetweenGondolas = 7.5f;

    [Fact]
    public void Somebody_who_tries_finishes_the_course()
    {
        // The check in the loop comes after a failed run, so nine failures are forgiven and the
        // tenth ends the test.
        const int mostAttempts = 10;
        using var room = new TestRoom(room: "Playground");
        var mina = room.EnterDesktop();
        mina.Put(new Vector3(CourseX, 0.05f, -14));
        // The condition is the run itself; the body is the way back after a failure.
        for (var attempt = 1; !FinishesCourse(mina); attempt++)
        {
            Assert.True(attempt < mostAttempts, $"Mina gave up at {mina.Position}.");
            room.Seconds(2); // She may still fly.
            // Out of the water, around the pond and back to the stairs. The bridge is too low to go below it.
            var bank = mina.Position.X > CourseX ? -8 : -17.8f;
            // Leaves at the side of the course on which she is, keeping her Z. On this way she
            // starts low, so RunTo does not look for a fall.
            Assert.True(RunTo(mina, bank, mina.Position.Z), $"Mina is stuck at {mina.Position}.");
            Assert.True(RunTo(mina, bank, -14.5f) && RunTo(mina, CourseX, -14.5f), $"Mina cannot go back from {mina.Position}.");
        }
    }

    [Theory]
    [InlineData(DeviceKind.Desktop)]
    [InlineData(DeviceKind.Phone)]
    [InlineData(DeviceKind.Headset)]
    public void Confetti_greets_who_comes_over_the_whole_course_for_everybody_but_not_who_has_fallen(DeviceKind device)
    {
        // The sound and the paper are looked up in Jonas's copy of the room, though Mina runs,
        // because the greeting has to reach the others too.
        using var room = new TestRoom(room: "Playground");
        var (mina, jonas) = (room.Enter("Mina", device), room.EnterDesktop("Jonas"));
        var cannon = jonas.Find<SoundSource>("Left confetti");
        var paper = cannon.SceneObject.FindInChildren<ParticleSystem>()!;
        Vector3 start = new(CourseX, Deck + 0.05f, -9.7f), water = new(CourseX + 2.5f, 0.05f, 5), finish = new(CourseX, Deck + 0.05f, 11);
        // The first round goes from the start through the water to the finish, and must stay
        // silent although it ends at the right place.
        foreach (var place in (Vector3[])[start, water, finish])
        {
            mina.Put(place);
            room.Seconds(0.5f);
        }
        Assert.Equal((false, 0), (cannon.IsPlaying, paper.Count));
        // The start has to be visited again, since the fall has spoilt the first round. This time
        // nothing lies between start and finish.
        mina.Put(start);
        room.Seconds(0.5f);
        mina.Put(finish);
        room.Until(() => cannon.IsPlaying && paper.Count > 100);

        // She has run through and looks ahead.
        room.Seconds(0.5f);
        var eyes = mina.Do(() => Camera.Main!.Transform);
        // A point two units ahead of her camera must lie within the cloud of paper.
        Assert.True(paper.Bounds.Contains(eyes.Position + 2 * eyes.Forward), "It pops behind her back.");
    }

    [Fact]
    public void Who_comes_late_finds_the_wheel_and_the_platforms_where_the_others_see_them()
    {
        string[] moving = ["Wheel", "Platform"];
        using var room = new TestRoom(room: "Playground");
        var mina = room.EnterDesktop();
        // Gives the rides a lead before Jonas comes. At 6 degrees a second, a wheel that began
        // anew for him would lag by 7.8 degrees, far more than the one degree allowed below.
        room.Seconds(1.3f);
        var jonas = room.EnterDesktop("Jonas");
        foreach (var person in (Person[])[mina, jonas]) person.Put(new Vector3(CourseX + 4.5f, 0.05f, 0));
        room.Seconds(1);
        Assert.All(moving, name =>
        {
            // The same object is taken from each person's own copy of the room, so the comparison
            // is between two screens.
            var (seenFirst, seenLate) = (mina.Find<Transform>(name), jonas.Find<Transform>(name));
            Near.Equal(seenFirst.Position, seenLate.Position, 0.05f);
            Assert.Equal(0, Rotation.Angle(seenFirst.WorldRotation, seenLate.WorldRotation), 1f);
        });
    }

    /// <summary>Somebody who runs and jumps never touches that deck.</summary>
    [Fact]
    public void A_headset_stands_on_the_deck_of_the_spinning_beam_which_goes_through_it()
    {
        using var room = new TestRoom(room: "Playground");
        var sara = room.EnterHeadset();
        var beam = sara.Find<RotatingKnockbackPlatform>().Transform;
        // A place on the deck beside the middle of the beam, which the beam sweeps as it turns.
        var spot = beam.Position + new Vector3(-1.3f, 0, -0.8f);
        sara.Put(new Vector3(CourseX, Deck + 0.05f, -9.6f));
        // It lies across the other way.
        room.Until(() => beam.Angles.Y % 180 is > 135 and < 150);
        sara.PointAt(spot + Vector3.UnitY * 0.4f);
        sara.PushStick(Vector2.UnitY);
        // Long enough for the beam to come by; she must still be within 0.4 of the spot
        // afterwards.
        room.Seconds(3);
        Near.Equal(spot, sara.Position, 0.4f);
    }

    [Theory]
    [InlineData(DeviceKind.Desktop)]
    [InlineData(DeviceKind.Phone)]
    [InlineData(DeviceKind.Headset)]
    public void Who_waits_on_the_mark_rides_the_ferris_wheel(DeviceKind device)
    {
        using var room = new TestRoom(room: "Playground");
        var mina = room.Enter("Mina", device);
        var mark = mina.Find<Transform>("Mark").Position;
        mina.Put(mark + Vector3.UnitY * 0.05f);
        // Half a turn takes about 30 seconds and the next gondola up to 7.5 more, so 50 leave room
        // to spare.
        room.Until(() => mina.Position.Y > 12, mostSeconds: 50);
        room.Until(() => mina.Position.Y < 0.7f, mostSeconds: 50);
    }

    [Fact]
    public void Two_who_wait_on_the_mark_ride_in_one_gondola_and_stand_beside_each_other_on_both_screens()
    {
        using var room = new TestRoom(room: "Playground");
        var (mina, jonas) = (room.EnterDesktop(), room.EnterDesktop("Jonas"));
        var mark = mina.Find<Transform>("Mark").Position;
        var wheel = mina.Find<FerrisWheelRotator>().wheel!;
        // One gondola has just left the mark, and the next one is not near.
        room.Until(() => wheel.Angles.Z % 45 is > 14 and < 19);
        mina.Put(mark + new Vector3(0, 0.05f, -0.4f));
        jonas.Put(mark + new Vector3(0, 0.05f, 0.4f));
        // Measured while they ride. They were put 0.4 to either side of the mark along Z, so the
        // expected distance is 0.8, on either screen.
        room.Until(() => mina.Position.Y > 5);
        foreach (var screen in (Person[])[mina, jonas])
            Near.Equal(new Vector3(0, 0, 0.8f), jonas.SeenBy(screen).Transform.Position - mina.SeenBy(screen).Transform.Position, 0.1f);
    }

    /// <summary>So says the sign, which names no other way down.</summary>
    [Fact]
    public void Who_has_been_round_on_the_wheel_walks_out_through_the_gate()
    {
        using var room = new TestRoom(room: "Playground");
        var mina = room.EnterDesktop();
        var mark = mina.Find<Transform>("Mark").Position;
        mina.Put(mark + new Vector3(0.3f, 0.05f, 0));
        // Turns her towards lower Z, where the gate is. She rides facing it, and the key W will
        // take her straight out.
        mina.Turn(0, 180);
        room.Until(() => mina.Position.Y > 12, mostSeconds: 50);
        // Gondolas come in from lower X. Being low is not enough: she must also be nearly above
        // the mark, or she would walk out beside the gate.
        room.Until(() => mina.Position.Y < 0.7f && mina.Position.X > mark.X - 0.3f, mostSeconds: 50);
        mina.Hold(0.7f, Key.W);
        room.Seconds(1);
        Assert.InRange(mina.Position.Z, mark.Z - 8, mark.Z - 1.6f);
    }

    [Fact]
    public void Who_steps_out_of_a_gondola_beside_a_leg_of_the_wheel_comes_down_to_the_floor()
    {
        using var room = new TestRoom(room: "Playground");
        var mina = room.EnterDesktop();
        var mark = mina.Find<Transform>("Mark").Position;
        mina.Put(mark + new Vector3(0.3f, 0.05f, 0));
        mina.Turn(0, 180);
        // True on the rising side, above the middle of the wheel, where X comes back towards the
        // mark.
        room.Until(() => mina.Position.Y > 9 && mina.Position.X < mark.X + 4.8f, mostSeconds: 50);
        mina.Hold(0.3f, Key.W);
        room.Seconds(2);
        // The upper limit shows that she has not been left hanging on the leg.
        Assert.InRange(mina.Position.Y, -0.1f, mark.Y + 0.1f);
    }

    /// <summary>Whoever stops as soon as a gondola could touch them, or is stopped by one, must be taken along too.</summary>
    [Theory]
    [InlineData(-0.6f, -1.3f)]
    [InlineData(1.2f, -1.3f)]
    [InlineData(-0.6f, 0.7f)]
    [InlineData(1.2f, 0.7f)]
    public void No_gondola_passes_through_who_has_come_in_by_the_gate(float right, float ahead)
    {
        using var room = new TestRoom(room: "Playground");
        var mina = room.EnterDesktop();
        var mark = mina.Find<Transform>("Mark").Position;
        mina.Put(mark + new Vector3(right, 0.05f, ahead));
        // Wherever the wheel stands, a gondola comes within 7.5 seconds. The other five are for
        // rising half a unit.
        room.Until(() => mina.Position.Y > mark.Y + 0.5f, mostSeconds: SecondsBetweenGondolas + 5);
    }

    /// <summary>Towards the next gondola, and after the last one.</summary>
    [Theory]
    [InlineData(-90, 1)]
    [InlineData(90, 5)]
    public void Who_walks_on_sideways_from_the_mark_rides_too(float heading, float seconds)
    {
        using var room = new TestRoom(room: "Playground");
        var mina = room.EnterDesktop();
        var mark = mina.Find<Transform>("Mark").Position;
        var wheel = mina.Find<FerrisWheelRotator>().wheel!;
        // One gondola has just left the mark, and the next one is not near.
        room.Until(() => wheel.Angles.Z % 45 is > 14 and < 19);
        // Teleporting by the server sets the heading itself, whereas Turn adds to the present one.
        // Heading -90 is towards lower X, from where the next gondola comes.
        room.Server.Do(() => mina.OnServer.ServerTeleportTo(mark.X, mark.Y + 0.05f, mark.Z, true, heading));
        room.Seconds(0.5f);
        mina.Hold(seconds, Key.W);
        room.Until(() => mina.Position.Y > mark.Y + 0.5f, mostSeconds: SecondsBetweenGondolas + 5);
    }

    [Fact]
    public void A_headset_cannot_point_itself_into_the_way_of_the_gondolas()
    {
        using var room = new TestRoom(room: "Playground");
        var sara = room.EnterHeadset();
        var mark = sara.Find<Transform>("Mark").Position;
        var wheel = sara.Find<FerrisWheelRotator>().wheel!;
        // One place on either side of the mark, so both the coming and the leaving gondolas are
        // covered.
        foreach (var side in (float[])[-2.4f, 2.4f])
        {
            var start = mark + new Vector3(side, 0.05f, -1.8f);
            sara.Put(start);
            // A gondola is at the mark, and none here, onto which she could go.
            room.Until(() => wheel.Angles.Z % 45 is < 1);
            sara.PointAt(mark + new Vector3(side, 0, 0));
            sara.PushStick(Vector2.UnitY);
            // The place pointed at is 1.8 ahead of her, so an accepted jump would far exceed the
            // tolerance of 0.1.
            Near.Equal(start, sara.Position, 0.1f);
        }
    }

    [Fact]
    public void A_headset_gets_onto_the_waiting_lift_by_pointing_at_its_floor()
    {
        using var room = new TestRoom(room: "Playground");
        var sara = room.EnterHeadset();
        var lift = sara.Do(() => Search.All<PongPong>()).Single(platform => platform.Transform.Parent!.Name == "Lift").Transform;
        sara.Put(lift.Position with { Y = 0.05f } - Vector3.UnitZ * 3);
        // Seeing the lift up first makes the next wait end at a fresh arrival, with its whole stay
        // at the bottom still ahead.
        room.Until(() => lift.Position.Y > 2);
        room.Until(() => lift.Position.Y < 0.01f);
        // As far above it as the arc sinks on the way.
        sara.PointAt(lift.Position + Vector3.UnitY * 0.45f);
        sara.PushStick(Vector2.UnitY);
        room.Until(() => sara.Position.Y > 3, mostSeconds: 10);
    }

    [Theory]
    [InlineData(DeviceKind.Desktop)]
    [InlineData(DeviceKind.Phone)]
    [InlineData(DeviceKind.Headset)]
    public void The_lift_goes_up_and_the_platform_across(DeviceKind device)
    {
        using var room = new TestRoom(room: "Playground");
        var mina = room.Enter("Mina", device);
        var (lift, platform) = (PlatformOf("Lift"), PlatformOf("Sideways platform"));
        room.Until(() => lift.Position.Y < 0.01f);
        mina.Put(lift.Position + Vector3.UnitY * 0.25f);
        room.Until(() => mina.Position.Y > TowerDeck - 0.02f);

        // She boards at one end and must be carried to the other, almost nine units along Z, with
        // no key pressed.
        room.Until(() => platform.Position.Z < -2.9f);
        mina.Put(platform.Position + Vector3.UnitY * 0.25f);
        room.Until(() => mina.Position.Z > 5.9f);
        Assert.InRange(mina.Position.Y, TowerDeck - 0.05f, TowerDeck + 0.1f);

        // Several objects have a PongPong, so the ride is told by the name of its parent. Single
        // fails if none or more than one fits.
        Transform PlatformOf(string ride) =>
            mina.Do(() => Search.All<PongPong>()).Single(platform => platform.Transform.Parent!.Name == ride).Transform;
    }

    /// <summary>So says the sign beside it.</summary>
    [Theory]
    [InlineData(DeviceKind.Desktop)]
    [InlineData(DeviceKind.Phone)]
    [InlineData(DeviceKind.Headset)]
    public void Whoever_goes_into_the_portal_comes_out_at_the_old_engine(DeviceKind device)
    {
        using var room = new TestRoom(room: "Playground");
        var mina = room.Enter("Mina", device);
        mina.Put(mina.Find<PortalTeleport>("Near portal").Transform.Position + Vector3.UnitY * 0.05f);
        Assert.InRange(Vector3.Distance(mina.Find<EdgeWornRustSetup>().Transform.Position, mina.Position), 0, 6);
    }

    [Fact]
    public void The_slide_leads_down_to_the_lawn()
    {
        using var room = new TestRoom(room: "Playground");
        var mina = room.EnterDesktop();
        mina.Put(new Vector3(TowerX, TowerDeck + 0.05f, 9));
        Assert.True(RunTo(mina, 10.6f, 9));
        // RunTo has let go of the key near X = 10.6. The rest of the way, to 8.5 or less, has to
        // come from the slide.
        room.Seconds(2);
        Assert.InRange(mina.Position.Y, -0.1f, 0.1f);
        Assert.InRange(mina.Position.X, 4, 8.5f);
    }

    [Fact]
    public void A_headset_slides_down_too_by_pointing_at_the_slide()
    {
        using var room = new TestRoom(room: "Playground");
        var sara = room.EnterHeadset();
        sara.Put(new Vector3(TowerX - 0.8f, TowerDeck + 0.05f, 9));
        // 1.8 further out than she stands and 0.6 below the deck, which is on the slope and not on
        // the tower.
        sara.PointAt(new Vector3(TowerX - 2.6f, TowerDeck - 0.6f, 9));
        sara.PushStick(Vector2.UnitY);
        room.Seconds(2);
        Assert.InRange(sara.Position.Y, -0.1f, 0.1f);
        Assert.InRange(sara.Position.X, 4, 8.5f);
    }

    private static bool FinishesCourse(Person person)
    {
        // Looked up once for a run; the conditions below read their positions anew whenever they
        // are asked.
        var (hammer, ball) = (person.Find<AnimatedObstaclePush>().Transform, person.Find<BallObstacle>().Transform);
        // The stretches are joined by &&, so the first failure ends the run and the later waits
        // are never begun.
        return RunTo(person, CourseX, -8.8f)
            && RunTo(person, CourseX, -2.8f, jumps: true)
            && Waits(() => MathF.Abs(hammer.Position.X - CourseX) > 2.2f)
            && RunTo(person, CourseX, 1.8f)
            && RunTo(person, CourseX, 5.9f, jumps: true)
            && Waits(() => MathF.Abs(ball.Position.X - CourseX) > 2.8f)
            && RunTo(person, CourseX, 10.5f)
            && person.Position.Y >= Deck - 0.01f;

        // Something may push her off while she waits, so a clear way counts only if she is still
        // up.
        bool Waits(Func<bool> isClear)
        {
            person.Room.Until(isClear);
            return person.Position.Y > 1;
        }
    }

    /// <summary>In a straight line. False for whoever does not get there, or falls into the water from the course.</summary>
    private static bool RunTo(Person person, float x, float z, bool jumps = false)
    {
        const int mostFrames = 600;
        var camera = person.Player.SceneObject.FindInChildren<Camera>()!.Transform;
        // Height 1 divides the course, at 1.4, from the water and the lawn near 0. Who starts
        // below it cannot fall.
        var wasUp = person.Position.Y > 1;
        person.Input.FeedKey(Key.W, true);
        if (jumps) person.Input.FeedKey(Key.Space, true);
        var arrived = false;
        for (var frame = 0; frame < mostFrames && !arrived; frame++)
        {
            var way = new Vector3(x, 0, z) - person.Position.Level();
            // Brings the turn into -180 to 180 degrees, so she takes the shorter way round. For a
            // target at 90 and a camera at 350 the difference is -260, which becomes 100.
            var turn = MathF.IEEERemainder(MathF.Atan2(way.X, way.Z) * Rotation.ToDegrees - camera.Angles.Y, 360);
            if (MathF.Abs(turn) > 3) person.Turn(0, turn);
            person.Room.Frames();
            if (wasUp && person.Position.Y < 1) break;
            // The way was measured before this frame moved her, so arrival is noticed one frame
            // late.
            arrived = way.Length() < 0.4f;
        }
        // The keys stay down until they are fed as released, also after a fall or when the frames
        // run out.
        person.Input.FeedKey(Key.W, false);
        person.Input.FeedKey(Key.Space, false);
        // Lets a jump or a slip come to its end, so that who reaches the target but then drops off
        // is counted as fallen.
        person.Room.Seconds(0.3f);
        return arrived && (!wasUp || person.Position.Y > 1);
    }
}
