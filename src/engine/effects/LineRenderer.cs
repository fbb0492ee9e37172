using System.Numerics;
using System.Runtime.InteropServices;

namespace Kovra.Engine;

/// <summary>A line through points that shows its full width to every camera.</summary>
public sealed class LineRenderer : Renderer
{
    private readonly List<Vector3> _points = [];
    private readonly List<Vector3> _inWorld = [];
    private readonly Ribbon _ribbon = new();
    private (int Version, Matrix4x4 At, Vector3 Eye, Quaternion View) _made;
    private int _version = 1;

    public LineRenderer()
    {
        CastsShadows = false;
        SharedMaterials = [EffectMaterials.Plain];
    }

    public IReadOnlyList<Vector3> Points
    {
        get => _points;
        set => SetPoints([.. value]);
    }

    /// <summary>New points start at the origin.</summary>
    [NotInScenes]
    public int PointCount
    {
        get => _points.Count;
        set
        {
            CollectionsMarshal.SetCount(_points, Math.Max(0, value));
            _version++;
        }
    }

    /// <summary>Points are places in the world, wherever the object stands; otherwise they go with it.</summary>
    public bool InWorld { get; set => Change(ref field, value); } = true;

    /// <summary>The last point is joined to the first.</summary>
    public bool Closed { get; set => Change(ref field, value); }

    /// <summary>Metres.</summary>
    public float StartWidth { get; set => Change(ref field, value); } = 0.1f;
    public float EndWidth { get; set => Change(ref field, value); } = 0.1f;

    /// <summary>From the first point to the last. To change it, set another one.</summary>
    public Gradient Colors { get; set => Change(ref field, value); } = new();

    /// <summary>The more, the rounder.</summary>
    public int CapPoints { get; set => Change(ref field, Math.Clamp(value, 0, 90)); }
    public int CornerPoints { get; set => Change(ref field, Math.Clamp(value, 0, 90)); }

    public void SetPoint(int index, Vector3 point)
    {
        if (index < 0 || index >= _points.Count || _points[index] == point) return;
        _points[index] = point;
        _version++;
    }

    public void SetPoints(params ReadOnlySpan<Vector3> points)
    {
        _points.Clear();
        _points.AddRange(points);
        _version++;
    }

    public void SetWidth(float start, float end) => (StartWidth, EndWidth) = (start, end);
    public void SetColors(Color start, Color end) => Colors = Gradient.Between(start, end);

    [NotInScenes]
    public override Bounds Bounds
    {
        get
        {
            if (_points.Count == 0) return new Bounds(Transform.Position, default);
            var bounds = new Bounds(_points[0], default);
            foreach (var point in _points) bounds = bounds.Including(point);
            return (InWorld ? bounds : bounds.Transformed(Transform.ToWorld)).Grown(new Vector3(MathF.Max(StartWidth, EndWidth)));
        }
    }

    protected internal override Mesh? DrawnMesh => _ribbon.Mesh;
    protected internal override Matrix4x4 DrawnAt => Matrix4x4.Identity;

    protected internal override void PrepareFor(Camera camera)
    {
        var at = InWorld ? Matrix4x4.Identity : Transform.ToWorld;
        var now = (_version, at, camera.Transform.Position, camera.Orthographic ? camera.Transform.WorldRotation : default);
        if (now == _made) return;
        _made = now;
        _inWorld.Clear();
        foreach (var point in _points) _inWorld.Add(Vector3.Transform(point, at));
        (_ribbon.CapPoints, _ribbon.CornerPoints) = (CapPoints, CornerPoints);
        _ribbon.Make(camera, CollectionsMarshal.AsSpan(_inWorld), Closed, StartWidth, EndWidth, Colors);
    }

    private void Change<T>(ref T field, T value)
    {
        field = value;
        _version++;
    }
}
