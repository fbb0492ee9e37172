/*
 * Turns an opened glTF file into a Model, in passes that have to keep their order. The nodes first
 * become a tree of ObjectPlans below one root; only then do meshes, materials and bones go onto
 * them, since a skin may name a node anywhere in that tree. Checks of the whole model, materials
 * and clips come last, because they need what the renderers left in the shared dictionaries. An
 * instance serves one file once: the static Read makes it, runs it and lets it go.
 */
using System.Numerics;
using SharpGLTF.Transforms;
using Gltf = SharpGLTF.Schema2;

namespace Kovra.Engine;

/// <summary>Makes a model of glTF 2.0, the format that 3D tools have in common.</summary>
internal sealed class GltfReader
{
    private readonly ObjectPlan _root;
    private readonly bool _standsAlone;
    private readonly ModelBudget _budget;
    private readonly GltfMeshes _meshes;
    private readonly GltfMaterials _materials;
    /// <summary>
    /// Holds the objects of nodes, not the extra ones for GPU instances. So Read can add instances
    /// while it walks through this dictionary, and bones and clips find the node's own object.
    /// </summary>
    private readonly Dictionary<Gltf.Node, ObjectPlan> _plans = [];
    private readonly Dictionary<ObjectPlan, Mesh> _shown = [];
    /// <summary>
    /// One entry for each joint of the skin, in the skin's order, and null where the joint's node
    /// has no plan.
    /// </summary>
    private readonly Dictionary<ObjectPlan, ObjectPlan?[]> _bones = [];
    /// <summary>
    /// Materials on triangles with a corner whose vertex colour has an alpha below 1. The set is
    /// complete only after the last renderer, so MakeSolid has to wait until then.
    /// </summary>
    private readonly HashSet<Material> _veils = [];
    private bool _isSeen;

    private GltfReader(string name, GltfFile file, GltfMaterials materials, CancellationToken cancellation)
    {
        _root = new ObjectPlan(name);
        _standsAlone = file.StandsAlone;
        _budget = new ModelBudget(file.StandsAlone, cancellation);
        _meshes = new GltfMeshes(file, _budget);
        _materials = materials;
    }

    public static Model Read(string name, GltfFile file, CancellationToken cancellation)
    {
        var source = file.Open();
        // Open takes no token, so a cancellation during it is noticed here, before the materials
        // are read.
        cancellation.ThrowIfCancellationRequested();
        var materials = new GltfMaterials(source, file, cancellation);
        return new GltfReader(name, file, materials, cancellation).Read(source, file);
    }

    /// <summary>A matrix may slant or flatten, which objects cannot do; they come as near as they can.</summary>
    public static AffineTransform Decompose(AffineTransform transform)
    {
        if (transform.TryDecompose(out var parts)) return parts;
        var matrix = transform.Matrix;
        var (right, up, forward) = (matrix.X.AsVector3(), matrix.Y.AsVector3(), matrix.Z.AsVector3());
        // A mirroring matrix has a negative determinant. The sign goes to x alone, because one
        // flipped axis mirrors while two would only turn.
        var scale = new Vector3(right.Length() * (matrix.GetDeterminant() < 0 ? -1 : 1), up.Length(), forward.Length());
        // CreateWorld points z against the forward it gets, hence the minus. Z keeps its direction
        // and y is squared to it: rows (1,0,0), (1,1,0), (0,0,1) give a turn of 45 degrees about z
        // and a scale of (1, 1.414, 1).
        var rotation = Quaternion.Normalize(Quaternion.CreateFromRotationMatrix(Matrix4x4.CreateWorld(default, -forward, up)));
        // If the y or z row has no length, the rotation is NaN and the object stays unturned.
        return new AffineTransform(scale, float.IsFinite(rotation.W) ? rotation : Quaternion.Identity, matrix.Translation);
    }

    private Model Read(Gltf.ModelRoot source, GltfFile file)
    {
        var top = (source.DefaultScene ?? source.LogicalScenes.FirstOrDefault())?.VisualChildren
            ?? source.LogicalNodes.Where(node => node.VisualParent == null);
        // The placement goes onto the top nodes only, as children inherit it through their
        // parents.
        foreach (var node in WithoutCoarseLevels(top))
            AddNode(node, _root, file.Placement.IsIdentity ? node.LocalTransform : node.LocalMatrix * file.Placement);
        foreach (var (node, plan) in _plans.Where(entry => entry.Key.Mesh != null))
        {
            if (node.GetGpuInstancing() is not { Count: > 0 } instances) AddRenderer(node, plan);
            else
                for (var i = 0; i < instances.Count; i++)
                    AddRenderer(node, AddObject($"{plan.Name} {i + 1}", plan, instances.GetLocalTransform(i)));
        }
        if (_plans.Count == 0 && source.LogicalMaterials.Count == 0) throw new InvalidDataException(ModelErrors.NothingToSee);
        if (_plans.Keys.Any(node => node.Mesh != null) && !_isSeen)
            throw new InvalidDataException(_shown.Count == 0 ? ModelErrors.NoFaces : ModelErrors.NothingToSee);
        if (file.IsFromOlderFormat)
            SharedSkin.Rebind(_plans.Where(entry => _shown.ContainsKey(entry.Value))
                .OrderBy(entry => entry.Key.Mesh.LogicalIndex).Select(entry => (entry.Value, _shown[entry.Value])));
        if (file.StandsAlone) CheckLayers();
        _materials.MakeSolid(_veils);
        // Null paths are kept too, so a node without a plan is looked up just once.
        var paths = new Dictionary<Gltf.Node, string?>();
        var clips = GltfClips.Read(source, file.Name, _budget, node =>
            paths.TryGetValue(node, out var path) ? path : paths[node] = _plans.GetValueOrDefault(node)?.PathBelow(_root));
        return new Model(_root, _shown, [.. _materials.All], clips);
    }

