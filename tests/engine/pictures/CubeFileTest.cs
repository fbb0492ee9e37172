/*
 * Checks how a strip of six squares in one PNG turns into a cube texture, by handing Resources a
 * one-file source held in memory.
 */
using Kovra.Engine;
using SkiaSharp;

namespace Kovra.Tests;

public sealed class CubeFileTest
{
    [Fact]
    public void Six_squares_in_a_row_make_a_cube_and_another_shape_is_refused()
    {
        using var test = new TestWorld();
        var row = new Picture(12, 2, [.. Enumerable.Range(0, 24).SelectMany(pixel => new byte[] { (byte)pixel, 0, 0, 255 })]);
        var cube = new Resources(new OneFile(row)).Load<Texture>("sky") as CubeTexture;
        // Red holds the pixel's index, so the third square covers columns 4 and 5: 4, 5 in the
        // first row, 12 more in the second.
        Assert.Equal([4, 5, 16, 17], cube!.Sides[2].Pixels.Chunk(4).Select(pixel => (int)pixel[0]));

        test.ExpectError("six squares in a row");
        Assert.Null(new Resources(new OneFile(new Picture(4, 3))).Load<CubeTexture>("sky"));
    }

    [Fact]
    public void A_row_that_is_too_long_for_a_picture_becomes_a_smaller_cube()
    {
        using var test = new TestWorld();
        using var row = new SKBitmap(6 * 1500, 1500);
        using var file = row.Encode(SKEncodedImageFormat.Png, 100);
        // Six sides must share the longest allowed width, so the whole division gives the side.
        Assert.Equal(Picture.LongestSide / 6, new Resources(new OneFile(file.ToArray())).Load<CubeTexture>("sky")!.Width);
    }

    private sealed class OneFile(byte[] content) : IAssetSource
    {
        public OneFile(Picture picture) : this(PictureFile.ToPng(picture)) { }
        public IReadOnlyCollection<string> Files => ["sky.cube.png"];
        public Stream Open(string file) => new MemoryStream(content);
    }
}
