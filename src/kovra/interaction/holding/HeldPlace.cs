using System.Numerics;
using Kovra.Engine;

/// <summary>
/// Where a desktop or phone holds a thing: straight before the eyes and as far away as its user wants, but never in or behind a
/// wall, where nobody would find it again. A <see cref="Sheet"/> that would sink into the wall lies flat on it.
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

    /// <summary>The rotation in the room before the thing lay on a wall. It gets that back when it leaves the wall.</summary>
    private Quaternion _rotation;

    /// <summary>The rotation on a wall, for somebody who stands straight before it. Null elsewhere.</summary>
    private Quaternion? _rotationOnWall;

    /// <summary>Metres from the eyes. What is set may be farther than there is room.</summary>
    public float Distance { get => _distance; set => _wanted = _distance = value; }

    /// <param name="isBeingTurned">The new rotation is to stay, also on a wall.</param>
    /// <param name="rotation">Null leaves the thing as it is turned.</param>
    public void Follow(Transform eyes, bool isBeingTurned, Quaternion? rotation = null)
    {
        var sight = new Ray(eyes.Position, eyes.Forward);
        if (isBeingTurned || _rotationOnWall == null) _rotation = thing.WorldRotation;
        _rotation = rotation ?? _rotation;
        thing.SetPose(sight.At(_wanted), _rotation);
        if (thing.Find<Sheet>() is { } sheet && sheet.SinksIntoWall(sight.Origin, out var found))
        {
            // A thing that turns with the view leans when its holder looks down. Seen by them it is upright, and so it lies on the wall.
            var roll = (rotation is { } inView ? Quaternion.Inverse(eyes.WorldRotation) * inView : _rotation).ToAngles().Z;
            LieOn(found, sight, isBeingTurned, roll);
            sheet.LeaveWall(found);
            return;
        }
        _rotationOnWall = null;
        var back = thing.Find<Collider>() is { } shape
            ? Vector3.Dot(shape.ClosestPoint(thing.Position + sight.Direction * FarBehind) - thing.Position, sight.Direction)
            : 0;
        var wall = LineOfSight.DistanceToWall(sight, _wanted + back, _hits);
        _distance = MathF.Min(_wanted, MathF.Max(wall - back, MathF.Min(wall, Nearest)));
        thing.Position = sight.At(_distance);
    }

    /// <summary>Both sides can be read, so the one that faces the wall already stays there.</summary>
    private void LieOn(in RayHit wall, Ray sight, bool isBeingTurned, float roll)
    {
        var viewer = Rotation.Looking(-wall.Normal, MathF.Abs(wall.Normal.Y) < SteepestFloor ? Vector3.UnitY : sight.Direction);
        if (isBeingTurned) _rotationOnWall = Quaternion.Inverse(viewer) * _rotation;
        _rotationOnWall ??= Rotation.FromAngles(0, Vector3.Dot(thing.Forward, wall.Normal) > 0 ? 180 : 0, roll);
        _distance = MathF.Min(_wanted, wall.Distance);
        thing.SetPose(sight.At(_distance), viewer * _rotationOnWall.Value);
    }
}