    private void CheckLayers()
    {
        var layers = new ModelLayers();
        // A corner goes through the bind pose first and then from the bone up to the top. The
        // object itself stands in for a missing bone.
        foreach (var (plan, mesh) in _shown)
            layers.Add(mesh, _bones.TryGetValue(plan, out var bones)
                ? [.. mesh.BindPoses.Zip(bones, (pose, bone) => pose * (bone ?? plan).ToTop)]
                : [plan.ToTop]);
    }

    /// <summary>Corners that lie on one line make no surface, unless a blend shape moves them.</summary>
    private static bool HasSurface(Mesh mesh)
    {
        const float leastSine = 1e-6f;
        return mesh.BlendShapes.Length > 0 || mesh.Triangles.SelectMany(part => part.Chunk(3)).Any(corners =>
        {
            var (a, b, c) = (mesh.Positions[corners[0]], mesh.Positions[corners[1]], mesh.Positions[corners[2]]);
            // Sides of length 1 make this the sine of the angle at a, whatever the triangle's
            // size. Corners at x = 0, 1 and 2 on one line give 0. If b or c equals a, the result
            // is NaN, which fails the comparison as well.
            return Vector3.Cross(Vector3.Normalize(b - a), Vector3.Normalize(c - a)).Length() > leastSine;
        });
    }

    private void AddNode(Gltf.Node node, ObjectPlan parent, AffineTransform transform)
    {
        var plan = _plans[node] = AddObject(node.Name ?? node.Mesh?.Name ?? $"Object {node.LogicalIndex}", parent, transform);
        foreach (var child in WithoutCoarseLevels(node.VisualChildren)) AddNode(child, plan, child.LocalTransform);
    }

    /// <summary>
    /// A level that is left out takes its whole subtree along, and none of those nodes gets a plan.
    /// </summary>
    private static IEnumerable<Gltf.Node> WithoutCoarseLevels(IEnumerable<Gltf.Node> nodes)
    {
        Gltf.Node[] all = [.. nodes];
        return all.Zip(LevelsOfDetail.Shown(Array.ConvertAll(all, node => node.Name ?? ""))).Where(entry => entry.Second)
            .Select(entry => entry.First);
    }

    private ObjectPlan AddObject(string name, ObjectPlan parent, AffineTransform transform)
    {
        _budget.Objects.Spend(1);
        var place = Decompose(transform);
        GltfMeshes.CheckFinite([place.Translation, place.Scale]);
        // A rotation of zero length becomes NaN here, which the check of W below turns into no
        // rotation.
        var rotation = Quaternion.Normalize(place.Rotation);
        return new ObjectPlan(GltfFile.Shorten(name), parent)
        {
            Position = Mirror.Point(place.Translation),
            Rotation = float.IsFinite(rotation.W) ? Mirror.Turn(rotation) : Quaternion.Identity,
            Scale = place.Scale,
        };
    }

    private void AddRenderer(Gltf.Node node, ObjectPlan plan)
    {
        var mesh = _meshes.Read(node.Mesh, node.Skin);
        if (mesh.Triangles.All(part => part.Length == 0)) return;
        _shown[plan] = mesh;
        var bends = node.Skin != null || mesh.BlendShapes.Length > 0;
        var renderer = bends ? plan.Add<SkinnedMeshRenderer>() : plan.Add<MeshRenderer>();
        // Has to pick the same primitives as the mesh has parts, in the same order, because
        // materials and triangles are paired by position.
        var materials = node.Mesh.Primitives.Where(GltfMeshes.HasTriangles).Select(part => _materials.For(part.Material)).ToArray();
        foreach (var (material, part) in materials.Zip(mesh.Triangles))
            if (mesh.Colors.Length > 0 && part.Any(corner => mesh.Colors[corner].A < 1)) _veils.Add(material);
        renderer.Set(nameof(MeshRenderer.Mesh), mesh);
        renderer.Set(nameof(Renderer.SharedMaterials), materials);
        // In a room's own files, what cannot be seen may be a collider.
        _isSeen = _isSeen || HasSurface(mesh) && (!_standsAlone || materials.Any(GltfMaterials.CanBeSeen));
        if (node.Skin == null) return;

        // Missing joints stay in the list as null, so that the others keep the index by which the
        // bone weights name them.
        var bones = _bones[plan] = [.. node.Skin.Joints.Select(joint => _plans.GetValueOrDefault(joint))];
        renderer.Set(nameof(SkinnedMeshRenderer.Bones), bones);
        renderer.Set(nameof(SkinnedMeshRenderer.RootBone),
            node.Skin.Skeleton is { } skeleton && _plans.TryGetValue(skeleton, out var root) ? root : bones.FirstOrDefault());
    }
}
