using SkiaSharp;

namespace Kovra.Engine;

/// <summary>Pictures from PNG, JPEG, WebP and TGA files, and back to PNG and JPEG.</summary>
public static class PictureFile
{
    /// <summary>A photo can be read at a fraction of its size, but its decoder may still keep notes on every pixel.</summary>
    private const long MostPixels = 64 << 20, MostPixelsInFile = 256 << 20;

    private static readonly SKSamplingOptions Smooth = new(SKFilterMode.Linear, SKMipmapMode.Linear);

    /// <summary>
    /// False on a machine that lacks what the library behind this needs. Models hold pictures, so without it a room has no floor.
    /// </summary>
    /// <param name="writes">Whether there are to be letters as well, which take a font.</param>
    public static bool IsUsable(bool writes, out string trouble)
    {
        trouble = "";
        try
        {
            if (writes && !Fonts.Has(Fonts.ThatWrites([], SKTypeface.Default, 400, italic: false), 'a'))
                trouble = "Kovra finds no font on this machine; on Debian and Ubuntu, fonts-noto-core brings one.";
            else new SKBitmap(1, 1).Dispose();
        }
        catch (TypeInitializationException failure)
        {
            // On Linux the first line is general advice, and the second names what is missing.
            var reasons = failure.GetBaseException().Message.Split('\n');
            trouble = $"Kovra cannot draw on this machine: {reasons.ElementAtOrDefault(1) ?? reasons[0]}";
        }
        return trouble == "";
    }

    /// <summary>A file that cannot be read is logged, and a checkerboard stands in for it.</summary>
    public static Picture Load(string file, int longestSide = Picture.LongestSide)
    {
        var trouble = "";
        try
        {
            if (TryDecode(File.ReadAllBytes(file), out var picture, out trouble, longestSide))
            {
                picture.Name = Path.GetFileNameWithoutExtension(file);
                return picture;
            }
        }
        catch (Exception failure) when (failure is IOException or UnauthorizedAccessException) { trouble = failure.Message; }
        Log.Error($"The picture {file} cannot be shown. {trouble}");
        return Checkerboard();
    }

    /// <summary>
    /// Larger pictures are scaled down until no side is longer than asked. One that would take too much memory on the
    /// way is refused as soon as its size is known. May run on any thread.
    /// </summary>
    public static bool TryDecode(byte[] data, [System.Diagnostics.CodeAnalysis.NotNullWhen(true)] out Picture? picture,
        out string trouble, int longestSide = Picture.LongestSide)
    {
        picture = null;
        using var source = new SKMemoryStream(data);
        using var codec = SKCodec.Create(source);
        longestSide = Math.Clamp(longestSide, 1, Picture.LongestSide);
        trouble = "";
        if (codec == null && TgaFile.SizeOf(data) is { } size)
        {
            using var whole = TgaFile.Decode(data, size);
            picture = ToPicture(whole, (float)longestSide / Math.Max(size.Width, size.Height), SKEncodedOrigin.TopLeft);
            return true;
        }
        if (codec == null)
        {
            trouble = "It is no PNG, JPEG or WebP picture.";
            return false;
        }

        var scale = Math.Min(1, (float)longestSide / Math.Max(codec.Info.Width, codec.Info.Height));
        var decoded = codec.GetScaledDimensions(scale);
        if ((long)decoded.Width * decoded.Height > MostPixels || (long)codec.Info.Width * codec.Info.Height > MostPixelsInFile)
        {
            trouble = $"It is too large: {codec.Info.Width} x {codec.Info.Height} pixels.";
            return false;
        }
        using var raw = new SKBitmap(new SKImageInfo(decoded.Width, decoded.Height, SKColorType.Rgba8888, SKAlphaType.Unpremul));
        // An unfinished download still shows what came.
        if (codec.GetPixels(raw.Info, raw.GetPixels()) is not (SKCodecResult.Success or SKCodecResult.IncompleteInput))
        {
            trouble = "Its data is damaged.";
            return false;
        }
        picture = ToPicture(raw, scale * codec.Info.Width / decoded.Width, codec.EncodedOrigin);
        return true;
    }

    /// <summary>As the header of the file says, without decoding it. Zero for what is no picture.</summary>
    internal static unsafe PixelSize SizeOf(ReadOnlySpan<byte> data)
    {
        fixed (byte* first = data)
        {
            using var source = SKData.Create((nint)first, data.Length);
            using var codec = SKCodec.Create(source);
            return codec != null ? new PixelSize(codec.Info.Width, codec.Info.Height) : TgaFile.SizeOf(data) ?? default;
        }
    }

