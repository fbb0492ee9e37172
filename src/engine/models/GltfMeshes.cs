/*
 * Turns glTF meshes into engine meshes, each pair of mesh and skin once. Read hands the parts that
 * have triangles to a Builder, which appends their vertices to common lists and keeps one triangle
 * list per part; Finish makes the mesh from them. The lists must stay equally long, because one
 * index points into all of them. The number of vertices is limited over all meshes that one
 * instance reads.
 */
using System.Numerics;
using System.Text.Json.Nodes;
using Gltf = SharpGLTF.Schema2;

namespace Kovra.Engine;

/// <summary>
/// The meshes of a glTF file. Their parts, one for each material, become one mesh; parts that share their vertices there
/// share them here as well.
/// </summary>
internal sealed class GltfMeshes
{
    private const int MostVertices = 4_000_000; // A few bytes can claim to be any number of vertices.

    /// <summary>
    /// The skin is part of the key because bind poses and the range of bone numbers depend on it.
    /// </summary>
    private readonly Dictionary<(Gltf.Mesh, Gltf.Skin?), Mesh> _made = [];
    private int _vertices;

    public IEnumerable<Mesh> All => _made.Values;

    /// <summary>
    /// The primitive types are numbered so that triangles, strips and fans come last; points and
    /// lines lie below.
    /// </summary>
    public static bool HasTriangles(Gltf.MeshPrimitive part) =>
        part.DrawPrimitiveType >= Gltf.PrimitiveType.TRIANGLES && part.GetVertexAccessor("POSITION") != null;

    public Mesh Read(Gltf.Mesh source, Gltf.Skin? skin)
    {
        if (_made.TryGetValue((source, skin), out var known)) return known;
        var builder = new Builder(skin?.JointsCount ?? 0, ShapeNamesOf(source));
        foreach (var part in source.Primitives.Where(HasTriangles))
        {
            builder.Add(part);
            // Counts the meshes finished before as well: 3,500,000 from those and 600,000 here are
            // too many.
            if (_vertices + builder.Count > MostVertices) throw new InvalidDataException($"It has more than {MostVertices} vertices.");
        }
        _vertices += builder.Count;
        var mesh = builder.Finish(source.Name ?? $"Mesh {source.LogicalIndex}");
        // In the order of the skin's joints, which is what the bone numbers in the weights refer
        // to.
        if (skin != null) mesh.BindPoses = [.. skin.InverseBindMatrices.Select(Mirror.Matrix)];
        return _made[(source, skin)] = mesh;
    }

    /// <summary>The format has no place of its own for them; tools agree on this one.</summary>
    public static string[] ShapeNamesOf(Gltf.Mesh mesh)
    {
        // The part with the most shapes decides; AddVertices gives the others shapes that move
        // nothing. Max throws for a mesh without parts.
        var count = mesh.Primitives.Max(part => part.MorphTargetsCount);
        var names = (mesh.Extras as JsonObject)?["targetNames"] as JsonArray;
        // A name that is absent or not text is replaced by its number: with only two names, the
        // third becomes Shape 2.
        return [.. Enumerable.Range(0, count)
            .Select(i => i < names?.Count && names[i] is JsonValue name && name.TryGetValue(out string? text) ? text : $"Shape {i}")];
    }

    private sealed class Builder(int bones, string[] shapeNames)
    {
        private readonly List<Vector3> _positions = [], _normals = [];
        private readonly List<Vector2> _coordinates = [];
        private readonly List<Color> _colors = [];
        private readonly List<BoneWeights> _weights = [];
        private readonly List<Vector3>[] _shapes = [.. shapeNames.Select(_ => new List<Vector3>())];
        private readonly List<Vector3>[] _shapeNormals = [.. shapeNames.Select(_ => new List<Vector3>())];
        private readonly List<int[]> _triangles = [];
        /// <summary>
        /// Where the vertices of each position accessor begin. A later part with the same accessor
        /// adds only triangles and uses the normals, colours and weights that came with the first.
        /// </summary>
        private readonly Dictionary<Gltf.Accessor, int> _firstVertex = [];

        public int Count => _positions.Count;

