/*
 * Builds the hair in the style the look asks for. Mass is a distance field, negative inside, for
 * the whole outline; Cap casts it and cuts it at the hairline, and Lock lays strands along the
 * same field, so a change to Mass moves cap and locks together. Curly and long hair are cast from
 * Curls and Hanging, which Overhang also hands out. Places on the head are given in degrees around
 * Head.Centre through On, Parting and Towards.
 */
using System.Numerics;
using Kovra.Engine;
using static Kovra.ContentTool.People.Clay;

namespace Kovra.ContentTool.People;

/// <summary>A smooth mass for the outline, and locks laid over it for the way it is combed.</summary>
internal sealed class Hair(Look look)
{
    /// <summary>How far down long hair hangs.</summary>
    private const float Ends = 1.4f;

    private static readonly Vector3 Knot = new(0, 1.745f, -0.075f);
    private static readonly Vector3 Cloud = new(0, 1.655f, -0.025f);

    /// <summary>Spread evenly over a ball by the golden angle, and left out where the face and the neck are.</summary>
    private static readonly Vector3[] Ringlets =
    [
        .. Enumerable.Range(0, 84).Select(i => Towards(i * 137.508f, MathF.Acos(1 - (i + 0.5f) / 42) * Rotation.ToDegrees))
            .Select(way => Cloud + way * new Vector3(0.124f, 0.112f, 0.118f))
            .Where(place => place.Y > Curves.Table(Bearing(place), (30, 1.69f), (60, 1.655f), (95, 1.61f), (115, 1.55f))),
    ];

    private int _locks;

    /// <summary>
    /// The result is below zero above the line and grows downwards. The line dips to 1.582 in front
    /// of the ear, lifts to 1.61 over it and falls to 1.525 at the nape.
    /// </summary>
    public static float AboveHairline(Vector3 place) => Curves.Table(Bearing(place),
        (0, 1.68f), (25, 1.681f), (45, 1.674f), (58, 1.645f), (70, 1.612f), (75, 1.582f), (83, 1.582f), (88, 1.61f), (106, 1.606f),
        (120, 1.555f), (150, 1.53f), (180, 1.525f)) - place.Y;

    /// <summary>The hair that stands far enough off the head to keep light from it.</summary>
    public float Overhang(Vector3 place) => look.Hair switch { HairStyle.Long => Hanging(place), HairStyle.Curls => Curls(place), _ => 1 };

    public Surface Make() => look.Hair switch
    {
        HairStyle.Cropped => Cropped(),
        HairStyle.Curls => Cap(200).Add(Cast(Curls, 2000, place => Head.Skull(place) < 0 ? 0.01f : 1).RemoveHidden(Head.Skull)),
        HairStyle.Parted => Cap(400).Add(Parted()),
        HairStyle.Quiff => Cap(400).Add(Quiff()),
        HairStyle.Bun => Cap(360).Add(Bun()),
        _ => Cast(Hanging, 460).RemoveHidden(Head.Skull).Add(Flowing()),
    };

    /// <summary>The outline, as if hair grew everywhere.</summary>
    private float Mass(Vector3 place)
    {
        // Taking from a distance pushes the surface outwards: parted hair stands 5 mm off the
        // scalp low down and 17 mm where high is 1.
        var scalp = Join(Head.Skull(place), Ball(place, new(0, 1.57f, -0.004f), 0.076f), 0.03f);
        var high = Ramp(1.61f, 1.72f, place.Y);
        return look.Hair switch
        {
            HairStyle.Cropped => Join(scalp - 0.003f, Box(place, new(0, 1.668f, -0.003f), new(0.086f, 0.072f, 0.096f), 0.07f), 0.02f),
            HairStyle.Curls => scalp - 0.004f,
            HairStyle.Parted or HairStyle.Quiff => scalp - 0.005f - 0.012f * high,
            HairStyle.Bun => scalp - 0.005f - 0.005f * high,
            _ => Join(Head.Skull(place) - 0.012f, Limb(place, new(0, 1.58f, -0.014f), new(0, 1.44f, -0.035f), 0.109f, 0.102f), 0.03f),
        };
    }

    private float Hanging(Vector3 place)
    {
        var face = MathF.Max(Egg(place, new(0, 1.5f, 0.07f), new(0.1f, 0.19f, 0.125f)), -0.05f - place.Z);
        // Clears what is in front of a plane that leans forward above 1.57, but only up to 1.66,
        // so a fringe stays. At 1.65 hair may reach z = 0.022 + 0.08 * 0.6 = 0.07.
        var front = MathF.Max(0.022f - place.Z + MathF.Max(place.Y - 1.57f, 0) * 0.6f, place.Y - 1.66f);
        return Share(Share(Mass(place), -MathF.Min(face, front), 0.015f), Ends + 0.02f - place.Y, 0.03f);
    }

