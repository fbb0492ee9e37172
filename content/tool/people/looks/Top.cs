/*
 * Builds the garment for the upper body as one cast cloth and dresses it by style. Form wraps the
 * body's trunk and arms at a distance set by _ease; Make casts it, cuts it open at neck, hem and
 * sleeves, and hands it to Dress, which paints, sews and adds the rest. Areas are chosen by fields
 * that hold where they are below zero, several together only where all of them are, which is how
 * Front, OnTrunk and OnArm narrow the others. Surface calls change the cloth itself, so their
 * results may be dropped.
 */
using System.Numerics;
using static Kovra.ContentTool.People.Clay;

namespace Kovra.ContentTool.People;

/// <summary>What is worn on the upper body: one skin of cloth, with collars, cuffs and pockets sewn on.</summary>
internal sealed class Top(Look look, Anatomy body)
{
    public const float HemHeight = 0.915f;

    private readonly float _ease = look.Top switch { TopStyle.Hoodie => 0.013f, TopStyle.Jacket or TopStyle.Suit => 0.01f, _ => 0.007f };

    /// <summary>How far down the arm it reaches.</summary>
    public float Sleeve { get; } = look.Top switch
    {
        TopStyle.Tee or TopStyle.Stripes => 0.15f,
        TopStyle.Shirt or TopStyle.Jacket => 0.37f,
        _ => Anatomy.Wrist - 0.02f,
    };

    private Vector3 Darker => look.TopColor * 0.85f;

    public float Form(Vector3 place)
    {
        // This leaves at least 7 mm to the trunk, while the trousers keep within 2 mm of it above
        // 0.895. A much smaller ease would let them show through.
        var loose = _ease + 0.003f * Ramp(1.05f, HemHeight, place.Y);
        return Join(body.Trunk(place) - loose, body.Arm(place) - _ease * 0.8f, 0.022f + 0.012f * Ramp(1.3f, 1.38f, place.Y));
    }

    /// <summary>Where there is cloth, as far as the neck is concerned.</summary>
    public float BelowNeckline(Vector3 place) => look.Top switch
    {
        TopStyle.Turtleneck => place.Y - 1.455f + 0.25f * place.Z,
        TopStyle.Stripes or TopStyle.Jacket => -Egg(place, new(0, 1.49f, 0.012f), new(0.085f, 0.125f, 0.11f)),
        TopStyle.Tee => -Egg(place, new(0, 1.49f, 0), new(0.072f, 0.115f, 0.088f)),
        _ => MathF.Min(place.Y - 1.434f + 0.42f * place.Z, body.NeckRadius + _ease + 0.014f - FromNeck(place)),
    };

    public Surface Make()
    {
        var cloth = Casting.Cast(Form, new(-0.58f, HemHeight - 0.05f, -0.16f), new(0.58f, 1.5f, 0.18f), 0.011f, 1450, Care)
            .Fill(look.TopColor)
            .Remove(place => -BelowNeckline(place))
            .Remove(place => place.Y - HemHeight, OnTrunk)
            .Remove(place => Sleeve - Anatomy.DownTheArm(place), OnArm);
        // Patterns that are alike on both sides need corners on the middle line to come to a point there.
        cloth.Split(place => place.X, Front, place => 1.05f - place.Y);
        // The rims are taken from the bare cut edges and added after Dress, so that paint and sewn
        // pieces leave them alone.
        var rims = cloth.Rims(0.012f);
        return Dress(cloth).Add(rims);
    }

    private float Care(Vector3 place)
    {
        // What is cut away later gets hardly any triangles, and the 2 cm on either side of the
        // neckline get the most, for a smooth edge. The first test that holds decides, so bends
        // count only away from there.
        if (place.Y < HemHeight - 0.03f || BelowNeckline(place) > 0.02f) return 0.05f;
        if (BelowNeckline(place) > -0.02f) return 10;
        var bends = place.Y > 1.3f || OnArm(place) < 0 && Anatomy.NearElbow(Anatomy.DownTheArm(place));
        return bends ? 3 : 1;
    }

