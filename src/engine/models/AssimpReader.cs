/*
 * Turns .fbx and .obj files into a Model by way of the Assimp library. Each call of Read imports
 * the whole scene and hands it to a fresh Reading, which holds the state of that one file. Reading
 * makes the materials first, then a plan for each node below the root, and only then the meshes,
 * because these look up materials by index and objects by node name. On the way, x is negated and
 * the corners of triangles are reordered to suit the engine's left-handed frame.
 */
using System.Numerics;
using System.Runtime.InteropServices;
using Assimp;

namespace Kovra.Engine;

/// <summary>
/// Reads what older tools save: objects, bones, vertex colours, plain materials with their pictures. Blend shapes and animations need glTF.
/// </summary>
internal sealed class AssimpReader : IModelReader
{
    private const float MetresInCentimetre = 0.01f;

    /// <summary>
    /// A resolver can be set only once for an assembly, which a static constructor ensures.
    /// Returning 0 leaves the library to the usual search.
    /// </summary>
    static AssimpReader() => NativeLibrary.SetDllImportResolver(typeof(AssimpContext).Assembly, (name, _, _) =>
        // The package asks for a file that Linux only has where programs are compiled.
        name == "libdl.so" && NativeLibrary.TryLoad("libdl.so.2", out var library) ? library : 0);

    public IReadOnlyList<string> Endings => [".fbx", ".obj"];

    public Model Read(ModelFile file, CancellationToken cancellation)
    {
        using var context = new AssimpContext();
        // Without this, Assimp splits the pivots of an FBX node into extra helper nodes, which
        // would show up here as objects of their own.
        context.SetConfig(new Assimp.Configs.FBXPreservePivotsConfig(false));
        var ending = Path.GetExtension(file.Name).ToLowerInvariant();
        using var data = new MemoryStream(file.Read());
        const PostProcessSteps steps = PostProcessSteps.Triangulate | PostProcessSteps.GenerateSmoothNormals
            | PostProcessSteps.LimitBoneWeights | PostProcessSteps.JoinIdenticalVertices;
        // A stream has no name, so the ending tells Assimp which format to expect. The import
        // takes no cancellation token; a request is noticed only once it is done.
        var scene = context.ImportFileFromStream(data, steps, ending);
        cancellation.ThrowIfCancellationRequested();
        return new Reading(scene, file).Read(Path.GetFileNameWithoutExtension(file.Name), ending == ".fbx" ? MetresInCentimetre : 1);
    }

    private sealed class Reading(Assimp.Scene scene, ModelFile file)
    {
        /// <summary>
        /// Filled by AddObject and read by AddMeshes, for the objects that carry meshes and for
        /// bones. Where names repeat, the node visited last holds the entry.
        /// </summary>
        private readonly Dictionary<string, ObjectPlan> _plans = [];
        private readonly Material[] _materials = new Material[scene.MaterialCount];
        private readonly List<Mesh> _meshes = [];

        public Model Read(string name, float scale)
        {
            // The places match the material indices of the scene, which AddMeshes relies on.
            for (var i = 0; i < _materials.Length; i++) _materials[i] = Read(scene.Materials[i]);
            var root = new ObjectPlan(name);
            foreach (var node in scene.RootNode.Children)
            {
                // Only the top objects are scaled; what hangs below inherits it. In an .fbx, a top
                // object at 250 moves to 2.5 and gets scale 0.01, while its child keeps a local
                // position of 100 and so lies 1 metre away.
                var plan = AddObject(node, root);
                (plan.Position, plan.Scale) = (plan.Position * scale, plan.Scale * scale);
            }
            // Bones may be any node of the tree, so all plans have to exist before this.
            AddMeshes(scene.RootNode);
            return new Model(root, _meshes, _materials, []);
        }

        private ObjectPlan AddObject(Assimp.Node node, ObjectPlan parent)
        {
            var plan = _plans[node.Name] = new ObjectPlan(node.Name, parent);
            // Convert gives the row layout that Decompose expects. Place and turn are then
            // mirrored into the engine's frame; the size is taken as it is.
            System.Numerics.Matrix4x4.Decompose(Convert(node.Transform), out var size, out var turn, out var place);
            (plan.Position, plan.Rotation, plan.Scale) = (Mirror.Point(place), Mirror.Turn(turn), size);
            foreach (var child in node.Children) AddObject(child, plan);
            return plan;
        }

        private void AddMeshes(Assimp.Node node)
        {
            foreach (var child in node.Children) AddMeshes(child);
            if (node.MeshCount == 0 || !_plans.TryGetValue(node.Name, out var plan)) return;
            // The same filtered array yields the triangle lists and the materials below, so that
            // entry i of both belongs to the same part.
            var parts = node.MeshIndices.Select(index => scene.Meshes[index]).Where(part => part.HasFaces).ToArray();
            // The place in this array is the bone's number in the weights, the bind poses and the
            // renderer's bones, so all of them must keep its order. A bone that several parts
            // share counts once, with the offset matrix of the first.
            var bones = parts.SelectMany(part => part.Bones).DistinctBy(bone => bone.Name).ToArray();
            var mesh = Read(parts, Array.ConvertAll(bones, bone => bone.Name));
            mesh.Name = parts.Select(part => part.Name).FirstOrDefault(name => name.Length > 0) ?? node.Name;
            mesh.BindPoses = Array.ConvertAll(bones, bone => Mirror.Matrix(Convert(bone.OffsetMatrix)));
            _meshes.Add(mesh);

            var renderer = bones.Length > 0 ? plan.Add<SkinnedMeshRenderer>() : plan.Add<MeshRenderer>();
            renderer.Set(nameof(MeshRenderer.Mesh), mesh);
            renderer.Set(nameof(Renderer.SharedMaterials), Array.ConvertAll(parts, part => _materials[part.MaterialIndex]));
            // A bone that has no object of its name is left as null, which keeps the numbers of
            // the others right.
            if (bones.Length > 0)
                renderer.Set(nameof(SkinnedMeshRenderer.Bones), Array.ConvertAll(bones, bone => _plans.GetValueOrDefault(bone.Name)));
        }

