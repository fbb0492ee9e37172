using System.Numerics;
using Kovra.Engine;
using Kovra.Network;

/// <summary>What all lasers share: where a beam ends, and how somebody else's beam glides between two reports.</summary>
internal sealed class LaserBeam
{
    private const float ShortestSmoothTime = 0.001f;

    private readonly RayHit[] _hits = new RayHit[32];
    private (Vector3 Start, Vector3 End)? _shown;

    public static void Prepare(LineRenderer? line)
    {
        line?.InWorld = true;
        line?.PointCount = 2;
    }

    public static void Show(LineRenderer line, Vector3 start, Vector3 end)
    {
        line.SetPoint(0, start);
        line.SetPoint(1, end);
    }

    /// <summary>The share of the remaining way that a beam goes in this frame.</summary>
    public static float SmoothFactor(float smoothTime) => Scalars.SmoothingShare(Time.Delta, Math.Max(smoothTime, ShortestSmoothTime));

    /// <summary>On the first solid thing, or on a note: people walk through those, and yet want to point at them.</summary>
    public Vector3 EndOf(Ray ray, float length, LayerMask layers)
    {
        if (Physics.RayCast(ray, out var solid, length, layers)) length = solid.Distance;
        var things = layers & 1 << ProjectLayers.NumberOf(ProjectLayers.Grabbable);
        foreach (var hit in _hits.AsSpan(0, Physics.RayCastAll(ray, _hits, length, things, alsoTriggers: true)))
            if (hit.SceneObject.Find<NetworkNote>() != null) return hit.Point;
        return ray.At(length);
    }

    public void Glide(LineRenderer line, Vector3 start, Vector3 end, float factor)
    {
        var from = _shown ?? (start, end);
        _shown = (Vector3.Lerp(from.Start, start, factor), Vector3.Lerp(from.End, end, factor));
        Show(line, _shown.Value.Start, _shown.Value.End);
    }

    /// <summary>The next glide begins at its goal.</summary>
    public void Forget() => _shown = null;
}
