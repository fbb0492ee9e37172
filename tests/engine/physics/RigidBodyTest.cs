/*
 * Checks how rigid bodies move: falling and resting, pushes and twists, frozen axes, kinematic
 * motion, sleep and waking, compound shapes and bad numbers. A test sets up boxes or meshes
 * through Things, gives them a body with Falling or Floating, lets time pass through TestWorld and
 * compares poses with values worked out by hand. Fifty frames make one second, so a frame lasts
 * 0.02 s. Tolerances leave room for the error of stepwise motion and for the contacts.
 */
using System.Numerics;
using Kovra.Engine;
using static Kovra.Tests.Collisions.Things;

namespace Kovra.Tests.Collisions;

public sealed class RigidBodyTest : IDisposable
{
    private readonly TestWorld _test = new();
    public void Dispose() => _test.Dispose();

    /// <summary>Far from everything, and without weight unless told otherwise.</summary>
    private static RigidBody Floating(Action<RigidBody>? prepare = null)
    {
        var box = Box(default, Vector3.One);
        return box.SceneObject.Add<RigidBody>(body =>
        {
            (body.UsesGravity, body.AngularDamping) = (false, 0);
            prepare?.Invoke(body);
        });
    }

    [Fact]
    public void A_body_falls_comes_to_rest_on_the_floor_and_stays_there()
    {
        Floor();
        var box = Falling(Box(new Vector3(0, 2, 0), Vector3.One));
        _test.Seconds(0.4f);
        // Free fall for 0.4 s covers 0.5 · 9.81 · 0.16 = 0.785, which puts the centre near 1.2.
        Assert.InRange(box.Transform.Position.Y, 1.0f, 1.35f);
        _test.Seconds(3);
        Near(new Vector3(0, 0.5f, 0), box.Transform.Position, 0.02f);
        Near(default, box.Velocity);
    }

    [Fact]
    public void What_has_come_to_rest_moves_whenever_it_is_given_a_speed()
    {
        Box(new Vector3(0, -0.5f, 0), new Vector3(800, 1, 40));
        var boxes = Enumerable.Range(0, 120).Select(static number => Falling(Box(new Vector3(3 * number, 0.5f, 0), Vector3.One))).ToList();
        foreach (var box in boxes)
        {
            // One frame passes before each box gets its speed, so the last has waited 120 frames
            // and the first only one. That tries the push at many stages of coming to rest, and
            // not just on a body long asleep.
            _test.Frames();
            box.Velocity = new Vector3(0, 0, 4);
        }
        _test.Seconds(1);
        Assert.All(boxes, static box => Assert.True(box.Transform.Position.Z > 0.2f));
    }

    [Theory]
    [InlineData("force")]
    [InlineData("impulse")]
    [InlineData("acceleration")]
    [InlineData("own axes")]
    public void Each_kind_of_push_gives_its_own_speed(string kind)
    {
        var body = Floating(body => body.Mass = 4);
        // Its own -x now points along the world's +z, which is why the push along its own axes is
        // -8 in x.
        body.Transform.Angles = new Vector3(0, 90, 0);
        for (var i = 0; i < 50; i++)
        {
            if (kind == "force") body.Push(new Vector3(0, 0, 8));
            else if (kind == "acceleration") body.PushAcceleration(new Vector3(0, 0, 2));
            else if (kind == "own axes") body.PushRelative(new Vector3(-8, 0, 0));
            else if (i == 0) body.PushImpulse(new Vector3(0, 0, 8));
            _test.Frames();
        }
        // A force of 8 on 4 kg, like the acceleration of 2, reaches a speed of 2 in one second and
        // covers 0.5 · 2 · 1² = 1. The impulse gives 8 / 4 = 2 at once and so covers 2.
        Near(new Vector3(0, 0, 2), body.Velocity, 0.02f);
        Assert.Equal(kind == "impulse" ? 2 : 1, body.Transform.Position.Z, 0.05f);
    }

