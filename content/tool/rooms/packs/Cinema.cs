/*
 * Models a round hall about the upright axis, in metres, with the floor at height 0. Wall and
 * OnDome are both built from Radius and Height, so the dome starts exactly where the wall ends.
 * Hall takes in Pillar and Door, which are made around their own origins, and moves them to the
 * wall. Much of the light is modelled as glowing shapes and tints, and tints that depend on a
 * place must be applied before the shape is moved.
 */
using System.Numerics;
using Kovra.Engine;
using static Kovra.ContentTool.Rooms.Finish;
using static Kovra.ContentTool.Rooms.Forms;
using static Kovra.ContentTool.Rooms.Palette;

namespace Kovra.ContentTool.Rooms;

/// <summary>A round hall under a dome of stars. The screen is towards +z, the door towards -z.</summary>
internal sealed class Cinema() : ModelMaker("cinema")
{
    private const float Radius = 9, Height = 4.4f, DomeHeight = 3.6f, OpeningRadius = 2;
    /// <summary>
    /// Sides is 4 times Bays, so each bay spans 4 flat sides of the wall, or 20 degrees.
    /// </summary>
    private const int Sides = 72, Bays = 18;

    private static readonly Color Velvet = Color.Parse("#A8423E"), Carpet = Color.Parse("#2F5560");
    /// <summary>
    /// From the foot of the dome to its top. Cove also colours the painted light behind the lamps
    /// and the strip along the stage.
    /// </summary>
    private static readonly Color Cove = Color.Parse("#F0A868"), Twilight = Color.Parse("#5A4A86"), Midnight = Color.Parse("#171C42");

    protected override IEnumerable<Piece> Pieces() =>
    [
        Hall(), Dome(), Stage(), SideTable(), Furniture.Couch("Lounger", 1, Velvet), new("Fence") { { Matt, Wall(Radius - 0.2f, -1, 9) } },
    ];

    /// <summary>
    /// A pillar is first moved out to the wall and only then turned about the hall's middle. The
    /// turn of 180 / 18 = 10 degrees is half a bay, so the pillars stand at 10, 30, 50 and so on,
    /// leaving 0 free for the screen and 180 for the door. The floor reaches 0.1 past the wall, and
    /// carpet and stripes lie a few millimetres above each other.
    /// </summary>
    private static Piece Hall() => new("Hall")
    {
        { Planks, Walnut.Toned(1.15f), Disc(Radius + 0.1f, Sides).MappedFromAbove() },
        { Cloth, Carpet, Disc(6.6f, Sides).MappedFromAbove().At(0, 0.008f, 0) },
        { Cloth, Honey, Shape.Join(Band(6.3f, 6.2f), Band(6.08f, 6.04f)).MappedFromAbove().At(0, 0.014f, 0) },
        { Plaster, Night.Toned(1.15f), Wall(Radius, 1, Height) },
        { Wood, Walnut, Wall(Radius - 0.05f, 0, 1.05f) },
        { Wood, Oak, Ring(Radius - 0.04f, 0.05f, Sides).At(0, 1.05f, 0) },
        { Wood, Walnut, Ring(Radius - 0.05f, 0.16f, Sides).At(0, Height, 0) },
        { Pillar(), shape => shape.At(0, 0, Radius - 0.12f).Turned(180f / Bays).Around(Bays) },
        { Door(), shape => shape.At(0, 0, 0.2f - Radius) },
    };

    /// <summary>Slats with a lamp before them, facing -z. The light on the wall is painted, since real lamps cost much.</summary>
    private static Piece Pillar() => new("Pillar")
    {
        { Wood, Oak, Shape.Many(5, i => Box(0.07f, Height, 0.08f).At((i - 2) * 0.12f, Height / 2, 0)) },
        { Veil, Halo(1.05f, 1.5f).At(0, 2.55f, -0.07f) },
        { Glow, Lamplight, Lathe(10, (0, -0.2f), (0.08f, -0.18f), (0.11f, 0), (0.08f, 0.18f), (0, 0.2f)).At(0, 2.5f, -0.2f) },
        { Matt, Brass, Rod(new(0, 2.05f, -0.04f), new(0, 2.32f, -0.2f), 0.015f, 0.035f) },
    };

    /// <summary>
    /// Alpha is set per vertex on a disc of radius 1, so the middle rings are needed for a soft
    /// fall: 0.5 at the centre, about 0.29 at 0.3, 0.13 at 0.6 and 0 at the rim. Max keeps a length
    /// just above 1 from giving Pow a negative base, which would be NaN. Stretching comes after the
    /// tint, or the fade would no longer follow the outline.
    /// </summary>
    private static Shape Halo(float width, float height) =>
        Lathe(16, (1, 0), (0.6f, 0), (0.3f, 0), (0, 0))
            .Tinted(vertex => Cove.WithAlpha(0.5f * MathF.Pow(MathF.Max(0, 1 - vertex.Place.Length()), 1.5f)))
            .Turned(-90, 0, 0).Scaled(width, height, 1);

    /// <summary>
    /// The box is 0.3 deep to bridge the curve of the wall behind the flat door. Rings and discs
    /// lie flat when made and are turned upright to face +z, 0.01 before the leaves.
    /// </summary>
    private static Piece Door() => new("Door")
    {
        { Wood, Walnut.Toned(0.8f), Box(2.3f, 2.8f, 0.3f).At(0, 1.4f, -0.05f) },
        { Cloth, Velvet, Box(1.02f, 2.6f, 0.08f, 0.03f).At(0, 1.33f, 0.12f).Pair(0.52f) },
        { Matt, Brass, Ring(0.2f, 0.025f, 20).Turned(90, 0, 0).At(0, 1.8f, 0.17f).Pair(0.52f) },
        { Glow, Lamplight, Disc(0.2f, 20).Turned(90, 0, 0).At(0, 1.8f, 0.17f).Pair(0.52f) },
    };

