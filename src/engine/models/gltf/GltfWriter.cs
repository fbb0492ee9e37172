/*
 * Builds a glTF file in memory from live objects or from bare meshes and returns it as the bytes
 * of a .glb. For objects, the whole tree of nodes is made first, then meshes and skins, then
 * clips, because bones and animation tracks are looked up among the finished nodes. Dictionaries
 * from engine things to their written counterparts link these steps and keep shared materials and
 * pictures from being written twice. Mirror converts positions, rotations and bind poses on the
 * way out, and Corners reorders the triangles to match. Each call of Write uses a writer of its
 * own, so nothing carries over between files.
 */
using System.Numerics;
using System.Runtime.InteropServices;
using System.Text.Json.Nodes;
using SharpGLTF.Memory;
using SharpGLTF.Transforms;
using Gltf = SharpGLTF.Schema2;

namespace Kovra.Engine;

/// <summary>
/// Saves objects made in code as a model file (.glb), with their meshes, materials, bones and movements, so that rooms and
/// 3D tools can use them.
/// </summary>
public sealed class GltfWriter
{
    private readonly Gltf.ModelRoot _file = Gltf.ModelRoot.CreateModel();
    /// <summary>
    /// Also the list of what is being saved: a bone or a clip's target that is not in here makes
    /// Write fail.
    /// </summary>
    private readonly Dictionary<Transform, Gltf.Node> _nodes = [];
    private readonly Dictionary<Mesh, Gltf.Mesh> _meshes = [];
    private readonly Dictionary<Material, Gltf.Material> _materials = [];
    private readonly Dictionary<Picture, Gltf.Image> _images = [];

    private GltfWriter() { }

    /// <summary>
    /// The clips are those that the object plays. An object that only holds others is left out: the file itself takes its
    /// place when it is read.
    /// </summary>
    public static byte[] Write(SceneObject thing, params ReadOnlySpan<AnimationClip> clips)
    {
        var writer = new GltfWriter();
        var scene = writer._file.UseScene(0);
        // Without a renderer, the children become the top nodes and the object itself gets no
        // node. A clip that moves the object itself is then refused in AddClip.
        if (thing.Find<Renderer>() != null) writer.AddObject(thing.Transform, scene.CreateNode);
        else
            foreach (var child in thing.Transform.Children) writer.AddObject(child, scene.CreateNode);
        // A second pass, since a bone may sit anywhere in the tree, even after the object that
        // hangs on it.
        foreach (var (transform, node) in writer._nodes) writer.AddMesh(transform.SceneObject, node);
        foreach (var clip in clips) writer.AddClip(clip, thing.Transform);
        return writer.Finish();
    }

    /// <summary>One object for each mesh, under its name. Needs no world, so any thread may do it.</summary>
    public static byte[] Write(IEnumerable<(Mesh Mesh, Material[] Materials)> things)
    {
        var writer = new GltfWriter();
        var scene = writer._file.UseScene(0);
        // Goes past _meshes, so a mesh that comes twice with different materials is written twice,
        // each time with its own.
        foreach (var (mesh, materials) in things) scene.CreateNode(mesh.Name).Mesh = writer.WriteMesh(mesh, materials);
        return writer.Finish();
    }

    /// <summary>
    /// Each accessor brings a buffer of its own, but a .glb has room for a single binary chunk, so
    /// they are merged.
    /// </summary>
    private byte[] Finish() => [.. _file.WriteGLB(new Gltf.WriteSettings { MergeBuffers = true })];

    /// <summary>
    /// The caller passes the way to create the node, from the scene at the top and from the parent
    /// node further down, so one method serves both.
    /// </summary>
    private void AddObject(Transform transform, Func<string, Gltf.Node> create)
    {
        var node = _nodes[transform] = create(transform.SceneObject.Name);
        // All three values are relative to the parent. The scale stays as it is, because flipping
        // x does not change how far an axis stretches.
        node.LocalTransform =
            new AffineTransform(transform.LocalScale, Mirror.Turn(transform.LocalRotation), Mirror.Point(transform.LocalPosition));
        foreach (var child in transform.Children) AddObject(child, node.CreateNode);
    }

