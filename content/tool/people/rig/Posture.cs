using System.Numerics;
using Kovra.Engine;
using static Kovra.Engine.TwoBoneIk;

namespace Kovra.ContentTool.People;

/// <summary>How all bones stand at one moment. Whatever is told for a side is told as if it were the right one.</summary>
internal sealed class Posture
{
    private readonly Quaternion[] _turns = [.. Skeleton.Bones.Select(bone => bone.Turn)];

    /// <summary>How far the hips are from where they are when the person stands straight.</summary>
    public Vector3 Shift { get; set; }

    /// <summary>How people stand in their files: the upper arms are where players put them at rest.</summary>
    public static Posture AtRest()
    {
        var posture = new Posture();
        foreach (var side in Skeleton.Sides)
        {
            posture._turns[Skeleton.Find(side, "Arm").Index] = side.Of(Rotation.FromAngles(61, 20, 15));
            posture.Turn(side, "ForeArm", 6, 0, 12);
            posture.Curl(side, 0.3f);
        }
        return posture;
    }

    public Quaternion TurnOf(Bone bone) => _turns[bone.Index];
    public Vector3 PlaceOf(Bone bone) => bone.Parent == null ? bone.Place + Shift : bone.Place;

    /// <summary>From the bone into the person.</summary>
    public Matrix4x4 MatrixOf(Bone? bone) => bone == null ? Matrix4x4.Identity
        : Matrix4x4.CreateFromQuaternion(TurnOf(bone)) * Matrix4x4.CreateTranslation(PlaceOf(bone)) * MatrixOf(bone.Parent);

    /// <summary>Degrees away from how the bone was sculpted.</summary>
    public void Turn(string name, float x, float y, float z) => Turn(Skeleton.Find(name), Rotation.FromAngles(x, y, z));

    public void Turn(Side side, string name, float x, float y = 0, float z = 0) =>
        Turn(Skeleton.Find(side, name), side.Of(Rotation.FromAngles(x, y, z)));

    /// <summary>Shares one bend among the three bones of the back.</summary>
    public void BendBack(float forward, float twist, float sideways)
    {
        foreach (var name in new[] { "Spine", "Spine1", "Spine2" }) Turn(name, forward / 3, twist / 3, sideways / 3);
    }

    /// <summary>0 is a flat hand, 1 a fist.</summary>
    public void Curl(Side side, float amount)
    {
        for (var i = 0; i < Skeleton.Fingers.Length; i++)
        {
            var (name, _, _, spread) = Skeleton.Fingers[i];
            var degrees = amount * (58 + 9 * i);
            Turn(side, $"Hand{name}1", degrees * 0.8f, 0, -spread * MathF.Min(0.3f + amount * 2.5f, 1));
            Turn(side, $"Hand{name}2", degrees * 1.15f);
            Turn(side, $"Hand{name}3", degrees * 0.7f);
        }
        Turn(side, "HandThumb1", MathF.Min(amount * 65, 20), 0, -MathF.Min(amount * 35, 10));
        Turn(side, "HandThumb2", amount * 35);
        Turn(side, "HandThumb3", amount * 45);
    }

    /// <summary>An arm that hangs from the chest: degrees forward, away from the body, and of the elbow.</summary>
    public void Swing(Side side, float forward, float outward, float elbow)
    {
        var hanging = Rotation.FromAngles(-forward, 0, 0) * Rotation.FromAngles(0, 0, outward) * Rotation.FromAngles(0, -20, 0)
            * Rotation.Looking(-Vector3.UnitX, -Vector3.UnitY);
        Face(Skeleton.Find(side, "Arm"), WholeTurnOf(Skeleton.Find("Spine2")) * side.Of(hanging));
        Turn(side, "ForeArm", 0, 0, elbow);
    }

    /// <summary>Brings the wrist to a place, with the elbow pointing one way and fingers and palm others.</summary>
    public void Reach(Side side, Vector3 wrist, Vector3 elbow, Vector3 fingers, Vector3 palm)
    {
        var (arm, forearm, hand) = (Skeleton.Find(side, "Arm"), Skeleton.Find(side, "ForeArm"), Skeleton.Find(side, "Hand"));
        var (upper, lower, hinge) = Fold(arm, forearm, hand, side.Of(wrist), side.Of(elbow));
        var inner = hinge * (int)side;
        var (along, facing) = (side.Of(fingers).Normalized(), side.Of(palm));
        Face(arm, Along(upper, inner));
        // The forearm takes some of the twist, or the wrist would be wrung thin.
        var twisted = Vector3.Transform(facing, Rotation.Between(along, lower));
        Face(forearm, Quaternion.Slerp(Along(lower, inner), Along(lower, twisted), 0.3f));
        Face(hand, Along(along, facing));
    }

    /// <summary>Brings the ankle to a place, with the sole level and the toes turned outward by some degrees.</summary>
    public void Plant(Side side, Vector3 ankle, float outward)
    {
        var (thigh, shin, foot) = (Skeleton.Find(side, "UpLeg"), Skeleton.Find(side, "Leg"), Skeleton.Find(side, "Foot"));
        var heading = side.Of(Rotation.FromAngles(0, outward, 0));
        var (upper, lower, hinge) = Fold(thigh, shin, foot, side.Of(ankle), Vector3.Transform(new(0, 0.3f, 1), heading));
        Face(thigh, Along(upper, hinge) * Quaternion.Inverse(Along(shin.Place, Vector3.UnitX)));
        Face(shin, Along(lower, hinge) * Quaternion.Inverse(Along(foot.Place, Vector3.UnitX)));
        Face(foot, heading);
    }

    private TwoBoneIk Fold(Bone first, Bone second, Bone end, Vector3 goal, Vector3 pointing) =>
        Solve(second.Place.Length(), end.Place.Length(), goal - MatrixOf(first).Translation, pointing);

    private void Turn(Bone bone, Quaternion turn) => _turns[bone.Index] = bone.Turn * turn;

    private void Face(Bone bone, Quaternion inPerson) =>
        _turns[bone.Index] = Quaternion.Normalize(Quaternion.Inverse(WholeTurnOf(bone.Parent)) * inPerson);

    private Quaternion WholeTurnOf(Bone? bone) => bone == null ? Quaternion.Identity : WholeTurnOf(bone.Parent) * TurnOf(bone);
}
