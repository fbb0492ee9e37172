using System.Numerics;

namespace Kovra.Engine;

/// <summary>Goes through all renderers for one camera and sorts what it sees, and what throws shadows into its view.</summary>
internal sealed class SceneWalk(Gpu gpu, GpuPrograms programs)
{
    private static readonly Material NoMaterial = new(Shaders.Standard);
    private static readonly Material PlainShadow = new(Shaders.Standard);

    public DrawList Seen { get; } = new(gpu);
    public DrawList Shadows { get; } = new(gpu);
    public ObjectTable Objects { get; } = new(gpu.GL);

    public int Count { get; private set; }

    public void Go(World world, Camera camera, in Frustum view, in Frustum? sun)
    {
        Seen.Clear();
        Shadows.Clear();
        Objects.Clear();
        Count = 0;
        var eye = camera.Transform.Position;
        foreach (var list in world.Index.Of(typeof(Renderer)))
            foreach (var component in list)
            {
                var renderer = (Renderer)component;
                if (!renderer.IsActive || (camera.LayerMask >> renderer.SceneObject.Layer & 1) == 0) continue;
                var bounds = renderer.Bounds;
                var isSeen = view.Touches(bounds);
                var throwsShadow = sun is { } sunView && renderer.CastsShadows && sunView.Touches(bounds);
                if (!isSeen && !throwsShadow) continue;

                if (isSeen)
                {
                    renderer.LastSeen = world.Clock.Frame;
                    renderer.PrepareFor(camera);
                    Count++;
                }
                if (renderer.DrawnMesh is { } mesh) Add(renderer, GpuMesh.Of(gpu, mesh), mesh, isSeen, throwsShadow, Vector3.Distance(bounds.Center, eye));
            }
        Seen.Plan(Objects);
        Shadows.Plan(Objects);
    }

    private void Add(Renderer renderer, GpuMesh mesh, Mesh source, bool isSeen, bool throwsShadow, float distance)
    {
        var flags = mesh.Flags;
        var pose = Vector4.Zero;
        if (renderer is SkinnedMeshRenderer skinned) pose = WritePose(skinned, source, ref flags);
        else flags &= ~(ShaderFlags.Bones | ShaderFlags.Shapes);

        var materials = renderer.SharedMaterials;
        var mirrored = renderer.DrawnAt.GetDeterminant() < 0;
        for (var part = 0; part < mesh.Parts.Length; part++)
        {
            if (mesh.Parts[part].Count == 0) continue;
            var own = part < materials.Length ? materials[part].OrNone() : null;
            var material = GpuMaterial.Of(gpu, programs, own ?? NoMaterial, own == null ? null : renderer.Overrides, part);
            var item = new DrawItem { Renderer = renderer, Material = material, Mesh = mesh, Part = part, Flags = flags, Mirrored = mirrored, Pose = pose };
            if (isSeen)
            {
                if (!renderer.ReceivesShadows) item.Flags |= ShaderFlags.Unshadowed;
                Seen.Add(item, distance);
            }
            if (!throwsShadow || !material.CastsShadows) continue;
            if (material.HasPlainShadow) item.Material = GpuMaterial.Of(gpu, programs, PlainShadow, null, 0);
            item.Flags = flags & ~ShaderFlags.Colors | ShaderFlags.DepthOnly;
            Shadows.Add(item, distance);
        }
    }

    /// <summary>Bones and the blend shapes in use, for the device: where they stand in the table, and how many shapes.</summary>
    private Vector4 WritePose(SkinnedMeshRenderer renderer, Mesh mesh, ref ShaderFlags flags)
    {
        var bones = Objects.Count;
        if (mesh.BindPoses.Length == 0) flags &= ~ShaderFlags.Bones;
        if ((flags & ShaderFlags.Bones) != 0)
        {
            var home = renderer.Transform.ToWorld;
            for (var i = 0; i < mesh.BindPoses.Length; i++)
            {
                var bone = i < renderer.Bones.Length ? renderer.Bones[i].OrNone() : null;
                Objects.AddMatrix(bone == null ? home : mesh.BindPoses[i] * bone.ToWorld);
            }
        }
        if ((flags & ShaderFlags.Shapes) == 0) return new Vector4(bones, 0, 0, 0);

        var shapes = Objects.Count;
        for (var i = 0; i < mesh.BlendShapes.Length; i++)
            if (renderer.GetWeight(i) is var weight && weight != 0) Objects.Add(new Vector4(i * mesh.Positions.Length * 2, weight / 100, 0, 0));
        if (Objects.Count == shapes) flags &= ~ShaderFlags.Shapes;
        return new Vector4(bones, shapes, Objects.Count - shapes, 0);
    }
}
