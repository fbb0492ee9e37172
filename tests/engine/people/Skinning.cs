/*
 * Works out on the CPU where a skinned vertex stands, so that tests can compare it with a place
 * known beforehand. Blend shapes, weighted in percent, move the vertex before the bones do.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

internal static class Skinning
{
    public static Vector3[] Places(this SkinnedMeshRenderer renderer) =>
        [.. Enumerable.Range(0, renderer.Mesh!.Positions.Length).Select(renderer.PlaceOf)];

    /// <summary>Where bones and blend shapes hold a vertex of the mesh, in the world.</summary>
    public static Vector3 PlaceOf(this SkinnedMeshRenderer renderer, int vertex)
    {
        var mesh = renderer.Mesh!;
        var place = mesh.Positions[vertex];
        for (var shape = 0; shape < mesh.BlendShapes.Length; shape++)
            place += mesh.BlendShapes[shape].PositionOffsets[vertex] * renderer.GetWeight(shape) / 100;
        var (b0, b1, b2, b3, weights) = mesh.BoneWeights[vertex];
        return At(b0) * weights.X + At(b1) * weights.Y + At(b2) * weights.Z + At(b3) * weights.W;

        // Goes from mesh to bone space, then to the world. Bones of zero weight are computed too,
        // so their slots must be filled.
        Vector3 At(int bone) => Vector3.Transform(place, mesh.BindPoses[bone] * renderer.Bones[bone]!.ToWorld);
    }
}
