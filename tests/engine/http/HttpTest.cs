/*
 * Checks the Http client against servers on this machine whose replies each test scripts: what is
 * sent, what comes back, and how time limits, redirects, downloads and line-by-line reading
 * behave. A request gives an HttpTransfer that can be awaited, cancelled or watched, and failures
 * arrive as an HttpAnswer with a state and an error, not as exceptions. Tests with a TestWorld
 * must run its frames, since answers and lines are delivered there; the others simply await. Where
 * timing matters, a TaskCompletionSource holds the server's reply back until the test has looked.
 */
using System.Net;
using System.Net.Sockets;
using System.Text;
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class HttpTest
{
    private const string Token = "Token abc";

    [Fact]
    public void An_answer_arrives_on_the_main_loop_with_all_that_was_said()
    {
        using var world = new TestWorld();
        using var server = new LocalServer((_, reply) => reply.Send(201, "سلام", "X-Kind: one", "X-Kind: two"));
        HttpAnswer? answer = null;
        Thread? thread = null;
        // Not awaited, because this thread has to go on and run the frames that deliver the
        // answer.
        _ = Ask();
        world.Until(() => answer != null);
        Assert.Equal((HttpState.Completed, 201, true, "سلام", ""),
            (answer!.State, answer.Status, answer.Succeeded, answer.Text, answer.Error));
        // Header names are found in any case, and repeated headers are joined with a comma.
        Assert.Equal("one, two", answer.Headers["x-kind"]);
        Assert.Same(Thread.CurrentThread, thread);

        async Task Ask()
        {
            var arrived = await Http.Get($"{server.Address}/a?b=c");
            (thread, answer) = (Thread.CurrentThread, arrived);
        }
    }

    [Fact]
    public async Task Bodies_and_headers_arrive_as_given()
    {
        using var server = new LocalServer((_, reply) => reply.Send(200, ""));
        // In a form a space becomes + and a real plus %2B, so the two stay apart; ü is sent as its
        // two UTF-8 bytes, %C3%BC.
        await Post(HttpBody.Form([new("mobileNumber", "0912"), new("a b", "&=ü+ ")]));
        await Post(HttpBody.Json("""{"name":"مینا"}"""));
        await Post(HttpBody.Multipart(HttpPart.Text("name", "Mina"), HttpPart.File("file", [1, 2, 255], "تخته \"1\".jpg", "image/jpeg")));
        await Http.Send(new HttpRequest("DELETE", $"{server.Address}/x"));

        var (form, json, parts) = (server.Requests[0], server.Requests[1], server.Requests[2]);
        Assert.Equal(("POST", Token, "application/x-www-form-urlencoded", "mobileNumber=0912&a+b=%26%3D%C3%BC%2B+"),
            (form.Method, form.Headers["Authorization"], form.Headers["Content-Type"], form.Text));
        Assert.Equal(("application/json", """{"name":"مینا"}"""), (json.Headers["Content-Type"], json.Text));
        // The boundary is not known beforehand, so it is read from the header that announces it.
        var boundary = parts.Headers["Content-Type"].Split("boundary=")[1];
        // Compared as bytes, since 255 is not valid UTF-8 and would not survive as text. In the
        // file name the quotes become %22 while the Persian letters go out as plain UTF-8.
        Assert.Equal(
            [.. Encoding.UTF8.GetBytes($"--{boundary}\r\nContent-Disposition: form-data; name=\"name\"\r\nContent-Type: "
                + $"text/plain; charset=utf-8\r\n\r\nMina\r\n--{boundary}\r\nContent-Disposition: form-data; name=\"file\"; "
                + "filename=\"تخته %221%22.jpg\"\r\nContent-Type: image/jpeg\r\n\r\n"),
             1, 2, 255, .. Encoding.UTF8.GetBytes($"\r\n--{boundary}--\r\n")],
            parts.Body);
        Assert.Equal(("DELETE", "/x"), (server.Requests[3].Method, server.Requests[3].Path));

        async Task Post(HttpBody body) =>
            Assert.True((await Http.Send(new HttpRequest("POST", server.Address) { Headers = { ["Authorization"] = Token }, Body = body }))
                .Succeeded);
    }

    [Fact]
    public async Task Every_failure_is_an_answer()
    {
        // Promises 100 bytes and sends none, redirects to itself, or never replies: one path for
        // each way to fail.
        using var server = new LocalServer((request, reply) => request.Path switch
        {
            "/missing" => reply.Send(404, "<html>"),
            "/cut" => reply.Begin(200, "Content-Length: 100"),
            "/round" => reply.Send(302, "", "Location: /round"),
            _ => Task.Delay(Timeout.Infinite),
        });
        var missing = await Http.Get($"{server.Address}/missing");
        // An error status is still a completed exchange: the state is Completed and the body
        // readable, but Succeeded is false and Error is filled.
        Assert.Equal((HttpState.Completed, 404, false, "<html>", "The service answered 404 Said so."),
            (missing.State, missing.Status, missing.Succeeded, missing.Text, missing.Error));

        var late = await Http.Send(new HttpRequest("GET", $"{server.Address}/late") { TimeLimit = TimeSpan.FromMilliseconds(50) });
        Assert.Equal((HttpState.TimedOut, 0), (late.State, late.Status));

        var transfer = Http.Get($"{server.Address}/late");
        transfer.Cancel();
        Assert.Equal(HttpState.Aborted, (await transfer).State);
        // A token that was cancelled beforehand gives the same answer as Cancel and does not
        // throw.
        Assert.Equal(HttpState.Aborted, (await Http.Get($"{server.Address}/late", new CancellationToken(true))).State);

        foreach (var (address, reason) in new[]
        {
            ($"{server.Address}/cut", "ended"),
            ($"{server.Address}/round", "without end"),
            ("http://127.0.0.1:1/", "refused"),
            ("media/a.png", "no web address"),
            ("ftp://127.0.0.1/", "not encrypted"),
            ("http://rooms.example/", "Use https"),
        })
        {
            var answer = await Http.Get(address);
            Assert.Equal((HttpState.Failed, 0), (answer.State, answer.Status));
            Assert.Contains(reason, answer.Error);
            Assert.NotNull(answer.Failure);
        }
    }

    [Theory]
    [InlineData("http://media.lan/film.mp4", true)]
    [InlineData("http://Media.lan:8080/film.mp4", true)]
    [InlineData("http://other.media.lan/film.mp4", false)]
    [InlineData("ftp://media.lan/film.mp4", false)]
    public void Plain_http_reaches_only_those_hosts_that_the_launch_settings_name(string address, bool isAllowed)
    {
        Assert.False(Http.Allows(address));
        // The list is static, so the finally below must empty it again or later tests would find
        // this host allowed. An entry covers its host in any case and on any port, but neither its
        // subdomains nor another scheme.
        Http.PlainHosts = ["media.lan"];
        try { Assert.Equal(isAllowed, Http.Allows(address)); }
        finally { Http.PlainHosts = []; }
    }

    [Fact]
    public async Task Without_a_time_limit_only_a_line_that_fell_silent_is_given_up_and_with_one_also_a_file_that_drips()
    {
        using var server = new LocalServer(async (request, reply) =>
        {
            await reply.Begin(200, "Content-Length: 10");
            for (var i = 0; i < 10; i++)
            {
                await reply.Write("a");
                // On /slow a byte comes every 250 ms, 2.5 seconds in all: longer than the 2
                // seconds of LongestSilence, though no single gap is. Any other path falls silent
                // after one byte.
                await Task.Delay(request.Path == "/slow" ? 250 : Timeout.Infinite);
            }
        });
        Assert.Equal("aaaaaaaaaa", (await Get("/slow")).Text);
        Assert.Equal(HttpState.TimedOut, (await Get("/dead")).State);
        // The same dripping reply that succeeded above now breaks the total limit of 1 second.
        Assert.Equal(HttpState.TimedOut, (await Get("/slow", TimeSpan.FromSeconds(1))).State);

        HttpTransfer Get(string path, TimeSpan? timeLimit = null) =>
            Http.Send(new HttpRequest("GET", server.Address + path) { TimeLimit = timeLimit, LongestSilence = TimeSpan.FromSeconds(2) });
    }

    [Fact]
    public async Task An_upload_may_take_long_but_is_given_up_when_the_line_takes_nothing_any_more()
    {
        // A bare listener, since the test itself must decide how fast the upload is read.
        using var listener = new TcpListener(IPAddress.Loopback, 0);
        listener.Start();
        Assert.Equal(200, (await Upload(untilEnd: true)).Status);
        Assert.Equal(HttpState.TimedOut, (await Upload(untilEnd: false)).State);

        async Task<HttpAnswer> Upload(bool untilEnd)
        {
            // 40 MB, so that most of it can't simply vanish into the buffers of the connection;
            // once reading stops, sending has to stall.
            var film = new byte[40 << 20];
            var transfer = Http.Send(new HttpRequest("POST", $"http://{listener.LocalEndpoint}/film")
            {
                Body = new HttpBody("video/mp4", film),
                TimeLimit = null,
                LongestSilence = TimeSpan.FromSeconds(2),
            });
            using var service = await listener.AcceptTcpClientAsync();
            var piece = new byte[film.Length / 10];
            for (var i = 0; i < (untilEnd ? 10 : 1); i++)
            {
                await service.GetStream().ReadExactlyAsync(piece);
                // Ten pauses of 400 ms make the upload last at least 4 seconds, twice the longest
                // silence, while each pause stays well below it.
                await Task.Delay(400);
            }
            if (untilEnd) await service.GetStream().WriteAsync("HTTP/1.1 200 Kept\r\nContent-Length: 0\r\n\r\n"u8.ToArray());
            // The service is still open here, so with untilEnd false the client sees a line that
            // takes nothing, not one that was closed.
            return await transfer;
        }
    }

    [Fact]
    public async Task A_redirect_never_takes_the_token_or_what_was_sent_to_another_host()
    {
        using var other = new LocalServer((_, reply) => reply.Send(200, "other"));
        // 302 turns a POST into a GET without a body, whereas 307 and 308 keep the method and
        // body. Each kind is tried to the same host and to another one.
        using var server = new LocalServer((request, reply) => request.Path switch
        {
            "/own" => reply.Send(302, "", "Location: /here"),
            "/own-keep" => reply.Send(307, "", "Location: /here"),
            "/away" => reply.Send(302, "", $"Location: {other.Address}/there"),
            "/away-keep" => reply.Send(308, "", $"Location: {other.Address}/there"),
            _ => reply.Send(200, "here"),
        });

        Assert.Equal("here", (await Ask("GET", "/own")).Text);
        // The last request is the one after the redirect, so the token went along within the same
        // host.
        Assert.Equal(Token, server.Requests[^1].Headers["Authorization"]);
        Assert.Equal("here", (await Ask("POST", "/own-keep")).Text);
        Assert.Equal(("POST", "{}"), (server.Requests[^1].Method, server.Requests[^1].Text));

        Assert.Equal("other", (await Ask("GET", "/away")).Text);
        Assert.Equal("other", (await Ask("POST", "/away")).Text);
        foreach (var request in other.Requests)
        {
            // Holds for both requests, also the one that began as a POST. Accept goes along, but
            // X-Key is dropped like the token: a header of unknown meaning might be a secret.
            Assert.Equal(("GET", "text/plain", ""), (request.Method, request.Headers["Accept"], request.Text));
            Assert.DoesNotContain("Authorization", request.Headers.Keys);
            Assert.DoesNotContain("X-Key", request.Headers.Keys);
        }
        // Following this one would mean sending the body to the other host, so it fails; the count
        // below shows that nothing arrived there.
        Assert.Equal(HttpState.Failed, (await Ask("POST", "/away-keep")).State);
        Assert.Equal(2, other.Requests.Count);

        HttpTransfer Ask(string method, string path) => Http.Send(new HttpRequest(method, server.Address + path)
        {
            Headers = { ["authorization"] = Token, ["X-Key"] = "k", ["Accept"] = "text/plain" },
            Body = method == "POST" ? HttpBody.Json("{}") : null,
        });
    }

    [Fact]
    public async Task A_file_appears_when_it_is_complete_and_a_broken_one_leaves_nothing()
    {
        var folder = Directory.CreateTempSubdirectory("kovra-http-");
        var goOn = new TaskCompletionSource();
        using var server = new LocalServer(async (request, reply) =>
        {
            await reply.Begin(200, "Content-Length: 1000000");
            await reply.Write(new byte[500_000]);
            // Holds the first reply at one half. For /cut it is already set, so that reply ends at
            // once, half a million bytes short.
            await goOn.Task;
            if (request.Path == "/whole") await reply.Write(new byte[500_000]);
        });
        try
        {
            var path = Path.Combine(folder.FullName, "a.bundle");
            var transfer = Http.Send(new HttpRequest("GET", $"{server.Address}/whole") { SaveTo = path });
            Assert.True(SpinWait.SpinUntil(() => transfer.Progress >= 0.5f, 10_000));
            // Half of the bytes have arrived, yet nothing is to be seen under the final name.
            Assert.Equal((0.5f, false, false), (transfer.Progress, transfer.IsDone, File.Exists(path)));
            goOn.SetResult();
            Assert.True((await transfer).Succeeded);
            Assert.Equal((1, 1_000_000), (transfer.Progress, new FileInfo(path).Length));

            Assert.Equal(HttpState.Failed, (await Http.Send(new HttpRequest("GET", $"{server.Address}/cut") { SaveTo = path })).State);
            // The failed download leaves the earlier complete file untouched, and Single shows
            // that no partial file stays beside it.
            Assert.Equal(1_000_000, new FileInfo(Assert.Single(folder.GetFiles()).FullName).Length);
        }
        finally { folder.Delete(recursive: true); }
    }

    [Fact]
    public void An_answer_that_is_there_before_it_is_awaited_still_comes_with_the_next_frame()
    {
        using var world = new TestWorld();
        using var server = new LocalServer((_, reply) => reply.Send(200, "Here"));
        var transfer = Http.Send(new HttpRequest("GET", server.Address));
        world.Until(() => transfer.IsDone);
        var text = TextOf(transfer);
        // Although the transfer is done, awaiting it does not go on at once, so code after an
        // await runs within a frame in either case.
        Assert.False(text.IsCompleted);
        world.Frames();
        Assert.True(text.IsCompleted);
        Assert.Equal("Here", text.Result);

        static async Task<string> TextOf(HttpTransfer transfer) => (await transfer).Text;
    }

    [Fact]
    public void Lines_arrive_in_order_on_the_main_loop_while_the_answer_goes_on()
    {
        using var world = new TestWorld();
        var goOn = new TaskCompletionSource();
        using var server = new LocalServer(async (_, reply) =>
        {
            await reply.Begin(200);
            // The pieces break inside a word and inside "data", and the line ends are mixed, so
            // lines must be put together across pieces.
            await reply.Write("data: سل");
            await reply.Write("ام\n\nda");
            await goOn.Task;
            await reply.Write("ta: 2\r\nend");
        });
        var lines = new List<string>();
        var transfer = Http.Send(new HttpRequest("POST", server.Address) { OnLine = lines.Add });
        // Two lines are complete, the second of them empty; the "da" after them has to wait for
        // its rest.
        world.Until(() => lines.Count == 2);
        Assert.False(transfer.IsDone);
        goOn.SetResult();
        world.Until(() => transfer.IsDone);
        // One more round of frames for lines that are still to be delivered. The last, "end", has
        // no line break and is complete only because the answer ends.
        world.Frames();
        Assert.Equal(["data: سلام", "", "data: 2", "end"], lines);
    }
}
