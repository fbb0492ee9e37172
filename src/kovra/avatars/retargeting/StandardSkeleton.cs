using System.Numerics;
using Kovra.Engine;

/// <summary>The skeleton of the shipped people at rest: the one that all clips and poses are made for.</summary>
internal sealed class StandardSkeleton
{
    private const string Source = "people/base-avatar";

    private readonly List<StandardBone> _bones = [];

    private StandardSkeleton()
    {
        var person = Resources.Shipped.Load<Template>(Source)!.Instantiate();
        Add(AvatarBones.FindBoneByName(person.Transform, AvatarBones.Hips)!, parent: null);
        person.DestroyNow();
    }

    public static StandardSkeleton Current => World.Current.Service(static _ => new StandardSkeleton());

    /// <summary>Parents come before their children.</summary>
    public IReadOnlyList<StandardBone> Bones => _bones;

    public StandardBone Hips => _bones[0];

    public StandardBone this[string name] => _bones.Find(bone => bone.Name == name)!;

    private void Add(Transform place, StandardBone? parent)
    {
        var bone = new StandardBone(place.Name, parent, new TrackedPose(place.LocalPosition, place.LocalRotation), TrackedPose.Of(place));
        _bones.Add(bone);
        parent?.Next ??= bone;
        if (bone.Name.EndsWith("HandMiddle1")) parent!.Parent!.Next = bone;
        foreach (var child in place.Children) Add(child, bone);
    }
}

internal sealed class StandardBone(string name, StandardBone? parent, TrackedPose local, TrackedPose inPerson)
{
    public string Name => name;
    public StandardBone? Parent => parent;
    public TrackedPose Local => local;
    public TrackedPose InPerson => inPerson;

    /// <summary>The joint that it leads to: the first child, and for a hand the middle knuckle.</summary>
    public StandardBone? Next { get; set; }

    /// <summary>The upper arm and all that hangs on it.</summary>
    public bool IsInArm => name.EndsWith("Arm") || parent is { IsInArm: true };

    /// <summary>Models hold their limbs as they like. Trunk, head, shoulders and feet are taken to stand at ease.</summary>
    public bool IsLimb => name.EndsWith("Leg") || IsInArm && !name.EndsWith('0');

    /// <summary>The way to another joint, in this bone's own axes.</summary>
    public Vector3 WayTo(StandardBone other) =>
        Vector3.Transform(other.InPerson.Position - inPerson.Position, Quaternion.Inverse(inPerson.Rotation));
}
