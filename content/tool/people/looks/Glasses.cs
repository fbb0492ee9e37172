/*
 * Bends wires into frames around Eye.Centre, with arm and bridge starting from points on the rim.
 * Rim and arm are mirrored before the bridge is added, since the bridge already spans both sides.
 */
using System.Numerics;

namespace Kovra.ContentTool.People;

/// <summary>Frames without lenses: what is see-through costs a second pass and hides the eyes.</summary>
internal static class Glasses
{
    public static Surface Make(Look look)
    {
        var isRound = look.Glasses == GlassesStyle.Round;
        var (half, thick) = isRound ? (new Vector2(0.031f, 0.027f), 0.002f) : (new Vector2(0.032f, 0.021f), 0.0024f);
        var (inner, outer) = (Rim(0.46f), Rim(0.04f));
        Vector3[] bridge = [inner, new(0, inner.Y + 0.003f, inner.Z + 0.002f), Side.Left.Of(inner)];
        Vector3[] arm = [outer, new(0.087f, outer.Y, 0.072f), new(0.098f, 1.602f, 0.025f), new(0.093f, 1.602f, -0.012f)];
        return Sheets.Wire(isRound ? 20 : 24, look.Frame, thick, Vector3.UnitZ, Rim)
            .Add(Sheets.Wire(5, look.Frame, thick, Vector3.UnitY, share => Curves.Through(share, arm)))
            .OnBothSides()
            .Add(Sheets.Wire(4, look.Frame, thick, Vector3.UnitZ, share => Curves.Through(share, bridge)));

        Vector3 Rim(float share)
        {
            var way = new Vector2(MathF.Cos(share * MathF.Tau), MathF.Sin(share * MathF.Tau));
            // Pushes the circle out towards a rectangle: at 45 degrees 0.707 / 0.841 gives 0.841,
            // while the points on the axes stay where they are.
            if (!isRound) way /= MathF.Sqrt((way * way).Length());
            var place = Eye.Centre + new Vector2(0.001f, -0.001f) + way * half;
            // Curves back around the face, by 17 mm at x = 0.075.
            return new Vector3(place, 0.114f - 3 * place.X * place.X);
        }
    }
}
