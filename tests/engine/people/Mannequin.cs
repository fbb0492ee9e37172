/*
 * Builds a simple skinned person and a walking clip for tests that need a body with bones. The
 * table of limbs drives both the bone hierarchy and the mesh, so a limb's index is also the index
 * of its bone and of its bind pose. Walk addresses the same bones by path, so renaming or moving
 * one in the table breaks its tracks.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.People;

/// <summary>A plain person of round limbs, 1.7 m tall, that looks along z. Its joints bend softly.</summary>
internal static class Mannequin
{
    /// <summary>
    /// Places are measured from the ground between the feet, not from the parent. A parent must
    /// stand before its children, because Make looks for it among the bones already made and
    /// otherwise falls back to the armature.
    /// </summary>
    private static readonly (string Bone, string Parent, Vector3 From, Vector3 To, float Radius)[] Limbs =
    [
        ("Hips", "", new(0, 0.92f, 0), new(0, 1.08f, 0), 0.13f),
        ("Spine", "Hips", new(0, 1.1f, 0), new(0, 1.34f, 0), 0.14f),
        ("Head", "Spine", new(0, 1.5f, 0), new(0, 1.6f, 0), 0.1f),
        ("LeftArm", "Spine", new(-0.2f, 1.38f, 0), new(-0.24f, 1.1f, 0), 0.05f),
        ("LeftForeArm", "LeftArm", new(-0.24f, 1.1f, 0), new(-0.26f, 0.82f, 0), 0.04f),
        ("RightArm", "Spine", new(0.2f, 1.38f, 0), new(0.24f, 1.1f, 0), 0.05f),
        ("RightForeArm", "RightArm", new(0.24f, 1.1f, 0), new(0.26f, 0.82f, 0), 0.04f),
        ("LeftUpLeg", "Hips", new(-0.09f, 0.9f, 0), new(-0.1f, 0.5f, 0), 0.08f),
        ("LeftLeg", "LeftUpLeg", new(-0.1f, 0.5f, 0), new(-0.1f, 0.08f, 0), 0.06f),
        ("RightUpLeg", "Hips", new(0.09f, 0.9f, 0), new(0.1f, 0.5f, 0), 0.08f),
        ("RightLeg", "RightUpLeg", new(0.1f, 0.5f, 0), new(0.1f, 0.08f, 0), 0.06f),
    ];

    public static SceneObject Make()
    {
        var person = new SceneObject("Person");
        var armature = new SceneObject("Armature", person.Transform).Transform;
        var bones = new List<Transform>();
        foreach (var (name, parent, from, _, _) in Limbs)
        {
            var bone = new SceneObject(name, bones.Find(bone => bone.Name == parent) ?? armature).Transform;
            // This is a place in the world: Head goes to 1.5 m, though its parent Spine is already
            // at 1.1 m.
            bone.Position = from;
            bones.Add(bone);
        }
        var body = new SceneObject("Body", person.Transform).Add<SkinnedMeshRenderer>();
        (body.Mesh, body.Bones, body.RootBone) = (MakeMesh(), [.. bones], bones[0]);
        body.SharedMaterials = [new Material(Shaders.Standard) { Name = "Skin" }.SetColor(Material.MainColor, Color.Parse("#37D3BE"))];
        return person;
    }

    /// <summary>One step with each foot.</summary>
    public static AnimationClip Walk()
    {
        // Needs five angles, one for each key time. The first equals the last, so the clip can
        // loop without a jump.
        static AnimationTrack Swing(string bone, params float[] degrees) => new(
            "Armature/Hips/" + bone, Moves.Rotation, [0, 0.25f, 0.5f, 0.75f, 1],
            [.. degrees.Select(angle => Rotation.FromAngles(angle, 0, 0).AsVector4())]);
        return new AnimationClip("Walk",
            Swing("LeftUpLeg", -30, 0, 25, 0, -30), Swing("LeftUpLeg/LeftLeg", 5, 5, 30, 50, 5),
            Swing("RightUpLeg", 25, 0, -30, 0, 25), Swing("RightUpLeg/RightLeg", 30, 50, 5, 5, 30),
            Swing("Spine/LeftArm", 30, 0, -30, 0, 30), Swing("Spine/RightArm", -30, 0, 30, 0, -30),
            Swing("Spine/LeftArm/LeftForeArm", -10, -25, -40, -25, -10), Swing("Spine/RightArm/RightForeArm", -40, -25, -10, -25, -40));
    }

    private static Mesh MakeMesh()
    {
        var positions = new List<Vector3>();
        var weights = new List<BoneWeights>();
        var triangles = new List<int>();
        for (var i = 0; i < Limbs.Length; i++)
        {
            var (_, parent, from, to, radius) = Limbs[i];
            // Hips has no parent, so the search gives -1, which is raised to 0, the index of Hips
            // itself.
            var above = Math.Max(0, Array.FindIndex(Limbs, limb => limb.Bone == parent));
            var ball = SimpleMesh.Sphere(radius, 16);
            // Must come before the ball's vertices are added, as the count so far is the index of
            // its first vertex.
            triangles.AddRange(ball.Triangles[0].Select(corner => corner + positions.Count));
            foreach (var place in ball.Positions)
            {
                // A ball pulled long from one end of the limb to the other; its upper end belongs half to the limb above.
                var isNearEnd = Vector3.Dot(place, to - from) < 0;
                positions.Add(place + (isNearEnd ? from : to));
                weights.Add(new BoneWeights(i, above, 0, 0, isNearEnd && i > 0 ? new Vector4(0.5f, 0.5f, 0, 0) : Vector4.UnitX));
            }
        }
        var mesh = new Mesh { Name = "Body", Positions = [.. positions], BoneWeights = [.. weights], Triangles = [[.. triangles]] };
        // Bones start unrotated, so moving back by From is the whole inverse of a bone's first
        // pose.
        mesh.BindPoses = [.. Limbs.Select(limb => Matrix4x4.CreateTranslation(-limb.From))];
        mesh.RecalculateNormals();
        mesh.RecalculateBounds();
        return mesh;
    }
}
