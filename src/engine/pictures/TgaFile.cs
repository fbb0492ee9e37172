using System.Buffers.Binary;
using SkiaSharp;

namespace Kovra.Engine;

/// <summary>TGA pictures in full colour or grey, plain or run-length encoded. Older models are full of them.</summary>
internal static class TgaFile
{
    private const int HeaderLength = 18, RunLengthEncoded = 8, TopFirst = 0x20, AlphaBits = 0x0F, RunPacket = 0x80;

    /// <summary>Null for other files. The format has no signature, so its header has to make sense.</summary>
    public static PixelSize? SizeOf(ReadOnlySpan<byte> data)
    {
        if (data.Length < HeaderLength || (data[1], data[2], data[16]) is not ((0, 2 or 10, 24 or 32) or (0, 3 or 11, 8))) return null;
        var size = new PixelSize(BinaryPrimitives.ReadUInt16LittleEndian(data[12..]), BinaryPrimitives.ReadUInt16LittleEndian(data[14..]));
        return size is { Width: > 0 and <= Picture.LongestSide, Height: > 0 and <= Picture.LongestSide } ? size : null;
    }

    /// <summary>What a file that is cut off does not tell stays clear.</summary>
    public static SKBitmap Decode(ReadOnlySpan<byte> data, PixelSize size)
    {
        var bitmap = new SKBitmap(new SKImageInfo(size.Width, size.Height, SKColorType.Rgba8888, SKAlphaType.Unpremul));
        var pixels = bitmap.GetPixelSpan();
        pixels.Clear();
        var depth = data[16] / 8;
        var hasAlpha = depth == 4 && (data[17] & AlphaBits) != 0;
        var count = size.Width * size.Height;
        for (var (done, at) = (0, HeaderLength + data[0]); done < count && at < data.Length;)
        {
            var (length, repeats) = (count, false);
            if ((data[2] & RunLengthEncoded) != 0) (length, repeats) = ((data[at] & ~RunPacket) + 1, data[at++] >= RunPacket);
            for (var end = Math.Min(count, done + length); done < end; done++)
            {
                if (at + depth > data.Length) return bitmap;
                var (row, column) = Math.DivRem(done, size.Width);
                var pixel = pixels.Slice((((data[17] & TopFirst) != 0 ? row : size.Height - 1 - row) * size.Width + column) * 4, 4);
                // Blue comes first in the file.
                for (var i = 0; i < 3; i++) pixel[i] = data[at + (depth == 1 ? 0 : 2 - i)];
                pixel[3] = hasAlpha ? data[at + 3] : byte.MaxValue;
                if (!repeats) at += depth;
            }
            if (repeats) at += depth;
        }
        return bitmap;
    }
}
