using System.Numerics;

namespace Kovra.Engine;

/// <summary>Trunk and legs of a person on their feet, from the pose of the eyes: standing, leaning, turning, walking, crouching.</summary>
internal sealed class StandingPose(PersonRig rig)
{
    private const float TeleportDistance = 0.8f, WalkingSpeed = 0.7f;
    private const float FreeHeadTurn = 30, MostHeadTurn = 70, MostLegTurn = 80;
    private const float CrouchDepth = 0.75f, CrouchLean = 36, MostLean = 80, LowestHips = 0.34f, LowestHead = 0.48f, KneeSlack = 0.2f;
    private const float MostHeel = 38, MostDip = 0.07f;

    private readonly Footwork _feet = new();
    private Vector3? _lastHead;
    private Vector3 _velocity, _overhang;
    private float _heading, _legTurn, _dip;

    /// <summary>Degrees that the body faces.</summary>
    public float Heading => _heading;

    /// <summary>The next pose begins with the feet below the head.</summary>
    public void Forget() => _lastHead = null;

    public void Carry(TrackedPose move)
    {
        if (_lastHead is { } head) _lastHead = move.ToOuter(new TrackedPose(head)).Position;
        _heading += PersonRig.HeadingOf(move.Rotation);
        _feet.Carry(move);
    }

    /// <param name="twist">Degrees that the hands pull the chest round.</param>
    public void Pose(TrackedPose eyes, float floor, float twist, float seconds)
    {
        var head = rig.HeadBehind(eyes);
        var drop = Math.Clamp(floor + rig.HeadHeight - head.Y, 0, rig.HeadHeight - LowestHead * rig.Size);
        // The first centimetres would bend the knees a lot, and every nod or tilt of the head loses some.
        drop *= Scalars.SmoothStep(drop / KneeSlack);
        head.Y = floor + rig.HeadHeight - drop;
        var crouch = Scalars.Fraction(0.03f, CrouchDepth, drop / rig.Size);
        var lookHeading = PersonRig.HeadingOf(eyes.Rotation);
        var lookDown = MathF.Asin(Math.Clamp(-Vector3.Transform(Vector3.UnitZ, eyes.Rotation).Y, -1, 1)) * Rotation.ToDegrees;
        var lean = FindLean(head.Y - floor, crouch, lookDown);

        MoveFeet(head, lookHeading, crouch, lean, seconds);

        // A head that moves a little takes the trunk along and leaves the hips over the feet.
        var overhang = Vector3.Transform(_overhang, Rotation.FromAngles(0, -_heading, 0)) / rig.TrunkLength * Rotation.ToDegrees;
        lean = MathF.Min(lean + overhang.Z, MostLean);
        var facing = Rotation.FromAngles(0, _heading, 0);
        var chestTurn = twist + 0.3f * (Rotation.Difference(_heading, lookHeading) + _legTurn);
        rig.PoseTrunk(
            hips: facing * Rotation.FromAngles(lean * 0.7f, 0, -overhang.X * 0.4f)
                * Rotation.FromAngles(0, Rotation.Difference(_heading, _feet.Heading) * 0.75f + StrideTurn(), 0),
            chest: facing * Rotation.FromAngles(lean * 1.15f, 0, -overhang.X * 1.3f) * Rotation.FromAngles(0, chestTurn, 0),
            head: eyes.Rotation);
        rig.Hips.Position += head - rig.Head.Position;
        PoseLegs(floor, crouch, seconds);
    }

    /// <summary>Degrees forward. Where the knees can give no more, the back does the rest.</summary>
    private float FindLean(float headHeight, float crouch, float lookDown)
    {
        var lean = CrouchLean * MathF.Pow(crouch, 0.7f) + 9 * Scalars.Fraction(20, 80, lookDown) - 5 * Scalars.Fraction(-20, -70, lookDown);
        var room = (headHeight - LowestHips * rig.Size) / rig.TrunkLength;
        return room < 1 ? MathF.Max(lean, MathF.Acos(MathF.Max(room, 0)) * Rotation.ToDegrees) : lean;
    }

