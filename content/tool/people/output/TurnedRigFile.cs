using System.Numerics;
using Kovra.Engine;

namespace Kovra.ContentTool.People;

/// <summary>
/// Saves a person as other tools rig theirs: in a T pose, y along every bone, a prefix before each name, and no bones inside
/// the palms. The person is also smaller than ours and has shorter legs.
/// </summary>
internal static class TurnedRigFile
{
    private const string Prefix = "rig:";
    private const float Size = 0.9f, LegLength = 0.85f;

    private static readonly Bone[] Kept = [.. Skeleton.Bones.Where(bone => !bone.Name.EndsWith('0') && !bone.Name.EndsWith("Palm"))];

    public static byte[] Write(IEnumerable<Part> parts) => PersonFile.Write(parts.Select(part => (part, Rebound(part.ToMesh()))), AddBones);

    private static Mesh Rebound(Mesh mesh)
    {
        mesh.BindPoses = [.. Kept.Select(bone => bone.FromPerson * Stretch(bone) * Carrying(bone) * Inverse(Turned(bone)))];
        for (var i = 0; i < mesh.BindPoses.Length; i++) mesh.BindPoses[i].M44 = 1;
        mesh.BoneWeights = Array.ConvertAll(mesh.BoneWeights, on =>
            new BoneWeights(IndexOf(on.Bone0), IndexOf(on.Bone1), IndexOf(on.Bone2), IndexOf(on.Bone3), on.Weights));
        return mesh;

        static int IndexOf(int bone) => Array.IndexOf(Kept, Skeleton.Bones[bone]);
    }

    private static Transform[] AddBones(Transform holder)
    {
        var made = new Dictionary<Bone, Transform>();
        foreach (var bone in Kept)
        {
            var parent = bone.Parent == null ? holder : made.GetValueOrDefault(bone.Parent) ?? made[bone.Parent.Parent!];
            var pose = Turned(bone);
            made[bone] = new SceneObject(Prefix + bone.Name, parent).Transform;
            made[bone].SetPose(pose.Translation, Quaternion.CreateFromRotationMatrix(pose));
        }
        return [.. Kept.Select(bone => made[bone])];
    }

    /// <summary>The bone of the file. Its roll is none that we use: z looks as far ahead and up as it can.</summary>
    private static Matrix4x4 Turned(Bone bone)
    {
        var joint = Carrying(bone).Translation;
        var next = Skeleton.Bones.FirstOrDefault(child => child.Parent == bone);
        var along = next != null ? Carrying(next).Translation - joint : joint - Carrying(bone.Parent).Translation;
        var turn = Rotation.Looking(new Vector3(0, 0.5f, 1).Across(along), along);
        return Matrix4x4.CreateFromQuaternion(turn) * Matrix4x4.CreateTranslation(joint);
    }

    /// <summary>Our bone in the T pose of the odd person.</summary>
    private static Matrix4x4 Carrying(Bone? bone)
    {
        if (bone == null) return Matrix4x4.CreateScale(Size);
        var lostHeight = (1 - LegLength) * (Skeleton.Find("LeftUpLeg").Joint - Skeleton.Find("LeftFoot").Joint).Y;
        var place = bone.Parent == null ? bone.Place - Vector3.UnitY * lostHeight : Vector3.Transform(bone.Place, Stretch(bone.Parent));
        var turn = bone.Name is "LeftArm" or "RightArm" ? Rotation.FromAngles(-Skeleton.ShoulderSlope, 0, 0) : bone.Turn;
        return Matrix4x4.CreateFromQuaternion(turn) * Matrix4x4.CreateTranslation(place) * Carrying(bone.Parent);
    }

    private static Matrix4x4 Stretch(Bone bone) => Matrix4x4.CreateScale(1, bone.Name.EndsWith("Leg") ? LegLength : 1, 1);

    private static Matrix4x4 Inverse(Matrix4x4 matrix) => Matrix4x4.Invert(matrix, out var inverse) ? inverse : default;
}
