/*
 * Builds the stage as a single piece: deck, step, back wall, posts and beams are boxes whose sizes
 * all follow from four constants. Make then adds the piece from Garland three times, moved side by
 * side along the front beam.
 */
using System.Numerics;
using Kovra.Engine;
using static Kovra.ContentTool.Rooms.Finish;
using static Kovra.ContentTool.Rooms.Forms;
using static Kovra.ContentTool.Rooms.Palette;

namespace Kovra.ContentTool.Rooms;

/// <summary>A wooden deck of 7 by 4 metres below a pergola with lights, open towards +z.</summary>
internal static class Stage
{
    /// <summary>
    /// Side and End are half the width and half the depth, measured from the middle; Deck and Top
    /// are heights above the ground.
    /// </summary>
    private const float Side = 3.5f, End = 2, Deck = 0.4f, Top = 4;

    public static Piece Make()
    {
        var stage = new Piece("Stage")
        {
            { Planks, Oak.Toned(0.92f), Box(Side * 2, 0.08f, End * 2, 0.015f).At(0, Deck - 0.04f, 0) },
            { Wood, Walnut, Box(Side * 2 - 0.12f, Deck - 0.05f, End * 2 - 0.12f).At(0, Deck / 2 - 0.04f, 0) },
            { Planks, Oak.Toned(0.86f), Box(4, Deck / 2, 0.6f, 0.015f).At(0, Deck / 4, End + 0.26f) },
            { Planks, Walnut.Toned(1.15f), Box(Side * 2 - 0.5f, Top - Deck - 0.3f, 0.1f).At(0, (Top + Deck - 0.3f) / 2, -End + 0.2f) },
            { Wood, Oak, Box(0.18f, Top - Deck, 0.18f).At(0, (Top + Deck) / 2, End - 0.2f).Pair(Side - 0.2f).Around(2) },
            { Wood, Oak, Box(Side * 2 + 0.8f, 0.24f, 0.12f).At(0, Top, End - 0.2f).Around(2) },
            { Wood, Oak, Shape.Many(11, i => Box(0.08f, 0.16f, End * 2 + 0.7f).At((i - 5) * 0.68f, Top + 0.19f, 0)) },
            { Veil, Shade(Side * 2 + 0.6f, End * 2 + 0.6f, 0.4f) },
        };
        // The posts stand at 3.3 to either side, so a third of the way between them is 2.2.
        const float span = (Side - 0.2f) * 2 / 3;
        // Centred at -2.2, 0 and 2.2, the garlands meet end to end. They hang at z = 1.88, just
        // before the beam, whose front is at 1.86.
        for (var i = -1; i <= 1; i++) stage.Add(Garland(span), shape => shape.At(i * span, Top - 0.12f, End - 0.12f));
        return stage;
    }

    private static Piece Garland(float span)
    {
        return new Piece("Garland")
        {
            { Matt, Iron, Tube(8, 4, Wire, _ => 0.01f) },
            { Glow, Lamplight, Shape.Many(5, i => Ball(0.06f, 8).At(Wire((i + 0.5f) / 5) - Vector3.UnitY * 0.07f)) },
        };

        // Both ends are at height 0, which lets neighbours join; the middle sags by 1.3 / 4 =
        // 0.325.
        Vector3 Wire(float along) => new((along - 0.5f) * span, -1.3f * along * (1 - along), 0);
    }
}
