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
        Save("tile-spaces.png", TilePictures.Width, TilePictures.Height, TilePictures.Spaces);
        Save("tile-meetings.png", TilePictures.Width, TilePictures.Height, TilePictures.Meetings);
        Save("tile-avatar.png", TilePictures.Width, TilePictures.Height, TilePictures.Avatar);

        void Save(string file, int width, int height, Action<Brush> paint) =>
            Brush.Save(Path.Combine(folder, file), width, height, paint, 98);
    }
}
