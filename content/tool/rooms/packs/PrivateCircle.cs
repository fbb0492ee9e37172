using System.Numerics;
using Kovra.Engine;
using static Kovra.ContentTool.Rooms.Finish;
using static Kovra.ContentTool.Rooms.Forms;
using static Kovra.ContentTool.Rooms.Palette;

namespace Kovra.ContentTool.Rooms;

/// <summary>Shows where a realm ends: six posts with bunting, a board for the sign towards +z, and a line of light.</summary>
internal static class PrivateCircle
{
    private const float Radius = 2.9f, Top = 2.85f;

    private static readonly Color Light = Color.Parse("#37D3BE");

    public static Piece Frame()
    {
        var (left, right) = (OnCircle(-30, Radius, Top), OnCircle(30, Radius, Top));
        var post = Shape.Join(Rod(right with { Y = 0 }, right, 0.055f, 0.04f), Ball(0.075f).At(right));
        var flag = Skin(1, 1, (column, row) => new Vector3((column - 0.5f) * 0.22f * row, (row - 1) * 0.28f, 0));
        var flags = Shape.Many(8, i => flag.At(OnRope((i + 1) / 9f)).Tinted(i % 2 == 0 ? Light : Chalk));
        var rope = Tube(8, 4, OnRope, _ => 0.008f);
        return new Piece("Private circle")
        {
            { Wood, Walnut, post.Around(6) },
            { Wood, Walnut, Rod(left with { Y = 2.72f }, right with { Y = 2.72f }, 0.025f) },
            { Wood, Walnut, Box(2.26f, 0.76f, 0.06f).At(0, 2.45f, left.Z) },
            { Matt, Linen, Shape.Many(5, side => rope.Turned(60 + side * 60)) },
            { Blades, Shape.Many(5, side => flags.Turned(60 + side * 60)) },
        };

        Vector3 OnRope(float along) => Vector3.Lerp(left, right, along) - Vector3.UnitY * (0.08f + along * (1 - along));
    }

    /// <summary>A band on the ground, and a haze that rises from it to the knees; that has a face to either side.</summary>
    public static Piece Border()
    {
        var haze = Shape.Join(Lathe(64, (Radius, 0.03f), (Radius, 0.7f)), Lathe(64, (Radius, 0.7f), (Radius, 0.03f)));
        return new Piece("Private circle glow")
        {
            { Glow, Light, Lathe(64, (Radius + 0.07f, 0.035f), (Radius - 0.07f, 0.035f)) },
            { Veil, haze.Tinted(vertex => Light with { A = vertex.Place.Y < 0.1f ? 0.5f : 0 }) },
        };
    }
}
