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
    private readonly List<int>[] _neighbours;

    public EdgeWear(Mesh mesh)
    {
        _vertices = mesh.Positions.Length;
        _neighbours = new List<int>[_vertices];
        for (var i = 0; i < _vertices; i++) _neighbours[i] = [];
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
            if (IsSharp(normals, threshold)) masks[(int)(edge >> 32)] = masks[(int)(uint)edge] = 1;

        spreadStrength = Math.Clamp(spreadStrength, 0, 1);
        for (var step = 0; step < Math.Min(spreadSteps, MostSteps); step++)
        {
            var next = new float[_vertices];
            for (var i = 0; i < _vertices; i++)
            {
                var most = masks[i];
                foreach (var neighbour in _neighbours[i]) most = MathF.Max(most, masks[neighbour]);
                next[i] = masks[i] + (most - masks[i]) * spreadStrength;
            }
            masks = next;
        }
        return masks;
    }

    private void Add(Vector3[] positions, int a, int b, int c)
    {
        Link(a, b);
        Link(b, c);
        Link(c, a);
        var normal = Vector3.Cross(positions[b] - positions[a], positions[c] - positions[a]);
        if (normal.Length() < SmallestFace) return;
        normal = Vector3.Normalize(normal);
        Register(a, b, normal);
        Register(b, c, normal);
        Register(c, a, normal);
    }

    private void Link(int one, int other)
    {
        if (!_neighbours[one].Contains(other)) _neighbours[one].Add(other);
        if (!_neighbours[other].Contains(one)) _neighbours[other].Add(one);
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