    private void AddMesh(SceneObject thing, Gltf.Node node)
    {
        var renderer = thing.Find<Renderer>();
        var mesh = renderer is SkinnedMeshRenderer skinned ? skinned.Mesh : (renderer as MeshRenderer)?.Mesh;
        if (renderer == null || !mesh.Exists()) return;
        if (!_meshes.TryGetValue(mesh, out var written)) written = _meshes[mesh] = WriteMesh(mesh, renderer.SharedMaterials);
        node.Mesh = written;
        // Without bones the node needs no skin. That includes a skinned renderer that is there
        // just for its blend shapes.
        if (renderer is not SkinnedMeshRenderer { Bones.Length: > 0 } bent) return;
        node.Skin = _file.CreateSkin(thing.Name);
        // Bones and bind poses belong together by index, so the mesh needs at least one bind pose
        // for each bone. The order of the joints must stay that of Bones, because JOINTS_0 refers
        // to it by number.
        node.Skin.BindJoints([.. bent.Bones.Select((bone, i) => (NodeOf(bone, thing), Mirror.Matrix(mesh.BindPoses[i])))]);
    }

    /// <summary>
    /// A skin cannot leave out a joint without shifting the numbers of the rest, so a bone that is
    /// null or outside the saved tree ends the whole export.
    /// </summary>
    private Gltf.Node NodeOf(Transform? bone, SceneObject bent) => bone != null && _nodes.TryGetValue(bone, out var node) ? node
        : throw new ArgumentException(
            $"{bent.Path} hangs on {bone?.SceneObject.Path ?? "a missing bone"}. All its bones have to be among the saved objects.");

    private Gltf.Mesh WriteMesh(Mesh mesh, Material[] materials)
    {
        var written = _file.CreateMesh(mesh.Name);
        // These accessors are made once and shared by all parts of the mesh; only the corner
        // indices differ from part to part.
        var vertices = new Dictionary<string, Gltf.Accessor> { ["POSITION"] = Points(mesh.Positions) };
        if (mesh.Normals.Length > 0) vertices["NORMAL"] = Points(mesh.Normals);
        // glTF counts v from the top of the picture, so 0.25 becomes 0.75.
        if (mesh.TextureCoordinates.Length > 0)
            vertices["TEXCOORD_0"] = Vertices<Vector2>([.. mesh.TextureCoordinates.Select(Mirror.OnPicture)], Gltf.DimensionType.VEC2);
        // glTF wants vertex colours in linear light, not as they are shown on screen.
        if (mesh.Colors.Length > 0)
            vertices["COLOR_0"] = Vertices<Vector4>([.. mesh.Colors.Select(color => color.Linear.ToVector())], Gltf.DimensionType.VEC4);
        if (mesh.BoneWeights.Length > 0)
        {
            // Four numbers for each vertex in one flat row, so two vertices give eight. They are
            // indices into the skin's joints, and as 16-bit values they reach up to 65535.
            var joints = mesh.BoneWeights.SelectMany(bones =>
                new[] { (ushort)bones.Bone0, (ushort)bones.Bone1, (ushort)bones.Bone2, (ushort)bones.Bone3 });
            vertices["JOINTS_0"] = Vertices<ushort>([.. joints], Gltf.DimensionType.VEC4, Gltf.EncodingType.UNSIGNED_SHORT);
            vertices["WEIGHTS_0"] = Vertices<Vector4>([.. mesh.BoneWeights.Select(bones => bones.Weights)], Gltf.DimensionType.VEC4);
        }
        // Offsets can go through Points like positions, because flipping x works the same on a
        // difference. Normals are optional for each shape.
        var shapes = mesh.BlendShapes.Select(shape => shape.NormalOffsets is { Length: > 0 } normals
            ? new Dictionary<string, Gltf.Accessor> { ["POSITION"] = Points(shape.PositionOffsets), ["NORMAL"] = Points(normals) }
            : new Dictionary<string, Gltf.Accessor> { ["POSITION"] = Points(shape.PositionOffsets) }).ToArray();
        // glTF has no field for the names of blend shapes. By custom, tools look for them in the
        // mesh's extras under "targetNames", in the order of the shapes.
        if (shapes.Length > 0)
            written.Extras =
                new JsonObject { ["targetNames"] = new JsonArray([.. mesh.BlendShapes.Select(shape => JsonValue.Create(shape.Name))]) };

        for (var part = 0; part < mesh.Triangles.Length; part++)
        {
            var triangles = written.CreatePrimitive();
            foreach (var (name, accessor) in vertices) triangles.SetVertexAccessor(name, accessor);
            for (var i = 0; i < shapes.Length; i++) triangles.SetMorphTargetAccessors(i, shapes[i]);
            triangles.SetIndexAccessor(Corners(mesh.Triangles[part]));
            // A part beyond the end of the materials, or one whose material is gone, gets none,
            // and glTF then falls back to its default material.
            if (part < materials.Length && materials[part].Exists()) triangles.Material = WriteMaterial(materials[part]);
        }
        return written;
    }