    public static byte[] ToPng(Picture picture) => Encode(picture, SKEncodedImageFormat.Png, 100);

    public static byte[] ToJpeg(Picture picture, int quality = 75) => Encode(picture, SKEncodedImageFormat.Jpeg, quality);

    /// <summary>What is seen where a picture is missing.</summary>
    public static Picture Checkerboard()
    {
        const int side = 64, cell = 8;
        var picture = new Picture(side, side) { Name = "Missing picture", Filter = TextureFilter.Sharp };
        for (var i = 0; i < side * side; i++)
        {
            var light = (i % side / cell + i / side / cell) % 2 == 0;
            ReadOnlySpan<byte> pixel = light ? [230, 90, 160, 255] : [40, 30, 50, 255];
            pixel.CopyTo(picture.Pixels.AsSpan(i * 4));
        }
        return picture;
    }

    /// <summary>Scales, and turns photos upright that a camera took on its side.</summary>
    private static Picture ToPicture(SKBitmap raw, float scale, SKEncodedOrigin origin)
    {
        if (scale >= 1 && origin == SKEncodedOrigin.TopLeft) return new Picture(raw.Width, raw.Height, raw.GetPixelSpan().ToArray());

        var (width, height) = (Math.Max(1, (int)MathF.Round(raw.Width * scale)), Math.Max(1, (int)MathF.Round(raw.Height * scale)));
        var onItsSide = origin >= SKEncodedOrigin.LeftTop;
        var (across, high) = onItsSide ? (height, width) : (width, height);
        using var upright = new SKBitmap(new SKImageInfo(across, high, SKColorType.Rgba8888, SKAlphaType.Premul));
        using var canvas = new SKCanvas(upright);
        canvas.Clear();
        // Where the picture's right and down point to, in the upright one.
        var (right, down) = origin switch
        {
            SKEncodedOrigin.TopRight => ((-1, 0), (0, 1)),
            SKEncodedOrigin.BottomRight => ((-1, 0), (0, -1)),
            SKEncodedOrigin.BottomLeft => ((1, 0), (0, -1)),
            SKEncodedOrigin.LeftTop => ((0, 1), (1, 0)),
            SKEncodedOrigin.RightTop => ((0, 1), (-1, 0)),
            SKEncodedOrigin.RightBottom => ((0, -1), (-1, 0)),
            SKEncodedOrigin.LeftBottom => ((0, -1), (1, 0)),
            _ => ((1, 0), (0, 1)),
        };
        canvas.Concat(new SKMatrix(
            right.Item1, down.Item1, right.Item1 + down.Item1 < 0 ? upright.Width : 0,
            right.Item2, down.Item2, right.Item2 + down.Item2 < 0 ? upright.Height : 0, 0, 0, 1));
        raw.SetImmutable(); // Else the image would be a copy.
        using var image = SKImage.FromBitmap(raw);
        canvas.DrawImage(image, new SKRect(0, 0, width, height), Smooth);
        canvas.Flush();

        using var plain = new SKBitmap(upright.Info.WithAlphaType(SKAlphaType.Unpremul));
        upright.PeekPixels().ReadPixels(plain.Info, plain.GetPixels(), plain.RowBytes);
        return new Picture(plain.Width, plain.Height, plain.GetPixelSpan().ToArray());
    }

    private static byte[] Encode(Picture picture, SKEncodedImageFormat format, int quality)
    {
        var alpha = picture.IsPremultiplied ? SKAlphaType.Premul : SKAlphaType.Unpremul;
        var layout = new SKImageInfo(picture.Width, picture.Height, SKColorType.Rgba8888, alpha);
        using var image = SKImage.FromPixelCopy(layout, picture.Pixels);
        using var data = image.Encode(format, quality);
        return data.ToArray();
    }
}

internal sealed class PictureLoader : AssetLoader<Picture>
{
    public override IReadOnlyList<string> Endings => [".png", ".jpg", ".jpeg", ".webp"];

    protected override Picture StandIn => PictureFile.Checkerboard();

    protected override Picture Load(AssetFile file)
    {
        if (!PictureFile.TryDecode(file.ReadBytes(), out var picture, out var trouble)) throw new InvalidDataException(trouble);
        // Seen from near and far: the smaller copies keep it calm.
        picture.Mipmaps = true;
        return picture;
    }
}
