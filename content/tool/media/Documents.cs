/*
 * Writes the sample PDF files: two talks in landscape and an agenda in portrait. SaveWelcome and
 * SaveSlides only choose texts for SaveTalk, which makes a cover and one page for each slide,
 * while SaveAgenda lays out its single page itself. BeginPage has to come before the writing on a
 * page, and it returns the brush for that page's shapes. The Pdf is disposed when the method ends.
 */
using static Kovra.ContentTool.Brush;

namespace Kovra.ContentTool.Media;

/// <summary>Slides in large type, which can be read from across a room, and one upright sheet.</summary>
internal static class Documents
{
    private const int Width = 960, Height = 540, Margin = 72;
    private const string Night = "#12162A", Paper = "#FAF7F0", Quiet = "#5A6488", Accent = "#1FA898";

    /// <summary>
    /// The last value has to be a name that Emoji.Paint knows, or saving the talk throws.
    /// </summary>
    private sealed record Slide(string Title, string Text, string Emoji);

    private static readonly Slide[] Welcome =
    [
        new("Look around", "Walk wherever you like,\nand take any free seat.", "smile"),
        new("Say hello", "Those who stand near you\nhear you best.", "wink"),
        new("Show something", "Documents like this one, pictures,\nvideos and models.", "idea"),
    ];

    private static readonly Slide[] Advice =
    [
        new("Know why you meet", "Say it in one sentence.\nIf you cannot, write a message.", "thinking"),
        new("Invite few", "Five people talk.\nFifteen people listen.", "cool"),
        new("Arrive early", "Try your microphone\nbefore the others come.", "surprised"),
        new("Begin with a greeting", "A minute of small talk\nis never lost.", "smile"),
        new("Show what you mean", "One picture on the wall\nsaves ten minutes of words.", "idea"),
        new("Ask the quiet ones", "They have had the most time\nto think.", "heart"),
        new("Decide", "Who does what,\nand by when?", "thumbs-up"),
        new("Leave room to laugh", "People come back to\nwhat they have enjoyed.", "laugh"),
        new("End on time", "Better still,\nfive minutes before.", "party"),
    ];

    /// <summary>
    /// The page has room for these six rows: a seventh would put its second line at 292 + 88 * 6 +
    /// 24 = 844, below the page's height of 842.
    /// </summary>
    private static readonly (string Time, string Subject, string Who)[] Agenda =
    [
        ("10:00", "Hello, and how everybody is", "All"),
        ("10:05", "What we learned last week", "Mina"),
        ("10:15", "A walk through the new garden", "Jonas and Sara"),
        ("10:30", "Ideas for the summer party", "Arash"),
        ("10:45", "Who does what", "Emma"),
        ("10:55", "Goodbye", "David"),
    ];

    public static void SaveWelcome(string file) => SaveTalk(file, "Welcome", "Your first minutes in a room", Welcome);

    /// <summary>
    /// The subtitle states the number of slides in Advice, so it has to change with them; the page
    /// numbers adapt by themselves.
    /// </summary>
    public static void SaveSlides(string file) => SaveTalk(file, "Meeting well", "Nine small habits", Advice);

    public static void SaveAgenda(string file)
    {
        // An A4 sheet in points, 72 to the inch.
        const int width = 595, height = 842, margin = 56;
        using var pdf = new Pdf(file, "Agenda", width, height);
        var brush = pdf.BeginPage(Paper);
        brush.Box(0, 0, width, 220, Plain(Night));
        brush.At(width - margin - 120, 50, 120f / Tiles.Side, () => Tiles.Paint(brush));
        pdf.Write("Agenda", margin, 116, 48, Paper, bold: true);
        pdf.Write("Monday in the Atrium", margin, 156, 20, "#37D3BE");
        foreach (var (row, (time, subject, who)) in Agenda.Index())
        {
            var y = 292 + 88 * row;
            // The line belongs to the gap above a row, so the first row has none.
            if (row > 0) brush.Box(margin, y - 40, width - 2 * margin, 1, Plain("#DDD8CC"));
            pdf.Write(time, margin, y, 20, Accent, bold: true);
            pdf.Write(subject, margin + 88, y, 20, Night, bold: true);
            pdf.Write(who, margin + 88, y + 24, 16, Quiet);
        }
    }

    private static void SaveTalk(string file, string title, string subtitle, Slide[] slides)
    {
        using var pdf = new Pdf(file, title, Width, Height);
        var cover = pdf.BeginPage(Night);
        // The doorway's stroke starts 10 units inside the mark, which is 3 at this scale; moving
        // the mark left by 4 brings it about level with the text below.
        cover.At(Margin - 4, 64, 0.3f, () => WordMark.Paint(cover));
        cover.At(Width - Margin - 320, 110, 320f / Tiles.Side, () => Tiles.Paint(cover));
        pdf.Write(title, Margin, 280, 64, Paper, bold: true);
        pdf.Write(subtitle, Margin, 332, 28, "#37D3BE");
        // The cover counts as a page, so nine slides give ten. It bears no number itself, and the
        // first slide, at index 0, is page 2.
        var pages = slides.Length + 1;
        foreach (var (index, slide) in slides.Index())
        {
            var (brush, page) = (pdf.BeginPage(Paper), index + 2);
            brush.Disc(752, 260, 140, "#DDF1EA");
            // Centred on the disc: 656 + 192 / 2 = 752 and 164 + 192 / 2 = 260.
            brush.At(656, 164, 192f / Emoji.Pixels, () => Emoji.Paint(brush, slide.Emoji));
            pdf.Write(slide.Title, Margin, 228, 44, Night, bold: true);
            pdf.Write(slide.Text, Margin, 288, 28, Quiet);
            pdf.Write($"{page} / {pages}", Margin, Height - 48, 24, Accent, bold: true);
            // Progress along the lower edge: page 2 of 10 gives 960 * 2 / 10 = 192, and the last
            // page fills the width. These are whole numbers, so dividing first would give 0 on
            // every page but the last.
            brush.Box(0, Height - 10, Width * page / pages, 10, Plain(Accent));
        }
    }
}
