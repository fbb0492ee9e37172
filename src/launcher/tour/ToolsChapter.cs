/*
 * Tries the pen, the laser and the confetti in Mina's hands and checks them in Jonas's window. F3
 * and F1 switch their tools on and off again, so each is tapped twice. The drawing stays as a mark
 * to look and aim at, until Delete removes it at the end.
 */
using System.Numerics;

namespace Kovra.Launcher;

/// <summary>One draws a heart into the air, points with the laser and throws confetti, and the other watches.</summary>
internal static class ToolsChapter
{
    private const int PointsOfHeart = 40;

    public static void Play(Tour tour)
    {
        tour.Meet(DemoSpace.Atrium);
        var (mina, jonas) = (tour.Mina, tour.Jonas);
        var (hers, his) = (Visitor.Player(1), Visitor.Player(2));
        mina.WalkTo(hers, "Start 1", metres: 1);
        jonas.WalkTo(his, "Start 2", metres: 1);
        mina.LookAt(hers, "Meeting corner/Round table", degreesDown: 0);

        mina.Do("tap", new { key = "F3" });
        DrawHeart(mina, hers);
        jonas.WaitFor("DrawLineObject/DrawnLine");
        tour.Show(mina, "pen", "Mina has drawn a heart");
        mina.Do("tap", new { key = "F3" });

        mina.Do("tap", new { key = "F1" });
        jonas.WaitUntil($"{hers}/Laser", "LaserPointerController", "IsBeamVisible", true);
        tour.Show(mina, "laser", "She points through it");
        jonas.LookAt(his, "DrawLineObject", degreesDown: 4);
        // It lasts for six seconds, in which a slow machine may not have answered Mina yet. So he looks out for it first.
        var seen = Task.Run(() => jonas.WaitFor("ConfettiBlast"));
        mina.Do("tap", new { key = "F2" });
        // A failure in the other task comes out here as an AggregateException, which Tour.Take
        // unwraps.
        seen.Wait();
        tour.Show(jonas, "confetti", "Jonas sees all that, and confetti");

        mina.Do("tap", new { key = "F1" });
        mina.AimAt(hers, "DrawLineObject");
        mina.Do("tap", new { key = "Delete" });
        jonas.Do("wait", new { @object = "DrawLineObject", gone = true });
    }

    private static void DrawHeart(Visitor visitor, string own)
    {
        var dot = visitor.Do("point", new { @object = $"{own}/Aim/DesktopAim/Dot" })!;
        var middle = new Vector2((float)dot["x"]!, (float)dot["y"]!);
        // The last point falls on the first, which makes 41 points for 40 steps and closes the
        // line.
        for (var i = 0; i <= PointsOfHeart; i++)
        {
            var turn = MathF.Tau * i / PointsOfHeart;
            var heart = new Vector2(16 * MathF.Pow(MathF.Sin(turn), 3),
                13 * MathF.Cos(turn) - 5 * MathF.Cos(2 * turn) - 2 * MathF.Cos(3 * turn) - MathF.Cos(4 * turn));
            // The size follows the dot's height in the window: with middle.Y at 360 a unit is 8,
            // so the first point (0, 5) lies 40 from the middle, and the tip (0, -17), halfway
            // round, lies 136 on the other side.
            var point = middle + heart * middle.Y / 45;
            visitor.Do(i == 0 ? "mouseDown" : "point", new { x = point.X, y = point.Y });
        }
        visitor.Do("mouseUp");
    }
}
