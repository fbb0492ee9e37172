using System.Numerics;
using System.Runtime.CompilerServices;
using Kovra.Engine;

/// <summary>How the meshes of a model hung on its bones, so that the bones can be changed under a skin that stays as it is.</summary>
internal sealed class SkinBinding
{
    /// <summary>Meshes are shared by all objects of a model, and each of those comes here with its bones as the file has them.</summary>
    private static readonly ConditionalWeakTable<Mesh, Matrix4x4[]> BindPosesInFile = [];

    /// <summary>For each bone of a skin, what takes a vertex into the world.</summary>
    private readonly List<(SkinnedMeshRenderer Skin, Mesh Mesh, Matrix4x4[] ToWorld)> _skins = [];

    public SkinBinding(List<SkinnedMeshRenderer> skins)
    {
        foreach (var skin in skins)
        {
            if (skin.Mesh is not { } mesh) continue;
            _skins.Add((skin, mesh, [.. InFile(mesh).Zip(skin.Bones, (pose, bone) => pose * (bone ?? skin.Transform).ToWorld)]));
        }
    }

    /// <summary>The bind poses that the mesh came with.</summary>
    public static Matrix4x4[] InFile(Mesh mesh) => BindPosesInFile.TryGetValue(mesh, out var inFile) ? inFile : mesh.BindPoses;

    /// <summary>How far the skin reaches along a direction. Negative infinity without any vertex.</summary>
    public float ExtentAlong(Vector3 direction)
    {
        var extent = float.NegativeInfinity;
        foreach (var (_, mesh, toWorld) in _skins)
            foreach (var (place, on) in mesh.Positions.Zip(mesh.BoneWeights))
            {
                var inWorld = At(on.Bone0) * on.Weights.X + At(on.Bone1) * on.Weights.Y
                    + At(on.Bone2) * on.Weights.Z + At(on.Bone3) * on.Weights.W;
                extent = MathF.Max(extent, Vector3.Dot(inWorld, direction));

                Vector3 At(int bone) => (uint)bone < toWorld.Length ? Vector3.Transform(place, toWorld[bone]) : default;
            }
        return extent;
    }

    /// <summary>Binds the meshes to the bones as they stand now.</summary>
    /// <param name="move">What was done to the person as a whole: the skin goes along with that.</param>
    public void Rebind(Matrix4x4 move)
    {
        foreach (var (skin, mesh, toWorld) in _skins)
        {
            if (!BindPosesInFile.TryAdd(mesh, mesh.BindPoses)) continue;
            Matrix4x4[] bindPoses = [.. mesh.BindPoses];
            for (var i = 0; i < toWorld.Length; i++)
                if (skin.Bones[i] is { } bone && Matrix4x4.Invert(bone.ToWorld, out var toBone)) bindPoses[i] = toWorld[i] * move * toBone;
            mesh.BindPoses = bindPoses;
            mesh.MarkChanged();
        }
    }
}
