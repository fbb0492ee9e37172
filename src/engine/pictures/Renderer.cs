using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// Something on a scene object that cameras can see. Plain data: it exists on a server without a screen as well.
/// </summary>
public abstract class Renderer : Component
{
    private Material[] _sharedMaterials = [];
    private Material?[] _own = [];

    /// <summary>One for each part of the mesh. Others may use the same ones; changing one changes all who use it.</summary>
    public Material[] SharedMaterials
    {
        get => _sharedMaterials;
        set => _sharedMaterials = value ?? [];
    }

    [NotInScenes]
    public Material? SharedMaterial
    {
        get => _sharedMaterials.Length > 0 ? _sharedMaterials[0] : null;
        set => _sharedMaterials = value == null ? [] : [value, .. _sharedMaterials.Skip(1)];
    }

    /// <summary>The first material, copied for this renderer alone when it is first asked for.</summary>
    [NotInScenes]
    public Material? Material
    {
        get => OwnMaterial(0);
        set
        {
            SharedMaterial = value;
            _own = value == null ? [] : [value, .. _own.Skip(1)];
        }
    }

    /// <summary>The same for any part of the mesh. Null for a part without a material.</summary>
    public Material? OwnMaterial(int part)
    {
        if (_sharedMaterials.ElementAtOrDefault(part) is not { } shared) return null;
        if (_own.Length <= part) Array.Resize(ref _own, part + 1);
        if (_own[part] == shared) return shared;
        _sharedMaterials = [.. _sharedMaterials]; // Other renderers may have the very same list.
        return _own[part] = _sharedMaterials[part] = new Material(shared);
    }

    /// <summary>Stand in place of the same values of all its materials, for this renderer alone.</summary>
    [NotInScenes] public MaterialValues? Overrides { get; set; }

    public bool CastsShadows { get; set; } = true;
    public bool ReceivesShadows { get; set; } = true;

    /// <summary>Among see-through things: higher numbers are drawn over lower ones, whatever their distance.</summary>
    public int SortingOrder { get; set; }

    /// <summary>Wherever a camera looks: for what its shader moves far beyond its bounds.</summary>
    public bool IsAlwaysDrawn { get; set; }

    /// <summary>Drawn so many times at its place. Its shader learns from <c>copyNumber()</c> which one it is at.</summary>
    [NotInScenes] public int Copies { get; set; } = 1;

    /// <summary>The upright box around it in the world.</summary>
    [NotInScenes] public abstract Bounds Bounds { get; }

    /// <summary>Some camera saw it in the last frame. False where nothing is drawn at all.</summary>
    [NotInScenes] public bool IsVisible => SceneObject.World.Clock.Frame - LastSeen <= 1;

    /// <summary>What cameras draw now.</summary>
    protected internal abstract Mesh? DrawnMesh { get; }

    /// <summary>Takes the mesh into the world.</summary>
    protected internal virtual Matrix4x4 DrawnAt => Transform.ToWorld;

    /// <summary>Called before a camera that has it in view draws it: the time to turn a mesh to that camera.</summary>
    protected internal virtual void PrepareFor(Camera camera) { }

    internal long LastSeen { get; set; } = long.MinValue / 2;

    /// <summary>Place and mesh with which it last threw a shadow, and the frame from which it counts as standing still.</summary>
    internal int? ShadowForm { get; set; }
    internal long RestsFrom { get; set; }
}

/// <summary>Shows a mesh at the place of its object.</summary>
[OpenToPacks]
public class MeshRenderer : Renderer
{
    public Mesh? Mesh { get; set; }

    [NotInScenes]
    public override Bounds Bounds =>
        Mesh.Exists() ? Mesh.Bounds.Transformed(Transform.ToWorld) : new Bounds(Transform.Position, default);

    protected internal override Mesh? DrawnMesh => Mesh.OrNone();
}
