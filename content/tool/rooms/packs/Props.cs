/*
 * Builds a handful of small models in code and hands them, with those of Games, to the ModelMaker
 * base through Pieces. Each method fills a Piece with a finish, a colour or tint, and a shape.
 * Lathe profiles list (radius, height) points from the base upwards, so a model rests on y = 0.
 * The methods keep no state between calls; they share only the Vase shape, which holds the bouquet
 * here and decorates the tool board in Workshop.
 */
using System.Numerics;
using Kovra.Engine;
using static Kovra.ContentTool.Rooms.Finish;
using static Kovra.ContentTool.Rooms.Forms;
using static Kovra.ContentTool.Rooms.Palette;

namespace Kovra.ContentTool.Rooms;

/// <summary>Small things to pick up. Each stands on the origin.</summary>
internal sealed class Props() : ModelMaker("props")
{
    public static Shape Vase => Lathe(14, (0.05f, 0), (0.1f, 0.07f), (0.105f, 0.14f), (0.045f, 0.24f), (0.05f, 0.29f), (0, 0.27f));

    protected override IEnumerable<Piece> Pieces() =>
    [
        Mug(), Book(), Apple(), BeachBall(), Bouquet(), WateringCan(),
        .. Games.Pieces(),
        TableLamp(), LampShade(),
    ];

    /// <summary>
    /// The drink is a disc at 0.09 with a radius of 0.044. The inner wall is about 0.043 wide
    /// there, so the disc cuts into it and hides that the wall simply ends at 0.08.
    /// </summary>
    private static Piece Mug() => new("Mug")
    {
        { Glaze, Chalk, Lathe(16, (0, 0), (0.04f, 0), (0.048f, 0.015f), (0.05f, 0.11f), (0.044f, 0.11f), (0.043f, 0.08f)) },
        { Glaze, Chalk, Ring(0.03f, 0.007f, 12).Turned(90, 0, 0).At(0.062f, 0.058f, 0) },
        { Glaze, Soil, Disc(0.044f, 16).At(0, 0.09f, 0) },
    };

    /// <summary>
    /// The covers fill 0 to 0.004 and 0.036 to 0.04, and the pages exactly the space between them,
    /// so a new thickness has to be changed in all three lines.
    /// </summary>
    private static Piece Book() => new("Book")
    {
        { Matt, Chalk, Box(0.2f, 0.032f, 0.27f).At(0, 0.02f, 0) },
        { Matt, Teal, Shape.Many(2, i => Box(0.21f, 0.004f, 0.28f).At(0, 0.002f + i * 0.036f, 0)) },
        { Matt, Teal, Box(0.006f, 0.04f, 0.28f).At(-0.104f, 0.02f, 0) },
    };

    private static Piece Apple() => new("Apple")
    {
        { Glaze, Color.Parse("#CF4B3A"),
            Lathe(12, (0, 0.006f), (0.022f, 0), (0.042f, 0.025f), (0.047f, 0.055f), (0.03f, 0.083f), (0, 0.074f)) },
        { Glaze, Bark, Rod(new(0, 0.07f, 0), new(0.006f, 0.1f, 0), 0.003f, sides: 4) },
    };

    private static Piece BeachBall()
    {
        const float radius = 0.2f;
        Color[] colors = [Clay, Chalk, Teal, Chalk, Honey, Chalk];
        // One stripe spans 4 x 15 = 60 degrees of a unit sphere, from pole to pole, so six close
        // the ball. A point of a unit sphere is also its own normal, which holds only before the
        // ball is scaled and moved.
        var stripe = Skin(4, 12, (side, row) => OnCircle(side * 15, MathF.Sin(MathF.PI * row / 12), -MathF.Cos(MathF.PI * row / 12)))
            .With(vertex => vertex with { Normal = vertex.Place });
        var ball = Shape.Many(6, i => stripe.Turned(i * 60).Tinted(colors[i]));
        return new Piece("Ball") { { Glaze, ball.Turned(25, 0, 20).Scaled(radius).At(0, radius, 0) } };
    }

    private static Piece Bouquet()
    {
        // The fixed seed gives the same flowers on every run.
        var (bouquet, random) = (new Piece("Bouquet") { { Glaze, Chalk, Vase } }, new Random(2));
        for (var i = 0; i < 11; i++)
        {
            // Steps of 137.5 degrees with a radius that grows by the square root spread the
            // flowers evenly. The first stands in the middle at 0.54, the last about 0.16 out at
            // 0.42, which makes a dome.
            var tip = OnCircle(i * 137.5f, 0.05f * MathF.Sqrt(i), 0.54f - i * 0.012f);
            bouquet.Add(Matt, Leaf, Rod(new(0, 0.25f, 0), tip, 0.004f, sides: 4));
            bouquet.Add(Matt, random.OneOf(Honey, Clay, Rose), Ball(0.03f, 8).Scaled(1, 1.25f, 1).At(tip));
        }
        return bouquet;
    }

    private static Piece WateringCan() => new("Watering can")
    {
        { Glaze, Teal, Drum(0.12f, 0.26f, 0.02f, 16) },
        { Glaze, Teal, Rod(new(0, 0.05f, 0.1f), new(0, 0.28f, 0.33f), 0.022f, 0.012f) },
        { Glaze, Honey, Lathe(10, (0.012f, 0), (0.04f, 0.04f), (0, 0.05f)).Turned(45, 0, 0).At(0, 0.275f, 0.325f) },
        { Glaze, Teal, Ring(0.1f, 0.01f, 16).Turned(0, 0, 90).At(0, 0.2f, -0.1f) },
    };

    private static Piece TableLamp() => new("Table lamp")
    {
        { Glaze, Clay, Lathe(16, (0, 0), (0.08f, 0), (0.13f, 0.1f), (0.11f, 0.2f), (0.025f, 0.3f), (0.015f, 0.38f)) },
    };

    /// <summary>
    /// Shares its origin with the table lamp, whose stem ends at 0.38, just where the underside of
    /// the shade has its middle. The tint runs from 0 at the lower edge to 0.42 at the top.
    /// </summary>
    private static Piece LampShade() => new("Lamp shade")
    {
        {
            Glow, Lathe(24, (0, 0.38f), (0.22f, 0.36f), (0.22f, 0.36f), (0.15f, 0.64f), (0, 0.64f))
                .Tinted(vertex => Color.Lerp(Lamplight, Honey, (vertex.Place.Y - 0.36f) * 1.5f))
        },
    };
}