    private void MoveFeet(Vector3 head, float lookHeading, float crouch, float lean, float seconds)
    {
        var way = (head - _lastHead)?.Level();
        var arrives = way is not { } moved || moved.Length() > TeleportDistance;
        _lastHead = head;
        if (arrives)
        {
            _velocity = _overhang = default;
            _legTurn = _dip = 0;
            _heading = lookHeading;
        }
        else if (seconds > 0) _velocity = Vector3.Lerp(_velocity, way!.Value / seconds, Scalars.SmoothingShare(seconds, 0.1f));
        var walking = Scalars.Fraction(0.3f, WalkingSpeed, _velocity.Length());
        Turn(lookHeading, walking, seconds);

        // The weight stays over the feet: the more the trunk leans, the further the head is ahead of them.
        var headAhead = 0.02f + rig.TrunkLength * MathF.Sin(lean * Rotation.ToRadians) * 0.62f;
        var below = head.Level() - Vector3.Transform(Vector3.UnitZ * headAhead, Rotation.FromAngles(0, _heading, 0));
        var body = new Footwork.Body(below, _heading + _legTurn, _velocity * walking, rig.Size * (1 + 0.55f * crouch));
        if (arrives) _feet.PutBelow(body);
        _feet.Advance(body, seconds);
        var overhang = Vector3.Lerp((below - _feet.Middle) * 0.7f, _velocity.Normalized() * 0.03f, walking);
        _overhang = Vector3.Lerp(_overhang, Vectors.Towards(default, overhang, 0.15f), Scalars.SmoothingShare(seconds, 0.08f));
    }

    /// <summary>Who stands may look about before the body follows. Who walks sideways turns the legs into the way.</summary>
    private void Turn(float lookHeading, float walking, float seconds)
    {
        var turn = Rotation.Difference(_heading, lookHeading);
        var strain = MathF.Max(walking, Scalars.Fraction(FreeHeadTurn * 0.5f, FreeHeadTurn * 1.5f, MathF.Abs(turn)));
        turn *= 1 - Scalars.SmoothingShare(seconds * (0.04f + strain), 0.15f);
        _heading = lookHeading - Math.Clamp(turn, -MostHeadTurn, MostHeadTurn);

        var course = Rotation.Difference(_heading, MathF.Atan2(_velocity.X, _velocity.Z) * Rotation.ToDegrees);
        // Up to a little behind the side one walks forwards; beyond that, backwards.
        if (MathF.Abs(course) > 110) course = Rotation.Difference(180, course);
        _legTurn = Scalars.Lerp(_legTurn, Math.Clamp(course, -MostLegTurn, MostLegTurn) * walking, Scalars.SmoothingShare(seconds, 0.12f));
    }

    /// <summary>The hips turn with the leg that is ahead.</summary>
    private float StrideTurn() =>
        12 * Vector3.Transform(_feet[0].Place - _feet[1].Place, Rotation.FromAngles(0, -_feet.Heading, 0)).Z;

    private void PoseLegs(float floor, float crouch, float seconds)
    {
        Span<Vector3> ankles = stackalloc Vector3[2];
        Span<float> heels = stackalloc float[2];
        var dip = 0f;
        for (var i = 0; i < 2; i++)
        {
            var (leg, foot) = (rig.Legs[i], _feet[i]);
            var ahead = Vector3.Transform(foot.Place - leg.Thigh.Position, Rotation.FromAngles(0, -foot.Heading, 0)).Z / rig.Size;
            var heel = MostHeel * MathF.Max(Scalars.Fraction(-0.1f, -0.4f, ahead), 0.6f * Scalars.Fraction(0.6f, 1, crouch));
            // Who squats only shuffles: a foot that came up to the hip would throw its knee about.
            var lift = foot.Lift * (1 - 0.75f * crouch);
            ankles[i] = leg.WithHeelRaised(foot.Place with { Y = floor + rig.AnkleHeight + lift }, foot.Heading, heel);
            heels[i] = heel - 14 * Scalars.Fraction(0.15f, 0.35f, ahead) * Scalars.Fraction(0.3f, 0, crouch);

            var way = leg.Thigh.Position - ankles[i];
            var length = leg.ThighLength + leg.ShinLength;
            dip = MathF.Max(dip, way.Y - MathF.Sqrt(MathF.Max(length * length - way.Level().LengthSquared(), 0)));
        }
        // In a stride the body sinks until both feet reach the floor, and comes up again softly.
        _dip = MathF.Max(MathF.Min(dip, MostDip * rig.Size), _dip * (1 - Scalars.SmoothingShare(seconds, 0.15f)));
        rig.Hips.Position -= Vector3.UnitY * _dip;
        for (var i = 0; i < 2; i++) rig.Legs[i].Plant(ankles[i], _feet[i].Heading, heels[i]);
    }
}
