/*
 * Pins down how a character controller moves: distance, steps, slopes, ceilings, walls, touches
 * and overlaps. Most tests build a small scene from boxes, drive a person through Walk or single
 * calls of Move, and compare where it ends with a place worked out from the scene. A default
 * person is 2 m tall and stops with its centre 0.4 m from a wall, which explains many of the
 * expected numbers.
 */
using System.Numerics;
using Kovra.Engine;
using static Kovra.Tests.Collisions.Things;

namespace Kovra.Tests.Collisions;

public sealed class CharacterControllerTest : IDisposable
{
    private readonly TestWorld _test = new();
    public void Dispose() => _test.Dispose();

    /// <summary>Goes at this speed for a time, pressed down as by gravity.</summary>
    private void Walk(CharacterController person, Vector3 speed, float seconds, float down = 4)
    {
        for (var frame = 0; frame < MathF.Round(seconds / 0.02f); frame++)
        {
            _test.Frames();
            person.Move((speed with { Y = speed.Y - down }) * 0.02f);
        }
    }

    [Fact]
    public void On_flat_ground_it_goes_exactly_as_far_as_it_is_told()
    {
        Floor();
        var person = Person(default);
        Walk(person, new Vector3(3, 0, 4), 1);
        Near(new Vector3(3, 0, 4), person.Transform.Position, 0.005f);
        Near(new Vector3(3, 0, 4), person.Velocity.Level(), 0.005f);
        Assert.True(person.IsGrounded);
        Near(new Vector3(3, 0, 4), person.Bounds.Center - new Vector3(0, 1, 0), 0.005f);
    }

    /// <summary>
    /// The front of the box stands at x = 2. Climbing it, the person gets the full 3 m/s * 2 s = 6
    /// m; otherwise it stops 0.4 m before it, at 1.6.
    /// </summary>
    [Theory]
    [InlineData(0.1f, true)]
    [InlineData(0.3f, true)]
    [InlineData(0.35f, false)]
    [InlineData(0.6f, false)]
    [InlineData(3f, false)]
    public void Steps_are_climbed_up_to_the_step_offset(float height, bool climbs)
    {
        Floor();
        Box(new Vector3(6, height / 2, 0), new Vector3(8, height, 8));
        var person = Person(default);
        Walk(person, new Vector3(3, 0, 0), 2);
        if (climbs) Near(new Vector3(6, height, 0), person.Transform.Position, 0.02f);
        else Near(new Vector3(1.6f, 0, 0), person.Transform.Position, 0.02f);
        Assert.True(person.IsGrounded);
    }

    [Theory]
    [InlineData(20, true)]
    [InlineData(40, true)]
    [InlineData(50, false)]
    [InlineData(70, false)]
    public void Slopes_are_climbed_up_to_the_slope_limit(float degrees, bool climbs)
    {
        Floor();
        // The upper face passes through the edge of the floor at x = 2.
        var up = Vector3.Transform(Vector3.UnitY, Rotation.About(Vector3.UnitZ, degrees));
        // The box is 1 m thick, so its centre lies half a metre below the face, measured along the
        // tilted normal.
        Box(new Vector3(2, 0, 0) - up * 0.5f, new Vector3(40, 1, 8), new Vector3(0, 0, degrees));
        var person = Person(default);
        Walk(person, new Vector3(3, 0, 0), 2);
        var there = person.Transform.Position;
        // The round end stands off the foot of the slope by a little.
        if (climbs) Near(new Vector3(6, 4 * MathF.Tan(degrees * Rotation.ToRadians), 0), there, 0.25f);
        else Assert.True(there.X < 2 && there.Y < 0.1f, $"It came to {there}.");
        Assert.True(person.IsGrounded);
    }

