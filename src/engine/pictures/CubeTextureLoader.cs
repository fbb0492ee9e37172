namespace Kovra.Engine;

/// <summary>Reads a cube from one picture with its six sides in a row, in the order of <see cref="CubeTexture"/>.</summary>
internal sealed class CubeTextureLoader : AssetLoader<CubeTexture>
{
    private const int Sides = 6, BytesPerPixel = 4;

    /// <summary>A larger row is scaled down to this, and its squares stay squares.</summary>
    private const int LongestRow = Picture.LongestSide / Sides * Sides;

    public override IReadOnlyList<string> Endings => [".cube.png", ".cube.jpg", ".cube.webp"];

    protected override CubeTexture Load(AssetFile file)
    {
        if (!PictureFile.TryDecode(file.ReadBytes(), out var row, out var trouble, LongestRow)) throw new InvalidDataException(trouble);
        if (row.Width != Sides * row.Height)
            throw new InvalidDataException($"A cube is six squares in a row, but this picture has {row.Width} x {row.Height} pixels.");
        return new CubeTexture([.. Enumerable.Range(0, Sides).Select(side => CutSquare(row, side))]);
    }

    private static Picture CutSquare(Picture row, int number)
    {
        var square = new Picture(row.Height, row.Height);
        var line = square.Width * BytesPerPixel;
        for (var y = 0; y < square.Height; y++) row.Pixels.AsSpan((y * Sides + number) * line, line).CopyTo(square.Pixels.AsSpan(y * line));
        return square;
    }
}
