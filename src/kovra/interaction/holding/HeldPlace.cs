using System.Numerics;
using Kovra.Engine;

/// <summary>
/// Where a desktop or phone holds a thing: straight before the eyes and as far away as its user wants, but never in or behind a
/// wall, where nobody would find it again. A <see cref="Sheet"/> lies on that wall.
/// </summary>
internal sealed class HeldPlace(Transform thing)
{
    /// <summary>Metres. A large thing for which there is too little room reaches into the wall, but its middle stays before it.</summary>
    private const float Nearest = 0.3f;

    /// <summary>Metres. From there, the nearest point of a thing is the one that would touch the wall first.</summary>
    private const float FarBehind = 100;

    /// <summary>What slopes more is a floor or a table. There the top of a sheet points away from its holder.</summary>
    private const float SteepestFloor = 0.7f;

    private readonly RayHit[] _hits = new RayHit[8];
    private float _wanted, _distance;

    /// <summary>How the thing is turned as this viewer sees it. Null if it keeps its rotation in the room.</summary>
    private Quaternion? _turn;
    private Quaternion _viewer;

    /// <summary>Metres from the eyes. What is set may be farther than there is room.</summary>
    public float Distance { get => _distance; set => _wanted = _distance = value; }

    /// <summary>From now on the viewer always sees the same side of it. A sheet that lay on a table comes up to be read.</summary>
    public void TurnWith(Quaternion viewer)
    {
        _viewer = viewer;
        var lies = thing.Find<Sheet>() != null && MathF.Abs(thing.Forward.Y) > SteepestFloor;
        _turn = lies ? Quaternion.Identity : Quaternion.Inverse(viewer) * thing.WorldRotation;
    }

    /// <summary>After something else has turned the thing.</summary>
    public void KeepTurn()
    {
        if (_turn != null) _turn = Quaternion.Inverse(_viewer) * thing.WorldRotation;
    }

    public void Follow(Transform eyes)
    {
        var sight = new Ray(eyes.Position, eyes.Forward);
        if (_turn is { } turn)
        {
            _viewer = eyes.WorldRotation;
            thing.SetPose(sight.At(_wanted), _viewer * turn);
            if (thing.Find<Sheet>() is { } sheet && IsOnWall(sheet, sight, eyes.Up, turn)) return;
        }
        var back = thing.Find<Collider>() is { } shape
            ? Vector3.Dot(shape.ClosestPoint(thing.Position + sight.Direction * FarBehind) - thing.Position, sight.Direction)
            : 0;
        var wall = Sight.DistanceToWall(sight, _wanted + back, _hits);
        _distance = MathF.Min(_wanted, MathF.Max(wall - back, MathF.Min(wall, Nearest)));
        thing.Position = sight.At(_distance);
    }

    /// <summary>There it is turned as for somebody who stands straight before the wall.</summary>
    private bool IsOnWall(Sheet sheet, Ray sight, Vector3 up, Quaternion turn)
    {
        if (!Sight.FindWall(sight, _wanted + sheet.Radius, _hits, out var wall) || !sheet.Touches(wall)) return false;
        var viewer = Rotation.Looking(-wall.Normal, MathF.Abs(wall.Normal.Y) < SteepestFloor ? Vector3.UnitY : up);
        var top = Vector3.Transform(Vector3.UnitY, turn) with { Z = 0 };
        if (!sheet.TryLieOn(wall, viewer * Rotation.Looking(Vector3.UnitZ, top))) return false;
        (_viewer, _distance) = (viewer, MathF.Min(_wanted, wall.Distance));
        return true;
    }
}