    [Fact]
    public void It_glides_down_what_is_too_steep_and_does_not_stand_there()
    {
        // The face rises towards +x, so gliding down leads to negative x. At x = 0 it is 0.5 / cos
        // 60 = 1 m high, and the person starts above it.
        Box(default, new Vector3(40, 1, 8), new Vector3(0, 0, 60));
        var person = Person(new Vector3(0, 2, 0));
        Walk(person, default, 1);
        Assert.False(person.IsGrounded);
        Assert.True(person.Transform.Position.X < -0.5f);
    }

    [Fact]
    public void Under_a_ceiling_it_rises_no_farther_than_its_head_allows()
    {
        Floor();
        Box(new Vector3(0, 3, 0), new Vector3(4, 1, 4));
        var person = Person(default);
        Walk(person, default, 0.1f);
        // The ceiling's underside is at 2.5 m and the head at 2 m, so 0.5 m of the 2 m asked for
        // remain.
        person.Move(new Vector3(0, 2, 0));
        Near(new Vector3(0, 0.5f, 0), person.Transform.Position);
        Assert.False(person.IsGrounded);
    }

    [Fact]
    public void It_is_grounded_after_level_and_downward_moves_but_never_after_an_upward_one()
    {
        Floor();
        var person = Person(default);
        person.Move(new Vector3(0, -0.1f, 0));
        Assert.True(person.IsGrounded);
        person.Move(new Vector3(0.1f, 0, 0));
        Assert.True(person.IsGrounded);
        // Even a millimetre upward ends the contact, though the ground is still close enough for
        // the next level move to find it.
        person.Move(new Vector3(0, 0.001f, 0));
        Assert.False(person.IsGrounded);
        person.Move(new Vector3(0.1f, 0, 0));
        Assert.True(person.IsGrounded); // Still within the skin width.
        // Setting the place by hand lifts the person beyond the skin width, so a level move no
        // longer finds the floor.
        person.Transform.Position += new Vector3(0, 0.2f, 0);
        person.Move(new Vector3(0.1f, 0, 0));
        Assert.False(person.IsGrounded);
    }

    [Fact]
    public void It_slides_along_walls_and_stops_in_corners()
    {
        Floor();
        Box(new Vector3(3, 1, 0), new Vector3(1, 2, 20));
        Box(new Vector3(0, 1, 5), new Vector3(20, 2, 1));
        var person = Person(default);
        // The walls' faces are at x = 2.5 and z = 4.5, and the person stops 0.4 m before each.
        // Blocked in x, it still gets its full 1 m in z; in the corner nothing is left of its
        // speed.
        Walk(person, new Vector3(3, 0, 1), 1);
        Near(new Vector3(2.1f, 0, 1), person.Transform.Position);
        Walk(person, new Vector3(3, 0, 3), 3);
        Near(new Vector3(2.1f, 0, 4.1f), person.Transform.Position);
        Near(default, person.Velocity);
    }

    private sealed class Feeling : Behaviour
    {
        public readonly List<Collision> Touches = [];
        protected override void OnControllerTouched(Collision collision) => Touches.Add(collision);
    }

    [Fact]
    public void It_tells_its_object_what_it_touched_and_from_which_side()
    {
        var floor = Floor();
        var wall = Box(new Vector3(1, 1, 0), new Vector3(1, 2, 4));
        var person = Person(default);
        var feeling = person.SceneObject.Add<Feeling>();
        // One move meets the wall's face at x = 0.5 and the floor together, and each is reported
        // once. The normals point from the thing touched towards the person.
        person.Move(new Vector3(0.5f, -0.1f, 0));
        Assert.Equal(2, feeling.Touches.Count);
        var side = feeling.Touches.Single(touch => touch.Other == wall);
        Near(-Vector3.UnitX, side.Normal);
        Assert.Equal(0.5f, side.Point.X, 0.01f);
        Near(Vector3.UnitY, feeling.Touches.Single(touch => touch.Other == floor).Normal);
    }

