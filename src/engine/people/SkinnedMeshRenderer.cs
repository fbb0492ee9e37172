namespace Kovra.Engine;

/// <summary>
/// Shows a mesh that bones bend and blend shapes change. Everything may be exchanged while it is shown; missing bones
/// hold their vertices at the object's own place.
/// </summary>
public class SkinnedMeshRenderer : Renderer
{
    private float[] _weights = [];

    public Mesh? Mesh
    {
        get;
        set
        {
            if (field == value) return;
            field = value;
            // The same number means another shape in another mesh.
            _weights = new float[value?.BlendShapes.Length ?? 0];
        }
    }

    /// <summary>In the order that the mesh's bone weights count in.</summary>
    public Transform?[] Bones { get; set; } = [];
    public Transform? RootBone { get; set; }

    /// <summary>0 to 100 for each blend shape of the mesh.</summary>
    [NotInScenes] public IReadOnlyList<float> Weights => _weights;

    /// <summary>The box around it follows the bones also while no camera sees it.</summary>
    public bool UpdateWhenOffScreen { get; set; }

    public float GetWeight(int shape) => shape >= 0 && shape < _weights.Length ? _weights[shape] : 0;

    public void SetWeight(int shape, float weight)
    {
        if (shape >= 0 && shape < _weights.Length) _weights[shape] = weight;
    }

    [NotInScenes] public override Bounds Bounds =>
        Mesh.Exists() ? Mesh.Bounds.Transformed((RootBone.OrNone() ?? Transform).ToWorld) : new Bounds(Transform.Position, default);

    protected internal override Mesh? DrawnMesh => Mesh.OrNone();
}