    private Gltf.Accessor Points(Vector3[] points) => Vertices<Vector3>([.. points.Select(Mirror.Point)], Gltf.DimensionType.VEC3);

    private Gltf.Accessor Vertices<T>(T[] values, Gltf.DimensionType dimensions,
        Gltf.EncodingType encoding = Gltf.EncodingType.FLOAT) where T : unmanaged
    {
        // T may be a whole vertex or only one number of it, as with the joints. The count
        // therefore comes from the bytes: 36 bytes of VEC3 floats at 12 each are 3 vertices, and
        // 16 bytes of joints at 8 each are 2.
        var bytes = MemoryMarshal.AsBytes<T>(values).ToArray();
        var accessor = _file.CreateAccessor();
        var format = new AttributeFormat(dimensions, encoding, false);
        var view = _file.UseBufferView(bytes, 0, null, 0, Gltf.BufferMode.ARRAY_BUFFER);
        accessor.SetVertexData(view, 0, bytes.Length / format.ByteSize, format);
        return accessor;
    }

    private Gltf.Accessor Corners(int[] triangles)
    {
        var mirrored = new int[triangles.Length];
        // Flipping x turns each triangle's front to the back. Swapping its last two corners, (0,
        // 1, 2) to (0, 2, 1), turns it round again.
        for (var i = 0; i + 2 < triangles.Length; i += 3)
            (mirrored[i], mirrored[i + 1], mirrored[i + 2]) = (triangles[i], triangles[i + 2], triangles[i + 1]);
        var accessor = _file.CreateAccessor();
        var view = _file.UseBufferView(MemoryMarshal.AsBytes<int>(mirrored).ToArray(), 0, null, 0, Gltf.BufferMode.ELEMENT_ARRAY_BUFFER);
        // Indices are not negative, so the bytes of an int can be read as an unsigned one without
        // conversion.
        accessor.SetIndexData(view, 0, mirrored.Length, Gltf.IndexEncodingType.UNSIGNED_INT);
        return accessor;
    }

    private Gltf.Material WriteMaterial(Material material)
    {
        if (_materials.TryGetValue(material, out var written)) return written;
        // Entered into the dictionary at once, so each further part with this material gets the
        // same one.
        written = _materials[material] = _file.CreateMaterial(material.Name);
        // Has to come before the channels are looked up below. Those that FindChannel does not
        // return are skipped.
        if (material.Shader == Shaders.Unlit) written.InitializeUnlit();
        else written.InitializePBRMetallicRoughness();
        written.DoubleSided = material.HasKeyword(Shader.DoubleSidedKeyword);
        // Blending wins if a material has both keywords, as glTF allows only one mode. The cutoff
        // has a meaning for MASK alone and is set just there.
        written.Alpha = material.HasKeyword(Shader.BlendKeyword)
            ? Gltf.AlphaMode.BLEND
            : material.HasKeyword(Shader.CutOutKeyword) ? Gltf.AlphaMode.MASK : Gltf.AlphaMode.OPAQUE;
        if (written.Alpha == Gltf.AlphaMode.MASK) written.AlphaCutoff = material.GetFloat("_Cutoff");

        if (written.FindChannel("BaseColor") is { } color)
        {
            color.Color = material.GetColor(Material.MainColor).Linear.ToVector();
            SetTexture(color, material, Material.MainTexture);
        }
        if (written.FindChannel("MetallicRoughness") is { } metal)
        {
            metal.SetFactor("MetallicFactor", material.GetFloat("metallicFactor"));
            metal.SetFactor("RoughnessFactor", material.GetFloat("roughnessFactor"));
            SetTexture(metal, material, "_MetallicGlossMap");
        }
        if (written.FindChannel("Normal") is { } bumps) SetTexture(bumps, material, "_BumpMap");
        if (written.FindChannel("Occlusion") is { } occlusion) SetTexture(occlusion, material, "_OcclusionMap");
        // Without the keyword the channel is left alone. The emissive factor of glTF is black by
        // default, so the material does not glow, whatever colour it still holds.
        if (material.HasKeyword("_EMISSION") && written.FindChannel("Emissive") is { } glow)
        {
            glow.Color = material.GetColor("_EmissionColor").Linear.ToVector();
            SetTexture(glow, material, "_EmissionMap");
        }
        return written;
    }

