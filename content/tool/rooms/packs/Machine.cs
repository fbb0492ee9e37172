/*
 * Models the engine as a fixed body and two wheels that are pieces of their own, so that they can
 * turn. Drums and lathes are made with their axis along y; a quarter turn about z lays the boiler
 * along x, and one about x brings the axles of the wheels to z.
 */
using System.Numerics;
using Kovra.Engine;
using static Kovra.ContentTool.Rooms.Finish;
using static Kovra.ContentTool.Rooms.Forms;
using static Kovra.ContentTool.Rooms.Palette;

namespace Kovra.ContentTool.Rooms;

/// <summary>An old steam engine that once drove the fair. Its wheels turn about z, and are modelled around their axles.</summary>
internal static class Machine
{
    private static readonly Color Steel = Color.Parse("#8C8B86");

    public static IEnumerable<Piece> Pieces() => [Body(), Gear(), Flywheel()];

    /// <summary>
    /// The glowing disc stands at x = 1.23, just clear of the boiler's end at 1.2, or it would be
    /// hidden inside.
    /// </summary>
    private static Piece Body() => new("Old machine")
    {
        { Matt, Steel, Drum(0.75f, 2.4f, 0.05f, 24).Turned(0, 0, 90).At(1.2f, 1.35f, 0) },
        { Matt, Steel, Shape.Many(4, i => Lathe(24, (0.79f, 0), (0.79f, 0.08f)).Turned(0, 0, 90).At(1.1f - i * 0.7f, 1.35f, 0)) },
        { Matt, Steel, Lathe(16, (0.2f, 0), (0.17f, 1.2f), (0.3f, 1.35f), (0.3f, 1.5f), (0.24f, 1.5f)).At(-0.75f, 2, 0) },
        { Matt, Steel, Box(3, 0.35f, 1.5f).At(0, 0.15f, 0) },
        { Matt, Steel, Box(0.5f, 0.7f, 0.5f).At(0, 0.5f, 0).Pair(1) },
        { Matt, Steel, Rod(new(0.3f, 2, 0), new(0.3f, 2.5f, 0), 0.1f) },
        { Matt, Steel, Box(1.1f, 0.5f, 0.4f).At(0.3f, 1.35f, -0.95f) },
        { Glow, Color.Parse("#FF9A4A"), Disc(0.34f, 20).Turned(0, 0, -90).At(1.23f, 1.3f, 0) },
        { Veil, Shade(3.2f, 2, 0.6f) },
    };

    private static Piece Gear() => new("Gear") { { Matt, Steel, Cogs(0.42f, 12) } };

    /// <summary>
    /// The spokes end at 0.85, within the rim that begins at 0.82, so no gap shows.
    /// </summary>
    private static Piece Flywheel() => new("Flywheel")
    {
        {
            Matt, Steel, Lathe(32, (0.82f, -0.09f), (0.98f, -0.09f), (0.98f, -0.09f), (0.98f, 0.09f), (0.98f, 0.09f), (0.82f, 0.09f),
                (0.82f, 0.09f), (0.82f, -0.09f)).Turned(90, 0, 0)
        },
        { Matt, Steel, Shape.Many(6, i => Rod(default, new(0, 0.85f, 0), 0.05f, sides: 6).Turned(0, 0, i * 60)) },
        { Matt, Steel, Drum(0.16f, 0.3f, 0.02f, 12).At(0, -0.15f, 0).Turned(90, 0, 0) },
    };

    /// <summary>
    /// Teeth reach from 0.93 to 1.23 of the radius, so their feet are sunk in the drum. 360f keeps
    /// the division from dropping fractions.
    /// </summary>
    private static Shape Cogs(float radius, int teeth) => Shape.Join(
        Drum(radius, 0.14f, 0.01f, 24).At(0, -0.07f, 0).Turned(90, 0, 0),
        Shape.Many(teeth, i => Box(radius * 0.26f, radius * 0.3f, 0.13f).At(0, radius * 1.08f, 0).Turned(0, 0, 360f * i / teeth)));
}
