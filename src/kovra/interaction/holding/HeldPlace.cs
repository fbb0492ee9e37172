using System.Numerics;
using Kovra.Engine;

/// <summary>
/// Where a desktop or phone holds a thing: straight before the eyes and as far away as its user wants, but never in or behind a
/// wall, where nobody would find it again.
/// </summary>
internal sealed class HeldPlace(Transform thing)
{
    /// <summary>Metres. A large thing for which there is too little room reaches into the wall, but its middle stays before it.</summary>
    private const float Nearest = 0.3f;

    /// <summary>Metres. From there, the nearest point of a thing is the one that would touch the wall first.</summary>
    private const float FarBehind = 100;

    private readonly RayHit[] _hits = new RayHit[8];
    private float _wanted, _distance;

    /// <summary>Metres from the eyes. What is set may be farther than there is room.</summary>
    public float Distance { get => _distance; set => _wanted = _distance = value; }

    public void Follow(Transform eyes)
    {
        var (from, ahead) = (eyes.Position, eyes.Forward);
        var back = thing.Find<Collider>() is { } shape
            ? Vector3.Dot(shape.ClosestPoint(thing.Position + ahead * FarBehind) - thing.Position, ahead)
            : 0;
        var wall = Sight.DistanceToWall(new Ray(from, ahead), _wanted + back, _hits);
        _distance = MathF.Min(_wanted, MathF.Max(wall - back, MathF.Min(wall, Nearest)));
        thing.Position = from + ahead * _distance;
    }
}
