using System.Numerics;
using System.Runtime.InteropServices;

namespace Kovra.Engine;

/// <summary>
/// A line through points that shows its full width to every camera. One of many points is drawn no finer than can be seen,
/// and turned to the eye only when that has moved noticeably.
/// </summary>
[OpenToPacks]
public sealed class LineRenderer : Renderer
{
    /// <summary>Shorter lines cost little, and are always exact.</summary>
    private const int ManyPoints = 16;
    private const float PixelsOfError = 0.7f;

    /// <summary>The share of its distance by which the eye may move. The band then looks less than 1 % narrower.</summary>
    private const float EyeSlack = 0.1f;

    private readonly List<Vector3> _points = [];
    private readonly List<Vector3> _inWorld = [];
    private readonly Ribbon _ribbon = new();
    private readonly Gradient _between = new();
    private (int Version, Matrix4x4 At, Vector3 Eye, Quaternion View) _made;
    private int _version = 1;
    private (int Version, Bounds Box) _measured;
    private LineDetail? _detail;
    private int _detailVersion;
    private float _madeTolerance;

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
            var before = _points.Count;
            CollectionsMarshal.SetCount(_points, Math.Max(0, value));
            if (value > before) CollectionsMarshal.AsSpan(_points)[before..].Clear(); // Else those that were taken away come back.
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

    public void SetColors(Color start, Color end)
    {
        _between.Become(start, end);
        Colors = _between;
    }

    [NotInScenes]
    public override Bounds Bounds
    {
        get
        {
            if (_points.Count == 0) return new Bounds(Transform.Position, default);
            if (_measured.Version != _version)
            {
                _measured = (_version, new Bounds(_points[0], default));
                foreach (var point in _points) _measured.Box = _measured.Box.Including(point);
            }
            var bounds = _measured.Box;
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
        var tolerance = 0f;
        if (_points.Count >= ManyPoints && !camera.Orthographic)
        {
            var distance = MathF.Max(Vector3.Distance(Bounds.ClosestPoint(now.Position), now.Position), camera.Near);
            tolerance = PixelsOfError * distance * 2 / (camera.Projection.M22 * camera.PixelSize.Y);
            var isSameLine = _version == _made.Version && at == _made.At;
            var isSameSight = Vector3.Distance(now.Position, _made.Eye) < EyeSlack * distance && tolerance > _madeTolerance / 2;
            if (isSameLine && isSameSight) return;
            if (_detailVersion != _version) (_detail ??= new()).Measure(CollectionsMarshal.AsSpan(_points));
            _detailVersion = _version;
        }
        _made = now;
        _ribbon.Tolerance = _madeTolerance = tolerance;
        TakePoints(at, tolerance);
        (_ribbon.CapPoints, _ribbon.CornerPoints) = (CapPoints, CornerPoints);
        _ribbon.Make(camera, CollectionsMarshal.AsSpan(_inWorld), Closed, StartWidth, EndWidth, Colors);
    }

    private void TakePoints(in Matrix4x4 at, float tolerance)
    {
        var scale = InWorld ? Vector3.One : Vector3.Abs(Transform.WorldScale);
        var largest = MathF.Max(scale.X, MathF.Max(scale.Y, scale.Z));
        _inWorld.Clear();
        for (var i = 0; i < _points.Count; i++)
            if (!(tolerance > 0) || _detail!.ErrorWithout(i) * largest >= tolerance) _inWorld.Add(Vector3.Transform(_points[i], at));
    }

    private void Change<T>(ref T field, T value)
    {
        field = value;
        _version++;
    }
}
