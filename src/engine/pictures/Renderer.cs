namespace Kovra.Engine;

/// <summary>
/// Something on a scene object that cameras can see. Plain data: it exists on a server without a screen as well.
/// </summary>
public abstract class Renderer : Component
{
    private Material[] _sharedMaterials = [];

    /// <summary>One for each part of the mesh. Others may use the same ones; changing one changes all who use it.</summary>
    public Material[] SharedMaterials
    {
        get => _sharedMaterials;
        set => _sharedMaterials = value ?? [];
    }

    [NotInScenes] public Material? SharedMaterial
    {
        get => _sharedMaterials.Length > 0 ? _sharedMaterials[0] : null;
        set => _sharedMaterials = value == null ? [] : [value, .. _sharedMaterials.Skip(1)];
    }

    /// <summary>The first material, copied for this renderer alone when it is first asked for.</summary>
    [NotInScenes] public Material? Material
    {
        get
        {
            if (SharedMaterial is not { } shared || shared == _own) return _own = SharedMaterial;
            return SharedMaterial = _own = new Material(shared);
        }
        set => SharedMaterial = _own = value;
    }

    public bool CastsShadows { get; set; } = true;
    public bool ReceivesShadows { get; set; } = true;

    /// <summary>The upright box around it in the world.</summary>
    [NotInScenes] public abstract Bounds Bounds { get; }

    private Material? _own;
}

/// <summary>Shows a mesh at the place of its object.</summary>
public class MeshRenderer : Renderer
{
    public Mesh? Mesh { get; set; }

    [NotInScenes] public override Bounds Bounds =>
        Mesh.Exists() ? Mesh.Bounds.Transformed(Transform.ToWorld) : new Bounds(Transform.Position, default);
}
