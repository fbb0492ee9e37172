using System.Text;

namespace Kovra.Tests;

/// <summary>Tiny PDF files: sound, locked and harmful ones.</summary>
public static class TestPdf
{
    private const string RedCorner = "1 0 0 rg 0 50 100 50 re f";

    public static byte[] Locked() =>
        Write([Page()], $"/ID [<01> <01>] /Encrypt << /Filter /Standard /V 1 /R 2 /P -4 /O <{new('a', 64)}> /U <{new('b', 64)}> >>");

    /// <param name="contents">Object 3 paints a corner red. Object 4 draws a form that draws the next ten times, nine levels deep.</param>
    public static string Page(string more = "", string size = "200 100", int contents = 3) =>
        $"<< /Type /Page /Parent 2 0 R /MediaBox [0 0 {size}] /Contents {contents} 0 R {Naming(5)} {more} >>";

    private static string Naming(int form) => $"/Resources << /XObject << /Next {form} 0 R >> >>";

    /// <summary>Without a table of its objects, which readers make up by themselves.</summary>
    public static byte[] Write(string[] pages, string trailer = "", string catalog = "")
    {
        const int firstForm = 5, forms = 9;
        var tenTimes = string.Concat(Enumerable.Repeat("/Next Do ", 10));
        var kids = string.Join(' ', pages.Select((_, i) => $"{firstForm + forms + i} 0 R"));
        string[] objects =
        [
            $"<< /Type /Catalog /Pages 2 0 R {catalog} >>",
            $"<< /Type /Pages /Count {pages.Length} /Kids [{kids}] >>",
            Stream("", RedCorner),
            Stream("", tenTimes),
            .. Enumerable.Range(1, forms).Select(level =>
                Stream($"/Subtype /Form /BBox [0 0 200 100] {Naming(firstForm + level)}", level < forms ? tenTimes : RedCorner)),
            .. pages,
        ];
        var body = string.Concat(objects.Select((text, i) => $"{i + 1} 0 obj\n{text}\nendobj\n"));
        return Encoding.ASCII.GetBytes($"%PDF-1.4\n{body}trailer << /Root 1 0 R {trailer} >>\n%%EOF\n");

        static string Stream(string head, string text) => $"<< {head} /Length {text.Length} >>\nstream\n{text}\nendstream";
    }
}
