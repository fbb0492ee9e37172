/*
 * Checks the geometry of the shipped rooms with physics queries instead of pictures. Open prepares
 * the world and builds a room from its scene document at once, so colliders and start positions
 * can be searched right after it. The tests then probe from those starts: rays for the floor,
 * boxes and spheres for obstacles, and a running character for gaps in the walls. Lengths are in
 * metres, and the floor is expected at height 0.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests.Content;

/// <summary>The rooms as a room server has them: without any device, and with all that a player can bump into.</summary>
public sealed class RoomsTest : IDisposable
{
    private const float Height = 1.8f, Radius = 0.3f, RunningSpeed = 7.5f, JumpHeight = 1.67f, Gravity = 9.81f;

    private readonly TestWorld _test = new();
    private readonly Resources _packs = new(new FolderSource(ShippedContent.Folders("packs")), Resources.Shipped);

    public static TheoryData<string> Rooms => ["Atrium", "Garden", "Cinema", "Playground", "Workshop"];

    /// <summary>Metres from the middle of a room to where it ends at the latest.</summary>
    private static float ReachOf(string room) => room == "Playground" ? 23 : 18;

    /// <summary>
    /// Sorted by InstanceId to give a fixed order, as the tests treat the first two as a pair.
    /// Searches the world on each use, so a room must be open.
    /// </summary>
    private static Transform[] Starts =>
        [.. Search.All<StartPosition>().OrderBy(start => start.InstanceId).Select(start => start.Transform)];

    public void Dispose()
    {
        _test.Dispose();
        _packs.Dispose();
    }

    [Theory, MemberData(nameof(Rooms))]
    public void Everybody_arrives_on_free_floor_of_their_own(string room)
    {
        Open(room);
        Assert.True(Starts.Length >= 10);
        foreach (var start in Starts)
        {
            Assert.True(Physics.RayCast(new Ray(start.Position, -Vector3.UnitY), out var floor, 0.1f),
                $"{start.SceneObject.Name} has no floor.");
            // Allows a slope of about 8 degrees, whose cosine is 0.99.
            Assert.True(floor.Normal.Y > 0.99f);
            var found = new Collider[1];
            // The box is given by half its size: 1 m wide and deep, and 1.8 m high from the feet
            // up. The array has one place, enough to name an obstacle.
            var inTheWay = Physics.OverlapBox(start.Position + Vector3.UnitY * Height / 2, new Vector3(0.5f, Height / 2, 0.5f),
                Quaternion.Identity, found);
            Assert.True(inTheWay == 0, $"{start.SceneObject.Name} stands in {found[0]?.SceneObject.Path}.");
            // The one match is the start itself, so every other is at least 1.2 m away.
            Assert.Single(Starts, other => Vector3.Distance(other.Position, start.Position) < 1.2f);
        }
    }

    [Theory, MemberData(nameof(Rooms))]
    public void The_first_two_stand_side_by_side_and_can_walk_ahead(string room)
    {
        Open(room);
        Assert.Equal(3, Vector3.Distance(Starts[0].Position, Starts[1].Position), 0.01f);
        // At 0.4 m up, a sphere of radius 0.3 passes 0.1 m above the floor and so does not hit it.
        // The way must be free for 5 m.
        Assert.All(Starts[..2], start =>
            Assert.False(Physics.SphereCast(new Ray(start.Position + Vector3.UnitY * 0.4f, start.Forward), Radius, out _, 5)));
    }

    [Theory, MemberData(nameof(Rooms))]
    public void Nobody_gets_out_however_they_run_and_jump(string room)
    {
        Open(room);
        var runner = new SceneObject("Runner").Add<CharacterController>();
        (runner.Height, runner.Radius, runner.Center) = (Height, Radius, Vector3.UnitY * Height / 2);
        // 72 directions, each run for 60 steps of 0.1 s. At 7.5 m/s that is up to 45 m, well
        // beyond the largest reach of 23.
        for (var turn = 0; turn < 360; turn += 5)
        {
            runner.Enabled = false;
            runner.Transform.Position = Starts[0].Position;
            runner.Enabled = true;
            var (ahead, upwards) = (Vector3.Transform(Vector3.UnitZ, Rotation.FromAngles(0, turn, 0)), 0f);
            // Long steps, as on a slow device.
            for (var step = 0; step < 60; step++)
            {
                // Jumps again on each landing. The speed for 1.67 m is the root of 2 * 9.81 *
                // 1.67, about 5.7 m/s, and each step in the air takes off 0.98.
                upwards = runner.IsGrounded ? MathF.Sqrt(2 * Gravity * JumpHeight) : upwards - Gravity * 0.1f;
                runner.Move((ahead * RunningSpeed + Vector3.UnitY * upwards) * 0.1f);
                var place = runner.Transform.Position;
                // The height is left out of the distance, so a high jump does not count as getting
                // out, while falling through the floor does.
                var isInside = place.Y > -0.5f && (place with { Y = 0 }).Length() < ReachOf(room);
                Assert.True(isInside, $"Running at {turn} degrees leads to {place}.");
            }
        }
    }

    [Theory, MemberData(nameof(Rooms))]
    public void Who_is_gathered_from_above_lands_on_the_floor_and_not_on_a_roof(string room)
    {
        Open(room);
        foreach (var start in Starts)
        {
            // The ray stops at the first thing below, so a roof would show up as a point well
            // above 0.
            Assert.True(Physics.RayCast(new Ray(start.Position + Vector3.UnitY * 25, -Vector3.UnitY), out var ground));
            Assert.Equal(0, ground.Point.Y, 0.1f);
        }
    }

    [Theory, InlineData("Atrium", 23), InlineData("Garden", 19)]
    public void Seats_and_things_to_grab_can_be_found_and_pointed_at(string room, int seats)
    {
        Open(room);
        // What is networked waits, inactive, for a server.
        var solid = Search.All<Collider>(alsoInactive: true).Select(collider => collider.SceneObject).Distinct().ToArray();
        // Each object is in the list once, however many colliders it has, so the seats are not
        // counted twice.
        Assert.Equal(seats, solid.Count(thing => thing.Find<NetworkSit>() != null && thing.Transform.FindChild("SitPoint") != null));
        Assert.True(solid.Count(thing => thing.Name.Contains("Interactable")) >= 5);
        Assert.Single(solid, thing => thing.Name == "Wall screen");
    }

    private void Open(string room)
    {
        ProgramStart.Prepare(_test.World);
        _test.World.Scenes.LoadNow(room, _packs.Load<SceneDocument>(room)!.Make);
    }
}
