/*
 * Checks what ray casts, sphere casts, overlaps, closest points and bounds answer for the various
 * colliders. A test builds its scene with the helpers of Things, which add objects to the current
 * world, and then asks Physics directly. Most tests run no frame in between, so the answers must
 * follow from the poses and settings of that moment. xUnit makes a new instance of the class for
 * each test, so each has its own TestWorld, made before the first object and disposed at the end.
 */
using System.Numerics;
using Kovra.Engine;
using static Kovra.Tests.Collisions.Things;

namespace Kovra.Tests.Collisions;

public sealed class QueriesTest : IDisposable
{
    private readonly TestWorld _test = new();
    public void Dispose() => _test.Dispose();

    private static Ray Down(float x, float y, float z) => new(new Vector3(x, y, z), -Vector3.UnitY);

    /// <summary>
    /// These shapes all contain the origin and reach up to height 1, so one set of expected numbers
    /// serves for each kind. The person does so by standing at -1 with its centre 1 above its feet;
    /// with height 2 and radius 1 its capsule is a plain ball.
    /// </summary>
    private static Collider Make(string kind) => kind switch
    {
        "box" => new SceneObject(kind).Add<BoxCollider>(box => box.Size = new Vector3(2)),
        "sphere" => new SceneObject(kind).Add<SphereCollider>(sphere => sphere.Radius = 1),
        "capsule" =>
            new SceneObject(kind).Add<CapsuleCollider>(capsule => (capsule.Radius, capsule.Height, capsule.Axis) = (1, 4, CapsuleAxis.Z)),
        "hull" => new SceneObject(kind).Add<MeshCollider>(mesh => (mesh.Mesh, mesh.Convex) = (BoxMesh(new Vector3(2)), true)),
        "mesh" => new SceneObject(kind).Add<MeshCollider>(mesh => mesh.Mesh = BoxMesh(new Vector3(2))),
        _ => Person(-Vector3.UnitY, 1),
    };

    [Theory]
    [InlineData("box")]
    [InlineData("sphere")]
    [InlineData("capsule")]
    [InlineData("hull")]
    [InlineData("mesh")]
    [InlineData("controller")]
    public void Every_kind_of_collider_answers_before_the_first_step(string kind)
    {
        var collider = Make(kind);
        Assert.True(Physics.RayCast(Down(0, 5, 0), out var hit));
        Assert.Same(collider, hit.Collider);
        Near(Vector3.UnitY, hit.Point, 0.001f);
        Near(Vector3.UnitY, hit.Normal, 0.001f);
        Assert.Equal(4, hit.Distance, 0.001f);

        // The distance is measured to the ball's centre, which stops at 1 + 0.5 = 1.5, and 5 - 1.5
        // = 3.5. A length of 3.4 ends just short of that.
        Assert.True(Physics.SphereCast(Down(0, 5, 0), 0.5f, out hit));
        Assert.Equal(3.5f, hit.Distance, 0.001f);
        Near(Vector3.UnitY, hit.Point, 0.01f);
        Assert.False(Physics.SphereCast(Down(0, 5, 0), 0.5f, out _, length: 3.4f));

        // From inside nothing is seen of it, from either end of the ray.
        Assert.False(Physics.RayCast(new Ray(new Vector3(0.1f, 0.2f, 0), Vector3.UnitX), out _));
        Assert.False(Physics.SphereCast(Down(0, 0.9f, 0), 0.3f, out _));

        Near(Vector3.UnitY, collider.ClosestPoint(new Vector3(0, 3, 0)), 0.001f);
        // A point inside is its own closest point, even for the mesh, where the faces alone would
        // give a point on the surface.
        Near(new Vector3(0.1f, 0.2f, 0.3f), collider.ClosestPoint(new Vector3(0.1f, 0.2f, 0.3f)), 0.001f);
        Assert.Equal(1, collider.Bounds.Max.Y, 0.001f);

        var found = new Collider[2];
        Assert.Equal(1, Physics.OverlapSphere(new Vector3(0, 1.4f, 0), 0.5f, found));
        Assert.Equal(0, Physics.OverlapSphere(new Vector3(0, 1.6f, 0), 0.5f, found));
        // The second argument is half the size of the box. Turned by 45 degrees, its edge reaches
        // 0.5 · √2 = 0.707 towards the collider, to x = 0.893; unturned it ends at 1.1, clear of
        // the side at 1.
        Assert.Equal(1, Physics.OverlapBox(new Vector3(1.6f, 0, 0), new Vector3(0.5f), Rotation.FromAngles(0, 45, 0), found));
        Assert.Equal(0, Physics.OverlapBox(new Vector3(1.6f, 0, 0), new Vector3(0.5f), Quaternion.Identity, found));
        Assert.Equal(1, Physics.OverlapSphere(default, 0.1f, found));
    }