    [Fact]
    public void Switched_off_it_neither_moves_nor_stops_anybody()
    {
        Floor();
        var (person, other) = (Person(default), Person(new Vector3(2, 0, 0)));
        person.Enabled = false;
        person.Move(Vector3.UnitX);
        Assert.Equal(default, person.Transform.Position);
        // The other walks 4 m, right through the place of the one switched off. On the way back it
        // meets a solid body and stops at twice 0.4 m from its centre.
        Walk(other, new Vector3(-2, 0, 0), 2);
        Near(new Vector3(-2, 0, 0), other.Transform.Position);
        person.Enabled = true;
        Walk(other, new Vector3(2, 0, 0), 2);
        Near(new Vector3(-0.8f, 0, 0), other.Transform.Position);
    }

    [Fact]
    public void A_moving_obstacle_does_not_push_it_and_it_gets_out_again()
    {
        Floor();
        var person = Person(default);
        var lift = Box(new Vector3(0, -0.5f, 0), new Vector3(2, 1, 2));
        Walk(person, default, 0.1f);
        // The top of the lift rises from 0 to 0.2 m, so the person's feet are now inside it. It
        // must neither be raised nor be held fast when it walks off.
        lift.Transform.Position = new Vector3(0, -0.2f, 0);
        Walk(person, default, 0.1f);
        Near(default, person.Transform.Position);
        Walk(person, new Vector3(2, 0, 0), 1);
        Near(new Vector3(2, 0, 0), person.Transform.Position, 0.05f);
    }

    [Fact]
    public void It_walks_on_the_front_of_a_mesh_and_leaves_a_solid_that_it_was_put_into()
    {
        var floor = new SceneObject("Room").Add<MeshCollider>(mesh => mesh.Mesh = BoxMesh(new Vector3(10, 4, 10), inward: true));
        floor.Transform.Position = new Vector3(0, 2, 0);
        var person = Person(default);
        // The room is turned inward, so its inner sides are fronts: floor at y = 0, walls at 5 m,
        // hence 4.6.
        Walk(person, new Vector3(4, 0, 1), 2);
        Near(new Vector3(4.6f, 0, 2), person.Transform.Position);

        var rock = new SceneObject("Rock").Add<MeshCollider>(mesh => mesh.Mesh = BoxMesh(new Vector3(3, 3, 3)));
        // The rock spans x from 3.1 to 6.1 around the person. Leaving it costs no distance (4.6 -
        // 4 = 0.6), but from outside it blocks as usual at 3.1 - 0.4 = 2.7.
        rock.Transform.Position = person.Transform.Position + Vector3.UnitY;
        Walk(person, new Vector3(-4, 0, 0), 1);
        Near(new Vector3(0.6f, 0, 2), person.Transform.Position);
        Walk(person, new Vector3(4, 0, 0), 1);
        Near(new Vector3(2.7f, 0, 2), person.Transform.Position);
    }

    [Fact]
    public void Stairs_are_climbed_and_left_without_a_jolt()
    {
        Floor();
        // Step n begins at x = 1.7 + 0.3 n and is 0.2 n high, so the tenth ends at 2 m.
        for (var step = 1; step <= 10; step++) Box(new Vector3(6.7f + step * 0.3f, step * 0.1f, 0), new Vector3(10, step * 0.2f, 4));
        var person = Person(default, 0.35f);
        var height = 0f;
        for (var frame = 0; frame < 100; frame++)
        {
            Walk(person, new Vector3(4, 0, 0), 0.02f);
            // A frame may lift the person by 0.13 m at most, less than one stair of 0.2 m, so the
            // climb has to be spread over frames.
            Assert.InRange(person.Transform.Position.Y - height, -0.001f, 0.13f);
            Assert.True(person.IsGrounded);
            Assert.Equal(4, person.Velocity.X, 0.01f);
            height = person.Transform.Position.Y;
        }
        Assert.Equal(2, height, 0.01f);
    }