    [Fact]
    public void A_twist_turns_it_about_its_centre_of_mass()
    {
        var body = Floating();
        // This moves the centre of mass 1 away from the object's origin, so the origin has to
        // swing around that point while the point itself stays put.
        body.Find<BoxCollider>()!.Center = new Vector3(1, 0, 0);
        for (var i = 0; i < 50; i++)
        {
            body.Twist(new Vector3(0, 1f / 6, 0)); // The inertia of a unit cube of one kilogram.
            _test.Frames();
        }
        // A torque of 1/6 on an inertia of 1/6 is 1 rad/s², so after one second the speed is 1 and
        // the angle 0.5 rad, about 28.6 degrees. This relies on the zero angular damping from
        // Floating.
        Near(new Vector3(0, 1, 0), body.AngularVelocity, 0.02f);
        Near(new Vector3(1, 0, 0), body.Transform.ToWorldPoint(new Vector3(1, 0, 0)), 0.01f);
        Assert.Equal(0.5f * Rotation.ToDegrees, body.Transform.Angles.Y, 1f);
    }

    [Fact]
    public void Frozen_axes_hold_against_every_push()
    {
        var body = Floating(body => body.Frozen = FrozenAxes.PositionY | FrozenAxes.Rotation);
        body.PushImpulse(new Vector3(1, 1, 0));
        body.AngularVelocity = Vector3.One;
        _test.Seconds(1);
        Near(new Vector3(1, 0, 0), body.Transform.Position, 0.03f);
        Assert.Equal(default, body.Transform.Angles);
        body.Frozen = FrozenAxes.None;
        // Rising by just 1 in the next second shows that the upward part of the first impulse was
        // dropped, not stored; otherwise the speed would be 2.
        body.PushImpulse(new Vector3(0, 1, 0));
        _test.Seconds(1);
        Assert.Equal(1, body.Transform.Position.Y, 0.03f);
    }

    [Fact]
    public void A_kinematic_body_goes_where_it_is_told_within_one_step_and_carries_what_lies_on_it()
    {
        var lift = Box(new Vector3(0, -0.5f, 0), new Vector3(4, 1, 4)).SceneObject.Add<RigidBody>(body => body.IsKinematic = true);
        var load = Falling(Box(new Vector3(0, 0.5f, 0), Vector3.One));
        lift.PushImpulse(Vector3.One);
        lift.Push(new Vector3(100));
        _test.Seconds(0.5f);
        Near(new Vector3(0, -0.5f, 0), lift.Transform.Position, 0);
        for (var i = 1; i <= 100; i++)
        {
            // Each target is reached by the end of the next step. With 0.02 sideways and 0.01
            // upward per frame, the lift moves at 1 and 0.5 units a second.
            lift.MoveTo(new Vector3(i * 0.02f, -0.5f + i * 0.01f, 0));
            lift.TurnTo(Rotation.FromAngles(0, i, 0));
            _test.Frames();
            Near(new Vector3(i * 0.02f, -0.5f + i * 0.01f, 0), lift.Transform.Position, 0.0005f);
        }
        Assert.Equal(100, lift.Transform.Angles.Y, 0.05f);
        _test.Seconds(0.5f);
        Near(new Vector3(2, 0.5f, 0), lift.Transform.Position, 0.001f);
        Near(new Vector3(2, 1.5f, 0), load.Transform.Position, 0.25f); // It slides a little when the lift stops.
    }

    [Fact]
    public void Switched_to_kinematic_in_flight_it_stops_and_back_again_it_takes_the_speed_it_is_given()
    {
        var body = Floating(body => body.Velocity = new Vector3(3, 0, 0));
        _test.Seconds(1);
        Near(new Vector3(3, 0, 0), body.Transform.Position, 0.05f);
        body.IsKinematic = true;
        var held = body.Transform.Position;
        _test.Seconds(1);
        Near(held, body.Transform.Position, 0);
        body.IsKinematic = false;
        // Given once the body is dynamic again, this speed has to replace the earlier 3 along x;
        // any remainder would show in the last check.
        body.Velocity = new Vector3(0, 2, 0);
        _test.Seconds(1);
        Near(held + new Vector3(0, 2, 0), body.Transform.Position, 0.05f);
    }

    [Fact]
    public void Whoever_moves_the_object_moves_the_body()
    {
        Floor();
        var box = Falling(Box(new Vector3(0, 0.5f, 0), Vector3.One));
        _test.Seconds(3);
        box.Transform.Position = new Vector3(5, 3, 0);
        _test.Frames();
        Near(new Vector3(5, 3, 0), box.Transform.Position, 0.02f);
        _test.Seconds(2);
        Near(new Vector3(5, 0.5f, 0), box.Transform.Position, 0.02f);
    }