    [Fact]
    public void They_see_the_pose_of_this_very_moment()
    {
        var parent = new SceneObject("Wheel");
        var box = Box(default, Vector3.One);
        // From here on the box is moved only through its parent, and no frame runs between the
        // changes, so each query has to pick up the parent's pose itself.
        box.Transform.SetParent(parent.Transform);
        parent.Transform.Position = new Vector3(5, 0, 0);
        Assert.True(Physics.RayCast(Down(5, 3, 0), out _));
        parent.Transform.Angles = new Vector3(0, 0, 45);
        Assert.True(Physics.RayCast(Down(5, 3, 0), out var hit));
        // Turned by 45 degrees, a unit box has half its diagonal, √0.5 = 0.707, above the centre,
        // and 3 - 0.707 = 2.293. Doubled, that half is √2, which leaves 1.586.
        Assert.Equal(3 - MathF.Sqrt(0.5f), hit.Distance, 0.001f);
        parent.Transform.LocalScale = new Vector3(2);
        Assert.True(Physics.RayCast(Down(5, 3, 0), out hit));
        Assert.Equal(3 - MathF.Sqrt(2), hit.Distance, 0.001f);
        Assert.False(Physics.RayCast(Down(0, 3, 0), out _));
        box.Enabled = false;
        Assert.False(Physics.RayCast(Down(5, 3, 0), out _));
        Assert.Equal(MathF.Sqrt(2), box.Bounds.Max.Y, 0.001f); // A collider that is off still knows its place.
    }

    [Theory]
    [InlineData("box")]
    [InlineData("hull")]
    [InlineData("mesh")]
    public void A_stretched_and_mirrored_object_is_as_solid_as_it_looks(string kind)
    {
        var collider = Make(kind);
        // Both branches shift the shape by 3 along its own x. Make has already assigned the mesh,
        // whose corners are changed in place here, so the collider must read them later than the
        // assignment.
        if (collider is BoxCollider box) box.Center = new Vector3(3, 0, 0);
        else foreach (ref var corner in ((MeshCollider)collider).Mesh!.Positions.AsSpan()) corner.X += 3;
        collider.Transform.SetPose(new Vector3(0, 0, 1), Rotation.FromAngles(0, 90, 0));
        collider.Transform.LocalScale = new Vector3(-2, 0.5f, 1);
        // From 2 to 4 along its own x; mirrored, doubled and turned that is 5 to 9 along z.
        Near(new Vector3(0, 0, 7), collider.Bounds.Center, 0.001f);
        Near(new Vector3(1, 0.5f, 2), collider.Bounds.Extents, 0.001f);
        // This is just inside the side at x = 1 and the end at z = 9. Halving y puts the top at
        // 0.5, hence 5 - 0.5 = 4.5.
        Assert.True(Physics.RayCast(Down(0.9f, 5, 8.9f), out var hit));
        Assert.Equal(4.5f, hit.Distance, 0.001f);
        Assert.False(Physics.RayCast(Down(0.9f, 5, 9.1f), out _));
    }

    private sealed class Asking : Behaviour
    {
        public Collider? Below;
        protected override void OnCreated() =>
            Below = Physics.RayCast(new Ray(new Vector3(0, 5, 0), -Vector3.UnitY), out var hit) ? hit.Collider : null;
    }

