/*
 * Answers which faces of a stretched mesh lie near a box, on a ray or closest to a point. The
 * constructor copies the usable faces, and Build then splits them recursively, reordering them in
 * place so that each leaf covers one unbroken run. Look-ups walk the nodes from the root at index
 * 0 with a small stack of their own, and skip boxes that cannot improve the answer. Face numbers
 * they hand out are only good for this tree's indexer, not for the mesh. After construction only
 * the hull is added, on first use.
 */
using System.Numerics;
using System.Runtime.CompilerServices;
using Jitter2.Collision.Shapes;
using Jitter2.LinearMath;

namespace Kovra.Engine;

/// <summary>A BVH: the faces of a mesh, sorted into nested boxes so that a look-up touches only the few that matter.</summary>
internal sealed class TriangleTree
{
    /// <summary>
    /// A walk leaves one sibling waiting per level, so the depth of the tree sets the room its
    /// stack needs, and DeepestAll is that room. Past DeepestSorted, Build halves by count, so that
    /// from there the depth grows only with the logarithm of the faces left.
    /// </summary>
    private const int MostInLeaf = 4, DeepestSorted = 40, DeepestAll = 64;

    // Beyond this a hull is drawn through samples of its surface, or each touch would look at every corner.
    private const int MostHullCorners = 128;

    // A leaf holds Count triangles from First on; any other node has its two halves at First and First + 1.
    private record struct Node(Vector3 Min, Vector3 Max, int First, int Count);

    /// <summary>
    /// Keyed weakly: a mesh that nothing else holds can be collected, and its trees leave the table
    /// with it.
    /// </summary>
    private static readonly ConditionalWeakTable<Mesh, List<TriangleTree>> Made = [];

    private readonly int _version;
    private readonly Matrix4x4 _stretch;
    /// <summary>
    /// Already stretched, so a look-up has only position and rotation left to undo.
    /// </summary>
    private readonly Vector3[] _corners;
    /// <summary>
    /// Three indices into the corners per face. Split swaps whole triples, so the order differs
    /// from the mesh's.
    /// </summary>
    private readonly int[] _faces;
    private readonly List<Node> _nodes = [];
    private PointCloudShape? _hull;

    private TriangleTree(Mesh mesh, in Matrix4x4 stretch)
    {
        _version = mesh.Version;
        _stretch = stretch;
        _corners = new Vector3[mesh.Positions.Length];
        for (var i = 0; i < _corners.Length; i++) _corners[i] = Vector3.Transform(mesh.Positions[i], stretch);

        // A mirrored mesh has its faces turned inside out; the order of the corners turns them back.
        var (second, third) = stretch.GetDeterminant() < 0 ? (2, 1) : (1, 2);
        var faces = new List<int>();
        // Two indices left over at the end of a list make no face and are passed over.
        foreach (var triangles in mesh.Triangles)
            for (var i = 0; i + 2 < triangles.Length; i += 3)
            {
                var (a, b, c) = (triangles[i], triangles[i + second], triangles[i + third]);
                // The square of twice the area. Faces with next to none have no dependable normal,
                // and NaN or infinite corners would spoil the boxes around them.
                var area = Vector3.Cross(_corners[b] - _corners[a], _corners[c] - _corners[a]).LengthSquared();
                if (area > 1e-14f && float.IsFinite(area)) faces.AddRange([a, b, c]);
            }
        _faces = [.. faces];
        // An empty tree has no root, which is why the look-ups check Count before they touch a
        // node.
        if (Count == 0) return;
        // Build writes to a place that must exist already, here that of the root.
        _nodes.Add(default);
        Build(0, 0, Count, 0);
    }

    /// <summary>Objects that show the same mesh in the same size share one tree.</summary>
    public static TriangleTree Of(Mesh mesh, in Matrix4x4 stretch)
    {
        var made = Made.GetOrCreateValue(mesh);
        // A changed mesh has another version, so its old trees no longer match; they stay in the
        // list until newer ones push them out.
        foreach (var known in made)
            if (known._version == mesh.Version && known._stretch == stretch) return known;
        // At most eight per mesh, and the one made first goes. Whoever still holds it can go on
        // using it.
        if (made.Count >= 8) made.RemoveAt(0);
        var tree = new TriangleTree(mesh, stretch);
        made.Add(tree);
        return tree;
    }

    /// <summary>The mesh with every hollow filled.</summary>
    public PointCloudShape Hull => _hull ??= MakeHull();

    public int Count => _faces.Length / 3;

    public Bounds Bounds => Count == 0 ? default : Bounds.Between(_nodes[0].Min, _nodes[0].Max);

