using System.Numerics;
using static Kovra.ContentTool.People.Clay;

namespace Kovra.ContentTool.People;

/// <summary>The body below the head, as forms that clothes are cut from, and the skin that they leave bare.</summary>
internal sealed class Anatomy(Look look)
{
    /// <summary>How far down the arm it lies.</summary>
    public const float Wrist = Skeleton.UpperArm + Skeleton.Forearm;

    /// <summary>Half the width, half the depth and the middle from back to front, for each tenth of a metre from 0.8 m up.</summary>
    private static readonly Vector3[] Man =
    [
        new(0.156f, 0.088f, -0.012f), new(0.157f, 0.101f, -0.012f), new(0.145f, 0.095f, -0.002f), new(0.139f, 0.095f, 0.004f),
        new(0.146f, 0.104f, 0.002f), new(0.153f, 0.099f, -0.004f), new(0.16f, 0.068f, -0.016f), new(0.15f, 0.04f, -0.02f),
    ];

    private static readonly Vector3[] Woman =
    [
        new(0.163f, 0.089f, -0.014f), new(0.165f, 0.103f, -0.015f), new(0.143f, 0.091f, -0.002f), new(0.116f, 0.08f, 0.004f),
        new(0.126f, 0.091f, 0.004f), new(0.137f, 0.085f, -0.005f), new(0.152f, 0.058f, -0.016f), new(0.15f, 0.04f, -0.02f),
    ];

    private static readonly Bone UpperArm = Skeleton.Find("RightArm");
    private static readonly Matrix4x4 ToArm = UpperArm.FromPerson;

    private static readonly Vector3[] Thumb = Joints("Thumb", 1, 2, 4);
    private static readonly Vector3[][] Fingers = [.. Skeleton.Fingers.Select(finger => Joints(finger.Name, 0, 1, 4))];

    private readonly Vector3[] _trunk =
    [
        .. Man.Zip(Woman, (man, woman) => Vector3.Lerp(man, woman, look.Womanly))
            .Zip([0.3f, 0.5f, 1.1f, 1.4f, 0.8f, 0.3f, 0.1f, 0],
                (ring, belly) => ring + new Vector3(0.014f, 0.014f, 0.008f) * belly * look.Stout),
    ];

    /// <summary>Scales the thickness of arms and neck.</summary>
    private readonly float _girth = look.Between(1, 0.86f) + 0.07f * look.Stout;

    public float NeckRadius => 0.046f * _girth;

    /// <summary>A place on the right side, counted from the shoulder: y runs down the arm, z is where the palm faces.</summary>
    public static Vector3 InArm(Vector3 right) => Vector3.Transform(right, ToArm);

    public static float DownTheArm(Vector3 place) => InArm(Folded(place)).Y;

    public static bool NearElbow(float downTheArm) => MathF.Abs(downTheArm - Skeleton.UpperArm) < 0.05f;

    /// <summary>The trunk with the neck, open towards the floor.</summary>
    public float Trunk(Vector3 place)
    {
        var ring = Curves.Through((place.Y - 0.8f) / 0.7f, _trunk);
        var across = Vector2.Abs(new Vector2(place.X / ring.X, (place.Z - ring.Z) / ring.Y));
        var reach = float.Lerp(across.Length(), MathF.Sqrt((across * across).Length()), 0.35f);
        var sides = (reach - 1) * (ring.X * across.X + ring.Y * across.Y + 1e-7f) / (across.X + across.Y + 1e-6f);
        var trunk = Share(sides, place.Y - look.Between(1.452f, 1.442f) + 0.36f * MathF.Abs(place.X), 0.06f);
        if (look.Womanly > 0.5f)
            trunk = Join(trunk, Limb(place, new(-0.048f, 1.235f, 0.056f), new(0.048f, 1.235f, 0.056f), 0.052f, 0.052f), 0.06f);
        return Join(trunk, Limb(place, new(0, 1.38f, -0.02f), new(0, 1.53f, -0.012f), NeckRadius, NeckRadius), 0.035f);
    }

    /// <summary>Either arm, down to the wrist.</summary>
    public float Arm(Vector3 place) => ArmAlone(InArm(Folded(place)));

    /// <param name="cloth">Where clothes hide the neck and the chest.</param>
    /// <param name="sleeve">How far down the arm they reach.</param>
    public Surface Skin(Field cloth, float sleeve)
    {
        var neck = Casting.Cast(Trunk, new(-0.12f, 1.29f, -0.12f), new(0.12f, 1.55f, 0.14f), 0.008f, 420)
            .RemoveHidden(place => MathF.Min(cloth(place) + 0.015f, 1.53f - place.Y));
        var (min, max) = (new Vector3(-0.1f, sleeve - 0.035f, -0.06f), new Vector3(0.06f, Wrist + 0.2f, 0.08f));
        var arm = Casting.Cast(ArmWithHand, min, max, 0.003f, sleeve < Skeleton.UpperArm ? 700 : 540, inArm => NearElbow(inArm.Y) ? 6 : 1)
            .Fill(look.Skin)
            .Tint(look.Skin * new Vector3(1, 0.9f, 0.88f), place => Ramp(Wrist + 0.08f, Wrist + 0.17f, place.Y))
            .Move(UpperArm.Sculpted);
        return neck.Fill(look.Skin).Add(arm.OnBothSides());
    }

    private static Vector3[] Joints(string finger, params int[] numbers) =>
        Array.ConvertAll(numbers, number => InArm(Skeleton.Find($"RightHand{finger}{number}").Joint));

    private float ArmAlone(Vector3 inArm)
    {
        var radius = Curves.Through(inArm.Y / Wrist, new(0.045f), new(0.046f), new(0.038f), new(0.035f), new(0.0235f)).X * _girth;
        return Limb(inArm, new(0, 0.008f, 0), new(0, Wrist, 0), radius, radius);
    }

    private float ArmWithHand(Vector3 inArm)
    {
        if (inArm.Y < Wrist - 0.06f) return ArmAlone(inArm);
        var thick = look.Between(0.01f, 0.009f);
        var (palm, fingers) = (1f, 1f);
        foreach (var joints in Fingers)
        {
            palm = Join(palm, Limb(inArm, joints[0], joints[1] - Vector3.UnitY * 0.006f, thick * 1.4f, thick), 0.016f);
            fingers = MathF.Min(fingers, Limb(inArm, joints[1], joints[2] - Vector3.UnitY * 0.006f, thick * 0.95f, thick * 0.82f));
        }
        var hand = Join(Join(palm, fingers, 0.006f), Limb(inArm, Thumb[0], Thumb[1], thick * 1.6f, thick * 1.2f), 0.016f);
        hand = Join(hand, Limb(inArm, Thumb[1], Vector3.Lerp(Thumb[1], Thumb[2], 0.88f), thick * 1.15f, thick * 0.95f), 0.005f);
        var flattened = inArm with { Z = inArm.Z * (1 + 0.3f * Ramp(Wrist - 0.06f, Wrist, inArm.Y)) };
        return Join(ArmAlone(flattened), hand, 0.016f);
    }
}