    private void SetTexture(Gltf.MaterialChannel channel, Material material, string property)
    {
        // Stops at an empty slot and at textures that are not a Picture.
        if (material.GetTexture(property) is not Picture picture) return;
        if (!_images.TryGetValue(picture, out var image))
        {
            // Turning a picture into PNG is costly, so materials that share one also share the
            // image. Wrapping belongs to the sampler, not to the image.
            image = _images[picture] = _file.UseImage(new MemoryImage(PictureFile.ToPng(picture)));
            image.Name = picture.Name;
        }
        // The 0 is the set of texture coordinates, which WriteMesh stores as TEXCOORD_0.
        channel.SetTexture(0, _file.UseTexture(image, _file.UseTextureSampler(ModeOf(picture.Wrap), ModeOf(picture.VerticalWrap),
            Gltf.TextureMipMapFilter.LINEAR_MIPMAP_LINEAR, Gltf.TextureInterpolationFilter.LINEAR)));
    }

    private static Gltf.TextureWrapMode ModeOf(TextureWrap wrap) => wrap switch
    {
        TextureWrap.Clamp => Gltf.TextureWrapMode.CLAMP_TO_EDGE,
        TextureWrap.Mirror => Gltf.TextureWrapMode.MIRRORED_REPEAT,
        _ => Gltf.TextureWrapMode.REPEAT,
    };

    private void AddClip(AnimationClip clip, Transform root)
    {
        var animation = _file.CreateAnimation(clip.Name);
        // glTF allows one channel for each pair of node and property. Tracks of blend shapes share
        // such a pair and go out together; for the other kinds, Single throws if there are two.
        foreach (var tracks in clip.Tracks.GroupBy(track => (track.Target, track.Moves)))
        {
            // Targets are paths below the object given to Write, and an empty one means that
            // object itself.
            var target = tracks.Key.Target.Length == 0 ? root : root.FindChild(tracks.Key.Target);
            if (target == null || !_nodes.TryGetValue(target, out var node))
                throw new ArgumentException(
                    $"The clip \"{clip.Name}\" moves \"{tracks.Key.Target}\", which is not part of the saved objects.");
            switch (tracks.Key.Moves)
            {
                case Moves.Position:
                    animation.CreateTranslationChannel(node, Keys(tracks.Single(), value => Mirror.Point(value.AsVector3())));
                    break;
                case Moves.Rotation:
                    animation.CreateRotationChannel(node, Keys(tracks.Single(), value => Mirror.Turn(value.AsQuaternion())));
                    break;
                case Moves.Scale: animation.CreateScaleChannel(node, Keys(tracks.Single(), value => value.AsVector3())); break;
                case Moves.BlendShape: AddWeights(animation, node, target, [.. tracks]); break;
                default: throw new ArgumentException($"A model file cannot hold what \"{clip.Name}\" does with {tracks.First().Name}.");
            }
        }
    }

    /// <summary>A file knows only the weights of all shapes together.</summary>
    private static void AddWeights(Gltf.Animation animation, Gltf.Node node, Transform target, AnimationTrack[] tracks)
    {
        var shapes = target.Find<SkinnedMeshRenderer>()?.Mesh?.BlendShapes ?? [];
        // One place for each shape in the mesh's order, which is also the order of the weights in
        // the file. A shape that no track moves has null here.
        var byShape = shapes.Select(shape => Array.Find(tracks, track => track.Name == shape.Name)).ToArray();
        // Each time that occurs in any track gets a full row of weights, so tracks are sampled
        // between their own keys as well. Weights run to 100 here and to 1 in the file: a shape at
        // 100 beside one without a track gives the row 1, 0.
        var keys = tracks.SelectMany(track => track.Times).Distinct().Order()
            .ToDictionary(time => time, time => byShape.Select(track => track?.At(time).X / 100 ?? 0).ToArray());
        animation.CreateMorphChannel(node, keys, shapes.Length);
    }

    /// <summary>A file cannot hold two keys at one time: the second one of a jump comes a hair later.</summary>
    private static Dictionary<float, T> Keys<T>(AnimationTrack track, Func<Vector4, T> convert)
    {
        var keys = new Dictionary<float, T>();
        for (var i = 0; i < track.Times.Count; i++)
        {
            // The first key keeps its time and later ones move to the next float that is free. Two
            // keys at 1 end up at 1 and about 1.0000001, so the jump keeps its direction.
            var time = track.Times[i];
            while (!keys.TryAdd(time, convert(track.Values[i]))) time = MathF.BitIncrement(time);
        }
        return keys;
    }
}