    [Fact]
    public void A_component_of_a_loading_scene_already_finds_the_whole_scene_around_it()
    {
        Asking asking = null!;
        Collider floor = null!;
        _test.World.Scenes.LoadNow("Room", _ =>
        {
            // The lamp is added before the floor exists, so its OnCreated can find the floor only
            // if it runs after the whole delegate has ended.
            asking = new SceneObject("Lamp").Add<Asking>();
            floor = Floor();
        });
        Assert.Same(floor, asking.Below);
    }

    [Fact]
    public void Triggers_and_the_ignored_layer_are_left_out_unless_asked_for()
    {
        var zone = Box(new Vector3(0, 3, 0), Vector3.One, trigger: true);
        var ghost = Box(new Vector3(0, 1, 0), Vector3.One);
        ghost.SceneObject.Layer = Layers.IgnoredByRays;
        var floor = Floor();
        floor.SceneObject.Layer = 9;

        Assert.True(Physics.RayCast(Down(0, 9, 0), out var hit));
        Assert.Same(floor, hit.Collider);
        Assert.True(Physics.RayCast(Down(0, 9, 0), out hit, layers: Layers.All));
        Assert.Same(ghost, hit.Collider);
        Assert.True(Physics.RayCast(Down(0, 9, 0), out hit, alsoTriggers: true));
        Assert.Same(zone, hit.Collider);
        Assert.False(Physics.RayCast(Down(0, 9, 0), out _, layers: 1 << 10));

        // Zone, ghost and floor all lie on the ray, but there is room for two: the nearest are
        // kept, in order of distance. With a length of 6 the ray ends at height 3, within the zone
        // and above the others.
        var hits = new RayHit[2];
        Assert.Equal(2, Physics.RayCastAll(Down(0, 9, 0), hits, layers: Layers.All, alsoTriggers: true));
        Assert.Equal([zone, ghost], hits.Select(each => each.Collider));
        Assert.Equal(1, Physics.RayCastAll(Down(0, 9, 0), hits, length: 6, alsoTriggers: true));
    }

    [Fact]
    public void A_ray_from_within_ones_own_capsule_reaches_the_ground()
    {
        var floor = Floor();
        Person(default);
        // The capsule stands from 0 to 2, so both casts start inside it. Layers.All rules out that
        // the person is skipped merely for its layer.
        Assert.True(Physics.RayCast(Down(0, 0.1f, 0), out var hit, length: 1.43f, layers: Layers.All));
        Assert.Same(floor, hit.Collider);
        Assert.True(Physics.SphereCast(Down(0, 0.5f, 0), 0.34f, out hit, length: 0.5f, layers: Layers.All));
        Assert.Same(floor, hit.Collider);
    }

    [Fact]
    public void What_a_ray_starts_inside_of_is_not_met_again_farther_on()
    {
        // A hall with a wing: out through one wall and into the next.
        var (hall, wing) = (BoxMesh(new Vector3(4)), BoxMesh(new Vector3(4)));
        // The hall spans -2 to 2 along x and the wing 8 to 12. The hall's eight corners come
        // first, so the wing's indices are raised by 8. A ray that starts in the hall leaves out
        // the whole collider, wing included; one from x = 5, between them, hits the wing.
        var both = new Mesh
        {
            Positions = [.. hall.Positions, .. wing.Positions.Select(corner => corner + new Vector3(10, 0, 0))],
            Triangles = [hall.Triangles[0], [.. wing.Triangles[0].Select(corner => corner + 8)]],
        };
        new SceneObject("House").Add<MeshCollider>(house => house.Mesh = both);
        var along = new Ray(new Vector3(0.1f, 0.2f, 0.3f), Vector3.UnitX);
        Assert.False(Physics.RayCast(along, out _));
        Assert.False(Physics.SphereCast(along, 0.5f, out _));
        Assert.True(Physics.RayCast(new Ray(new Vector3(5, 0, 0), Vector3.UnitX), out _));
    }

