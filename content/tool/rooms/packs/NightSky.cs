/*
 * Paints the night sky by asking At for the colour of each direction. Above the horizon AirAt
 * gives the sky with its northern lights, and StarAt whitens it; stars fade out near the horizon.
 * Nothing is stored: the stars follow from the number of their cell, so they come out the same
 * each time.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.ContentTool.Rooms;

/// <summary>Stars and northern lights.</summary>
internal static class NightSky
{
    private const int StarCells = 56;

    private static readonly Color Zenith = Color.Parse("#0E1330"), Horizon = Color.Parse("#34407A");
    private static readonly Color LowGlow = Color.Parse("#37D3BE"), HighGlow = Color.Parse("#8A5CD0");

    public static Picture Paint() => Textures.PaintCube(768, At);

    public static Color At(Vector3 way) => way.Y <= 0
        ? Color.Lerp(Horizon, Zenith, -way.Y * 3)
        : Color.Lerp(AirAt(way), Color.White, StarAt(way) * Land.Rise(0.02f, 0.2f, way.Y));

    private static Color AirAt(Vector3 way)
    {
        var clear = Color.Lerp(Horizon, Zenith, 1 - MathF.Exp(-3.5f * way.Y));
        // From 0 to 1 around the horizon. The waves and the noise below repeat a whole number of
        // times over it, or a seam would show where 1 meets 0.
        var around = MathF.Atan2(way.X, way.Z) / MathF.Tau + 0.5f;
        var aboveHem = way.Y - 0.2f - 0.06f * MathF.Sin(around * 4 * MathF.Tau) - 0.025f * MathF.Sin(around * 11 * MathF.Tau);
        var rays = 0.3f + 0.7f * Noise.Clouds(around * 60, 0, 3, 60);
        var glow = Land.Rise(-0.04f, 0.02f, aboveHem) * Land.Rise(0.36f, -0.05f, aboveHem) * rays;
        return Color.Lerp(clear, Color.Lerp(LowGlow, HighGlow, aboveHem * 4), 0.8f * glow);
    }

    /// <summary>0 to 1. Each cell of a grid on the sides of a cube has one star, and most of them are too faint to be seen.</summary>
    private static float StarAt(Vector3 way)
    {
        var size = Vector3.Abs(way);
        var axis = size.X >= size.Y && size.X >= size.Z ? 0 : size.Y >= size.Z ? 1 : 2;
        var side = way[axis] > 0 ? axis : axis + 3;
        var place = (new Vector2(way[(axis + 1) % 3], way[(axis + 2) % 3]) / size[axis] + Vector2.One) / 2 * StarCells;
        var (x, y) = ((int)place.X, (int)place.Y);
        var cell = x + StarCells * (y + StarCells * side);
        // Stars keep 0.15 from the border of their cell and shine no further than 0.09, so looking
        // at one cell is enough.
        var star = new Vector2(x + 0.15f + 0.7f * Noise.Dice(cell, 1), y + 0.15f + 0.7f * Noise.Dice(cell, 2));
        return MathF.Pow(Noise.Dice(cell, 3), 5) * Land.Rise(0.09f, 0.02f, Vector2.Distance(place, star));
    }
}
