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
        person.Move(new Vector3(0, 0.001f, 0));
        Assert.False(person.IsGrounded);
        person.Move(new Vector3(0.1f, 0, 0));
        Assert.True(person.IsGrounded); // Still within the skin width.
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
        Walk(person, new Vector3(4, 0, 1), 2);
        Near(new Vector3(4.6f, 0, 2), person.Transform.Position);

        var rock = new SceneObject("Rock").Add<MeshCollider>(mesh => mesh.Mesh = BoxMesh(new Vector3(3, 3, 3)));
        rock.Transform.Position = person.Transform.Position + Vector3.UnitY;
        Walk(person, new Vector3(-4, 0, 0), 1);
        Near(new Vector3(0.6f, 0, 2), person.Transform.Position);
        Walk(person, new Vector3(4, 0, 0), 1);
        Near(new Vector3(2.7f, 0, 2), person.Transform.Position);
    }
}