    [Fact]
    public void Colliders_below_a_body_fall_with_it_as_one()
    {
        Floor();
        var table = new SceneObject("Table");
        table.Transform.Position = new Vector3(0, 1.5f, 0);
        foreach (var x in (float[])[-1, 1])
        {
            var leg = new SceneObject("Leg", table.Transform);
            leg.Transform.LocalPosition = new Vector3(x, -0.5f, 0);
            leg.Add<BoxCollider>(box => box.Size = new Vector3(0.2f, 1, 1));
        }
        table.Add<BoxCollider>(box => box.Size = new Vector3(2.2f, 0.1f, 1));
        table.Add<RigidBody>();
        _test.Seconds(3);
        // The legs end 0.5 + 0.5 = 1 below the table's origin, so it drops from 1.5 to 1. The ray
        // below then names the leg's own object, not the one that holds the body.
        Near(new Vector3(0, 1, 0), table.Transform.Position, 0.03f);
        Near(Vector3.UnitY, table.Transform.Up, 0.01f);
        Assert.True(Physics.RayCast(new Ray(new Vector3(1, 0.5f, -3), Vector3.UnitZ), out var hit));
        Assert.Equal("Leg", hit.SceneObject.Name);
    }

    [Fact]
    public void A_part_keeps_its_own_slant()
    {
        // A thin post whose top lies at height 0 and x = -0.8. The plank, slanted by 30 degrees,
        // comes to rest on it with its middle 0.8 · tan 30° = 0.462 higher. Without the slant the
        // middle would end near 0, and slanted the other way near -0.462.
        Box(new Vector3(-0.8f, -1, 0), new Vector3(0.02f, 2, 1));
        var seesaw = new SceneObject("Seesaw");
        seesaw.Transform.SetPose(new Vector3(0, 0.7f, 0), Rotation.FromAngles(0, 180, 0));
        var plank = new SceneObject("Plank", seesaw.Transform);
        plank.Transform.LocalAngles = new Vector3(0, 0, -30); // Turned around, its left end hangs low.
        plank.Add<BoxCollider>(box => box.Size = new Vector3(3, 0.02f, 1));
        seesaw.Add<RigidBody>(body => body.Frozen = FrozenAxes.Rotation | FrozenAxes.PositionX);
        _test.Seconds(2);
        Assert.Equal(0.8f * MathF.Tan(30 * Rotation.ToRadians), seesaw.Transform.Position.Y, 0.03f);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Nothing_gets_stuck_in_or_falls_through_a_floor_of_many_faces(bool fast)
    {
        var mesh = GridMesh(20, (x, z) => new Vector3(x - 10, 0, z - 10));
        new SceneObject("Floor").Add<MeshCollider>(collider => collider.Mesh = mesh);
        // The fast case covers 40 · 0.02 = 0.8 per frame, more than the box's 0.5 or the ball's
        // 0.2, so it could pass the floor between two steps. The slow box slides across the edges
        // between faces; with friction 0.5 it goes 36 / 9.81 = 3.67 and stops near -2.33.
        var box = Falling(Box(new Vector3(-6, fast ? 4 : 0.26f, 0.3f), new Vector3(0.5f)));
        var ball = Falling(new SceneObject("Ball").Add<SphereCollider>(sphere => sphere.Radius = 0.1f));
        ball.Transform.Position = new Vector3(0, fast ? 4 : 0.11f, 3);
        box.Velocity = fast ? new Vector3(0, -40, 0) : new Vector3(6, 0, 0);
        ball.Velocity = fast ? new Vector3(0, -40, 0) : default;
        _test.Seconds(2);
        // Friction stops it after v² / 2μg.
        if (!fast) Assert.Equal(-6 + 36 / (2 * 0.5f * 9.81f), box.Transform.Position.X, 0.5f);
        Assert.Equal(0.25f, box.Transform.Position.Y, 0.02f);
        Assert.Equal(0.1f, ball.Transform.Position.Y, 0.02f);
    }

    [Fact]
    public void A_wall_that_a_script_moves_wakes_what_sleeps_in_its_way()
    {
        Floor();
        var box = Falling(Box(new Vector3(0, 0.5f, 0), Vector3.One));
        var wall = Box(new Vector3(-3, 1, 0), new Vector3(1, 2, 4));
        _test.Seconds(4);
        for (var i = 0; i < 100; i++)
        {
            wall.Transform.Position += new Vector3(0.03f, 0, 0);
            _test.Frames();
        }
        // The wall has moved 3 units and its right side is at 0.5, so the pushed box, half a unit
        // wide to each side, has its centre near 1.
        Assert.InRange(box.Transform.Position.X, 0.8f, 1.2f);
    }

    [Theory]
    [InlineData("switched off")]
    [InlineData("made a trigger")]
    [InlineData("lowered")]
    [InlineData("destroyed")]
    public void What_sleeps_on_something_falls_when_that_is_gone(string how)
    {
        var shelf = Box(new Vector3(0, -0.5f, 0), new Vector3(4, 1, 4));
        var box = Falling(Box(new Vector3(0, 0.5f, 0), Vector3.One));
        _test.Seconds(4);
        Near(default, box.Velocity, 0.0001f);
        if (how == "switched off") shelf.Enabled = false;
        else if (how == "made a trigger") shelf.IsTrigger = true;
        else if (how == "lowered") shelf.Transform.Position -= new Vector3(0, 5, 0);
        else shelf.SceneObject.DestroyNow();
        _test.Seconds(0.5f);
        // Half a second of free fall is 0.5 · 9.81 · 0.25 = 1.23, from 0.5 to about -0.73. The
        // lowered shelf has its top at -5, still out of reach.
        Assert.InRange(box.Transform.Position.Y, -1.2f, -0.5f);
    }

    [Fact]
    public void Hollow_and_flat_meshes_fall_as_their_hull_and_may_be_shared()
    {
        var cube = BoxMesh(Vector3.One);
        var sheet = new Mesh { Positions = [new(-1, 0, -1), new(-1, 0, 1), new(1, 0, 1), new(1, 0, -1)], Triangles = [[0, 1, 2, 0, 2, 3]] };
        // The stands end at 0.5, so a cube rests at 1 and the sheet, which has no thickness, at
        // 0.5. The same cube mesh serves several colliders, both as a hull and as a plain mesh.
        foreach (var (x, mesh, convex, height) in new[] { (0, cube, true, 1f), (3, cube, false, 1f), (6, sheet, true, 0.5f) })
        {
            var stand = new SceneObject("Stand").Add<MeshCollider>(collider => (collider.Mesh, collider.Convex) = (cube, true));
            stand.Transform.Position = new Vector3(x, 0, 0);
            var thing = new SceneObject("Thing").Add<MeshCollider>(collider => (collider.Mesh, collider.Convex) = (mesh, convex));
            thing.Transform.Position = new Vector3(x, 1.5f, 0);
            Falling(thing);
            _test.Seconds(1);
            Near(new Vector3(x, height, 0), thing.Transform.Position, 0.02f);
        }
    }

    [Fact]
    public void Whatever_a_script_asks_of_a_body_the_others_go_on()
    {
        Floor();
        Action<RigidBody>[] wishes =
        [
            body => body.LinearDamping = float.NaN,
            body => body.AngularDamping = float.NaN,
            body => body.Velocity = new Vector3(3e38f),
            body => body.AngularVelocity = new Vector3(1e30f),
            body => body.Twist(new Vector3(3e38f)),
            body => body.Transform.Position = new Vector3(float.NaN),
            body => body.Transform.LocalRotation = new Quaternion(float.NaN, 0, 0, 1),
        ];
        // Each wish goes to a box of its own, 3 apart, so a NaN or an overflow can reach the other
        // box only through the simulation they share. Nothing is asserted about the boxes that got
        // the wishes.
        for (var i = 0; i < wishes.Length; i++) wishes[i](Falling(Box(new Vector3(3 * i + 3, 1, 0), Vector3.One)));
        var other = Falling(Box(new Vector3(0, 2, 0), Vector3.One));
        _test.Seconds(2);
        Near(new Vector3(0, 0.5f, 0), other.Transform.Position, 0.02f);
    }

    [Fact]
    public void A_smooth_body_is_shown_between_the_steps()
    {
        var body = Floating(body => (body.IsSmooth, body.Velocity) = (true, new Vector3(5, 0, 0)));
        var last = 0f;
        _test.World.Step(0.05f);
        for (var i = 0; i < 100; i++)
        {
            last = body.Transform.Position.X;
            // This is shorter than a frame's 0.02 s, yet each call has to show 5 · 0.007 = 0.035
            // of way. A position that changed only with whole physics steps would stand still and
            // then jump.
            _test.World.Step(0.007f);
            Assert.Equal(0.035f, body.Transform.Position.X - last, 0.001f);
        }
    }
}
