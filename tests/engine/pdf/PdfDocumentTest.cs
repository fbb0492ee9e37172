/*
 * Checks that PDF pages are drawn the right way up and to size, that unusable files give a
 * one-line error, and that a costly page or a closed document leaves nothing hanging. The files
 * come from TestPdf, and pages are drawn by a child process whose id shows whether it was kept,
 * replaced or ended.
 */
using Kovra.Engine;
using static Kovra.Tests.TestPdf;

namespace Kovra.Tests;

public sealed class PdfDocumentTest
{
    private static readonly PixelSize Screen = new(400, 300);

    [Fact]
    public async Task Pages_are_drawn_upright_on_white_and_fitted_into_the_limit()
    {
        // A page of 200 by 100 fits 400 by 300 at twice its size, and the square one is bounded by
        // the height of 300. PDF measures y from below, so the red corner must show at the top
        // left. Page indexes start at 0, but the message counts from 1.
        using var document = await Open(Write([Page(), Page("/Rotate 90"), Page(size: "14400 14400")]));
        Assert.Equal(3, document.PageCount);
        var child = document.ChildId;

        var first = (await document.Render(0, Screen)).Value!;
        Assert.Equal((new PdfPageSize(200, 100), 400, 200), (first.Size, first.Picture.Width, first.Picture.Height));
        Assert.Equal((new Color(1, 0, 0), Color.White), (first.Picture.ColorAt(10, 10), first.Picture.ColorAt(10, 190)));
        Assert.Equal(new PdfPageSize(100, 200), (await document.GetPageSize(1)).Value);
        Assert.Equal(300, (await document.Render(2, Screen)).Value!.Picture.Width);
        Assert.Equal("It has no page 4.", (await document.Render(3, Screen)).Error);
        Assert.Equal(child, document.ChildId);
    }

    /// <summary>
    /// Object 13 is the innermost form of the test file, which paints red; the other case has no
    /// appearance, so the text must be drawn from its value.
    /// </summary>
    [Theory]
    [InlineData("/FT /Sig /AP << /N 13 0 R >>")]
    [InlineData("/FT /Tx /V (WWWWWWWW) /DA (/F 60 Tf 1 0 0 rg)")]
    public async Task What_was_filled_into_a_form_or_signed_is_seen(string field)
    {
        var page = Page($"/Annots [<< /Type /Annot /Subtype /Widget /T (a) /F 4 /Rect [100 0 200 50] {field} >>]");
        const string font = "/Font << /F << /Type /Font /Subtype /Type1 /BaseFont /Helvetica-Bold >> >>";
        using var document = await Open(Write([page], catalog: $"/AcroForm << /Fields [] /NeedAppearances true /DR << {font} >> >>"));
        var picture = (await document.Render(0, Screen)).Value!.Picture;
        // At twice the size the field covers x from 200 to 399 and rows 100 to 199. The page's own
        // red corner ends before x = 200 and is not counted.
        var red = Enumerable.Range(200, 200).Count(x => picture.ColorAt(x, 140) == new Color(1, 0, 0));
        Assert.InRange(red, 20, 200);
    }

    public static TheoryData<byte[], string> Unusable => new()
    {
        { [], "It is no PDF file, or a damaged one." },
        { "<html>Not found</html>"u8.ToArray(), "It is no PDF file, or a damaged one." },
        { Write([Page()])[..60], "It is no PDF file, or a damaged one." },
        { Locked(), "It is locked with a password. Save a copy without one." },
    };

    [Theory, MemberData(nameof(Unusable))]
    public async Task A_file_that_cannot_be_opened_is_one_line(byte[] file, string line) =>
        Assert.Equal(line, (await PdfDocument.Open(file)).Error);

    [Fact]
    public async Task A_harmful_page_fails_alone_and_costs_only_once()
    {
        // Ten draws on each of nine levels make 10^9 in all. The same error from an unchanged
        // child shows that asking again did not cost another one.
        using var document = await Open(Write([Page(contents: 4), Page()]));
        var error = (await document.Render(0, Screen)).Error;
        Assert.StartsWith("Reading it takes", error);
        Assert.True((await document.Render(1, Screen)).Succeeded);
        var child = document.ChildId;
        Assert.Equal(error, (await document.Render(0, Screen)).Error);
        Assert.Equal(child, document.ChildId);
    }

    [Fact]
    public async Task Closing_ends_the_child_and_cancels_what_was_asked()
    {
        var document = await Open(Write([Page(contents: 4), Page()]));
        var child = document.ChildId!.Value;
        // Neither call is awaited, so both are still open when the document is closed.
        var (stuck, waiting) = (document.Render(0, Screen), document.Render(1, Screen));
        document.Dispose();
        await Assert.ThrowsAnyAsync<OperationCanceledException>(() => stuck);
        await Assert.ThrowsAnyAsync<OperationCanceledException>(() => waiting);
        GuardedProcessTest.AwaitEnd(child);
        Assert.Null(document.ChildId);
    }

    private static async Task<PdfDocument> Open(byte[] file) => (await PdfDocument.Open(file)).Value!;
}