    /// <summary>Whoever walks briskly on a slow machine takes two or three stairs in a frame.</summary>
    [Theory]
    [InlineData(0.2f, 0.3f)]
    [InlineData(0.28f, 0.42f)]
    public void Stairs_are_climbed_at_ten_frames_a_second_too(float rise, float tread)
    {
        Floor();
        for (var step = 1; step <= 5; step++)
            Box(new Vector3(6 + step * tread, step * rise / 2, 0), new Vector3(10, step * rise, 4));
        var person = Person(new Vector3(-1, 0, 0), 0.3f);
        for (var frame = 0; frame < 10; frame++)
        {
            _test.Frames();
            // With 0.75 m a frame, a tread of 0.3 m means two and a half stairs at once. Ten
            // frames lead from x = -1 to 6.5 at best, and up to half a metre may be lost.
            person.Move(new Vector3(0.75f, -0.4f, 0));
        }
        Assert.Equal(5 * rise, person.Transform.Position.Y, 0.02f);
        Assert.InRange(person.Transform.Position.X, 6, 6.5f);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void There_is_no_way_into_or_through_anything(bool meshes)
    {
        // The fixed seed repeats the same scene and walks in each run. Adding or moving a call of
        // Between changes all that follows it.
        var random = new Random(5);
        float Between(float low, float high) => low + (high - low) * random.NextSingle();
        void Solid(Vector3 center, Vector3 size, Vector3 angles = default)
        {
            if (!meshes) Box(center, size, angles);
            else
                new SceneObject("Solid").Add<MeshCollider>(solid => solid.Mesh = BoxMesh(size))
                    .Transform.SetPose(center, Rotation.FromAngles(angles));
        }

        Solid(new Vector3(0, -0.5f, 0), new Vector3(20, 1, 20));
        foreach (var side in (float[])[-1, 1])
        {
            Solid(new Vector3(side * 6.5f, 5, 0), new Vector3(1, 10, 14));
            Solid(new Vector3(0, 5, side * 6.5f), new Vector3(14, 10, 1));
        }
        for (var i = 0; i < 40; i++)
            Solid(new Vector3(Between(-5, 5), Between(0, 2), Between(-5, 5)),
                new Vector3(Between(0.1f, 3), Between(0.1f, 2), Between(0.1f, 3)),
                new Vector3(Between(0, 90), Between(0, 360), Between(0, 90)));

        var people = Enumerable.Range(0, 8).Select(i => Person(new Vector3(i - 4, 6, Between(-5, 5)), 0.3f)).ToArray();
        // The overlap check below leaves out layer 8, so that people do not find themselves or one
        // another.
        foreach (var person in people) person.SceneObject.Layer = 8;
        var speeds = new Vector3[people.Length];
        var found = new Collider[1];
        for (var frame = 0; frame < 400; frame++)
            for (var i = 0; i < people.Length; i++)
            {
                // Taken before the speed may be replaced, since the new one has no vertical part
                // and would wipe out the fall. In the air 0.4 m/s is added each frame; on the
                // ground the person jumps at every fiftieth frame and is pressed down at the
                // others.
                var fall = !people[i].IsGrounded ? speeds[i].Y - 0.4f : frame % 50 == 0 ? 8 : -2;
                if (frame % 25 == 0) speeds[i] = Vector3.Transform(new Vector3(7.5f, 0, 0), Rotation.FromAngles(0, Between(0, 360), 0));
                speeds[i].Y = fall;
                people[i].Move(speeds[i] * 0.02f);
                var feet = people[i].Transform.Position;
                Assert.True(MathF.Abs(feet.X) < 6 && MathF.Abs(feet.Z) < 6 && feet.Y >= 0, $"Frame {frame}: outside, at {feet}.");
                // The lowest sphere ends 1 cm above the feet, so the ground stood on does not
                // count as an overlap.
                foreach (var height in (float[])[0.3f, 1, 1.7f])
                    Assert.True(Physics.OverlapSphere(feet + new Vector3(0, height, 0), 0.29f, found, ~(1 << 8)) == 0,
                        $"Frame {frame}: inside something, at {feet}.");
            }
    }
}
