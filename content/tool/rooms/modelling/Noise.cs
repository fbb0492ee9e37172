using System.Numerics;
using Kovra.Engine;

namespace Kovra.ContentTool.Rooms;

/// <summary>Chance that is the same in every build, so that bundles keep their checksums.</summary>
internal static class Noise
{
    /// <summary>0 to 1, without any relation between neighbours.</summary>
    public static float Dice(int x, int y = 0)
    {
        var mixed = (uint)x * 0x9E3779B1u + (uint)y * 0x7F4A7C15u + 0x1234567u;
        mixed = (mixed ^ mixed >> 15) * 0x2C1B3C6Du;
        mixed = (mixed ^ mixed >> 13) * 0x297A2D39u;
        return (mixed >> 8) / (float)(1 << 24);
    }

    /// <summary>0 to 1 in soft bumps of size 1, which repeat after so many to the right and upwards.</summary>
    public static float Bumps(float x, float y, int across = 4096, int up = 4096)
    {
        var (left, bottom) = ((int)MathF.Floor(x), (int)MathF.Floor(y));
        var (u, v) = (Scalars.SmoothStep(x - left), Scalars.SmoothStep(y - bottom));
        return Scalars.Lerp(Scalars.Lerp(At(0, 0), At(1, 0), u), Scalars.Lerp(At(0, 1), At(1, 1), u), v);

        float At(int right, int above) => Dice(((left + right) % across + across) % across, ((bottom + above) % up + up) % up);
    }

    /// <summary>Bumps with ever smaller ones on them.</summary>
    public static float Clouds(float x, float y, int layers = 3, int across = 4096, int up = 4096)
    {
        var (sum, weights) = (0f, 0f);
        for (var fine = 1; fine < 1 << layers; fine *= 2)
        {
            sum += Bumps(x * fine + fine * 7, y * fine + fine * 3, across * fine, up * fine) / fine;
            weights += 1f / fine;
        }
        return sum / weights;
    }

    /// <summary>For a picture that repeats without a seam: so many bumps across it and up it.</summary>
    public static float Tiled(Vector2 place, int across, int up, int layers = 1) =>
        Clouds(place.X * across, place.Y * up, layers, across, up);

    public static float Between(this Random random, float least, float most) => Scalars.Lerp(least, most, random.NextSingle());

    public static T OneOf<T>(this Random random, params ReadOnlySpan<T> choices) => choices[random.Next(choices.Length)];

    public static Vector3 Direction(this Random random)
    {
        var height = random.Between(-1, 1);
        return Forms.OnCircle(random.Between(0, 360), MathF.Sqrt(1 - height * height), height);
    }
}
