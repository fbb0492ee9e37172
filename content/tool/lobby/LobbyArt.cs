using SkiaSharp;

namespace Kovra.ContentTool;

/// <summary>The pictures of the lobby.</summary>
internal sealed class LobbyArt : Maker
{
    public override string Folder => "resources/lobby-art";
    public override string[] Sources => ["tool/lobby"];

    public override void Make(string folder)
    {
        foreach (var name in Icons.Names) Save($"icon-{name}.png", Icons.Pixels, Icons.Pixels, canvas => Icons.Draw(canvas, name));

        void Save(string file, int width, int height, Action<SKCanvas> draw)
        {
            using var bitmap = new SKBitmap(width, height);
            using var canvas = new SKCanvas(bitmap);
            canvas.Clear();
            draw(canvas);
            using var stream = File.Create(Path.Combine(folder, file));
            bitmap.Encode(stream, file.EndsWith(".jpg", StringComparison.Ordinal) ? SKEncodedImageFormat.Jpeg : SKEncodedImageFormat.Png, 95);
        }
    }
}