    [Fact]
    public void A_broken_mesh_is_named_in_the_log_and_harms_nobody_else()
    {
        _test.ExpectError("Vase (MeshCollider): its shape cannot be used.");
        new SceneObject("Vase").Add<MeshCollider>(vase => vase.Mesh = new Mesh { Positions = [default], Triangles = [[0, 5, 9]] });
        Box(default, Vector3.One);
        Assert.True(Physics.RayCast(Down(0, 3, 0), out _));
        _test.Frames();
    }

    [Fact]
    public void A_pose_that_is_no_pose_leaves_the_collider_where_it_was()
    {
        var box = Box(default, Vector3.One);
        Assert.True(Physics.RayCast(Down(0, 3, 0), out _));
        box.Transform.Position = new Vector3(float.NaN, 0, 0);
        // The last valid pose is kept, so the box is still met at the origin.
        Assert.True(Physics.RayCast(Down(0, 3, 0), out _));
        Assert.False(Physics.RayCast(new Ray(new Vector3(float.NaN), Vector3.UnitX), out _));
        box.Transform.Position = new Vector3(1, 0, 0);
        Assert.True(Physics.RayCast(Down(1, 3, 0), out _));
    }

    [Theory]
    [InlineData(float.NaN, 0)]
    [InlineData(float.PositiveInfinity, 0)]
    [InlineData(1, float.NaN)]
    public void A_shape_beyond_measure_hides_nobody_else(float scale, float center)
    {
        var (person, box) = (Person(new Vector3(3, 0, 3)), Box(new Vector3(6, 0, 3), Vector3.One));
        var stones = Enumerable.Range(0, 8).Select(x => Box(new Vector3(x, 0, 0), new Vector3(0.5f))).ToList();
        _test.Frames();
        person.Transform.LocalScale = box.Transform.LocalScale = new Vector3(scale);
        box.Center = new Vector3(center);
        // Eight stones were there before the shapes went bad and eight come after, which tests
        // both keeping old colliders and adding new ones.
        stones.AddRange(Enumerable.Range(8, 8).Select(x => Box(new Vector3(x, 0, 0), new Vector3(0.5f))));
        _test.Frames();
        Assert.All(stones, (stone, x) => Assert.True(Physics.RayCast(Down(x, 3, 0), out var hit) && hit.Collider == stone));

        box.Transform.LocalScale = Vector3.One;
        box.Center = default;
        Assert.True(Physics.RayCast(Down(6, 3, 3), out _));
    }

    [Fact]
    public void A_large_mesh_gives_the_same_answers_as_its_formula()
    {
        static float Height(float x, float z) => MathF.Sin(x) + MathF.Cos(z * 0.7f);
        const int side = 100;
        // Corners lie 0.1 apart, so along x a flat face strays from the sine by at most about 0.1²
        // / 8 = 0.00125, well within the 0.01 allowed below.
        var mesh = GridMesh(side, (x, z) => new Vector3(x * 0.1f, Height(x * 0.1f, z * 0.1f), z * 0.1f));
        var ground = new SceneObject("Hills").Add<MeshCollider>(collider => collider.Mesh = mesh);
        ground.Transform.SetPose(new Vector3(3, 2, 1), Rotation.FromAngles(0, 90, 0));
        var random = new Random(7);
        for (var i = 0; i < 500; i++)
        {
            // On the lines between the faces as well.
            var (x, z) = (i % 2 == 0 ? random.Next(1, side) * 0.1f : random.NextSingle() * 9.9f, random.NextSingle() * 9.9f);
            var there = ground.Transform.ToWorldPoint(new Vector3(x, Height(x, z), z));
            Assert.True(Physics.RayCast(Down(there.X, 9, there.Z), out var hit), $"Nothing at {x}, {z}.");
            Near(there, hit.Point, 0.01f);
            Near(there, ground.ClosestPoint(there), 0.01f);
            // The faces look upward, and a ray that comes from behind them meets nothing.
            Assert.False(Physics.RayCast(new Ray(there with { Y = -9 }, Vector3.UnitY), out _));
        }
    }
}
