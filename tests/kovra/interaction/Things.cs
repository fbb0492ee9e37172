using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Interaction;

/// <summary>Things from the shipped templates, for a test's scene.</summary>
internal static class Things
{
    /// <summary>Straight before the eyes of whoever enters, on top of the pillar.</summary>
    public static readonly Vector3 Start = new(0, 1.6f, 2);

    /// <summary>A box of 20 cm on a thin pillar.</summary>
    public static SceneObject AddBox(string template = "Grabbable", string name = "Box", float x = 0)
    {
        var pillar = new SceneObject("Pillar").Add<BoxCollider>(collider => collider.Size = new Vector3(0.2f, 1.5f, 0.2f));
        pillar.Transform.Position = Start with { X = x, Y = 0.75f };
        var box = Add(template, name, Start with { X = x });
        box.Add<BoxCollider>(collider => collider.Size = new Vector3(0.2f));
        box.Add<MeshRenderer>(renderer => renderer.Mesh = SimpleMesh.Box(0.2f));
        // A desktop then holds it where it stood.
        box.Find<NetworkGrabbableObject>()!.initialGrabDistance = Start.Z;
        return box;
    }

    public static SceneObject Add(string template, string name, Vector3 position)
    {
        var thing = Resources.Shipped.Load<Template>(template)!.Instantiate(position, Quaternion.Identity);
        thing.Name = name;
        return thing;
    }

    public static void AddWall(Vector3 place, Vector3 size) =>
        new SceneObject("Wall").Add<BoxCollider>(wall => wall.Size = size).Transform.Position = place;

    /// <summary>This peer's copy of the box.</summary>
    public static Transform Box(this RoomPeer peer, string name = "Box") => peer.Find<SharedBody>(name).Transform;

    public static void AssertSameForAll(RoomPeer first, params RoomPeer[] others)
    {
        var expected = first.Box();
        foreach (var seen in others.Select(peer => peer.Box()))
        {
            Near.Equal(expected.Position, seen.Position, 0.01f);
            Near.Equal(expected.LocalScale, seen.LocalScale, 0.001f);
            Assert.InRange(Rotation.Angle(expected.WorldRotation, seen.WorldRotation), 0, 1);
        }
    }
}
