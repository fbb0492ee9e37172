/*
 * Builds engine meshes from those of the library and keeps them by mesh and skin. Read charges the
 * budget, looks for a finished mesh, and otherwise hands the parts with triangles to a Builder,
 * which serves for one mesh. Its Add appends the vertices of a part, unless an earlier part had
 * the same source, and then a list of triangles; Finish checks the result and puts it together.
 * The vertex lists of the Builder grow in step, so that one index means the same vertex in all of
 * them.
 */
using System.Numerics;
using System.Text.Json.Nodes;
using Gltf = SharpGLTF.Schema2;

namespace Kovra.Engine;

/// <summary>
/// The meshes of a glTF file. Their parts, one for each material, become one mesh; parts that share their vertices there
/// share them here as well.
/// </summary>
internal sealed class GltfMeshes(GltfFile file, ModelBudget budget)
{
    private const int MostShapes = 256;

    /// <summary>
    /// The skin belongs to the key because bind poses and the range of bone numbers depend on it:
    /// one mesh under two skins becomes two.
    /// </summary>
    private readonly Dictionary<(Gltf.Mesh, Gltf.Skin?), Mesh> _made = [];

    /// <summary>
    /// Strips and fans come after TRIANGLES in the format's numbering, points and lines before it.
    /// </summary>
    public static bool HasTriangles(Gltf.MeshPrimitive part) =>
        part.DrawPrimitiveType >= Gltf.PrimitiveType.TRIANGLES && part.GetVertexAccessor("POSITION") != null;

    /// <summary>
    /// One sum tests three numbers, since NaN or infinity in any of them carries through.
    /// Coordinates so large that their sum overflows are refused too.
    /// </summary>
    public static void CheckFinite(ReadOnlySpan<Vector3> values)
    {
        foreach (var value in values)
            if (!float.IsFinite(value.X + value.Y + value.Z)) throw ModelErrors.Refusal(ModelErrors.Damaged, "It holds NaN or infinity.");
    }

    /// <summary>For each object that shows it: the mesh is made once, but drawn every time.</summary>
    public Mesh Read(Gltf.Mesh source, Gltf.Skin? skin)
    {
        // This has to come before the lookup below, or a mesh shown a thousand times would be
        // charged once.
        budget.Parts.Spend(source.Primitives.Count);
        budget.Bones.Spend(skin?.JointsCount ?? 0);
        foreach (var part in source.Primitives.Where(HasTriangles))
        {
            var corners = (part.IndexAccessor ?? part.GetVertexAccessor("POSITION")).Count;
            // A list of 12 corners is 4 triangles. A strip or fan of 12 has at most 10, so its
            // corners serve as an upper bound.
            budget.Triangles.Spend(part.DrawPrimitiveType == Gltf.PrimitiveType.TRIANGLES ? corners / 3 : corners);
        }
        if (_made.TryGetValue((source, skin), out var known)) return known;

        var builder = new Builder(skin?.JointsCount ?? 0, ShapeNamesOf(source), file, budget);
        foreach (var part in source.Primitives.Where(HasTriangles)) builder.Add(part);
        var mesh = builder.Finish(source.Name ?? $"Mesh {source.LogicalIndex}");
        if (skin != null) mesh.BindPoses = BindPosesOf(skin);
        return _made[(source, skin)] = mesh;
    }

    /// <summary>The format has no place of its own for them; tools agree on this one.</summary>
    public static string[] ShapeNamesOf(Gltf.Mesh mesh)
    {
        // The parts may differ in their number of shapes; the largest counts. The 0 keeps Max from
        // failing on a mesh without parts.
        var count = mesh.Primitives.Select(part => part.MorphTargetsCount).Append(0).Max();
        if (count > MostShapes) throw ModelBudget.TooMany(MostShapes, "blend shapes in one mesh");
        var names = (mesh.Extras as JsonObject)?["targetNames"] as JsonArray;
        // With three shapes and only "Smile" given, the names are Smile, Shape 1 and Shape 2.
        // GltfClips calls this too, so that its tracks name the same shapes.
        return [.. Enumerable.Range(0, count)
            .Select(i => i < names?.Count && names[i] is JsonValue name && name.TryGetValue(out string? text) ? text : $"Shape {i}")];
    }

