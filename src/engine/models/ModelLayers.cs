using System.Numerics;
using System.Runtime.InteropServices;

namespace Kovra.Engine;

/// <summary>
/// Refuses models with too many surfaces behind one another. Without a graphics card, drawing takes longer with each of them, and a
/// small file can hold thousands. Space is divided into cubes, and the triangles in a cube may have so many times the area of its
/// side. Three sizes of cube are used, chosen by the triangle: the size of the whole model says nothing, as a speck far away changes it.
/// </summary>
internal sealed class ModelLayers
{
    /// <summary>Hair and trees reach 200, the densest bush 370, a book with all its 250 leaves 500.</summary>
    private const int Most = 600;

    private readonly Dictionary<(int Size, Vector3 Cube), float> _layers = [];

    /// <param name="toModel">For each bone; for a mesh without bones a single one.</param>
    public void Add(Mesh mesh, Matrix4x4[] toModel)
    {
        foreach (var part in mesh.Triangles)
            for (var i = 0; i < part.Length; i += 3) Add(PlaceOf(part[i]), PlaceOf(part[i + 1]), PlaceOf(part[i + 2]));

        Vector3 PlaceOf(int vertex)
        {
            if (mesh.BoneWeights.Length == 0) return Vector3.Transform(mesh.Positions[vertex], toModel[0]);
            var (bone0, bone1, bone2, bone3, weights) = mesh.BoneWeights[vertex];
            var matrix = toModel[bone0] * weights.X + toModel[bone1] * weights.Y + toModel[bone2] * weights.Z + toModel[bone3] * weights.W;
            return Vector3.Transform(mesh.Positions[vertex], matrix);
        }
    }

    private void Add(Vector3 a, Vector3 b, Vector3 c)
    {
        var longest = MathF.Max(Vector3.Distance(a, b), MathF.Max(Vector3.Distance(b, c), Vector3.Distance(c, a)));
        if (longest is not (> 0 and < float.PositiveInfinity)) return;
        var area = Vector3.Cross(b - a, c - a).Length() / 2;
        var smallest = MathF.ILogB(longest) - 1;
        for (var size = smallest; size <= smallest + 4; size += 2)
        {
            var side = MathF.ScaleB(1, size);
            var cube = Vector3.Round((a + b + c) / (3 * side));
            ref var layers = ref CollectionsMarshal.GetValueRefOrAddDefault(_layers, (size, cube), out _);
            layers += MathF.Min(area / (side * side), 1);
            if (layers > Most) throw ModelBudget.TooMany(Most, "surfaces behind one another");
        }
    }
}
