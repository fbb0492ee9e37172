namespace Kovra.Engine;

/// <summary>What lines, trails and particles look like as long as they are given no material of their own.</summary>
internal static class EffectMaterials
{
    public static Material Plain { get; } = new(Shaders.Sprite) { Name = "Plain line" };

    /// <summary>A round dot that is soft all the way to its edge.</summary>
    public static Material SoftDot { get; } =
        new Material(Shaders.Sprite) { Name = "Soft dot" }.SetTexture(Material.MainTexture, DrawDot(64));

    public static Material Shade { get; } =
        new Material(SoftDot) { Name = "Shade" }.SetColor(Material.MainColor, new Color(0.1f, 0.06f, 0.05f, 0.45f));

    private static Picture DrawDot(int side)
    {
        var picture = new Picture(side, side) { Name = "Soft dot", Wrap = TextureWrap.Clamp, Mipmaps = true };
        for (var y = 0; y < side; y++)
            for (var x = 0; x < side; x++)
            {
                var (across, up) = ((x + 0.5f) / side * 2 - 1, (y + 0.5f) / side * 2 - 1);
                var opacity = Scalars.SmoothStep(1 - MathF.Sqrt(across * across + up * up));
                ReadOnlySpan<byte> pixel = [255, 255, 255, (byte)MathF.Round(opacity * 255)];
                pixel.CopyTo(picture.Pixels.AsSpan((y * side + x) * 4));
            }
        return picture;
    }
}