    public Triangle this[int index] => new(_corners[_faces[index * 3]], _corners[_faces[index * 3 + 1]], _corners[_faces[index * 3 + 2]]);

    /// <summary>Adds the faces whose own boxes touch the given one.</summary>
    public void Collect(Bounds box, List<int> found)
    {
        if (Count == 0) return;
        var (min, max) = (box.Min, box.Max);
        Span<int> open = stackalloc int[DeepestAll];
        var waiting = 0;
        open[waiting++] = 0;
        while (waiting > 0)
        {
            var node = _nodes[open[--waiting]];
            // Boxes that merely touch are not apart, so a face lying flat on the border is found.
            if (Apart(node.Min, node.Max)) continue;
            if (node.Count == 0)
            {
                open[waiting++] = node.First;
                open[waiting++] = node.First + 1;
                continue;
            }
            for (var i = node.First; i < node.First + node.Count; i++)
            {
                var face = this[i];
                if (!Apart(Vector3.Min(face.A, Vector3.Min(face.B, face.C)), Vector3.Max(face.A, Vector3.Max(face.B, face.C))))
                    found.Add(i);
            }
        }

        bool Apart(Vector3 low, Vector3 high) =>
            low.X > max.X || low.Y > max.Y || low.Z > max.Z || high.X < min.X || high.Y < min.Y || high.Z < min.Z;
    }

    /// <summary>The first face on the way, seen from either side; -1 when there is none within reach.</summary>
    public int Ray(Vector3 origin, Vector3 direction, ref float reach)
    {
        // The distance counts in lengths of the direction. On entry reach is the limit, on a hit
        // it becomes the distance; without a hit it keeps its value.
        if (Count == 0) return -1;
        var hit = -1;
        var slowness = new Vector3(Slowness(direction.X), Slowness(direction.Y), Slowness(direction.Z));
        Span<int> open = stackalloc int[DeepestAll];
        var waiting = 0;
        open[waiting++] = 0;
        while (waiting > 0)
        {
            var node = _nodes[open[--waiting]];
            // Written as a negation so that NaN is skipped too. A missed box has an infinite entry
            // and drops out even while reach is infinite.
            if (!(Entry(node) < reach)) continue;
            if (node.Count == 0)
            {
                // The nearer half is pushed last and so looked at first; a hit there shortens
                // reach and often spares the other half.
                var leftFirst = Entry(_nodes[node.First]) < Entry(_nodes[node.First + 1]);
                open[waiting++] = leftFirst ? node.First + 1 : node.First;
                open[waiting++] = leftFirst ? node.First : node.First + 1;
                continue;
            }
            for (var i = node.First; i < node.First + node.Count; i++)
                if (Meets(this[i], out var distance) && distance < reach) (hit, reach) = (i, distance);
        }
        return hit;

        // Never infinite: a ray along the side of a box would multiply it by nothing.
        static float Slowness(float speed) => 1 / (MathF.Abs(speed) > 1e-20f ? speed : 1e-20f);

        float Entry(in Node node)
        {
            // Per axis, when the ray enters and leaves the box; it is inside while all three spans
            // overlap. From the origin along X, a box from (2,-1,-1) to (4,1,1) is entered at 2
            // and left at 4. An origin inside gives 0, and a box behind gives infinity.
            var (near, far) = ((node.Min - origin) * slowness, (node.Max - origin) * slowness);
            var (first, last) = (Vector3.Min(near, far), Vector3.Max(near, far));
            var entry = MathF.Max(MathF.Max(first.X, first.Y), MathF.Max(first.Z, 0));
            return entry <= MathF.Min(last.X, MathF.Min(last.Y, last.Z)) ? entry : float.PositiveInfinity;
        }

        // A hair wider than the face, so that nothing slips through the seam of two.
        bool Meets(in Triangle face, out float distance)
        {
            const float hair = 1e-6f;
            distance = 0;
            var (ab, ac) = (face.B - face.A, face.C - face.A);
            var across = Vector3.Cross(direction, ac);
            // Positive from the front, negative from behind, 0 when the ray runs along the plane.
            // Dividing by it keeps hits from both sides; the caller tells them apart by the
            // normal.
            var scale = Vector3.Dot(ab, across);
            if (scale == 0) return false;
            var from = origin - face.A;
            // The shares of AB and AC that lead from A to the hit; inside the face neither is
            // negative and their sum is at most 1.
            var u = Vector3.Dot(from, across) / scale;
            if (!(u >= -hair && u <= 1 + hair)) return false;
            var turned = Vector3.Cross(from, ab);
            var v = Vector3.Dot(direction, turned) / scale;
            if (!(v >= -hair && u + v <= 1 + hair)) return false;
            distance = Vector3.Dot(ac, turned) / scale;
            return distance >= 0;
        }
    }

