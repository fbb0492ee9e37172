using System.Numerics;
using Jitter2.Collision.Shapes;

namespace Kovra.Engine;

/// <summary>
/// One move of a character: first up, then level, then down. What the capsule already overlaps, because somebody else
/// moved, does not push it; it only stops what would lead deeper in.
/// </summary>
internal sealed class CapsuleWalk
{
    // Kept free around the capsule, so that rounding never makes it touch.
    private const float Gap = 0.002f;
    private const int MostTurns = 5;

    /// <summary>Of the way that is left when a step is in it.</summary>
    private const float ShortestStep = 1 / 8f;

    private readonly record struct Hit(Form Form, Vector3 Point, Vector3 Normal);

    private readonly List<Form> _obstacles = [];
    private readonly List<Form> _triggers = [];
    private CharacterController _walker = null!;
    private Placed _capsule;
    private float _radius;
    private float _toFeet;
    private float _leastUp;

    /// <summary>What was met on the way; a collider appears once for each of its sides.</summary>
    public List<Collision> Touched { get; } = [];

    public bool IsGrounded { get; private set; }

    /// <summary>Triggers that a long move met, even if it has left them behind by its end.</summary>
    public List<Collider> Crossed { get; } = [];

    /// <summary>Answers how far it came.</summary>
    public Vector3 Go(CharacterController walker, in Placed capsule, Vector3 way, Space space)
    {
        (_walker, _capsule) = (walker, capsule);
        _radius = ((CapsuleShape)capsule.Shape).Radius;
        _toFeet = capsule.Position.Y - capsule.Bounds.Min.Y;
        _leastUp = MathF.Cos(walker.SlopeLimit * Rotation.ToRadians);
        Touched.Clear();
        FindObstacles(space, way.Length());

        if (way.Y > 0 && Advance(new Vector3(0, way.Y, 0), out var ceiling, out _)) Note(ceiling);
        Walk(way.Level(), maySteps: way.Y <= 0);
        IsGrounded = way.Y <= 0 && (Sink(-way.Y) || FeelGround());
        var moved = _capsule.Position - capsule.Position;
        FindCrossed(capsule, moved);
        return moved;
    }

    private float Feet => _capsule.Position.Y - _toFeet;

    private void FindObstacles(Space space, float length)
    {
        _obstacles.Clear();
        _triggers.Clear();
        var reach = length + MathF.Abs(_walker.StepOffset) + MathF.Abs(_walker.SkinWidth) + Gap;
        // A short move leaves no gap between its ends in which a trigger could be missed.
        var mayCross = length > _radius;
        foreach (var form in space.Near(_capsule.Bounds.Grown(new Vector3(reach))))
            if ((mayCross || !form.Owner.IsTrigger) && !GoesAlong(form.Owner.Transform))
                (form.Owner.IsTrigger ? _triggers : _obstacles).Add(form);
    }

    private void FindCrossed(in Placed start, Vector3 moved)
    {
        Crossed.Clear();
        if (moved == default) return;
        foreach (var form in _triggers)
        {
            var first = new Impact { Share = 1 };
            if (form.Sweep(start, moved, overlapStops: false, ref first)) Crossed.Add(form.Owner);
        }
    }

    private bool GoesAlong(Transform thing) =>
        thing.IsBelow(_walker.Transform) || _walker.Carried is { } carried && thing.IsBelow(carried);

    private void Walk(Vector3 way, bool maySteps)
    {
        var formerWall = Vector3.Zero;
        for (var turn = 0; turn < MostTurns && way.LengthSquared() > 1e-10f; turn++)
        {
            if (!Advance(way, out var hit, out var left)) return;
            Note(hit);
            way = left.Level();
            if (hit.Normal.Y >= _leastUp)
            {
                // Uphill with the same level speed.
                way.Y = -Vector3.Dot(way, hit.Normal) / hit.Normal.Y;
                continue;
            }
            // So high above the soles does the round end touch a rim; a straight side touches no lower than the radius.
            var isLow = _radius * (1 - hit.Normal.Y) <= _walker.StepOffset + 2 * Gap;
            if (maySteps && isLow && StepUp(ref way)) continue;

            var wall = hit.Normal.Level().Normalized();
            way -= wall * Vector3.Dot(way, wall);
            if (Vector3.Dot(way, formerWall) < 0) return; // A corner.
            formerWall = wall;
        }
    }

