/*
 * Remembers places the object has passed and draws a band through them. LateTick drops expired
 * places and adds the current one; PrepareFor hands the rest to the ribbon, which builds the mesh
 * for that camera. The list runs from oldest to newest, and both methods rely on that.
 */
using System.Numerics;
using System.Runtime.InteropServices;

namespace Kovra.Engine;

/// <summary>A band behind a moving object that fades out with time.</summary>
[OpenToPacks]
public sealed class TrailRenderer : Renderer
{
    private readonly List<(Vector3 Place, double Since)> _steps = [];
    private readonly List<Vector3> _points = [];
    private readonly Ribbon _ribbon = new();

    public TrailRenderer()
    {
        CastsShadows = false;
        SharedMaterials = [EffectMaterials.Plain];
    }

    /// <summary>How long each part of it stays.</summary>
    public float Seconds { get; set; } = 1;

    /// <summary>Metres, at the object and at the far end.</summary>
    public float StartWidth { get; set; } = 0.1f;
    public float EndWidth { get; set; }

    /// <summary>From the object to the far end.</summary>
    public Gradient Colors { get; set; } = Gradient.Between(Color.White, Color.White.WithAlpha(0));

    /// <summary>Metres between two of its points.</summary>
    public float Step { get; set; } = 0.05f;

    public void Clear() => _steps.Clear();

    [NotInScenes]
    public override Bounds Bounds
    {
        get
        {
            var bounds = new Bounds(Transform.Position, default);
            foreach (var (place, _) in _steps) bounds = bounds.Including(place);
            return bounds.Grown(new Vector3(MathF.Max(StartWidth, EndWidth)));
        }
    }

    /// <summary>
    /// Otherwise an object that is soon enabled again elsewhere would draw a straight band from its
    /// old places.
    /// </summary>
    protected override void OnDisabled() => Clear();

    protected override void LateTick()
    {
        var now = SceneObject.World.Clock.Now;
        var old = 0;
        while (old < _steps.Count && now - _steps[old].Since > Seconds) old++;
        _steps.RemoveRange(0, old);
        var place = Transform.Position;
        // Measured from the last place kept, not from the last tick: moving 0.03 a tick with a
        // Step of 0.05 keeps 0, 0.06, 0.12.
        if (_steps.Count == 0 || Vector3.Distance(_steps[^1].Place, place) >= Step) _steps.Add((place, now));
    }

    protected internal override Mesh? DrawnMesh => _ribbon.Mesh;
    protected internal override Matrix4x4 DrawnAt => Matrix4x4.Identity;

    protected internal override void PrepareFor(Camera camera)
    {
        _points.Clear();
        // Lets the band reach the object between steps too; if it stands on the newest one, the
        // ribbon drops the double.
        _points.Add(Transform.Position);
        for (var i = _steps.Count - 1; i >= 0; i--) _points.Add(_steps[i].Place);
        _ribbon.Make(camera, CollectionsMarshal.AsSpan(_points), false, StartWidth, EndWidth, Colors);
    }
}