    public Vector3 ClosestPoint(Vector3 point)
    {
        // Distances are squared throughout, which keeps their order and saves the roots. An empty
        // tree gives the point itself back.
        var (nearest, shortest) = (point, float.PositiveInfinity);
        if (Count == 0) return nearest;
        Span<int> open = stackalloc int[DeepestAll];
        var waiting = 0;
        open[waiting++] = 0;
        while (waiting > 0)
        {
            var node = _nodes[open[--waiting]];
            if (Distance(node) >= shortest) continue;
            if (node.Count == 0)
            {
                var leftFirst = Distance(_nodes[node.First]) < Distance(_nodes[node.First + 1]);
                open[waiting++] = leftFirst ? node.First + 1 : node.First;
                open[waiting++] = leftFirst ? node.First : node.First + 1;
                continue;
            }
            for (var i = node.First; i < node.First + node.Count; i++)
            {
                var candidate = this[i].ClosestPoint(point);
                var distance = Vector3.DistanceSquared(point, candidate);
                if (distance < shortest) (nearest, shortest) = (candidate, distance);
            }
        }
        return nearest;

        // 0 for a point inside the box, so such a node is opened unless a face already touches the
        // point.
        float Distance(in Node node) => Vector3.DistanceSquared(point, Vector3.Clamp(point, node.Min, node.Max));
    }

    /// <summary>
    /// Needs at least one face, as the test for flatness measures from the plane of face 0.
    /// </summary>
    private PointCloudShape MakeHull()
    {
        var corners = _faces.Select(index => _corners[index]).Distinct().ToArray();
        var (start, normal) = (this[0].A, this[0].Normal);
        // A sheet gets the hair of thickness that the library cannot do without.
        const float hair = 0.001f;
        // Copies on both sides make a sheet 0.002 thick. They count towards the limit: 70 flat
        // corners become 140 points and are sampled.
        if (corners.All(corner => MathF.Abs(Vector3.Dot(corner - start, normal)) < hair))
            corners = [.. corners.Select(corner => corner + normal * hair), .. corners.Select(corner => corner - normal * hair)];
        var points = corners.Select(corner => (JVector)corner).ToArray();
        return new PointCloudShape(points.Length <= MostHullCorners ? points : ShapeHelper.SampleHull(points).ToArray());
    }

    private void Build(int place, int first, int count, int depth)
    {
        var (min, max) = (new Vector3(float.MaxValue), new Vector3(float.MinValue));
        for (var i = first; i < first + count; i++)
        {
            var face = this[i];
            min = Vector3.Min(min, Vector3.Min(face.A, Vector3.Min(face.B, face.C)));
            max = Vector3.Max(max, Vector3.Max(face.A, Vector3.Max(face.B, face.C)));
        }
        if (count <= MostInLeaf)
        {
            _nodes[place] = new Node(min, max, first, count);
            return;
        }
        var left = Split(first, count, min, max);
        // Faces whose middles coincide all land on one side, which would split for ever; 10 of
        // them go 5 and 5 instead.
        if (left == 0 || left == count || depth > DeepestSorted) left = count / 2;
        var halves = _nodes.Count;
        _nodes[place] = new Node(min, max, halves, 0);
        // Both halves get their places before either is built, because building one appends nodes
        // and a parent notes only the first of two neighbours.
        _nodes.Add(default);
        _nodes.Add(default);
        Build(halves, first, left, depth + 1);
        Build(halves + 1, first + left, count - left, depth + 1);
    }

    /// <summary>Brings the faces on the near side of the longest axis to the front and counts them.</summary>
    private int Split(int first, int count, Vector3 min, Vector3 max)
    {
        var size = max - min;
        var axis = size.X >= size.Y && size.X >= size.Z ? Vector3.UnitX : size.Y >= size.Z ? Vector3.UnitY : Vector3.UnitZ;
        // The middle of the box is half of min + max, and three corners make that 1.5 times. For a
        // box from 0 to 4 the border is 6, so a face with corners at 1, 1 and 2 sums to 4 and goes
        // left.
        var middle = Vector3.Dot(axis, min + max) * 1.5f; // Against the sum of three corners.
        var left = 0;
        for (var i = first; i < first + count; i++)
        {
            var face = this[i];
            if (Vector3.Dot(axis, face.A + face.B + face.C) >= middle) continue;
            // Everything before the target is on the near side already, so the swap sends back a
            // far face, or the face itself.
            var target = first + left++;
            for (var corner = 0; corner < 3; corner++)
                (_faces[target * 3 + corner], _faces[i * 3 + corner]) = (_faces[i * 3 + corner], _faces[target * 3 + corner]);
        }
        return left;
    }
}
