using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Collisions;

/// <summary>Short ways to put something solid into the current world.</summary>
internal static class Things
{
    public static BoxCollider Box(Vector3 center, Vector3 size, Vector3 angles = default, bool trigger = false)
    {
        var thing = new SceneObject("Box");
        thing.Transform.SetPose(center, Rotation.FromAngles(angles));
        return thing.Add<BoxCollider>(box => (box.Size, box.IsTrigger) = (size, trigger));
    }

    /// <summary>Its top lies at height 0.</summary>
    public static BoxCollider Floor() => Box(new Vector3(0, -0.5f, 0), new Vector3(40, 1, 40));

    /// <summary>Stands with its soles at the point.</summary>
    public static CharacterController Person(Vector3 feet, float radius = 0.4f)
    {
        var thing = new SceneObject("Person");
        thing.Transform.Position = feet;
        return thing.Add<CharacterController>(person => (person.Center, person.Height, person.Radius) = (Vector3.UnitY, 2, radius));
    }

    public static RigidBody Falling(Collider collider) => collider.SceneObject.Add<RigidBody>();

    /// <summary>A closed box of faces that look outward, or inward as the walls of a room do.</summary>
    public static Mesh BoxMesh(Vector3 size, bool inward = false)
    {
        var mesh = new Mesh
        {
            Positions =
                [.. Enumerable.Range(0, 8).Select(i => size * new Vector3((i & 1) - 0.5f, (i >> 1 & 1) - 0.5f, (i >> 2 & 1) - 0.5f))],
            Triangles = [[0, 4, 6, 0, 6, 2, 1, 3, 7, 1, 7, 5, 0, 1, 5, 0, 5, 4, 2, 6, 7, 2, 7, 3, 0, 2, 3, 0, 3, 1, 4, 5, 7, 4, 7, 6]],
        };
        if (inward) Array.Reverse(mesh.Triangles[0]);
        return mesh;
    }

    /// <summary>Ground of so many squares to a side, with each corner where the formula puts it.</summary>
    public static Mesh GridMesh(int side, Func<int, int, Vector3> corner) => new()
    {
        Positions = [.. from z in Enumerable.Range(0, side + 1) from x in Enumerable.Range(0, side + 1) select corner(x, z)],
        Triangles = [[.. from z in Enumerable.Range(0, side) from x in Enumerable.Range(0, side) let a = z * (side + 1) + x
            from i in (int[])[a, a + side + 1, a + 1, a + 1, a + side + 1, a + side + 2] select i]],
    };

    public static void Near(Vector3 expected, Vector3 actual, float within = 0.01f) =>
        Assert.True(Vector3.Distance(expected, actual) <= within, $"Expected {expected}, but it was {actual}.");
}
