/*
 * Models the head as distance fields, negative inside, and casts them to a coloured surface. Form
 * is built up from Face, and Face from Skull. Skull and Centre do not depend on the look, and the
 * hair is fitted to them. Face leaves out nose and ears, and a change to it moves whatever is laid
 * on it. Skin casts Form, colours it, and adds freckles and earrings at the end.
 */
using System.Numerics;
using static Kovra.ContentTool.People.Clay;

namespace Kovra.ContentTool.People;

/// <summary>The bare head with nose, ears and beard. Its upper half is the same for all, so that any hair and any eyes fit it.</summary>
internal sealed class Head(Look look)
{
    public static readonly Vector3 Centre = new(0, 1.622f, -0.003f);

    private static readonly Vector3 Ear = new(0.099f, 1.578f, -0.006f);

    public static float Skull(Vector3 place) => Egg(place, Centre, new(0.096f, 0.11f, 0.105f));

    /// <summary>What eyes, brows and mouth are laid on.</summary>
    public float Face(Vector3 place)
    {
        // Folds the left side onto the right, so that one jaw serves both. The small addend keeps
        // x at 0.0045 or more, which rounds the crease on the middle line.
        var right = place with { X = MathF.Sqrt(place.X * place.X + 0.00002f) };
        var cheeks = Egg(place, new(0, 1.556f, 0.018f), new(0.083f + 0.004f * look.Stout, 0.078f, 0.081f));
        var (angle, chin) = (new Vector3(look.Between(0.052f, 0.042f), look.Between(1.526f, 1.532f), 0.004f), look.Between(0.009f, 0.004f));
        var jaw = Limb(right, angle, new(chin, look.Between(1.493f, 1.496f), 0.056f), 0.023f, 0.024f);
        var face = Join(Join(Skull(place), cheeks, 0.03f), jaw, 0.045f);
        // Adding to the field sinks the surface and taking from it lifts it: the sockets go up to
        // 4.5 mm deep, the cheeks up to 3 mm out.
        face += 0.0045f * Spot(right, new(0.038f, 1.594f, 0.095f), 0.036f) - 0.003f * Spot(right, new(0.05f, 1.552f, 0.082f), 0.036f);
        return look.HasBeard ? face - 0.005f * Ramp(0.002f, -0.016f, Beard(place)) : face;
    }

    public float Form(Vector3 place)
    {
        var right = Folded(place);
        var tip = new Vector3(0, 1.557f, look.Between(0.108f, 0.105f));
        var size = look.Nose * look.Between(1, 0.88f);
        var wing = Ball(right, new(0.011f * size, 1.552f, 0.1f), 0.008f * size);
        var nose = Join(Limb(place, new(0, 1.592f, 0.092f), tip, 0.005f, 0.0105f * size), wing, 0.008f);
        return Join(Join(Face(place), nose, 0.012f), EarForm(right - Ear), 0.008f);
    }

    public Surface Skin()
    {
        var blush = look.Skin * new Vector3(1, 0.8f, 0.8f);
        var skin = Casting.Cast(Form, new(-0.13f, 1.44f, -0.12f), new(0.13f, 1.75f, 0.14f), 0.004f, 1450, Care).Fill(look.Skin)
            .Tint(blush, place => look.Between(0.4f, 0.7f) * Spot(Folded(place), new(0.054f, 1.553f, 0.082f), 0.034f))
            .Tint(blush, place => 0.5f * Spot(place, new(0, 1.553f, 0.118f), 0.022f))
            .Tint(blush * 0.92f, place => 0.8f * Spot(Folded(place), Ear + new Vector3(0.004f, 0, 0.004f), 0.024f));
        skin.Tint(look.Skin * new Vector3(0.9f, 0.76f, 0.72f), place => Spot(place, new(0, 1.543f, 0.104f), 0.015f));
        // Beard and blush are coloured before freckles and earrings are added, so they leave those
        // alone.
        if (look.HasBeard) skin.Paint(Vector3.Lerp(look.HairColor, look.Skin, 0.1f), Beard);
        if (look.HasFreckles) skin.Add(Freckles().OnBothSides());
        return look.HasEarrings ? skin.Add(Earring().OnBothSides()) : skin;
    }

    /// <summary>Under the hair nothing is seen.</summary>
    private static float Care(Vector3 place) =>
        Hair.AboveHairline(place) < -0.01f ? 0.03f : place.Z > 0.05f ? 3 : place.Z < -0.035f ? 0.3f : 1;

    private static float EarForm(Vector3 place)
    {
        // Turns the ear by about 31 degrees around the upright axis and leans it. The place counts
        // from the ear's centre, not from the floor.
        var turned = new Vector3(place.X * 0.85f + place.Z * 0.52f, place.Y, place.Z * 0.85f - place.X * 0.52f + place.Y * 0.15f);
        var shell = Egg(turned, default, new(0.009f, 0.025f, 0.018f));
        var hollow = Egg(turned, new(0.009f, 0, 0), new(0.007f, 0.016f, 0.01f));
        return Share(shell, -hollow, 0.006f);
    }

    private static float Beard(Vector3 place)
    {
        var line = Curves.Table(Bearing(place),
            (0, 1.5405f), (12, 1.541f), (24, 1.533f), (40, 1.533f), (58, 1.55f), (70, 1.585f), (76, 1.61f));
        // The beard starts at z = 0.012 and reaches farther back under the jaw: at a height of 1.5
        // to 0.012 - 0.05 * 0.5 = -0.013.
        return MathF.Max(place.Y - line, 0.012f - place.Z - MathF.Max(1.55f - place.Y, 0) * 0.5f);
    }

    private Surface Freckles()
    {
        var freckles = new Surface();
        foreach (var (x, y) in new[] { (0.03f, 1.562f), (0.039f, 1.556f), (0.047f, 1.562f), (0.054f, 1.554f), (0.045f, 1.549f) })
            freckles.Add(Sheets.Dot(Face, x, y, 0.0012f, 0.0003f, look.Skin * new Vector3(0.9f, 0.72f, 0.62f)));
        return freckles;
    }

    /// <summary>
    /// The hoop's top, 1.545 + 0.013 = 1.558, lies above the lower end of the ear, near 1.553, so
    /// it hangs from the lobe.
    /// </summary>
    private static Surface Earring() => Sheets.Wire(10, Look.Rgb("#F2C55C"), 0.002f, Vector3.UnitZ,
        share => new Vector3(0.102f, 1.545f, 0.001f)
            + new Vector3(0.009f, 0, -0.008f) * MathF.Sin(share * MathF.Tau) + new Vector3(0, 0.013f, 0) * MathF.Cos(share * MathF.Tau));
}