    /// <summary>It glows by itself, warm at its foot. The real sky looks in at the top.</summary>
    private static Piece Dome()
    {
        const int rows = 16;
        var random = new Random(11);
        // The power puts rows closer together near the foot, where the colours change fastest: the
        // first ends at 0.016 of the rise, while the last spans 0.09. Going round by negative
        // degrees makes the shell face inwards, as in Wall.
        var shell = Skin(Sides, rows, (side, row) => OnDome(-360f * side / Sides, MathF.Pow((float)row / rows, 1.5f)));
        return new Piece("Dome")
        {
            { Glow, shell.Tinted(vertex => ShadeAt((vertex.Place.Y - Height) / DomeHeight)) },
            { Glow, Shape.Many(420, _ => Star(random)) },
            { Glow, Brass.Toned(0.8f), Ring(OpeningRadius, 0.09f, 40).At(0, OnDome(0, 1).Y, 0) },
        };

        // The blend to Midnight starts at 0.15, before the one from Cove to Twilight ends at 0.3,
        // so no plain band shows between them.
        static Color ShadeAt(float height) =>
            Color.Lerp(Color.Lerp(Cove, Twilight, Land.Rise(-0.1f, 0.3f, height)), Midnight, Land.Rise(0.15f, 0.85f, height));
    }

    /// <param name="risen">0 at the wall, 1 at the opening.</param>
    private static Vector3 OnDome(float degrees, float risen)
    {
        // The arc stops where its cosine is 2 / 9, so at risen 1 the radius is OpeningRadius and
        // the height about 7.9. At 0 it gives Radius and Height, the top edge of the wall.
        var (sin, cos) = MathF.SinCos(risen * MathF.Acos(OpeningRadius / Radius));
        return OnCircle(degrees, Radius * cos, Height + DomeHeight * sin);
    }

    private static Shape Star(Random random)
    {
        // Risen stays between 0.16 and 0.96, clear of the wall and of the ring at the opening.
        var place = OnDome(random.Between(0, 360), 0.16f + 0.8f * MathF.Pow(random.NextSingle(), 1.2f));
        // The fourth power keeps most stars small: a draw of 0.5 gives 0.014, while the largest
        // come near 0.042.
        var size = 0.012f + 0.03f * MathF.Pow(random.NextSingle(), 4);
        // Moving the star 1.5 percent towards the middle, up to about 0.13 metres, keeps it in
        // front of the shell, whose flat faces cut inside the true curve.
        return Ball(size, 4).At(Vector3.Lerp(place, new Vector3(0, Height, 0), 0.015f)).Tinted(Lamplight);
    }

    /// <summary>Curtains and a low platform around where the screen hangs.</summary>
    private static Piece Stage() => new("Stage")
    {
        { Wood, Walnut, Box(8.6f, 0.3f, 1.4f, 0.04f).At(0, 0.15f, 7.3f) },
        { Glow, Cove, Box(8.4f, 0.025f, 0.02f).At(0, 0.2f, 6.595f) },
        { Cloth, Night.Toned(0.5f), Box(8.4f, Height, 0.1f).At(0, Height / 2, 7.7f) },
        { Cloth, Velvet, Curtain(1.5f, 0.3f, Height).At(0, 0, 7.35f).Pair(3.65f) },
        { Cloth, Velvet, Curtain(8.8f, Height - 0.3f, Height + 0.25f).At(0, 0, 7.15f) },
        { Matt, Brass, Box(8.8f, 0.04f, 0.2f).At(0, Height - 0.3f, 7.15f) },
    };

    private static Shape Curtain(float width, float bottom, float top)
    {
        // A fold takes 6 columns, so it is about 0.25 wide on any curtain. The count is cut to a
        // whole number, 211 for a width of 8.8, but places are shares of the width, so the full
        // width is still covered.
        var columns = (int)(width * 24);
        return Skin(columns, 1, (column, row) =>
        {
            // Depth runs from -0.08 to 0.08, which the tint below turns into a brightness from 1
            // down to 0.6. Folds towards -z, where the viewers are, come out brightest.
            var fold = 0.08f * MathF.Sin(column * MathF.Tau / 6 + row * MathF.Sin(column * 0.3f));
            return new Vector3(width * (0.5f - (float)column / columns), row == 0 ? bottom : top, fold);
        }).Tinted(vertex => Grey(0.8f - 2.5f * vertex.Place.Z));
    }

    private static Piece SideTable() => new("Side table")
    {
        { Wood, Walnut, Drum(0.2f, 0.035f, 0.012f, 16).MappedFromAbove().At(0, 0.5f, 0) },
        { Matt, Brass, Lathe(10, (0.13f, 0), (0.02f, 0.03f), (0.015f, 0.5f)) },
        { Glow, Lamplight, Ball(0.07f, 10).At(0, 0.6f, 0) },
    };

    /// <summary>Faces inwards.</summary>
    private static Shape Wall(float radius, float bottom, float top) =>
        Skin(Sides, 1, (side, row) => OnCircle(-360f * side / Sides, radius, row == 0 ? bottom : top));

    /// <summary>
    /// Both points have the same height, so this is a flat ring. It has as many sides as the wall,
    /// and its edge runs parallel to it.
    /// </summary>
    private static Shape Band(float outer, float inner) => Lathe(Sides, (outer, 0), (inner, 0));
}
