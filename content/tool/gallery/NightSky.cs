using System.Numerics;
using Kovra.ContentTool.Rooms;
using Kovra.Engine;

namespace Kovra.ContentTool;

/// <summary>Stars and northern lights on the six sides of a cube.</summary>
internal static class NightSky
{
    private const int Side = 768, StarCells = 56;

    private static readonly Color Zenith = Color.Parse("#0E1330"), Horizon = Color.Parse("#34407A");
    private static readonly Color LowGlow = Color.Parse("#37D3BE"), HighGlow = Color.Parse("#8A5CD0");

    /// <summary>How one turns from the front to see the right, left, upper, lower, front and back side.</summary>
    private static readonly Quaternion[] Turns =
        [.. new Vector3[] { new(0, 90, 0), new(0, -90, 0), new(-90, 0, 0), new(90, 0, 0), default, new(0, 180, 0) }
            .Select(Rotation.FromAngles)];

    public static Picture Paint() => Textures.Paint(Side * Turns.Length, Side, place =>
    {
        var side = (int)(place.X * Turns.Length);
        var onSide = place with { X = place.X * Turns.Length - side };
        var way = Vector3.Normalize(Vector3.Transform(new Vector3(onSide * 2 - Vector2.One, 1), Turns[side]));
        if (way.Y <= 0) return Color.Lerp(Horizon, Zenith, -way.Y * 3);
        return Color.Lerp(AirAt(way), Color.White, StarAt(onSide * StarCells, side) * Land.Rise(0.02f, 0.2f, way.Y));
    });

    private static Color AirAt(Vector3 way)
    {
        var clear = Color.Lerp(Horizon, Zenith, 1 - MathF.Exp(-3.5f * way.Y));
        var around = MathF.Atan2(way.X, way.Z) / MathF.Tau + 0.5f;
        var aboveHem = way.Y - 0.2f - 0.06f * MathF.Sin(around * 4 * MathF.Tau) - 0.025f * MathF.Sin(around * 11 * MathF.Tau);
        var rays = 0.3f + 0.7f * Noise.Clouds(around * 60, 0, 3, 60);
        var glow = Land.Rise(-0.04f, 0.02f, aboveHem) * Land.Rise(0.36f, -0.05f, aboveHem) * rays;
        return Color.Lerp(clear, Color.Lerp(LowGlow, HighGlow, aboveHem * 4), 0.8f * glow);
    }

    /// <summary>0 to 1. Each cell of a grid has one star, and most of them are too faint to be seen.</summary>
    private static float StarAt(Vector2 place, int side)
    {
        var (x, y) = ((int)place.X, (int)place.Y);
        var cell = x + StarCells * (y + StarCells * side);
        var star = new Vector2(x + 0.15f + 0.7f * Noise.Dice(cell, 1), y + 0.15f + 0.7f * Noise.Dice(cell, 2));
        return MathF.Pow(Noise.Dice(cell, 3), 5) * Land.Rise(0.09f, 0.02f, Vector2.Distance(place, star));
    }
}