    private static float Curls(Vector3 place)
    {
        var curls = Share(Ball(place, Cloud, 0.118f), AboveHairline(place) + 0.012f, 0.02f);
        // Ringlets more than 0.089 away are skipped. Their surface would be at least 0.058 off,
        // beyond the 0.05 at which the result is capped, so leaving them out makes no jump.
        foreach (var ringlet in Ringlets)
            if (Vector3.DistanceSquared(place, ringlet) < 0.008f) curls = Join(curls, Ball(place, ringlet, 0.031f), 0.012f);
        return MathF.Min(curls, 0.05f);
    }

    private Surface Cast(Field form, int triangles, Func<Vector3, float>? care = null) =>
        Casting.Cast(form, new(-0.18f, 1.36f, -0.2f), new(0.18f, 1.83f, 0.16f), 0.006f, triangles, care).Fill(look.HairColor * 0.92f);

    /// <summary>
    /// Triangles are spent close to the hairline, where the cut has to be smooth, and saved more
    /// than 25 mm below it, where the hair is cut away. Hem works on the rim that Remove leaves, so
    /// it comes last.
    /// </summary>
    private Surface Cap(int triangles) =>
        Cast(Mass, triangles, place => AboveHairline(place) switch { > 0.025f => 0.02f, > -0.02f => 6, _ => 1 })
            .Remove(place => -AboveHairline(place)).Hem(0.01f);

    /// <summary>So short at the sides that the skin shows through, and mottled like tight curls on top.</summary>
    private Surface Cropped() => Cap(1000)
        .Tint(look.HairColor * 0.8f, place => 0.5f + 0.5f * MathF.Sin(Vector3.Dot(place, new Vector3(913, 1571, 2309))))
        .Tint(look.Skin * 0.8f, place => 0.6f * Ramp(1.69f, 1.58f, place.Y) + 0.3f * Ramp(-0.014f, 0, AboveHairline(place)));

    private Surface Parted()
    {
        var hair = new Surface();
        for (var i = 0; i < 6; i++)
        {
            // The roots lie at negative x, so the first lock of each pair sweeps over the top to
            // the far side and the second falls down the near one. The lift shrinks from 14 mm at
            // the forehead to 4 mm at the crown.
            var (root, lift) = (Parting(-0.045f, i / 5f), 0.014f - 0.002f * i);
            hair.Add(Lock(0.027f, 0.013f, lift, 0, root, On(6 + 30 * i, 52 - 30 * Curves.Arch(i / 5.5f)), On(56 + 22 * i, 66 + 3 * i)));
            hair.Add(Lock(0.022f, 0.008f, 0.002f, 0, root, On(-52 - 22 * i, 58 + 2 * i), On(-76 - 19 * i, 84 + 2 * i)));
        }
        return hair;
    }

    private Surface Quiff()
    {
        var hair = new Surface();
        for (var i = -2; i <= 2; i++)
        {
            // 0 for the middle lock and 2 for the outermost, whose tips in the front row rise 16
            // mm instead of 24.
            var edge = Math.Abs(i);
            hair.Add(Lock(0.027f, 0.012f, 0.005f, 0.024f - 0.004f * edge,
                On(i * 19 - 18, 62), On(i * 20 + 4, 48 + edge), On(i * 19 + 44, 38 + 3 * i + 2 * edge)));
            hair.Add(Lock(0.029f, 0.011f, 0.007f, 0.012f,
                On(i * 26 - 16, 44), On(i * 40 + 15, 17 + 8 * edge), On(150 - i * 24, 24 + 8 * i + 4 * edge)));
            hair.Add(Lock(0.031f, 0.008f, 0.002f, 0.001f, On(180 - i * 55, 14), On(180 - i * 32, 52), On(180 - i * 24, 98)));
        }
        foreach (var side in new[] { -1, 1 })
            hair.Add(Lock(0.02f, 0.008f, 0.002f, 0.004f, On(side * 48, 60), On(side * 80, 60), On(side * 116, 72)));
        return hair;
    }