    /// <summary>A file may leave them out, where all bones were bound as they stand at its origin.</summary>
    private static Matrix4x4[] BindPosesOf(Gltf.Skin skin)
    {
        var given = skin.GetInverseBindMatricesAccessor()?.AsMatrix4x4Array();
        return [.. Enumerable.Range(0, skin.JointsCount).Select(i => i < given?.Count ? Mirror.Matrix(given[i]) : Matrix4x4.Identity)];
    }

    /// <summary>Parts share their vertices where all this is the same.</summary>
    private sealed record VertexSource(
        Gltf.Accessor Positions, Gltf.Accessor? Normals, Gltf.Accessor? Colors, Gltf.Accessor? Coordinates, Matrix3x2 CoordinateChange)
    {
        /// <summary>
        /// The change of coordinates is worked into the vertices, so parts whose materials turn the
        /// picture differently cannot share them.
        /// </summary>
        public static VertexSource Of(Gltf.MeshPrimitive part)
        {
            var (set, change) = GltfMaterials.CoordinatesOf(part.Material);
            return new VertexSource(part.GetVertexAccessor("POSITION"), part.GetVertexAccessor("NORMAL"), part.GetVertexAccessor("COLOR_0"),
                part.GetVertexAccessor($"TEXCOORD_{set}") ?? part.GetVertexAccessor("TEXCOORD_0"), change);
        }
    }

    private sealed class Builder(int bones, string[] shapeNames, GltfFile file, ModelBudget budget)
    {
        private readonly List<Vector3> _positions = [], _normals = [];
        private readonly List<Vector2> _coordinates = [];
        private readonly List<Color> _colors = [];
        private readonly List<BoneWeights> _weights = [];
        private readonly List<Vector3>[] _shapes = [.. shapeNames.Select(_ => new List<Vector3>())];
        private readonly List<Vector3>[] _shapeNormals = [.. shapeNames.Select(_ => new List<Vector3>())];
        /// <summary>
        /// One entry for each part added, even if it shares its vertices with another or has no
        /// triangles.
        /// </summary>
        private readonly List<int[]> _triangles = [];
        /// <summary>
        /// Where the vertices of a source begin in the lists above.
        /// </summary>
        private readonly Dictionary<VertexSource, int> _firstVertex = [];

        public void Add(Gltf.MeshPrimitive part)
        {
            var source = VertexSource.Of(part);
            if (!_firstVertex.TryGetValue(source, out var first))
            {
                var accessors = Enumerable.Range(0, part.MorphTargetsCount).SelectMany(i => part.GetMorphTargetAccessors(i).Values);
                // The longest accessor is charged, not just the positions, and before the vertices
                // are read.
                var count = accessors.Concat(part.VertexAccessors.Values).Max(accessor => accessor.Count);
                budget.Vertices.Spend(count);
                // Without the cast, 20 million vertices with 256 shapes would overflow an int.
                budget.ShapeVertices.Spend((long)count * shapeNames.Length);
                // Must be noted before AddVertices lengthens the list.
                first = _firstVertex[source] = _positions.Count;
                AddVertices(part, source);
            }
            var triangles = new List<int>();
            foreach (var (a, b, c) in part.GetTriangleIndices())
            {
                // Compared with the vertices of this source alone, so that a corner cannot reach
                // into those of another part.
                if ((uint)Math.Max(a, Math.Max(b, c)) >= (uint)source.Positions.Count || Math.Min(a, Math.Min(b, c)) < 0)
                    throw ModelErrors.Refusal(ModelErrors.Damaged, "A triangle has a corner that does not exist.");
                // Mirrored positions would turn the faces inside out, so two corners change
                // places. With first at 100, the corners 0, 1, 2 become 100, 102, 101.
                triangles.AddRange([first + a, first + c, first + b]);
            }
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
            // Comes before normals and bounds, which are worked out from these positions.
            CheckFinite(mesh.Positions);
            foreach (var shape in mesh.BlendShapes) CheckFinite(shape.PositionOffsets);
            // A single zero is enough, be it from a part without normals or from one that AsNormal
            // could not use.
            if (_normals.Contains(default)) mesh.RecalculateNormals();
            mesh.RecalculateBounds();
            return mesh;
        }

