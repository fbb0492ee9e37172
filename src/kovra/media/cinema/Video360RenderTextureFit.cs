using Kovra.Engine;

/// <summary>How large the texture of a 360 film is.</summary>
public static class Video360RenderTextureFit
{
    private const int LeastWidth = 256, LeastHeight = 128;

    /// <summary>The first and the last give the same: the video's own size, scaled down to the maximum and never up.</summary>
    public enum FitMode { MatchVideoPixels = 0, FixedSize = 1, ScaleToMaxPreserveAspect = 2 }

    /// <summary>The maximum counts as at least the fixed size.</summary>
    public static Size Calculate(int videoWidth, int videoHeight, FitMode mode,
        int fixedWidth, int fixedHeight, int maxWidth, int maxHeight)
    {
        var fixedSize = new Size(Math.Max(fixedWidth, LeastWidth), Math.Max(fixedHeight, LeastHeight));
        if (mode == FitMode.FixedSize || videoWidth <= 0 || videoHeight <= 0) return fixedSize;
        var byWidth = (float)Math.Max(maxWidth, fixedSize.Width) / videoWidth;
        var byHeight = (float)Math.Max(maxHeight, fixedSize.Height) / videoHeight;
        var scale = MathF.Min(1, MathF.Min(byWidth, byHeight));
        return new Size(Side(videoWidth, LeastWidth), Side(videoHeight, LeastHeight));

        int Side(int pixels, int least) => MakeEven(Math.Max((int)MathF.Round(scale * pixels), least));
    }

    public static bool TryGetVideoSize(VideoPlayer? player, out int width, out int height)
    {
        (width, height) = player?.Size ?? default;
        return width > 0 && height > 0;
    }

    public static int MakeEven(int value) => (value + 1) & ~1;

    public readonly record struct Size(int Width, int Height)
    {
        public override string ToString() => $"{Width}x{Height}";
    }
}
