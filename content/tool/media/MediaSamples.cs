/*
 * Writes sample pictures, films, PDFs and sounds into a folder, through two makers. ShippedMedia
 * makes those that the program carries, and MediaSamples calls its static Write, so that its own
 * folder gets them too. Much of the work runs in parallel; the tasks write different files and
 * need no order among themselves.
 */
namespace Kovra.ContentTool.Media;

/// <summary>Something to show in a room from the first minute, and to test with: a sample of each kind of file.</summary>
internal sealed class MediaSamples : Maker
{
    public override string Folder => "served/media";
    public override string[] Sources => ["tool/media", "tool/lobby"];
    public override string Program => "ffmpeg";

    public override void Make(string folder)
    {
        // Returns when all of these have ended. An exception from one of them comes out here, and
        // then the sounds below are not written.
        Parallel.Invoke(
            () => ShippedMedia.Write(folder),
            () => Film.Save(In("balloons.mp4"), Valley.Film()),
            () => Brush.Save(In("valley.jpg"), Valley.Width, Valley.Height, Valley.PaintStill),
            () => Brush.Save(In("reef.webp"), Valley.Width, Valley.Height, Reef.PaintStill),
            () => Brush.Save(In("tiles.png"), Tiles.Side, Tiles.Side, Tiles.Paint),
            () => Documents.SaveSlides(In("ten-pages.pdf")),
            () => Documents.SaveAgenda(In("one-page.pdf")));
        Directory.CreateDirectory(In("sounds"));
        foreach (var (name, tune) in Tunes.Signals()) tune.Save(In($"sounds/{name}.wav"));

        string In(string file) => Path.Combine(folder, file);
    }
}

/// <summary>Those of the samples that the program brings along, since it shows them without asking any service.</summary>
internal sealed class ShippedMedia : Maker
{
    /// <summary>
    /// Both makers may ask for these films in one run. Lazy renders each once for the process: a
    /// second thread waits for the first, and a null or an exception is kept and given again.
    /// </summary>
    private static readonly Lazy<byte[]?> Underwater = new(Reef.Film), Lanterns = new(LanternLake.Film);

    public override string Folder => "resources/media";
    public override string[] Sources => ["tool/media", "tool/lobby"];
    public override string Program => "ffmpeg";

    public override void Make(string folder) =>
        Parallel.Invoke(() => Write(folder), () => Film.Save(Path.Combine(folder, "tablet-tutorial.mp4"), TabletTutorial.Film()));

    public static void Write(string folder)
    {
        SaveSquares("icons/icon_", FileIcons.Names, FileIcons.Pixels, FileIcons.Paint);
        SaveSquares("emoji/emoji-", Emoji.Names, Emoji.Pixels, Emoji.Paint);
        Brush.Save(Path.Combine(folder, "tv-backdrop.png"), TvBackdrop.Width, TvBackdrop.Height, TvBackdrop.Paint);
        Documents.SaveWelcome(Path.Combine(folder, "demo-sample.pdf"));
        Parallel.Invoke(
            () => Film.Save(Path.Combine(folder, "underwater-360.mp4"), Underwater.Value),
            () => Film.Save(Path.Combine(folder, "lanterns-360.mp4"), Lanterns.Value));

        void SaveSquares(string prefix, IEnumerable<string> names, int side, Action<Brush, string> paint)
        {
            // The prefix is a folder and the beginning of a file name: "icons/icon_" makes the
            // folder icons, and the name pdf would become icons/icon_pdf.png.
            var start = Path.Combine(folder, prefix);
            Directory.CreateDirectory(Path.GetDirectoryName(start)!);
            foreach (var name in names) Brush.Save($"{start}{name}.png", side, side, brush => paint(brush, name));
        }
    }
}