        /// <summary>A part may lack what another one has; plain values fill the gap.</summary>
        private void AddVertices(Gltf.MeshPrimitive part, VertexSource source)
        {
            // The positions set the length; the other lists are cut or filled to match.
            var count = source.Positions.Count;
            Add(_positions, source.Positions.AsVector3Array().Select(Mirror.Point), count, default);
            Add(_normals, source.Normals?.AsVector3Array().Select(AsNormal), count, default);
            // The material's change is meant for the file's coordinates, so it goes before the
            // mirroring.
            Add(_coordinates, CoordinatesIn(source.Coordinates)?
                .Select(at => Mirror.OnPicture(Vector2.Transform(at, source.CoordinateChange))), count, default);
            Add(_colors, source.Colors?.AsColorArray(1).Select(file.ToColor), count, Color.White);
            if (bones > 0) AddWeights(part, count);
            for (var i = 0; i < shapeNames.Length; i++)
            {
                // A part with fewer shapes than the mesh gets offsets of zero, and stays still
                // when such a shape is applied.
                var target = i < part.MorphTargetsCount ? part.GetMorphTargetAccessors(i) : null;
                Add(_shapes[i], target?.GetValueOrDefault("POSITION")?.AsVector3Array().Select(Mirror.Point), count, default);
                Add(_shapeNormals[i], target?.GetValueOrDefault("NORMAL")?.AsVector3Array().Select(Mirror.Point), count, default);
            }
        }

        /// <summary>OBJ files may give a depth as well, which the importer hands on.</summary>
        private static IEnumerable<Vector2>? CoordinatesIn(Gltf.Accessor? accessor) => accessor?.Dimensions == Gltf.DimensionType.VEC3
            ? accessor.AsVector3Array().Select(at => new Vector2(at.X, at.Y))
            : accessor?.AsVector2Array();

        /// <summary>Zero for one that points nowhere.</summary>
        private static Vector3 AsNormal(Vector3 given) => given.Length() switch
        {
            > 0.99f and < 1.01f => Mirror.Point(given),
            > 0 and < float.PositiveInfinity and var length => Mirror.Point(given / length),
            _ => default,
        };

        /// <summary>
        /// With a count of 5, three values are followed by two of the plain one, and of eight the
        /// first five are taken.
        /// </summary>
        private static void Add<T>(List<T> all, IEnumerable<T>? values, int count, T otherwise)
        {
            var wanted = all.Count + count;
            all.EnsureCapacity(wanted);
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
                var sum = weight.X + weight.Y + weight.Z + weight.W;
                // Weights of 2, 1, 1, 0 become 0.5, 0.25, 0.25, 0. Where they are missing or their
                // sum is not above zero, the vertex hangs wholly on its first bone.
                _weights.Add(
                    new BoneWeights(Bone(joint.X), Bone(joint.Y), Bone(joint.Z), Bone(joint.W), sum > 0 ? weight / sum : Vector4.UnitX));
            }
        }

        /// <summary>
        /// With 4 bones, 3 stays 3, while 4, a negative number or NaN becomes bone 0.
        /// </summary>
        private int Bone(float number) => number > 0 && number < bones ? (int)number : 0;
    }
}
