/*
 * Checks that PictureFile turns files into upright RGBA pixels and copes with bad ones. The TGA
 * bytes are laid out by hand, other files are encoded on the spot, and two of these are then
 * damaged. TryDecode tells of a failure by its result, whereas Load logs it and gives a
 * checkerboard.
 */
using Kovra.Engine;
using SkiaSharp;

namespace Kovra.Tests;

public sealed class PictureFileTest
{
    [Theory]
    [InlineData(2, new byte[] { 0, 0, 255, 0, 0, 255, 255, 0, 0, 0, 255, 0 })]
    [InlineData(10, new byte[] { 0x81, 0, 0, 255, 0x01, 255, 0, 0, 0, 255, 0 })]
    public void A_tga_picture_is_read_from_its_bottom_row_up(byte kind, byte[] pixels)
    {
        // The head has 18 bytes: kind at 2, width at 12, height at 14, bits per pixel at 16.
        // Pixels are blue, green, red. In kind 10, 0x81 repeats one pixel twice and 0x01 announces
        // two plain ones.
        byte[] file = [0, 0, kind, 0, 0, 0, 0, 0, 0, 0, 0, 0, 2, 0, 2, 0, 24, 0, .. pixels];
        Assert.True(PictureFile.TryDecode(file, out var picture, out _));
        Assert.Equal([0, 0, 255, 255, 0, 255, 0, 255, 255, 0, 0, 255, 255, 0, 0, 255], picture.Pixels);
        // A file cut off at any length may fail to decode, but must not throw.
        for (var length = 0; length < file.Length; length++) PictureFile.TryDecode(file[..length], out _, out _);
    }

    [Theory, InlineData(SKEncodedImageFormat.Png), InlineData(SKEncodedImageFormat.Jpeg), InlineData(SKEncodedImageFormat.Webp)]
    public void A_picture_is_read_upright_and_scaled_down_to_the_limit(SKEncodedImageFormat format)
    {
        using var drawn = new SKBitmap(400, 200);
        drawn.Erase(SKColors.Blue);
        drawn.Erase(SKColors.Red, SKRectI.Create(0, 0, 200, 100));
        using var file = drawn.Encode(format, 95);

        Assert.True(PictureFile.TryDecode(file.ToArray(), out var picture, out _, longestSide: 100));
        Assert.Equal((100, 50), (picture.Width, picture.Height));
        // The red quarter shrinks to 50 x 25, so y = 10 lies in it and y = 40 below it. The
        // tolerance allows for the losses of JPEG.
        Studio.Same(new Color(1, 0, 0), picture, 20, 10, tolerance: 0.04f);
        Studio.Same(new Color(0, 0, 1), picture, 20, 40, tolerance: 0.04f);
    }

    [Fact]
    public void A_huge_picture_is_refused_by_its_head_alone()
    {
        var file = PictureFile.ToJpeg(new Picture(8, 8));
        // Height and width follow the mark of the first frame.
        var frame = file.AsSpan().IndexOf<byte>([0xFF, 0xC0]);
        // After the mark (2 bytes), the length (2) and the precision (1) come height and width
        // with 2 bytes each; 0xF0F0 is 61680.
        file.AsSpan(frame + 5, 4).Fill(0xF0);
        Assert.False(PictureFile.TryDecode(file, out _, out var trouble));
        Assert.Contains("too large: 61680 x 61680", trouble);
    }

    [Fact]
    public void A_broken_file_is_named_in_the_log_and_shown_as_a_checkerboard()
    {
        using var test = new TestWorld();
        var file = Path.GetTempFileName();
        File.WriteAllBytes(file, PictureFile.ToPng(new Picture(8, 8))[..20]);
        test.ExpectError(file);
        var picture = PictureFile.Load(file);
        File.Delete(file);
        Assert.Equal(PictureFile.Checkerboard().Pixels, picture.Pixels);
    }
}