        public void Add(Gltf.MeshPrimitive part)
        {
            var positions = part.GetVertexAccessor("POSITION");
            if (!_firstVertex.TryGetValue(positions, out var first))
            {
                // Checked before anything is copied, since the check in Read comes only after the
                // lists have grown.
                if (positions.Count > MostVertices) throw new InvalidDataException($"It has more than {MostVertices} vertices.");
                first = _firstVertex[positions] = _positions.Count;
                AddVertices(part, positions);
            }
            var triangles = new List<int>();
            foreach (var (a, b, c) in part.GetTriangleIndices())
            {
                // Tested against the part's own count before the offset is added; otherwise a bad
                // index could land on a vertex of another part unnoticed. With 4 vertices, 0 to 3
                // are valid.
                if ((uint)Math.Max(a, Math.Max(b, c)) >= (uint)positions.Count || Math.Min(a, Math.Min(b, c)) < 0)
                    throw new InvalidDataException("A triangle has a corner that does not exist.");
                // The last two corners change places because mirroring turns the winding around:
                // 0, 1, 2 starting at 100 becomes 100, 102, 101.
                triangles.AddRange([first + a, first + c, first + b]);
            }
            // Added even when empty, so that the lists stay in step with the parts.
            _triangles.Add([.. triangles]);
        }

        public Mesh Finish(string name)
        {
            var mesh = new Mesh
            {
                Name = name,
                Positions = [.. _positions],
                Normals = [.. _normals],
                TextureCoordinates = [.. _coordinates],
                Colors = _colors.TrueForAll(color => color == Color.White) ? [] : [.. _colors],
                BoneWeights = [.. _weights],
                Triangles = [.. _triangles],
                BlendShapes = [.. shapeNames.Select((shape, i) => new BlendShape(shape, [.. _shapes[i]], [.. _shapeNormals[i]]))],
            };
            // A zero normal marks a gap that AddVertices filled. A single one has the normals of
            // the whole mesh worked out anew, which needs the positions and triangles set above.
            if (_normals.Contains(default)) mesh.RecalculateNormals();
            mesh.RecalculateBounds();
            return mesh;
        }

        /// <summary>A part may lack what another one has; plain values fill the gap.</summary>
        private void AddVertices(Gltf.MeshPrimitive part, Gltf.Accessor positions)
        {
            var count = positions.Count;
            _positions.AddRange(positions.AsVector3Array().Select(Mirror.Point));
            Add(_normals, part.GetVertexAccessor("NORMAL")?.AsVector3Array().Select(Mirror.Point), count, default);
            Add(_coordinates, part.GetVertexAccessor("TEXCOORD_0")?.AsVector2Array().Select(Mirror.OnPicture), count, default);
            Add(_colors, part.GetVertexAccessor("COLOR_0")?.AsColorArray(1)
                .Select(color => new Color(color.X, color.Y, color.Z, color.W).Gamma), count, Color.White);
            if (bones > 0) AddWeights(part, count);
            // Shapes are offsets from the base vertex, so zero, the filler, means no movement.
            for (var i = 0; i < shapeNames.Length; i++)
            {
                var target = i < part.MorphTargetsCount ? part.GetMorphTargetAccessors(i) : null;
                Add(_shapes[i], target?.GetValueOrDefault("POSITION")?.AsVector3Array().Select(Mirror.Point), count, default);
                Add(_shapeNormals[i], target?.GetValueOrDefault("NORMAL")?.AsVector3Array().Select(Mirror.Point), count, default);
            }
        }

        private static void Add<T>(List<T> all, IEnumerable<T>? values, int count, T otherwise)
        {
            // Brings the list to exactly count more entries, cutting what is too long and filling
            // what is too short: 10 entries, a count of 4 and 3 values give 13, then one filler
            // makes 14.
            var wanted = all.Count + count;
            if (values != null) all.AddRange(values.Take(count));
            while (all.Count < wanted) all.Add(otherwise);
        }

        private void AddWeights(Gltf.MeshPrimitive part, int count)
        {
            var joints = part.GetVertexAccessor("JOINTS_0")?.AsVector4Array();
            var weights = part.GetVertexAccessor("WEIGHTS_0")?.AsVector4Array();
            for (var i = 0; i < count; i++)
            {
                var joint = i < joints?.Count ? joints[i] : default;
                var weight = i < weights?.Count ? weights[i] : default;
                // Weights are scaled to add up to 1: 0.5 and 0.3 become 0.625 and 0.375. If they
                // add up to nothing, the first bone takes the vertex in full.
                var sum = weight.X + weight.Y + weight.Z + weight.W;
                _weights.Add(
                    new BoneWeights(Bone(joint.X), Bone(joint.Y), Bone(joint.Z), Bone(joint.W), sum > 0 ? weight / sum : Vector4.UnitX));
            }
        }

        /// <summary>
        /// Numbers outside the skin, and NaN, which fails both comparisons, fall back to bone 0, so
        /// a weight never points past the bones.
        /// </summary>
        private int Bone(float number) => number > 0 && number < bones ? (int)number : 0;
    }
}
