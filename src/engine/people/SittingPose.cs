using System.Numerics;

namespace Kovra.Engine;

/// <summary>How a person of any build sits. The sit point is on the floor below the hips, and faces as the sitter does.</summary>
public static class SittingPose
{
    /// <summary>Metres above the sit point: the cushion, and about where the eyes of the sitter are.</summary>
    public const float CushionHeight = 0.46f, EyeHeight = 1.24f;

    private const float JointAboveCushion = 0.075f, KneesAhead = 0.37f, MostThighDrop = 0.05f, ToesOutward = 6;
    private const float PelvisTilt = -12, MostTwist = 35, MostHeadTurn = 95, MostHeadTilt = 70;

    /// <summary>Poses all but the arms. The chest helps the head to turn, and the head turns only as far as a head can.</summary>
    /// <param name="lean">Degrees forward (x) and to the left (y).</param>
    public static void Sit(PersonRig rig, TrackedPose seat, Quaternion look, Vector2 lean = default)
    {
        var heading = PersonRig.HeadingOf(seat.Rotation);
        var turn = Rotation.Difference(heading, PersonRig.HeadingOf(look));
        var tilt = Rotation.Towards(Quaternion.Identity, Rotation.FromAngles(0, -heading - turn, 0) * look, MostHeadTilt);
        // Who looks straight back faces ahead again, or the head would jump from one shoulder to the other.
        turn = Math.Clamp(turn, -MostHeadTurn, MostHeadTurn) * Scalars.SmoothStep(Scalars.Fraction(180, 140, MathF.Abs(turn)));
        rig.PoseTrunk(
            hips: seat.Rotation * Rotation.FromAngles(PelvisTilt + lean.X * 0.7f, 0, lean.Y * 0.2f),
            chest: seat.Rotation * Rotation.FromAngles(3 + lean.X * 1.2f, 0, lean.Y * 1.5f)
                * Rotation.FromAngles(0, turn * MostTwist / MostHeadTurn, 0),
            head: Rotation.FromAngles(0, heading + turn, 0) * tilt);

        // Short thighs slide forward until the knees are over the edge.
        var thigh = rig.Legs[0].ThighLength;
        var pelvis = new Vector3(0, CushionHeight + JointAboveCushion * rig.Size, MathF.Max(KneesAhead - thigh, -0.01f));
        rig.Hips.Position += seat.ToOuter(new TrackedPose(pelvis)).Position - rig.Pelvis;
        foreach (var leg in rig.Legs)
        {
            var hip = seat.ToInner(TrackedPose.Of(leg.Thigh)).Position;
            // Short shins dangle.
            var kneeHeight = MathF.Max(rig.AnkleHeight + leg.ShinLength, hip.Y - MostThighDrop);
            var ankle = new Vector3(hip.X * 1.35f, kneeHeight - leg.ShinLength, hip.Z + thigh + 0.02f);
            leg.Plant(seat.ToOuter(new TrackedPose(ankle)).Position, heading + ToesOutward * leg.Side);
        }
    }

    /// <summary>Lays a hand on its thigh.</summary>
    public static void RestHand(PersonRig rig, int arm)
    {
        var (wrist, fingers, palm) = OnThigh(rig, arm);
        rig.Arms[arm].Reach(wrist, fingers, palm);
    }

    internal static (Vector3 Wrist, Vector3 Fingers, Vector3 Palm) OnThigh(PersonRig rig, int arm)
    {
        var leg = rig.Legs[arm];
        var along = (leg.Knee - leg.Thigh.Position).Normalized();
        var outward = leg.Thigh.Right * leg.Side;
        var up = leg.Thigh.Forward;
        var wrist = leg.Thigh.Position + (along * 0.17f + up * 0.11f + outward * 0.035f) * rig.Size;
        return (wrist, along - outward * 0.25f - up * 0.2f, -up - outward * 0.15f);
    }
}
