using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// In FBX each mesh is bound to its bones from where it stands. The importer writes one skin for all of them, with each bone
/// as the first mesh that hangs on it has it; a hat with an origin of its own would end up on the floor.
/// </summary>
internal static class SharedSkin
{
    /// <param name="shown">In the order of the meshes in the file.</param>
    public static void Rebind(IEnumerable<(ObjectPlan Plan, Mesh Mesh)> shown)
    {
        var toFirstMesh = new Dictionary<int, Matrix4x4>();
        foreach (var (plan, mesh) in shown.Where(entry => entry.Mesh.BindPoses.Length > 0).DistinctBy(entry => entry.Mesh))
        {
            var toModel = plan.ToTop;
            if (!Matrix4x4.Invert(toModel, out var toMesh)) continue;
            foreach (var bone in BonesOf(mesh))
                if (!toFirstMesh.TryAdd(bone, toMesh)) mesh.BindPoses[bone] = toModel * toFirstMesh[bone] * mesh.BindPoses[bone];
        }
    }

    private static HashSet<int> BonesOf(Mesh mesh)
    {
        var bones = new HashSet<int>();
        foreach (var (bone0, bone1, bone2, bone3, weights) in mesh.BoneWeights)
        {
            ReadOnlySpan<int> four = [bone0, bone1, bone2, bone3];
            for (var i = 0; i < four.Length; i++)
                if (weights[i] > 0) bones.Add(four[i]);
        }
        return bones;
    }
}