    private Surface Dress(Surface cloth) => look.Top switch
    {
        TopStyle.Tee => cloth.Paint(look.Trim, Neckband(0.014f)).Paint(look.Trim, Cuffs(0.018f)),
        TopStyle.Stripes => Striped(cloth),
        TopStyle.Turtleneck => Ribbed(cloth).Add(Roll()),
        TopStyle.Hoodie => Hooded(Ribbed(cloth)),
        TopStyle.Shirt => Buttoned(cloth.Sew(Vector3.Lerp(look.TopColor, look.Trim, 0.45f), 0.005f, Cuffs(0.05f))),
        TopStyle.Jacket => Opened(cloth, 0.03f).Paint(Darker, Cuffs(0.04f)),
        _ => Opened(cloth, 0).Paint(look.Trim, Cuffs(0.014f)).Add(Collar(look.Trim, 0.024f)).Add(Tie()),
    };

    private Surface Ribbed(Surface cloth) =>
        cloth.Paint(Darker, Cuffs(0.04f)).Paint(Darker, place => place.Y - HemHeight - 0.04f, OnTrunk);

    private Surface Roll() => Sheets.Tube(16, 6, look.TopColor * 0.96f,
        share => AroundNeck(share * MathF.Tau + MathF.PI, body.NeckRadius + 0.009f, 1.45f + 0.012f * MathF.Cos(share * MathF.Tau)),
        _ => Vector3.UnitY, _ => new Vector2(0.011f, 0.024f));

    private Surface Striped(Surface cloth)
    {
        cloth.Paint(look.Trim, Neckband(0.01f)).Paint(look.Trim, Cuffs(0.022f));
        foreach (var low in new[] { 0.97f, 1.04f, 1.11f, 1.18f })
            cloth.Paint(look.Trim, place => low - place.Y, place => place.Y - low - 0.026f, OnTrunk);
        return cloth;
    }

    private Surface Hooded(Surface cloth)
    {
        Field form = Form;
        cloth.Sew(look.TopColor * 0.92f, 0.004f, Front, place => 0.975f - place.Y, place => place.Y - 1.09f,
            place => MathF.Abs(place.X) - 0.105f + 0.35f * (place.Y - 0.975f));
        Vector3[] right = [new(0, 1.392f, 0.072f), new(0.06f, 1.428f, 0.038f), new(0.082f, 1.448f, -0.03f), new(0.06f, 1.44f, -0.09f)];
        // The mirrored points follow in reverse and end on the first one again, which lies at x =
        // 0, so the ring closes.
        Vector3[] ring = [.. right, new(0, 1.43f, -0.108f), .. Enumerable.Reverse(right).Select(point => Side.Left.Of(point))];
        cloth.Add(Sheets.Tube(20, 8, look.TopColor, share => Curves.Through(share, ring), _ => Vector3.UnitY,
            share => new Vector2(0.01f, 0.012f) + new Vector2(0.022f, 0.03f) * Curves.Arch(share)));
        var cord = Sheets.Wire(4, look.Trim, 0.0032f, Vector3.UnitZ,
            share => form.Front(0.028f + 0.008f * share, 1.39f - 0.13f * share) + Vector3.UnitZ * 0.005f);
        return cloth.Add(cord.OnBothSides());
    }

    private Surface Buttoned(Surface cloth)
    {
        cloth.Paint(look.TopColor * 0.94f, Front, place => place.X - 0.013f, place => -0.013f - place.X);
        cloth.Sew(look.TopColor * 0.94f, 0.002f, Front, place => place.X + 0.05f, place => -0.112f - place.X,
            place => 1.215f - place.Y, place => place.Y - 1.285f);
        // Makes six buttons, from 1.36 down to 0.96. The limit of 0.95 leaves room for rounding in
        // the repeated subtraction.
        for (var y = 1.36f; y > 0.95f; y -= 0.08f) cloth.Add(Sheets.Dot(Form, 0, y, 0.005f, 0.004f, look.Trim));
        return cloth.Add(Collar(Vector3.Lerp(look.TopColor, look.Trim, 0.45f), 0.034f));
    }

