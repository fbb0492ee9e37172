using System.Numerics;
using Kovra.Engine;

namespace Kovra.ContentTool.People;

/// <summary>As the person counts them. The value is the sign of x on that side.</summary>
internal enum Side { Left = -1, Right = 1 }

/// <summary>Place and turn count from the parent.</summary>
internal sealed record Bone(int Index, string Name, Bone? Parent, Vector3 Place, Quaternion Turn)
{
    /// <summary>From the bone into the person, in the pose in which people are sculpted.</summary>
    public Matrix4x4 Sculpted { get; } =
        Matrix4x4.CreateFromQuaternion(Turn) * Matrix4x4.CreateTranslation(Place) * (Parent?.Sculpted ?? Matrix4x4.Identity);

    public Matrix4x4 FromPerson
    {
        get
        {
            Matrix4x4.Invert(Sculpted, out var back);
            // Model files insist on an exact 1 here, which rounding does not leave.
            return back with { M44 = 1 };
        }
    }

    public Vector3 Joint => Sculpted.Translation;
    public string Path => $"{Parent?.Path ?? Skeleton.Holder}/{Name}";
}

/// <summary>
/// The one skeleton of all people, so that any part fits any of them. They are sculpted with the arms half raised. In arms
/// and fingers y runs along the bone and z is where the palm faces; all other bones are upright.
/// </summary>
internal static class Skeleton
{
    public const string Holder = "Armature";
    public const float UpperArm = 0.265f, Forearm = 0.235f;

    /// <summary>Degrees below the level.</summary>
    public const float ShoulderSlope = 13;

    /// <summary>Of the right hand: the knuckle, the length from there to the tip, and degrees away from the middle finger.</summary>
    public static readonly (string Name, Vector3 Knuckle, float Length, float Spread)[] Fingers =
    [
        ("Index", new(-0.027f, 0.083f, 0), 0.068f, 9),
        ("Middle", new(-0.008f, 0.087f, -0.002f), 0.074f, 1),
        ("Ring", new(0.011f, 0.083f, 0), 0.069f, -7),
        ("Pinky", new(0.028f, 0.075f, 0.002f), 0.056f, -16),
    ];

    private static readonly List<Bone> All = [];
    private static readonly Dictionary<string, Bone> ByName = [];

    static Skeleton()
    {
        var hips = Add("Hips", null, new(0, 0.93f, 0));
        var chest = Add("Spine2", Add("Spine1", Add("Spine", hips, new(0, 0.09f, 0)), new(0, 0.11f, 0)), new(0, 0.12f, 0));
        // Players hang the neck 0.2 m below their eyes at 1.6 m: at any other height the feet would miss the floor.
        var head = Add("Head", Add("Neck", chest, new(0, 0.15f, -0.015f)), new(0, 0.1f, 0.01f));
        Add("HeadTop_End", head, new(0, 0.24f, 0));
        foreach (var side in Sides)
        {
            Add(side, "Eye", head, new(0.042f, 0.09f, 0.07f));
            AddArm(side, chest);
            AddLeg(side, hips);
        }
    }

    public static Side[] Sides => [Side.Left, Side.Right];

    /// <summary>Parents come before their children.</summary>
    public static IReadOnlyList<Bone> Bones => All;

    public static Bone Find(string name) => ByName[name];
    public static Bone Find(Side side, string name) => ByName[$"{side}{name}"];

    /// <summary>What was said of the right side, for this one.</summary>
    public static Vector3 Of(this Side side, Vector3 right) => right with { X = right.X * (int)side };

    public static Quaternion Of(this Side side, Quaternion right) =>
        side == Side.Right ? right : new Quaternion(right.X, -right.Y, -right.Z, right.W);

    private static void AddArm(Side side, Bone chest)
    {
        var sloping = Rotation.Looking(-Vector3.UnitY, Vector3.UnitX) * Rotation.FromAngles(ShoulderSlope, 0, 0);
        var shoulder = Add(side, "Shoulder", chest, new(0.035f, 0.128f, -0.015f), sloping);
        var arm = Add(side, "Arm", shoulder, new(0, 0.124f, 0), Rotation.FromAngles(37, 0, 0));
        var hand = Add(side, "Hand", Add(side, "ForeArm", arm, new(0, UpperArm, 0)), new(0, Forearm, 0));
        Add(side, "Palm", hand, new(0, 0.05f, 0));

        var opposed = Rotation.Looking(new(0.75f, 0.2f, 0.65f), new(-0.62f, 0.72f, 0.38f));
        var thumb = Add(side, "HandThumb1", hand, new(-0.016f, 0.02f, 0.006f), opposed);
        foreach (var (number, length) in new[] { (2, 0.034f), (3, 0.026f), (4, 0.023f) })
            thumb = Add(side, $"HandThumb{number}", thumb, new(0, length, 0));

        foreach (var (name, knuckle, length, spread) in Fingers)
        {
            var root = new Vector3(knuckle.X / 2, 0.025f, 0);
            var bone = Add(side, $"Hand{name}0", hand, root);
            bone = Add(side, $"Hand{name}1", bone, knuckle - root, Rotation.FromAngles(0, 0, spread));
            foreach (var (number, share) in new[] { (2, 0.43f), (3, 0.3f), (4, 0.27f) })
                bone = Add(side, $"Hand{name}{number}", bone, new(0, length * share, 0));
        }
    }

    private static void AddLeg(Side side, Bone hips)
    {
        var thigh = Add(side, "UpLeg", hips, new(0.085f, -0.05f, 0));
        var foot = Add(side, "Foot", Add(side, "Leg", thigh, new(0.01f, -0.4f, 0)), new(0.008f, -0.395f, -0.015f));
        Add(side, "Toe_End", Add(side, "ToeBase", foot, new(0, -0.06f, 0.115f)), new(0, 0, 0.07f));
    }

    private static Bone Add(Side side, string name, Bone parent, Vector3 place, Quaternion? turn = null) =>
        Add($"{side}{name}", parent, side.Of(place), side.Of(turn ?? Quaternion.Identity));

    private static Bone Add(string name, Bone? parent, Vector3 place, Quaternion? turn = null)
    {
        var bone = ByName[name] = new Bone(All.Count, name, parent, place, turn ?? Quaternion.Identity);
        All.Add(bone);
        return bone;
    }
}