    private Surface Bun()
    {
        var hair = Casting.Cast(place => Ball(place, Knot, 0.043f), Knot - new Vector3(0.06f), Knot + new Vector3(0.06f), 0.008f, 80)
            .Fill(look.HairColor * 0.8f);
        var tilt = Rotation.FromAngles(-32, 0, 0);
        for (var i = 0; i < 7; i++)
        {
            var start = i * 360f / 7;
            hair.Add(Strand(0.02f, 0.01f, 6, share => Knot + Out(share) * 0.043f, Out));

            // Winds from 140 degrees off the top of the knot up to 5 while turning by 110. It is
            // the way out from the knot's centre, so it serves both for the path and as the
            // strand's up.
            Vector3 Out(float share) => Vector3.Transform(Towards(start + 110 * share, 140 - 135 * share), tilt);
        }
        foreach (var side in new[] { -1, 1 })
        {
            hair.Add(Lock(0.024f, 0.011f, 0.003f, -0.001f, On(-14, 42), On(side * 34 - 6, 60), On(side * 64, 80), On(side * 74, 112)));
            hair.Add(Lock(0.026f, 0.01f, 0.004f, 0, On(-16, 32), On(side * 58, 52), On(side * 100, 74), On(side * 140, 66)));
            hair.Add(Lock(0.026f, 0.009f, 0.003f, 0, On(-16, 24), On(side * 70, 30), On(side * 150, 42)));
            foreach (var bearing in new[] { 128, 162 })
                hair.Add(Lock(0.028f, 0.007f, 0.001f, 0, On(side * bearing, 128), On(side * bearing, 85), On(side * 172, 42)));
        }
        return hair;
    }

    private Surface Flowing()
    {
        var hair = new Surface();
        foreach (var side in new[] { -1, 1 })
            for (var i = 0; i < 7; i++)
            {
                // Staggers the ends so that they make no straight line: 1.43, 1.427, 1.4 and 1.412
                // for the first four locks from the front.
                var (bearing, ends) = (side * (76 + 16f * i), Ends + 0.012f * (i % 2) + MathF.Max(0.03f - 0.015f * i, 0));
                var temple = On(side * (38 + 22 * i) + (side > 0 ? -6 : 0), i == 0 ? 60 : 54);
                hair.Add(Lock(0.031f, 0.011f, 0.005f, 0.003f, Parting(-0.022f, i / 6f), temple, On(bearing, 92),
                    Down(bearing + side * 10, (1.6f + ends) / 2), Down(bearing + side * 10, ends)));
            }
        return hair;

        static Vector3 Down(float bearing, float y) => (Towards(bearing, 90) * 0.11f) with { Y = y } - Vector3.UnitZ * 0.03f;
    }

    /// <summary>A lock that follows the mass through some points near it, lifted off it in its middle and at its tip.</summary>
    private Surface Lock(float width, float thickness, float middle, float tip, params Vector3[] points)
    {
        // Nearest and NormalAt are called on a Field, so the method is put into one first.
        Field mass = Mass;
        return Strand(width, thickness, points.Length * 2 + 2, Path, share => mass.NormalAt(Path(share)));

        // The points need only lie near the mass, as Nearest brings them to it. The root starts 2
        // mm inside, which hides it, and the end stands off by tip.
        Vector3 Path(float share) =>
            mass.Nearest(Curves.Through(share, points), middle * Curves.Arch(share) + tip * share * share - 0.002f * (1 - share));
    }

    /// <summary>Each has a shade of its own.</summary>
    private Surface Strand(float width, float thickness, int steps, Func<float, Vector3> path, Func<float, Vector3> up)
    {
        // The count drives the sine, so shades run from 0.99 to 1.13 times the hair colour and
        // depend on the order in which strands are made. The cast hair beneath has 0.92, against
        // which they stand out.
        var color = look.HairColor * (1.06f + 0.07f * MathF.Sin(++_locks * 2.4f));
        return Sheets.Tube(steps, 4, color, path, up,
            share => new Vector2(width, thickness) * Curves.Arch(0.04f + 0.96f * share, 0.55f), round: 0.72f);
    }

    /// <summary>A point of the line that runs from the forehead to the crown.</summary>
    private static Vector3 Parting(float x, float share) =>
        Head.Centre + Towards(0, float.Lerp(50, -42, share)) * 0.115f + Vector3.UnitX * x * (1 - 0.6f * share * share);

    /// <summary>A point over the skull, by degrees from the front and from the top.</summary>
    private static Vector3 On(float bearing, float descent) => Head.Centre + Towards(bearing, descent) * 0.115f;

    /// <summary>
    /// A descent of 0 points straight up, 90 level, and a negative one leans to the opposite side,
    /// which lets Parting run from the forehead over the top to the back.
    /// </summary>
    private static Vector3 Towards(float bearing, float descent) =>
        Vector3.Transform(Vector3.UnitY, Rotation.FromAngles(descent, bearing, 0));
}
