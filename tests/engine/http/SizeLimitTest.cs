/*
 * Holds downloads to their SizeLimit, against a LocalServer that each test starts for itself. One
 * test sends a body that never ends, so the limit can only be noticed while receiving; the other
 * asks for bodies whose length is known beforehand. The temporary folder serves to show that
 * nothing stays on disk, and Dispose removes it.
 */
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class SizeLimitTest : IDisposable
{
    private const int Limit = 1000;

    private readonly DirectoryInfo _folder = Directory.CreateTempSubdirectory("kovra-download-");
    public void Dispose() => _folder.Delete(recursive: true);

    [Theory, InlineData("memory"), InlineData("file"), InlineData("lines")]
    public async Task An_answer_without_end_fails_at_the_limit_and_leaves_no_file(string target)
    {
        using var server = new LocalServer(async (_, reply) =>
        {
            // Each piece has 300 bytes: three make 900 and fit, the fourth makes 1200 and passes
            // the limit of 1000.
            await reply.Begin(200);
            while (true) await reply.Write(new string('a', 300));
        });
        var answer = await Http.Send(new HttpRequest("GET", server.Address)
        {
            SizeLimit = Limit,
            SaveTo = target == "file" ? Path.Combine(_folder.FullName, "film") : null,
            OnLine = target == "lines" ? _ => { } : null,
        });
        Assert.Equal((HttpState.Failed, "The download is larger than 1000 bytes."), (answer.State, answer.Error));
        Assert.Empty(_folder.GetFiles());
    }

    [Fact]
    public async Task An_answer_that_announces_too_much_is_not_fetched()
    {
        using var server = new LocalServer((request, reply) => reply.Send(200, new byte[int.Parse(request.Path[1..])]));
        // Exactly 1000 bytes are still allowed; 1001 are refused before any of the body is counted
        // as received.
        Assert.True((await Get(Limit)).Succeeded);
        var transfer = Get(Limit + 1);
        Assert.IsType<DownloadTooLargeException>((await transfer).Failure);
        Assert.Equal(0, transfer.BytesReceived);

        HttpTransfer Get(int length) => Http.Send(new HttpRequest("GET", $"{server.Address}/{length}") { SizeLimit = Limit });
    }
}