    /// <summary>Tries to go on from a little higher. Leaves what remains of the way.</summary>
    private bool StepUp(ref Vector3 way)
    {
        if (!FeelGround()) return false;
        var (start, highest) = (_capsule, Feet + _walker.StepOffset + 2 * Gap);
        // In a long frame the whole way ends against the next stair, on whose rim nobody lands. A part of it ends before that.
        for (var part = way; part.LengthSquared() >= way.LengthSquared() * ShortestStep * ShortestStep; part /= 2)
        {
            Advance(new Vector3(0, _walker.StepOffset, 0), out _, out _);
            var raised = _capsule.Position.Y - start.Position.Y;
            Advance(part, out _, out var left);
            if (left.LengthSquared() >= part.LengthSquared() * 0.99f) break;
            if (!Advance(new Vector3(0, -raised, 0), out var ground, out _) || IsGround(ground) && ground.Point.Y <= highest)
            {
                way -= part - left;
                return true;
            }
            _capsule = start;
        }
        _capsule = start;
        return false;
    }

    /// <summary>Down to the ground, gliding along what is too steep to stand on. True when it came to stand.</summary>
    private bool Sink(float depth)
    {
        var way = new Vector3(0, -depth, 0);
        var formerSlope = Vector3.Zero;
        for (var turn = 0; turn < MostTurns && way.Y < -1e-5f; turn++)
        {
            if (!Advance(way, out var hit, out var left)) return false;
            Note(hit);
            if (IsGround(hit)) return true;
            way = left - hit.Normal * Vector3.Dot(left, hit.Normal);
            if (Vector3.Dot(way, formerSlope) < 0) return true; // Wedged between two slopes: they carry together.
            formerSlope = hit.Normal;
        }
        return false;
    }

    private bool FeelGround()
    {
        if (!Meets(new Vector3(0, -MathF.Max(_walker.SkinWidth, 2 * Gap), 0), out var hit, out _) || !IsGround(hit)) return false;
        Note(hit);
        return true;
    }

    private bool IsGround(in Hit hit)
    {
        if (hit.Normal.Y >= _leastUp) return true;
        if (hit.Normal.Y <= 0 || hit.Point.Y - Feet > _walker.StepOffset) return false;
        // On the rim of a step the round end leans outward. What counts is the surface behind the rim.
        var behind = hit.Point - hit.Normal.Level().Normalized() * 0.01f + new Vector3(0, 0.1f, 0);
        return hit.Form.Ray(behind, -Vector3.UnitY, out var normal, out var distance) && distance < 0.2f && normal.Y >= _leastUp;
    }

    /// <summary>Goes as far as the way is free. True when something is in the way.</summary>
    private bool Advance(Vector3 way, out Hit hit, out Vector3 left)
    {
        var isBlocked = Meets(way, out hit, out var free);
        _capsule = _capsule with { Position = _capsule.Position + way * free };
        left = way * (1 - free);
        return isBlocked;
    }

    /// <summary>The first obstacle on the way, and the share of the way that may be gone before it.</summary>
    private bool Meets(Vector3 way, out Hit hit, out float free)
    {
        (hit, free) = (default, 1);
        var length = way.Length();
        if (length < 1e-6f) return false;
        var probe = way * (1 + Gap / length);
        var start = _capsule.Bounds;
        var swept = start.Including(start with { Center = start.Center + probe });
        var first = new Impact { Share = 1 };
        Form? met = null;
        foreach (var form in _obstacles)
            if (form.Bounds.Overlaps(swept) && form.Sweep(_capsule, probe, overlapStops: true, ref first)) met = form;
        if (met == null) return false;

        // The gap is measured square to the surface; along it the way back to it would be endless.
        var towards = MathF.Max(-Vector3.Dot(way, first.Normal) / length, 0.1f);
        free = MathF.Max(0, (first.Share * (length + Gap) - Gap / towards) / length);
        if (free >= 1)
        {
            free = 1;
            return false;
        }
        hit = new Hit(met, first.Point, first.Normal);
        return true;
    }

    private void Note(in Hit hit)
    {
        foreach (var known in Touched)
            if (known.Other == hit.Form.Owner && Vector3.Dot(known.Normal, hit.Normal) > 0.9f) return;
        Touched.Add(new Collision(hit.Form.Owner, hit.Point, hit.Normal));
    }
}
