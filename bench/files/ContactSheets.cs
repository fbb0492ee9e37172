using Kovra.Engine;

namespace Kovra.Bench;

/// <summary>Small pictures side by side, row by row, in .build/pictures.</summary>
internal sealed class ContactSheets(string name)
{
    public const int Side = 240;

    private const int Columns = 8, Rows = 5, Gap = 2;

    private readonly List<Picture> _sheets = [];
    private int _count;

    /// <summary>Answers with its place, such as "1 B3": sheet, row and column. No side may be longer than <see cref="Side"/>.</summary>
    public string Add(Picture picture)
    {
        var (row, column) = Math.DivRem(_count++ % (Columns * Rows), Columns);
        if ((row, column) == (0, 0)) _sheets.Add(new Picture(Columns * (Side + Gap), Rows * (Side + Gap)));
        var sheet = _sheets[^1];
        for (var y = 0; y < picture.Height; y++)
            picture.Pixels.AsSpan(y * picture.Width * 4, picture.Width * 4)
                .CopyTo(sheet.Pixels.AsSpan(((row * (Side + Gap) + y) * sheet.Width + column * (Side + Gap)) * 4));
        return $"{_sheets.Count} {(char)('A' + row)}{column + 1}";
    }

    public void Save()
    {
        var folder = Directory.CreateDirectory(Path.Combine(AppContext.BaseDirectory, "..", "..", "..", "pictures"));
        foreach (var (number, sheet) in _sheets.Index())
            File.WriteAllBytes(Path.Combine(folder.FullName, $"{name}-{number + 1}.jpg"), PictureFile.ToJpeg(sheet, 88));
    }
}
