using System.Numerics;
using System.Runtime.InteropServices;

namespace Kovra.Engine;

/// <summary>Fewer triangles for the same shape. They use the vertices that exist, so that bones and blend shapes still fit.</summary>
internal readonly record struct SimplerShape(int[] Triangles, float Error);

/// <summary>
/// Makes a mesh's LODs by edge collapse: draws one corner after another onto a neighbour, those first that change the
/// outline least. A corner may consist of several vertices where the texture or the shading has a seam; seams and open
/// edges stay where they are.
/// </summary>
internal sealed class MeshSimplifier
{
    /// <summary>A triangle may turn so far (as a cosine) when one of its corners moves.</summary>
    private const float MostTurn = 0.5f;
    private const float EdgeWeight = 4;

    /// <summary>The ways out of triangles on one side of an edge add up to at least this share of their number.</summary>
    private const float SameSide = 0.99f;

    /// <summary>How much a wrongly shaded area counts against a wrong outline.</summary>
    private const float ShadingWeight = 0.02f;

    /// <summary>A joint that is spanned by one edge cuts its corner by about this share of the edge when it bends.</summary>
    private const float JointCut = 0.2f;

    private readonly Vector3[] _positions, _normals;
    private readonly BoneWeights[] _bones;
    private readonly int[] _corner;
    private readonly Quadric[] _quadrics;
    private readonly int[] _triangles;
    private readonly bool[] _isOpen;
    private readonly HashSet<(int, int)> _openEdges = [];
    private int _count;

    private MeshSimplifier(Vector3[] positions, Vector3[] normals, BoneWeights[] bones, int[] triangles)
    {
        _positions = positions;
        _normals = normals;
        _triangles = (int[])triangles.Clone();
        _count = triangles.Length;
        _bones = bones;
        _corner = FindCorners(positions);
        _quadrics = new Quadric[positions.Length];
        _isOpen = new bool[positions.Length];
        AddPlanes();
        AddOpenEdges();
    }

    /// <summary>
    /// Each shape has about half the triangles of the one before; the last ones are those that still tell something.
    /// The error is how far, in the units of the mesh, the outline may be off.
    /// </summary>
    public static List<SimplerShape> Simplify(Vector3[] positions, Vector3[] normals, int[] triangles,
        BoneWeights[]? bones = null, int fewest = 60)
    {
        var shapes = new List<SimplerShape>();
        var simplifier = new MeshSimplifier(positions, normals, bones ?? [], triangles);
        var error = 0f;
        for (var target = triangles.Length / 3 / 2; target >= fewest; target /= 2)
        {
            error = MathF.Max(error, simplifier.ReduceTo(target * 3));
            var last = shapes.Count > 0 ? shapes[^1].Triangles.Length : triangles.Length;
            // Nearly as many triangles as before would not be worth their memory.
            if (simplifier._count > last * 0.8f) break;
            shapes.Add(new SimplerShape(simplifier._triangles[..simplifier._count], error));
        }
        return shapes;
    }

    /// <summary>For each vertex, the first one at the same place. A millionth of the size makes no difference.</summary>
    private static int[] FindCorners(Vector3[] positions)
    {
        var size = positions.Max(position => Vector3.Distance(position, positions[0]));
        var fineness = 1e6f / MathF.Max(size, 1e-6f);
        var first = new Dictionary<Vector3, int>(positions.Length);
        var corners = new int[positions.Length];
        for (var i = 0; i < positions.Length; i++)
        {
            var place = Vector3.Round((positions[i] - positions[0]) * fineness);
            corners[i] = first.TryGetValue(place, out var known) ? known : first[place] = i;
        }
        return corners;
    }

    private void AddPlanes()
    {
        for (var i = 0; i < _count; i += 3)
        {
            var (a, b, c) = (_positions[_triangles[i]], _positions[_triangles[i + 1]], _positions[_triangles[i + 2]]);
            var normal = Vector3.Cross(b - a, c - a);
            var area = normal.Length();
            if (area < 1e-12f) continue;
            var plane = Quadric.FromPlane(normal / area, a, area);
            for (var k = 0; k < 3; k++) _quadrics[_corner[_triangles[i + k]]] += plane;
        }
    }