        private static Mesh Read(Assimp.Mesh[] parts, string[] bones)
        {
            // The vertices of all parts are laid end to end. A part without texture coordinates or
            // colours still adds one entry per vertex, otherwise those of later parts would slide
            // onto the wrong vertices.
            var mesh = new Mesh
            {
                Positions = [.. parts.SelectMany(part => part.Vertices).Select(Convert)],
                Normals = [.. parts.SelectMany(part => part.Normals).Select(Convert)],
                TextureCoordinates = [.. parts.SelectMany(part => part.HasTextureCoords(0)
                    ? part.TextureCoordinateChannels[0].Select(at => new Vector2(at.X, at.Y))
                    : new Vector2[part.VertexCount])],
                Colors = parts.Any(part => part.HasVertexColors(0)) ? [.. parts.SelectMany(ReadColors)] : [],
                BoneWeights = bones.Length == 0 ? [] : [.. parts.SelectMany(part => ReadWeights(part, bones))],
                Triangles = new int[parts.Length][],
            };
            // Indices count from the start of their own part: if the first part has 10 vertices,
            // index 2 of the second becomes 12. The last two corners are swapped because negating
            // x turns the winding around.
            var first = 0;
            for (var i = 0; i < parts.Length; first += parts[i++].VertexCount)
                // Points and lines are left over from triangulation.
                mesh.Triangles[i] = [.. parts[i].Faces.Where(face => face.IndexCount == 3)
                    .SelectMany(face => new[] { first + face.Indices[0], first + face.Indices[2], first + face.Indices[1] })];
            mesh.RecalculateBounds();
            return mesh;
        }

        private static IEnumerable<Color> ReadColors(Assimp.Mesh part) => part.HasVertexColors(0)
            ? part.VertexColorChannels[0].Select(color => new Color(color.R, color.G, color.B, color.A))
            : Enumerable.Repeat(Color.White, part.VertexCount);

        private static BoneWeights[] ReadWeights(Assimp.Mesh part, string[] bones)
        {
            var weights = new BoneWeights[part.VertexCount];
            foreach (var bone in part.Bones)
            {
                // Always found, since the names were gathered from these same parts.
                var number = Array.IndexOf(bones, bone.Name);
                // Each weight goes to the first slot that is still 0: 0.7 for bone 2 and then 0.3
                // for bone 4 give Bone0 = 2, X = 0.7, Bone1 = 4, Y = 0.3. The import step
                // LimitBoneWeights keeps a vertex to four by default, so the last case is the
                // fourth slot.
                foreach (var (vertex, weight) in bone.VertexWeights.Select(pair => (pair.VertexID, pair.Weight)))
                    weights[vertex] = weights[vertex] switch
                    {
                        { Weights.X: 0 } old => old with { Bone0 = number, Weights = old.Weights with { X = weight } },
                        { Weights.Y: 0 } old => old with { Bone1 = number, Weights = old.Weights with { Y = weight } },
                        { Weights.Z: 0 } old => old with { Bone2 = number, Weights = old.Weights with { Z = weight } },
                        var old => old with { Bone3 = number, Weights = old.Weights with { W = weight } },
                    };
            }
            // A vertex that no bone holds follows bone 0 in full, as its weights would otherwise
            // add up to nothing.
            for (var i = 0; i < weights.Length; i++)
                if (weights[i].Weights == default) weights[i].Weights = Vector4.UnitX;
            return weights;
        }

        private Material Read(Assimp.Material source)
        {
            var color = source.ColorDiffuse;
            var material = new Material(Shaders.Standard) { Name = source.Name }
                .SetColor(Material.MainColor, source.HasColorDiffuse ? new Color(color.R, color.G, color.B, color.A) : Color.White);
            if (!source.HasTextureDiffuse) return material;
            var name = source.TextureDiffuse.FilePath;
            // A name such as *3 means picture 3 inside the file. Any other is cut to its last
            // part, because saved paths often belong to another machine: C:\art\wood.png is looked
            // for as wood.png beside the model.
            var data = name.StartsWith('*') && int.TryParse(name.AsSpan(1), out var number) && number < scene.TextureCount
                ? scene.Textures[number].CompressedData
                : file.ReadBeside(name[(name.LastIndexOfAny(['/', '\\']) + 1)..]);
            // Stays only when there is no data; otherwise TryDecode puts its own reason here.
            var trouble = "It is missing.";
            if (data != null && PictureFile.TryDecode(data, out var picture, out trouble))
            {
                picture.Mipmaps = true;
                return material.SetTexture(Material.MainTexture, picture);
            }
            Log.Warning($"{file.Name}: the picture {name} is left out. {trouble}");
            return material;
        }

        private static Vector3 Convert(Vector3D point) => new(-point.X, point.Y, point.Z);

        /// <summary>
        /// Assimp keeps the move in the last column, System.Numerics in the last row, so the
        /// arguments are handed over transposed.
        /// </summary>
        private static System.Numerics.Matrix4x4 Convert(Assimp.Matrix4x4 m) =>
            new(m.A1, m.B1, m.C1, m.D1, m.A2, m.B2, m.C2, m.D2, m.A3, m.B3, m.C3, m.D3, m.A4, m.B4, m.C4, m.D4);
    }
}
