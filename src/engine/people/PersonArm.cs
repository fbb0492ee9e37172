using System.Numerics;
using static Kovra.Engine.TwoBoneIk;

namespace Kovra.Engine;

/// <summary>From the collarbone to the wrist. Directions in here are those of a right arm, as its chest sees them.</summary>
public sealed class PersonArm
{
    private const float ShoulderSlope = 13, MostShrug = 26, MostShoulderSwing = 20, ForearmTwistShare = 0.55f, MostWristBend = 80;

    /// <summary>The middle of where a hand can go, and where the elbow points then.</summary>
    private static readonly Vector3 EasyReach = new(0.45f, -0.2f, 0.87f), EasyElbow = new(0.3f, -1, -0.35f);

    private readonly Transform _chest, _shoulder, _upper, _forearm;

    internal PersonArm(Transform hand, int side)
    {
        Side = side;
        Hand = hand;
        _forearm = hand.Parent!;
        _upper = _forearm.Parent!;
        _shoulder = _upper.Parent!;
        _chest = _shoulder.Parent!;
    }

    /// <summary>-1 on the left, 1 on the right.</summary>
    public int Side { get; }
    public Transform Hand { get; }

    internal Transform[] Bones => [_shoulder, _upper, _forearm, Hand];

    private float Length => Vector3.Distance(_upper.Position, _forearm.Position) + Vector3.Distance(_forearm.Position, Hand.Position);

    public void Reach(Vector3 wrist, Vector3 fingers, Vector3 palm)
    {
        PoseShoulder(shrug: 0, swing: 0);
        var reach = InChest(wrist - _upper.Position) / Length;
        var stretched = Scalars.Fraction(0.55f, 1.1f, reach.Length());
        PoseShoulder(
            shrug: MostShrug * Scalars.Fraction(-0.1f, 1, reach.Y),
            swing: MostShoulderSwing * Math.Clamp(reach.Z * stretched - MathF.Min(reach.X, 0), -0.7f, 1.3f));

        var limb = Solve(Vector3.Distance(_upper.Position, _forearm.Position), Vector3.Distance(_forearm.Position, Hand.Position),
            wrist - _upper.Position, FindElbow(reach, fingers, palm));
        var inner = limb.Hinge * Side;
        _upper.WorldRotation = Along(limb.Upper, inner);

        // The forearm takes some of the twist, or the wrist would be wrung thin. It lets go of a twist that no arm can make.
        var hand = Along(fingers, palm);
        var unbent = Rotation.Between(fingers, limb.Lower) * hand;
        var twist = Vectors.SignedAngle(inner, Vector3.Transform(Vector3.UnitZ, unbent), limb.Lower);
        twist *= ForearmTwistShare * Scalars.Fraction(180, 140, MathF.Abs(twist));
        _forearm.WorldRotation = Rotation.About(limb.Lower, twist) * Along(limb.Lower, inner);
        Hand.WorldRotation = Rotation.Towards(unbent, hand, MostWristBend);
    }

    /// <summary>What to reach for so that the arm hangs at ease.</summary>
    internal (Vector3 Wrist, Vector3 Fingers, Vector3 Palm) Hanging(Quaternion facing)
    {
        PoseShoulder(shrug: 0, swing: 0);
        return (_upper.Position + Turned(new(0.18f, -0.96f, 0.12f)) * Length, Turned(new(0.05f, -1, 0.25f)), Turned(-Vector3.UnitX));

        Vector3 Turned(Vector3 right) => Vector3.Transform(Mirrored(right), facing);
    }

    private void PoseShoulder(float shrug, float swing)
    {
        var rotation = Rotation.FromAngles(0, -swing * Side, (shrug - ShoulderSlope) * Side);
        _shoulder.LocalRotation = rotation * Along(Vector3.UnitX * Side, -Vector3.UnitY);
    }

    /// <summary>
    /// The easy elbow goes along with the hand by the shortest turn. A fixed direction would not do: the elbow flips over
    /// whenever the hand passes through it. This way that happens only behind the other shoulder, where no hand gets.
    /// </summary>
    private Vector3 FindElbow(Vector3 reach, Vector3 fingers, Vector3 palm)
    {
        var elbow = Vector3.Transform(EasyElbow.Across(EasyReach).Normalized(), Rotation.Between(EasyReach, reach));
        // Around the body, not through it.
        elbow += Vector3.UnitX * 0.6f * Scalars.Fraction(0.1f, -0.5f, reach.X);
        // It also spares the wrist: it goes behind the hand, and to the side of the little finger.
        var littleFinger = Vector3.Cross(fingers, palm).Normalized() * Side;
        elbow += InChest(littleFinger * 0.3f - fingers.Normalized() * 0.35f);
        return _chest.ToWorldDirection(Mirrored(elbow));
    }

    private Vector3 InChest(Vector3 direction) => Mirrored(_chest.ToLocalDirection(direction));

    private Vector3 Mirrored(Vector3 right) => right with { X = right.X * Side };
}