    /// <summary>
    /// Where the surface ends, all triangles at an edge lie on one side of it: there is one, or two that are the front and the
    /// back of a sheet. Such an edge is held by a plane that stands upright on it.
    /// </summary>
    private void AddOpenEdges()
    {
        var sides = new Dictionary<(int, int), (Vector3 Sum, int Count)>();
        ForEachEdge((from, to, triangle) =>
        {
            ref var side = ref CollectionsMarshal.GetValueRefOrAddDefault(sides, Sorted(from, to), out _);
            side = (side.Sum + WayOut(from, to, triangle), side.Count + 1);
        });
        ForEachEdge((from, to, triangle) =>
        {
            var (sum, count) = sides[Sorted(from, to)];
            if (count > 1 && sum.Length() < count * SameSide) return;
            _openEdges.Add(Sorted(from, to));
            _isOpen[from] = _isOpen[to] = true;
            var length = Vector3.DistanceSquared(_positions[from], _positions[to]);
            var plane = Quadric.FromPlane(WayOut(from, to, triangle), _positions[from], length * EdgeWeight);
            _quadrics[from] += plane;
            _quadrics[to] += plane;
        });
    }

    /// <summary>From the triangle over its edge.</summary>
    private Vector3 WayOut(int from, int to, int triangle)
    {
        var (a, b, c) = (_positions[_triangles[triangle]], _positions[_triangles[triangle + 1]], _positions[_triangles[triangle + 2]]);
        var way = Vector3.Cross(_positions[to] - _positions[from], Vector3.Cross(b - a, c - a));
        return way.Length() is > 0 and var length ? way / length : default;
    }

    private void ForEachEdge(Action<int, int, int> visit)
    {
        for (var i = 0; i < _count; i += 3)
            for (var k = 0; k < 3; k++) visit(_corner[_triangles[i + k]], _corner[_triangles[i + (k + 1) % 3]], i);
    }

    /// <summary>Answers with the largest error that it took.</summary>
    private float ReduceTo(int target)
    {
        var error = 0f;
        while (_count > target)
        {
            var before = _count;
            error = MathF.Max(error, Pass(target));
            if (_count > before * 0.98f) break;
        }
        return error;
    }

    /// <summary>Moves as many corners as can move without touching each other's triangles.</summary>
    private float Pass(int target)
    {
        var around = new Neighbourhood(_triangles, _count, _corner);
        var moves = FindMoves(around);
        moves.Sort(static (one, other) => one.Cost.CompareTo(other.Cost));

        var partners = new int[_positions.Length];
        for (var i = 0; i < partners.Length; i++) partners[i] = i;
        var touched = new bool[_positions.Length];
        var (error, gone) = (0f, 0);
        // Dear moves wait: in the next pass there may be cheaper ones, whose neighbours have moved in this one.
        var dearest = moves.Count > 0 ? moves[Math.Min((_count - target) / 6, moves.Count - 1)].Cost * 1.5f + 1e-12f : 0;
        foreach (var (from, to, cost) in moves)
        {
            if (_count - gone * 3 <= target || cost > dearest) break;
            if (touched[from] || touched[to] || !CanMove(around, from, to, partners)) continue;
            foreach (var triangle in around.Of(from))
                for (var k = 0; k < 3; k++) touched[_corner[_triangles[triangle + k]]] = true;
            _quadrics[to] += _quadrics[from];
            error = MathF.Max(error, cost);
            gone += 2;
        }

        var kept = 0;
        for (var i = 0; i < _count; i += 3)
        {
            var (a, b, c) = (partners[_triangles[i]], partners[_triangles[i + 1]], partners[_triangles[i + 2]]);
            if (_corner[a] == _corner[b] || _corner[b] == _corner[c] || _corner[c] == _corner[a]) continue;
            (_triangles[kept], _triangles[kept + 1], _triangles[kept + 2]) = (a, b, c);
            kept += 3;
        }
        _count = kept;
        return MathF.Sqrt(error);
    }

