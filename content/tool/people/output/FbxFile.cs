/*
 * Builds a skinned person as FBX text out of two growing strings, one of objects and one of the
 * links between them. Write adds the skeleton first, because AddBones records the ids that
 * AddWeights later ties to the skin, and then each part with its material, geometry and weights.
 * Add numbers an object, writes it and links it to its owner, whose id must therefore exist
 * already.
 */
using System.Globalization;
using System.Numerics;
using System.Text;
using Kovra.Engine;

namespace Kovra.ContentTool.People;

/// <summary>
/// Saves a person as FBX text, with bones and vertex colours. That format counts in centimetres and has x the other way
/// round: all numbers stay metres below objects that are scaled by 100, and are mirrored as they are written.
/// </summary>
internal sealed class FbxFile
{
    private const int Scene = 0;

    /// <summary>
    /// This is its own inverse, so Mirror * matrix * Mirror is the same movement told in mirrored
    /// axes.
    /// </summary>
    private static readonly Matrix4x4 Mirror = Matrix4x4.CreateScale(-1, 1, 1);

    private readonly StringBuilder _objects = new(), _links = new();
    private readonly int[] _bones = new int[Skeleton.Bones.Count];
    private int _lastId;

    public static byte[] Write(IEnumerable<Part> parts)
    {
        var file = new FbxFile();
        file.AddBones();
        foreach (var part in parts) file.AddPart(part.ToMesh());
        return Encoding.UTF8.GetBytes($$"""
            ; FBX 7.4.0 project file
            FBXHeaderExtension: {
            FBXVersion: 7400
            }
            Objects: {
            {{file._objects}}}
            Connections: {
            {{file._links}}}

            """);
    }

    private void AddBones()
    {
        var (holder, posture) = (AddTopObject(Skeleton.Holder, "Null"), Posture.AtRest());
        // Parents must come before their children in Skeleton.Bones: the parent's id is read here,
        // and an entry not yet filled is 0, which means the scene.
        foreach (var bone in Skeleton.Bones)
            _bones[bone.Index] = Add("Model", bone.Name, "LimbNode", bone.Parent == null ? holder : _bones[bone.Parent.Index], Properties(
                ("Lcl Translation", Side.Left.Of(posture.PlaceOf(bone))), ("Lcl Rotation", Angles(Side.Left.Of(posture.TurnOf(bone))))));
    }

    private void AddPart(Mesh mesh)
    {
        var model = AddTopObject(PersonFile.PartPrefix + mesh.Name, "Mesh");
        Add("Material", mesh.Name, "", model, Properties(("DiffuseColor", Vector3.One)));
        // Mirroring turns faces inside out, so the second and third corners change places: 4, 5, 6
        // is written as 4, 6, ~5, and ~5 is -6.
        var geometry = Add("Geometry", mesh.Name, "Mesh", model, string.Concat(
            Numbers("Vertices", Mirrored(mesh.Positions)),
            // The last corner of each face is written negative.
            Numbers("PolygonVertexIndex", mesh.Triangles[0].Chunk(3).SelectMany(face => new float[] { face[0], face[2], ~face[1] })),
            Element("Normal", "ByVertice", "Direct", Numbers("Normals", Mirrored(mesh.Normals))),
            Element("Color", "ByVertice", "Direct",
                Numbers("Colors", mesh.Colors.SelectMany(color => new[] { color.R, color.G, color.B, 1 }))),
            Element("Material", "AllSame", "IndexToDirect", Numbers("Materials", [0])),
            Block("Layer: 0", string.Concat(new[] { "Normal", "Color", "Material" }
                .Select(kind => Block("LayerElement:", $"Type: \"LayerElement{kind}\"\nTypedIndex: 0\n"))))));
        AddWeights(mesh, Add("Deformer", mesh.Name, "Skin", geometry, ""));
    }

