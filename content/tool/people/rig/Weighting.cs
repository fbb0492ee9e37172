/*
 * Blends bones for a place in the sculpted pose into at most four indices with weights that add up
 * to 1. A blend starts with one bone at full weight, and each further bone takes its share from
 * those before it, so the order of the calls shapes the result. The body is worked up from the
 * hips to the shoulder, then either along the arm or down the legs, and cut to the strongest four
 * last. The ramps are in metres of Skeleton's pose and must follow when joints move there.
 */
using System.Numerics;
using Kovra.Engine;
using static Kovra.ContentTool.People.Clay;

namespace Kovra.ContentTool.People;

/// <summary>
/// Which bones carry a place of the sculpted person. It depends on the place alone, so skin and the cloth over it move
/// alike and one never comes through the other.
/// </summary>
internal static class Weighting
{
    private static readonly string[] Digits = ["Thumb", .. Skeleton.Fingers.Select(finger => finger.Name)];

    public static BoneWeights OnHead(Vector3 _) => new(Skeleton.Find("Head").Index, 0, 0, 0, Vector4.UnitX);

    /// <summary>Long hair stays on the shoulders when the head turns.</summary>
    public static BoneWeights OnHair(Vector3 place) =>
        new Shares(Skeleton.Find("Head")).Give(Skeleton.Find("Spine2"), Ramp(1.53f, 1.37f, place.Y)).Strongest();

    public static BoneWeights OnBody(Vector3 place)
    {
        // The middle counts as right. From here on x is never negative, so the ranges are written
        // for the right side alone.
        var side = place.X < 0 ? Side.Left : Side.Right;
        var right = side.Of(place);
        var inArm = Anatomy.InArm(right);
        var neck = Ramp(0.1f, 0.06f, right.X);
        var shares = new Shares(Skeleton.Find("Hips"))
            .Give(Skeleton.Find("Spine"), Ramp(0.97f, 1.07f, place.Y))
            .Give(Skeleton.Find("Spine1"), Ramp(1.07f, 1.18f, place.Y))
            .Give(Skeleton.Find("Spine2"), Ramp(1.18f, 1.3f, place.Y))
            .Give(Skeleton.Find("Neck"), Ramp(1.41f, 1.47f, place.Y) * neck)
            .Give(Skeleton.Find("Head"), Ramp(1.46f, 1.52f, place.Y) * neck)
            .Give(Skeleton.Find(side, "Shoulder"), Ramp(0.06f, 0.17f, right.X) * Ramp(1.22f, 1.34f, place.Y));

        // Under the armpit the line between arm and chest is sharp; over the shoulder it is soft.
        var underside = Ramp(0.115f, 0.05f, inArm.Z - MathF.Max(inArm.Y - 0.12f, 0) * 0.45f);
        var arm = Ramp(-0.05f, 0.085f, inArm.Y) * underside;
        // Either arm or legs: a low hand never gets a share of a thigh, whatever its height.
        if (arm > 0) AddArm(shares.Give(Skeleton.Find(side, "Arm"), arm), side, place, inArm.Y, arm);
        else AddLegs(shares, side, right);
        return shares.Strongest();
    }

    private static void AddArm(Shares shares, Side side, Vector3 place, float along, float arm)
    {
        var pastWrist = along - Anatomy.Wrist;
        shares.Give(Skeleton.Find(side, "ForeArm"), arm * Ramp(-0.034f, 0.034f, along - Skeleton.UpperArm));
        shares.Give(Skeleton.Find(side, "Hand"), Ramp(-0.025f, 0.02f, pastWrist));
        if (pastWrist < 0) return;

        var digit = Digits.MinBy(name => Limb(place, Joint(name, 1), Joint(name, 4), 0, 0))!;
        var direction = (Joint(digit, 4) - Joint(digit, 1)).Normalized();
        // The thumb's first joint lies close to the wrist, so being past it is not enough: its
        // share fades out from 14 to 28 mm off its line.
        var near = digit == "Thumb" ? Ramp(0.028f, 0.014f, Limb(place, Joint(digit, 1), Joint(digit, 4), 0, 0)) : 1;
        // Joint 4 is only the tip. Each bone takes over from the one before, starting just short
        // of its joint.
        for (var number = 1; number <= 3; number++)
        {
            var (past, soft) = (Vector3.Dot(place - Joint(digit, number), direction), number == 1 ? 0.014f : 0.008f);
            shares.Give(Skeleton.Find(side, $"Hand{digit}{number}"), Ramp(-soft, soft, past) * near);
        }

        Vector3 Joint(string name, int number) => Skeleton.Find(side, $"Hand{name}{number}").Joint;
    }

    private static void AddLegs(Shares shares, Side side, Vector3 right)
    {
        // The seat stays with the hips further down than the lap, which keeps it round while sitting.
        var leg = Ramp(0.94f, 0.78f, right.Y - MathF.Min(right.Z, 0) * 0.35f);
        var other = leg * Ramp(0.035f, -0.035f, right.X) * Ramp(0.72f, 0.79f, right.Y);
        // Dividing makes up for what the next call takes. With leg 0.8 and other 0.4 this gives
        // 0.667, which shrinks to 0.4, so the thighs hold 0.8 together and the rest keeps 0.2. As
        // x is never negative, other is at most half and the divisor stays above 0.
        shares.Give(Skeleton.Find(side, "UpLeg"), (leg - other) / (1 - other))
            .Give(Skeleton.Find((Side)(-(int)side), "UpLeg"), other)
            .Give(Skeleton.Find(side, "Leg"), Ramp(0.54f, 0.43f, right.Y))
            .Give(Skeleton.Find(side, "Foot"), Ramp(0.125f, 0.075f, right.Y))
            .Give(Skeleton.Find(side, "ToeBase"), Ramp(0.125f, 0.075f, right.Y) * Ramp(0.075f, 0.125f, right.Z));
    }

    private sealed class Shares(Bone first)
    {
        private readonly List<(int Bone, float Share)> _shares = [(first.Index, 1)];

        /// <summary>All bones so far give up this part of theirs.</summary>
        public Shares Give(Bone bone, float share)
        {
            if (share <= 0) return this;
            // Keeps the sum at 1: after giving 0.5 twice, the three bones hold 0.25, 0.25 and 0.5.
            for (var i = 0; i < _shares.Count; i++) _shares[i] = (_shares[i].Bone, _shares[i].Share * (1 - share));
            _shares.Add((bone.Index, share));
            return this;
        }

        public BoneWeights Strongest()
        {
            var four = _shares.Where(entry => entry.Share > 0.001f).OrderByDescending(entry => entry.Share).Take(4).ToArray();
            // Empty places become bone 0 with share 0, which pulls nothing.
            Array.Resize(ref four, 4);
            var weights = new Vector4(four[0].Share, four[1].Share, four[2].Share, four[3].Share);
            return new BoneWeights(four[0].Bone, four[1].Bone, four[2].Bone, four[3].Bone, weights / Vector4.Sum(weights));
        }
    }
}