    /// <summary>The cheapest neighbour for each corner.</summary>
    private List<(int From, int To, float Cost)> FindMoves(Neighbourhood around)
    {
        var moves = new List<(int, int, float)>();
        for (var from = 0; from < _positions.Length; from++)
        {
            if (_corner[from] != from) continue;
            var (best, lowest) = (-1, float.MaxValue);
            var area = 0f;
            foreach (var triangle in around.Of(from)) area += AreaOf(triangle);
            foreach (var triangle in around.Of(from))
                for (var k = 0; k < 3; k++)
                {
                    var vertex = _triangles[triangle + k];
                    var to = _corner[vertex];
                    if (to == from || _isOpen[from] && !_openEdges.Contains(Sorted(from, to))) continue;
                    var cost = (_quadrics[from] + _quadrics[to]).ErrorAt(_positions[to]) + ShadingError(triangle, from, vertex) * area
                        + BendingError(from, to);
                    if (cost < lowest) (best, lowest) = (to, cost);
                }
            if (best >= 0) moves.Add((from, best, lowest));
        }
        return moves;
    }

    private float AreaOf(int triangle)
    {
        var (a, b, c) = (_positions[_triangles[triangle]], _positions[_triangles[triangle + 1]], _positions[_triangles[triangle + 2]]);
        return Vector3.Cross(b - a, c - a).Length() / 2;
    }

    /// <summary>The faces that stay would be shaded by the other vertex's normal.</summary>
    private float ShadingError(int triangle, int from, int vertex)
    {
        if (_normals.Length == 0) return 0;
        var own = triangle;
        while (_corner[_triangles[own]] != from) own++;
        return Vector3.DistanceSquared(_normals[_triangles[own]], _normals[vertex]) * ShadingWeight;
    }

    /// <summary>A straight sleeve needs no corners at its elbow, until the arm is bent.</summary>
    private float BendingError(int from, int to)
    {
        if (_bones.Length == 0) return 0;
        var cut = (1 - _bones[from].SharedWith(_bones[to])) * JointCut;
        return cut * cut * Vector3.DistanceSquared(_positions[from], _positions[to]);
    }

    /// <summary>
    /// Every vertex at the corner needs a partner at the other one that it shares a triangle with, or a seam would tear.
    /// If all have one and no triangle turns over, the partners are noted.
    /// </summary>
    private bool CanMove(Neighbourhood around, int from, int to, int[] partners)
    {
        Span<(int Vertex, int Partner)> pairs = stackalloc (int, int)[16];
        var count = 0;
        foreach (var triangle in around.Of(from))
        {
            var (own, other) = (-1, -1);
            for (var k = 0; k < 3; k++)
            {
                var vertex = _triangles[triangle + k];
                if (_corner[vertex] == from) own = vertex;
                else if (_corner[vertex] == to) other = vertex;
            }
            var known = 0;
            while (known < count && pairs[known].Vertex != own) known++;
            if (known == pairs.Length) return false;
            if (known == count) pairs[count++] = (own, other);
            else if (pairs[known].Partner < 0) pairs[known].Partner = other;
            if (other < 0 && Turns(triangle, from, to)) return false;
        }
        for (var i = 0; i < count; i++)
            if (pairs[i].Partner < 0) return false;
        for (var i = 0; i < count; i++) partners[pairs[i].Vertex] = pairs[i].Partner;
        return true;
    }

    private bool Turns(int triangle, int from, int to)
    {
        Span<Vector3> before = stackalloc Vector3[3], after = stackalloc Vector3[3];
        for (var k = 0; k < 3; k++)
        {
            var vertex = _triangles[triangle + k];
            before[k] = _positions[vertex];
            after[k] = _positions[_corner[vertex] == from ? to : vertex];
        }
        var (was, will) =
            (Vector3.Cross(before[1] - before[0], before[2] - before[0]), Vector3.Cross(after[1] - after[0], after[2] - after[0]));
        return Vector3.Dot(was, will) < MostTurn * was.Length() * will.Length();
    }

    private static (int, int) Sorted(int one, int other) => one < other ? (one, other) : (other, one);

    /// <summary>The triangles at each corner.</summary>
    private sealed class Neighbourhood
    {
        private readonly int[] _starts, _triangles;

        public Neighbourhood(int[] triangles, int count, int[] corner)
        {
            _starts = new int[corner.Length + 1];
            for (var i = 0; i < count; i++) _starts[corner[triangles[i]] + 1]++;
            for (var i = 0; i < corner.Length; i++) _starts[i + 1] += _starts[i];
            _triangles = new int[count];
            var next = (int[])_starts.Clone();
            for (var i = 0; i < count; i++) _triangles[next[corner[triangles[i]]]++] = i / 3 * 3;
        }

        public ReadOnlySpan<int> Of(int corner) => _triangles.AsSpan(_starts[corner].._starts[corner + 1]);
    }
}