    private void AddWeights(Mesh mesh, int skin)
    {
        var shares = mesh.BoneWeights.SelectMany((on, vertex) =>
            new[] { on.Bone0, on.Bone1, on.Bone2, on.Bone3 }
                .Select((bone, i) => (Bone: bone, Vertex: (float)vertex, Weight: on.Weights[i])));
        foreach (var carried in shares.Where(share => share.Weight > 0).GroupBy(share => Skeleton.Bones[share.Bone]))
        {
            // Transform takes the mesh, in metres, into the bone, and TransformLink puts the bone
            // into the scene. Scaling comes last in that product so that it also multiplies the
            // translation: 1.5 becomes 150. The link uses the sculpted pose, not the resting one
            // that AddBones writes.
            var cluster = Add("Deformer", carried.Key.Name, "Cluster", skin, string.Concat(
                Numbers("Indexes", carried.Select(share => share.Vertex)),
                Numbers("Weights", carried.Select(share => share.Weight)),
                Numbers("Transform", Mirrored(carried.Key.FromPerson)),
                Numbers("TransformLink", Mirrored(carried.Key.Sculpted * Matrix4x4.CreateScale(100)))));
            Link(_bones[carried.Key.Index], cluster);
        }
    }

    private int AddTopObject(string name, string kind) => Add("Model", name, kind, Scene, Properties(("Lcl Scaling", new Vector3(100))));

    private int Add(string family, string name, string kind, int owner, string body)
    {
        // Counting up before use makes 1 the lowest id, so no object collides with Scene.
        _objects.Append(Block($"{family}: {++_lastId}, \"{family}::{name}\", \"{kind}\"", body));
        Link(_lastId, owner);
        return _lastId;
    }

    private void Link(int id, int owner) => _links.Append($"C: \"OO\",{id},{owner}\n");

    private static string Properties(params (string Name, Vector3 Value)[] properties) => Block("Properties70:", string.Concat(
        properties.Select(entry =>
            $"P: \"{entry.Name}\", \"Vector3D\", \"\", \"A\",{Text([entry.Value.X, entry.Value.Y, entry.Value.Z])}\n")));

    private static string Element(string kind, string mapping, string reference, string values) =>
        Block($"LayerElement{kind}: 0", $"MappingInformationType: \"{mapping}\"\nReferenceInformationType: \"{reference}\"\n{values}");

    /// <summary>
    /// The values are run through twice, for the count and for the text, so a sequence must yield
    /// the same numbers again.
    /// </summary>
    private static string Numbers(string name, IEnumerable<float> values) => Block($"{name}: *{values.Count()}", $"a: {Text(values)}\n");

    /// <summary>
    /// A body must be empty or end in a line break, or the closing brace would join its last line.
    /// </summary>
    private static string Block(string head, string body) => $"{head} {{\n{body}}}\n";

    /// <summary>
    /// The invariant culture keeps decimal commas out, which would look like the commas between
    /// values.
    /// </summary>
    private static string Text(IEnumerable<float> values) =>
        string.Join(',', values.Select(value => value.ToString("0.#####", CultureInfo.InvariantCulture)));

    private static IEnumerable<float> Mirrored(Vector3[] points) => points.SelectMany(point => new[] { -point.X, point.Y, point.Z });

    private static IEnumerable<float> Mirrored(Matrix4x4 matrix) =>
        Enumerable.Range(0, 16).Select(i => (Mirror * matrix * Mirror)[i / 4, i % 4]);

    /// <summary>Degrees about x, then y, then z.</summary>
    private static Vector3 Angles(Quaternion turn)
    {
        var m = Matrix4x4.CreateFromQuaternion(turn);
        // The first row of m is cos y cos z, cos y sin z, -sin y, so its first two entries give z.
        var z = MathF.Atan2(m.M12, m.M11);
        // At a quarter turn about y, as in the shoulders, z is arbitrary: x has to make up for whatever it came to.
        var (sine, cosine) = MathF.SinCos(z);
        // Taking z back out leaves a turn about x and then y, whose middle column holds cos x and
        // -sin x with no factor of y. That keeps x defined where cos y is zero.
        var x = MathF.Atan2(sine * m.M31 - cosine * m.M32, cosine * m.M22 - sine * m.M21);
        return new Vector3(x, MathF.Atan2(-m.M13, float.Hypot(m.M11, m.M12)), z) * Rotation.ToDegrees;
    }
}
