using System.Numerics;
using Kovra.Engine;

/// <summary>Lines at a held thing that show through everything. Only the holder has them.</summary>
[Order(NetworkGrabbableObject.AfterPlayers + 1)]
public abstract class Gizmo : Behaviour
{
    private const string OverlayShader = "Custom/AlwaysOnTop";

    private readonly List<Renderer> _parts = [];

    /// <summary>It is shown. A new gizmo is hidden.</summary>
    [NotInScenes] public new bool IsActive { get; private set; }

    protected Transform? Target { get => field.OrNone(); private set; }
    protected Camera? Camera { get => field.OrNone(); private set; }

    public virtual void SetTarget(Transform? target, Camera? camera)
    {
        Target = target;
        Camera = camera;
    }

    public virtual void SetActive(bool value)
    {
        IsActive = value;
        foreach (var part in _parts) part.SceneObject.ActiveSelf = value;
    }

    /// <summary>Once a frame while it is shown, after the thing has been moved.</summary>
    protected abstract void Refresh(Transform target);

    protected sealed override void LateTick()
    {
        if (!IsActive || Target is not { } target) return;
        // A gizmo that was put on the thing's own object stays as it is.
        if (Transform != target)
        {
            Transform.SetPose(target.Position, target.WorldRotation);
            // Below a stretched thing, balls and cubes keep their shape.
            Transform.LocalScale = Vector3.One / (Transform.Parent?.WorldScale ?? Vector3.One);
        }
        Refresh(target);
    }

    protected override void OnDestroyed()
    {
        foreach (var part in _parts)
        {
            part.SharedMaterial?.Destroy();
            (part as MeshRenderer)?.Mesh?.Destroy();
            part.SceneObject.OrNone()?.Destroy();
        }
    }

    protected LineRenderer AddLine(string name, int points)
    {
        var line = AddPart<LineRenderer>(name, Transform, Color.White);
        line.PointCount = points;
        line.CapPoints = 4;
        line.CornerPoints = 4;
        return line;
    }

    /// <param name="parent">Without one it stands by itself in the scene.</param>
    protected MeshRenderer AddSolid(string name, Transform? parent, Mesh mesh, Color color)
    {
        var solid = AddPart<MeshRenderer>(name, parent, color);
        solid.Mesh = mesh;
        // Over the lines that meet in it.
        solid.SortingOrder = 1;
        return solid;
    }

    /// <summary>Only what has changed: new colours cost memory.</summary>
    protected static void Paint(LineRenderer line, Color color, float startWidth, float endWidth)
    {
        if (line.Colors.ColorKeys is not [var first, ..] || first.Color != color) line.SetColors(color, color);
        if (line.StartWidth != startWidth || line.EndWidth != endWidth) line.SetWidth(startWidth, endWidth);
    }

    protected static void Paint(MeshRenderer solid, Color color)
    {
        if (solid.SharedMaterial!.GetColor(Material.MainColor) != color) solid.SharedMaterial.SetColor(Material.MainColor, color);
    }

    private T AddPart<T>(string name, Transform? parent, Color color) where T : Renderer, new()
    {
        var part = new SceneObject(name, parent, IsActive).Add<T>();
        part.SharedMaterial = new Material(OverlayShader).SetColor(Material.MainColor, color);
        part.CastsShadows = false;
        _parts.Add(part);
        return part;
    }
}
