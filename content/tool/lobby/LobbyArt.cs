/*
 * Saves the icons, wallpapers, word mark and dashboard tiles into the folder that Make is given.
 * The painting is left to the other classes, whose methods Make hands to Brush.Save with a file
 * name and size.
 */
namespace Kovra.ContentTool;

/// <summary>The pictures of the lobby.</summary>
internal sealed class LobbyArt : Maker
{
    public override string Folder => "resources/lobby-art";
    public override string[] Sources => ["tool/lobby"];

    public override void Make(string folder)
    {
        foreach (var name in Icons.Names) Save($"icon-{name}.png", Icons.Pixels, Icons.Pixels, brush => Icons.Paint(brush, name));
        foreach (var paper in Wallpaper.All) Save($"wallpaper-{paper.Name}.jpg", Wallpaper.Width, Wallpaper.Height, paper.Paint);
        Save("word-mark.png", WordMark.Width, WordMark.Height, WordMark.Paint);
        SaveTile("tile-spaces.png", TilePictures.Spaces);
        SaveTile("tile-meetings.png", TilePictures.Meetings);
        SaveTile("tile-avatar.png", TilePictures.Avatar);

        // Moves the origin right by Left, (1096 - 640) / 2 = 228, so that the painters can count
        // the middle part from 0 to 640.
        void SaveTile(string file, Action<Brush> paint) =>
            Save(file, TilePictures.Width, TilePictures.Height, brush => brush.At(TilePictures.Left, 0, 1, () => paint(brush)));

        void Save(string file, int width, int height, Action<Brush> paint) =>
            Brush.Save(Path.Combine(folder, file), width, height, paint, 98);
    }
}
