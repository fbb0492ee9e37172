using System.Numerics;

namespace Kovra.Engine;

/// <summary>Goes through all renderers for one camera and sorts what it sees, and what throws shadows into its view.</summary>
internal sealed class SceneWalk(Gpu gpu, GpuPrograms programs) : IDisposable
{
    /// <summary>The shadow of what moves is drawn in each frame, and nobody can study its outline.</summary>
    private const float CoarserInMotion = 3;

    private static readonly Material NoMaterial = new(Shaders.Standard);

    private readonly ObjectTable _objects = new(gpu.GL);

    public DrawList Seen { get; } = new(gpu);
    public ShadowCasters Shadows { get; } = new(gpu);

    public int Count { get; private set; }

    /// <summary>All that was seen has its LODs.</summary>
    public bool IsSettled { get; private set; } = true;

    public void Go(World world, Camera camera, in CullingView view, in CullingView? sun)
    {
        Seen.Clear();
        Shadows.Clear();
        _objects.Clear();
        (Count, IsSettled) = (0, true);
        foreach (var list in world.Index.Of(typeof(Renderer)))
            foreach (var component in list)
            {
                var renderer = (Renderer)component;
                if (!renderer.IsActive || (camera.LayerMask >> renderer.SceneObject.Layer & 1) == 0) continue;
                var bounds = renderer.Bounds;
                var isSeen = renderer.IsAlwaysDrawn || view.Sees(bounds);
                var throwsShadow = sun is { } sunView && renderer.CastsShadows && sunView.Sees(bounds);
                if (!isSeen && !throwsShadow) continue;

                if (isSeen)
                {
                    renderer.LastSeen = world.Clock.Frame;
                    renderer.PrepareFor(camera);
                    Count++;
                }
                if (renderer.DrawnMesh is not { } mesh) continue;
                var copy = GpuMesh.Of(gpu, mesh);
                IsSettled &= !copy.IsBeingSimplified;
                var scale = MathF.Max(bounds.Extents.Length() / MathF.Max(mesh.Bounds.Extents.Length(), 1e-6f), 1e-6f);
                var look = Describe(renderer, copy, mesh);
                if (isSeen) AddSeen(look, view.ToleranceFor(bounds, isFace: mesh.BlendShapes.Length > 0) / scale, view.DistanceTo(bounds),
                    bounds.Extents.Length());
                if (throwsShadow) AddShadow(look, mesh, bounds, sun!.Value.ToleranceFor(bounds) / scale);
            }
        Seen.Plan(_objects);
        Shadows.Still.Plan(_objects);
        Shadows.Moving.Plan(_objects);
        _objects.Upload();
    }

    /// <summary>Hands shaders the table of places as it stands, when there was no walk to fill it.</summary>
    public void Bind() => _objects.Upload();

    public void Dispose() => _objects.Dispose();

    /// <summary>What is the same for all parts of a renderer's mesh.</summary>
    private DrawItem Describe(Renderer renderer, GpuMesh mesh, Mesh source)
    {
        var flags = mesh.Flags;
        var pose = Vector4.Zero;
        if (renderer is SkinnedMeshRenderer skinned) pose = WritePose(skinned, source, ref flags);
        else flags &= ~(ShaderFlags.Bones | ShaderFlags.Shapes);
        return new DrawItem
        {
            Renderer = renderer,
            Mesh = mesh,
            Flags = flags,
            Pose = pose,
            Mirrored = renderer.DrawnAt.GetDeterminant() < 0,
        };
    }

    private void AddSeen(DrawItem item, float tolerance, float distance, float radius)
    {
        if (!item.Renderer.ReceivesShadows) item.Flags |= ShaderFlags.Unshadowed;
        for (var part = 0; part < item.Mesh.PartCount; part++)
        {
            item.Triangles = item.Mesh.Choose(part, tolerance);
            item.Material = MaterialOf(item.Renderer, part);
            if (item.Triangles.Count == 0) continue;
            // Solid things count by their far side: a hall lies behind its furniture, wherever its middle is.
            var depth = item.Material.Queue < Shader.BlendedQueue ? distance + radius : distance;
            for (item.Pose.W = 0; item.Pose.W < item.Renderer.Copies; item.Pose.W++) Seen.Add(item, depth);
        }
    }

    private void AddShadow(DrawItem item, Mesh mesh, in Bounds bounds, float tolerance)
    {
        item.Flags = item.Flags.ForShadow();
        var moves = Shadows.Moves(item.Renderer, mesh);
        if (moves) tolerance *= CoarserInMotion;
        // No larger than what an outline may be off by, as eyes are.
        if (mesh.Bounds.Extents.Length() < tolerance) return;
        for (var part = 0; part < item.Mesh.PartCount; part++)
        {
            item.Triangles = item.Mesh.Choose(part, tolerance);
            item.Material = MaterialOf(item.Renderer, part);
            if (item.Triangles.Count == 0 || !item.Material.CastsShadows) continue;
            item.Material = item.Material.ForShadow();
            // Nobody knows how far a shader moves its vertices.
            var reach = item.Material.MovesVertices ? bounds.Grown(bounds.Extents + Vector3.One) : bounds;
            for (item.Pose.W = 0; item.Pose.W < item.Renderer.Copies; item.Pose.W++)
                if (item.Material.MovesVertices || moves) Shadows.AddMoving(item, reach);
                else Shadows.AddStill(item);
        }
    }

    private GpuMaterial MaterialOf(Renderer renderer, int part)
    {
        var materials = renderer.SharedMaterials;
        return part < materials.Length && materials[part].OrNone() is { } own
            ? GpuMaterial.Of(gpu, programs, own, renderer.Overrides, part)
            : GpuMaterial.Of(gpu, programs, NoMaterial, null, 0);
    }

    /// <summary>Bones and the blend shapes in use, for the GPU: where they stand in the table, and how many shapes.</summary>
    private Vector4 WritePose(SkinnedMeshRenderer renderer, Mesh mesh, ref ShaderFlags flags)
    {
        var bones = _objects.Count;
        if (mesh.BindPoses.Length == 0) flags &= ~ShaderFlags.Bones;
        if ((flags & ShaderFlags.Bones) != 0)
        {
            var home = renderer.Transform.ToWorld;
            for (var i = 0; i < mesh.BindPoses.Length; i++)
            {
                var bone = i < renderer.Bones.Length ? renderer.Bones[i].OrNone() : null;
                _objects.AddMatrix(bone == null ? home : mesh.BindPoses[i] * bone.ToWorld);
            }
        }
        if ((flags & ShaderFlags.Shapes) == 0) return new Vector4(bones, 0, 0, 0);

        var shapes = _objects.Count;
        for (var i = 0; i < mesh.BlendShapes.Length; i++)
            if (renderer.GetWeight(i) is var weight && weight != 0)
                _objects.Add(new Vector4(i * mesh.Positions.Length * 2, weight / 100, 0, 0));
        if (_objects.Count == shapes) flags &= ~ShaderFlags.Shapes;
        return new Vector4(bones, shapes, _objects.Count - shapes, 0);
    }
}
