using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// Shows a mesh that bones bend and blend shapes change. Everything may be exchanged while it is shown; missing bones
/// hold their vertices at the object's own place.
/// </summary>
[OpenToPacks]
public class SkinnedMeshRenderer : Renderer
{
    private float[] _weights = [];
    private Bounds? _aroundRoot;

    public Mesh? Mesh
    {
        get;
        set
        {
            if (field == value) return;
            field = value;
            // The same number means another shape in another mesh.
            _weights = new float[value?.BlendShapes.Length ?? 0];
            _aroundRoot = null;
        }
    }

    /// <summary>In the order that the mesh's bone weights count in.</summary>
    public Transform?[] Bones { get; set; } = [];
    public Transform? RootBone { get; set; }

    /// <summary>0 to 100 for each blend shape of the mesh.</summary>
    [NotInScenes] public IReadOnlyList<float> Weights => _weights;

    /// <summary>
    /// The box around it follows the bones also while no camera sees it. Otherwise it keeps its form then and only goes
    /// where the root bone goes.
    /// </summary>
    public bool UpdateWhenOffScreen { get; set; }

    public float GetWeight(int shape) => shape >= 0 && shape < _weights.Length ? _weights[shape] : 0;

    public void SetWeight(int shape, float weight)
    {
        if (shape >= 0 && shape < _weights.Length) _weights[shape] = weight;
    }

    [NotInScenes]
    public override Bounds Bounds
    {
        get
        {
            if (!Mesh.Exists()) return new Bounds(Transform.Position, default);
            var root = RootBone.OrNone() ?? Transform;
            if (_aroundRoot is { } known && !UpdateWhenOffScreen && !IsVisible) return known.Transformed(root.ToWorld);
            var bounds = Measure(Mesh);
            if (!UpdateWhenOffScreen && Matrix4x4.Invert(root.ToWorld, out var toRoot)) _aroundRoot = bounds.Transformed(toRoot);
            return bounds;
        }
    }

    protected internal override Mesh? DrawnMesh => Mesh.OrNone();

    private Bounds Measure(Mesh mesh)
    {
        Bounds? all = null;
        var boxes = mesh.BoneBounds;
        for (var i = 0; i < boxes.Length; i++)
        {
            if (boxes[i] is not { } box) continue;
            var bone = i < Bones.Length ? Bones[i].OrNone() : null;
            var here = bone != null ? box.Transformed(bone.ToWorld) : mesh.Bounds.Transformed(Transform.ToWorld);
            all = all?.Including(here) ?? here;
        }
        return all ?? mesh.Bounds.Transformed(Transform.ToWorld);
    }
}
