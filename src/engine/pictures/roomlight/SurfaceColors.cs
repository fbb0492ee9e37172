using System.Numerics;
using System.Runtime.CompilerServices;

namespace Kovra.Engine;

/// <summary>The one colour that a part of a mesh has when it is seen as a whole. May be asked on any thread.</summary>
internal static class SurfaceColors
{
    private static readonly ConditionalWeakTable<Picture, object> Means = [];

    public static (Vector3 Color, Vector3 Glow) Of(in LitShape shape)
    {
        var material = shape.Material;
        if (!material.Exists()) return (new Vector3(0.7f), default);
        var color = ToLight(material.GetColor(Material.MainColor)) * MeanOf(shape.Mesh.Colors, shape.Mesh.Triangles[shape.Part]);
        if (material.GetTexture(Material.MainTexture) is Picture picture) color *= MeanOf(picture);
        var glow = material.HasKeyword("_EMISSION") ? ToLight(material.GetColor("_EmissionColor")) : default;
        // Nothing throws back all light; without a loss the rooms would fill with it.
        return (Vector3.Clamp(color, default, new Vector3(0.85f)), glow);
    }

    private static Vector3 MeanOf(Color[] colors, int[] corners)
    {
        var (sum, count) = (Vector3.Zero, 0);
        for (var at = 0; at < corners.Length && corners[at] < colors.Length; at += 1 + corners.Length / 200, count++)
            sum += ToLight(colors[corners[at]]);
        return count > 0 ? sum / count : Vector3.One;
    }

    private static Vector3 MeanOf(Picture picture) => (Vector3)Means.GetValue(picture, static picture =>
    {
        var pixels = picture.Pixels;
        var (sum, count) = (Vector3.Zero, 0);
        var apart = Math.Max(pixels.Length / 4 / 500, 1) * 4;
        for (var at = 0; at + 3 < pixels.Length; at += apart, count++)
            sum += ToLight(new Color(pixels[at] / 255f, pixels[at + 1] / 255f, pixels[at + 2] / 255f));
        return count > 0 ? sum / count : Vector3.One;
    });

    private static Vector3 ToLight(Color color) => color.Linear is var light ? new Vector3(light.R, light.G, light.B) : default;
}