    /// <summary>Shows what is worn underneath between two lapels. The gap is what stays of the opening below them.</summary>
    private Surface Opened(Surface cloth, float gap)
    {
        cloth.Paint(look.Trim * 0.9f, Front, Opening);
        // The lapel lies along the outer side of the opening. Its width grows from 0 at 1.11 to 42
        // mm at 1.33 and narrows to 22 mm at 1.42.
        cloth.Sew(Darker, 0.005f, Front, place => -Opening(place), place => 1.11f - place.Y,
            place => Opening(place) - Curves.Table(place.Y, (1.11f, 0), (1.33f, 0.042f), (1.42f, 0.022f)));
        cloth.Paint(Darker * 0.9f, Front, place => 0.075f - MathF.Abs(place.X), place => MathF.Abs(place.X) - 0.14f,
            place => 0.985f - place.Y, place => place.Y - 0.997f);
        // With a gap the front hangs open, so only the closed one gets buttons.
        if (gap > 0) return cloth;
        foreach (var y in new[] { 1.085f, 1.02f }) cloth.Add(Sheets.Dot(Form, 0, y, 0.008f, 0.003f, look.TopColor * 0.5f));
        return cloth;

        // With a gap the half width stays at gap below 1.11 and widens above: at 1.31 it is 0.03 +
        // 0.2 * 0.17 = 0.064. Without one the floor of -1 lets the last term go below zero, which
        // closes the front: at 1.01 even x = 0 gives 0.019, outside the opening.
        float Opening(Vector3 place) => MathF.Abs(place.X) - gap - MathF.Max(place.Y - 1.11f, gap > 0 ? 0 : -1) * (gap > 0 ? 0.17f : 0.19f);
    }

    /// <summary>Stands up around the neck, folds over, and ends in two points in front.</summary>
    private Surface Collar(Vector3 color, float width)
    {
        Field form = Form;
        return Sheets.Bent(20, 3, color, (around, outward) =>
        {
            // The first value is 1 at the two points in front and 0 at the back. The turn leaves
            // out 0.12 radians on either side of the front, so that the collar does not meet
            // there.
            var (ends, turn) = (1 - Curves.Arch(around, 0.5f), float.Lerp(0.12f, MathF.Tau - 0.12f, around));
            var fold = AroundNeck(turn, body.NeckRadius + 0.009f, 1.46f - 0.016f * MathF.Cos(turn) - 0.022f * ends);
            var spread = float.Lerp(0.55f, MathF.Tau - 0.55f, around);
            // The points reach farther out and 5 cm lower than the back. The edge keeps 7 mm off
            // the cloth, and the 11 mm halfway to the fold make the collar bulge instead of
            // cutting through.
            var edge = form.Nearest(AroundNeck(spread, body.NeckRadius + width + 0.02f * ends, 1.43f - 0.05f * ends), 0.007f);
            var inside = AroundNeck(turn, body.NeckRadius - 0.003f, fold.Y - 0.004f);
            return Curves.Through(outward, edge, form.Nearest((edge + fold) / 2, 0.011f), fold, inside);
        });
    }

    private Surface Tie()
    {
        Field form = Form;
        // Squaring the share crowds the rows at the knot. The tie ends at 1.416 - 0.25 = 1.166,
        // above the 1.11 where the suit closes, and keeps within the opening: at a share of 0.8 it
        // has 0.016 against 0.146 * 0.19 = 0.028.
        return Sheets.Ridge(12, Look.Rgb("#D9694F"), share => form.Front(0, 1.416f - 0.25f * share * share) + Vector3.UnitZ * 0.002f,
            share => new Vector2(Curves.Table(share, (0, 0.008f), (0.17f, 0.013f), (0.33f, 0.007f), (0.8f, 0.016f), (1, 0.004f)),
                share < 0.3f ? 0.008f : 0.004f));
    }

    private Field Neckband(float width) => place => -BelowNeckline(place) - width;

    private Field[] Cuffs(float width) => [place => Sleeve - width - Anatomy.DownTheArm(place), OnArm];

    private static Vector3 AroundNeck(float turn, float radius, float y) =>
        new(MathF.Sin(turn) * radius, y, MathF.Cos(turn) * radius * 1.08f - 0.014f);

    private static float FromNeck(Vector3 place) => float.Hypot(place.X, place.Z + 0.016f);

    /// <summary>
    /// Below zero where the arm is nearer than the trunk. OnTrunk is its opposite, so the two
    /// divide the cloth between them, and stripes and hem stay off the sleeves.
    /// </summary>
    private float OnArm(Vector3 place) => body.Arm(place) - body.Trunk(place);

    private float OnTrunk(Vector3 place) => -OnArm(place);

    private static float Front(Vector3 place) => -0.02f - place.Z;
}
