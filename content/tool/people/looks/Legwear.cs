/*
 * Casts trousers and shoes from distance fields. Form joins a seat, cut from the body's trunk,
 * with a leg that is folded onto both sides, and it reads Top.HemHeight so that the waist stays
 * hidden under the top. Shoe describes a single shoe around its own ankle, which Shoes colours,
 * laces, moves into place and mirrors.
 */
using System.Numerics;
using static Kovra.ContentTool.People.Clay;

namespace Kovra.ContentTool.People;

/// <summary>Trousers and shoes.</summary>
internal sealed class Legwear(Look look, Anatomy body)
{
    private const float Waist = Top.HemHeight + 0.05f, Turnup = 0.1f;

    private static readonly Vector3 Hip = Skeleton.Find("RightUpLeg").Joint, Ankle = Skeleton.Find("RightFoot").Joint;

    public float Form(Vector3 place)
    {
        var share = (Hip.Y - place.Y) / (Hip.Y - Ankle.Y);
        // The curve runs through vectors, of which only X is read: from 7.6 cm at the hip to 4.2
        // cm at the ankle.
        var radius = Curves.Through(share, new(0.076f), new(0.073f), new(0.058f), new(0.054f), new(0.042f)).X;
        radius += 0.004f * look.Stout * Ramp(0, 0.4f, share) + (0.022f * look.Flare - 0.005f * look.Womanly) * Ramp(0.1f, 0.9f, share);
        var leg = Limb(Folded(place), Hip with { X = Hip.X - 0.003f, Z = -0.006f }, Ankle with { Y = 0 }, radius, radius);
        // The lower end of the seat rises towards the sides, from 0.785 in the middle to 0.81 at x
        // = 0.1, where the leg takes over.
        var seat = Share(body.Trunk(place), 0.785f + 0.25f * MathF.Abs(place.X) - place.Y, 0.16f);
        // Under the top they keep within the body, whatever the thighs add.
        return MathF.Max(Join(seat, leg, 0.045f), body.Trunk(place) - 0.002f - MathF.Max(Top.HemHeight - 0.02f - place.Y, 0));
    }

    /// <summary>
    /// The casting starts 4 cm below Turnup, so that Remove has something to cut and leaves an open
    /// end for Hem.
    /// </summary>
    public Surface Trousers() => Casting
        .Cast(Form, new(-0.22f, Turnup - 0.04f, -0.16f), new(0.22f, Waist + 0.03f, 0.16f), 0.011f, 880, Care)
        .Fill(look.Trousers)
        .Remove(place => place.Y - Turnup).Hem(0.02f)
        .Paint(Vector3.Lerp(look.Trousers, Vector3.One, 0.14f), place => place.Y - Turnup - 0.032f);

    public Surface Shoes()
    {
        var sole = Vector3.Distance(look.Shoes, Vector3.One) < 0.4f ? Look.Rgb("#B98E62") : Look.Rgb("#F1EEE8");
        var shoe = Casting.Cast(Shoe, new(-0.07f, -0.01f, -0.1f), new(0.07f, 0.15f, 0.22f), 0.005f, 210).Fill(look.Shoes)
            .Paint(sole, place => place.Y - 0.022f)
            .Paint(Vector3.Lerp(look.Trousers, Vector3.One, 0.7f), place => 0.082f + 0.15f * place.Z - place.Y, place => place.Z - 0.045f);
        // The laces are dropped from above onto the field, which knows the shoe only where it was
        // cast, so they are added before Move.
        Field form = Shoe;
        foreach (var z in new[] { 0.06f, 0.078f, 0.096f })
            shoe.Add(Sheets.Wire(2, sole, 0.003f, Vector3.UnitY,
                share => form.Hit(new((share - 0.5f) * 0.036f, 0.13f, z), -Vector3.UnitY)));
        return shoe.Move(Matrix4x4.CreateTranslation(Ankle.X, 0.002f, Ankle.Z)).OnBothSides();
    }

    /// <summary>Knees and hips have to bend.</summary>
    private static float Care(Vector3 place) =>
        place.Y > Waist || place.Y < Turnup - 0.02f ? 0.03f : MathF.Abs(place.Y - 0.48f) < 0.08f || place.Y > 0.76f ? 3 : 1;

    private float Shoe(Vector3 place)
    {
        var size = look.Between(1, 0.92f);
        var foot = Limb(place, new(0, 0.034f, -0.022f), new(0, 0.012f, 0.135f * size), 0.04f * size, 0.046f * size);
        var instep = Limb(place, new(0, 0.07f, 0.004f), new(0, 0.02f, 0.1f), 0.032f * size, 0.032f * size);
        var ankle = Limb(place, new(0, 0.06f, 0), new(0, 0.125f, 0), 0.031f * size, 0.028f * size);
        return Share(Join(Join(foot, instep, 0.02f), ankle, 0.015f), -place.Y, 0.012f);
    }
}
