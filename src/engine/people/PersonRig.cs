using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// The bones of a person with the standard skeleton of docs/models.md, and the ways to pose them. Lengths are read from the bones
/// as they are, so it stays right when the person is resized or changes avatars. Places and rotations are in the world.
/// </summary>
public sealed class PersonRig
{
    /// <summary>Metres from the soles to the neck of every person who stands straight, whatever the proportions.</summary>
    public const float NeckHeight = 1.4f;

    private static readonly Vector3 EyesInHead = new(0, 0.09f, 0.08f);

    private readonly Transform[] _spine;

    private PersonRig(Transform hips, Transform head, PersonArm[] arms, PersonLeg[] legs)
    {
        Hips = hips;
        Head = head;
        Neck = head.Parent!;
        Chest = Neck.Parent!;
        _spine = [Chest.Parent!.Parent!, Chest.Parent, Chest];
        Arms = arms;
        Legs = legs;
        Bones = [hips, .. _spine, Neck, head, .. arms.SelectMany(arm => arm.Bones), .. legs.SelectMany(leg => leg.Bones)];
    }

    public Transform Hips { get; }
    public Transform Chest { get; }
    public Transform Neck { get; }
    public Transform Head { get; }

    /// <summary>Left, then right.</summary>
    public PersonArm[] Arms { get; }
    public PersonLeg[] Legs { get; }

    /// <summary>All that is posed here, parents first. Only the hips change their local position.</summary>
    public IReadOnlyList<Transform> Bones { get; }

    /// <summary>1 for a person of the standard height.</summary>
    public float Size => Hips.ToWorldVector(Vector3.UnitY).Length();

    public Vector3 Eyes => Head.ToWorldPoint(EyesInHead);

    /// <summary>Above the floor, while the person stands straight.</summary>
    public float HeadHeight => (NeckHeight + Head.LocalPosition.Y) * Size;

    public float AnkleHeight => (NeckHeight - Back.Y + Legs[0].Straight.Y) * Size;

    /// <summary>From the hips to the head.</summary>
    public float TrunkLength => (Back + Head.LocalPosition).Length() * Size;

    /// <summary>The point between the two hip joints.</summary>
    public Vector3 Pelvis => (Legs[0].Thigh.Position + Legs[1].Thigh.Position) / 2;

    private Vector3 Back => _spine[0].LocalPosition + _spine[1].LocalPosition + Chest.LocalPosition + Neck.LocalPosition;

    /// <summary>Null when the object does not hold a whole standard skeleton.</summary>
    public static PersonRig? Find(Transform person)
    {
        if (person.FindChild("Armature/Hips") is not { } hips) return null;
        if (hips.FindChild("Spine/Spine1/Spine2/Neck/Head") is not { } head) return null;
        List<PersonArm> arms = [];
        List<PersonLeg> legs = [];
        foreach (var side in Enum.GetValues<HandSide>())
        {
            var hand = head.Parent!.Parent!.FindChild($"{side}Shoulder/{side}Arm/{side}ForeArm/{side}Hand");
            var toes = hips.FindChild($"{side}UpLeg/{side}Leg/{side}Foot/{side}ToeBase");
            if (hand == null || toes == null) return null;
            var sign = side == HandSide.Left ? -1 : 1;
            arms.Add(new PersonArm(hand, sign));
            legs.Add(new PersonLeg(toes, sign));
        }
        return new PersonRig(hips, head, [.. arms], [.. legs]);
    }

    /// <summary>Where the head's joint is when the eyes have this pose.</summary>
    public Vector3 HeadBehind(TrackedPose eyes) => eyes.Position - Vector3.Transform(EyesInHead * Size, eyes.Rotation);

    /// <summary>The spine bends evenly from the hips to the chest, and the neck shares the rest with the head.</summary>
    public void PoseTrunk(Quaternion hips, Quaternion chest, Quaternion head)
    {
        Hips.WorldRotation = hips;
        var eachJoint = Quaternion.Slerp(Quaternion.Identity, Quaternion.Inverse(hips) * chest, 1f / _spine.Length);
        foreach (var bone in _spine) bone.LocalRotation = eachJoint;
        Neck.LocalRotation = Head.LocalRotation = Quaternion.Slerp(Quaternion.Identity, Quaternion.Inverse(chest) * head, 0.5f);
    }

    /// <summary>Degrees that something is turned about the vertical. It holds also for a head that looks straight down.</summary>
    public static float HeadingOf(Quaternion rotation) =>
        Rotation.Difference(0, 2 * MathF.Atan2(rotation.Y, rotation.W) * Rotation.ToDegrees);
}
