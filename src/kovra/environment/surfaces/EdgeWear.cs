using System.Numerics;
using Kovra.Engine;

/// <summary>
/// Finds the sharp edges of a mesh. Edges go by the numbers of their vertices: a crease whose sides have vertices of their
/// own counts as two open edges, which are worn as well.
/// </summary>
internal sealed class EdgeWear
{
    private const float SameDirection = 0.999f, SmallestFace = 0.000001f;

    /// <summary>A downloaded room may ask for any number.</summary>
    private const int MostSteps = 100;

    private readonly int _vertices;
    private readonly Dictionary<ulong, List<Vector3>> _normals = [];

    /// <summary>Those of faces without a normal, too. One list for all: a hundred thousand edges may meet in one vertex.</summary>
    private readonly HashSet<ulong> _edges = [];

    public EdgeWear(Mesh mesh)
    {
        _vertices = mesh.Positions.Length;
        foreach (var part in mesh.Triangles)
            for (var i = 0; i + 2 < part.Length; i += 3) Add(mesh.Positions, part[i], part[i + 1], part[i + 2]);
    }

    /// <summary>The smaller number above, the larger one below.</summary>
    public static ulong EdgeKey(int one, int other) => (ulong)(uint)Math.Min(one, other) << 32 | (uint)Math.Max(one, other);

    public float[] Measure(float sharpDegrees, int spreadSteps, float spreadStrength)
    {
        var masks = new float[_vertices];
        var threshold = MathF.Cos(sharpDegrees * Rotation.ToRadians);
        foreach (var (edge, normals) in _normals)
        {
            if (!IsSharp(normals, threshold)) continue;
            var (one, other) = EndsOf(edge);
            masks[one] = masks[other] = 1;
        }
        spreadStrength = Math.Clamp(spreadStrength, 0, 1);
        for (var step = 0; step < Math.Min(spreadSteps, MostSteps); step++) Spread(masks, spreadStrength);
        return masks;
    }

    private static (int, int) EndsOf(ulong edge) => ((int)(edge >> 32), (int)(uint)edge);

    /// <summary>Each vertex takes a share of the most worn one around it, as that was before.</summary>
    private void Spread(float[] masks, float share)
    {
        var most = masks.ToArray();
        foreach (var edge in _edges)
        {
            var (one, other) = EndsOf(edge);
            most[one] = MathF.Max(most[one], masks[other]);
            most[other] = MathF.Max(most[other], masks[one]);
        }
        for (var i = 0; i < masks.Length; i++) masks[i] += (most[i] - masks[i]) * share;
    }

    private void Add(Vector3[] positions, int a, int b, int c)
    {
        _edges.Add(EdgeKey(a, b));
        _edges.Add(EdgeKey(b, c));
        _edges.Add(EdgeKey(c, a));
        var normal = Vector3.Cross(positions[b] - positions[a], positions[c] - positions[a]);
        if (normal.Length() < SmallestFace) return;
        normal = Vector3.Normalize(normal);
        Register(a, b, normal);
        Register(b, c, normal);
        Register(c, a, normal);
    }

    private void Register(int one, int other, Vector3 normal)
    {
        var key = EdgeKey(one, other);
        if (!_normals.TryGetValue(key, out var known)) _normals[key] = known = new(2);
        if (!known.Exists(earlier => Vector3.Dot(earlier, normal) > SameDirection)) known.Add(normal);
    }

    private static bool IsSharp(List<Vector3> normals, float threshold)
    {
        if (normals.Count < 2) return true;
        for (var i = 0; i < normals.Count; i++)
            for (var j = i + 1; j < normals.Count; j++)
                if (Vector3.Dot(normals[i], normals[j]) < threshold) return true;
        return false;
    }
}
