/*
 * Checks the gateway clients at the level of single requests, without a game world. A LocalServer
 * answers through a lambda and records what arrives, which the tests compare with literal JSON.
 * The stream tests use Stalling, whose connection stays open after its text, so the client itself
 * has to find the end. The parsing and formatting of search hits are called directly, without a
 * server.
 */
using Kovra.Npc.GapGpt;
using static Kovra.Npc.GapGpt.GapGptVectorDbClient;

namespace Kovra.Tests.Characters;

public sealed class GatewayClientsTest
{
    /// <summary>
    /// One event of a stream, closed by an empty line. The space after Hi shows that pieces are
    /// passed on untrimmed.
    /// </summary>
    private const string Piece = """data: {"choices":[{"delta":{"content":"Hi "}}]}""" + "\n\n";

    [Fact]
    public async Task Requests_are_compact_and_within_their_limits()
    {
        // One answer serves all five requests. It holds no choice, which yields an empty text and
        // not an exception.
        using var server = new LocalServer((_, reply) => reply.Send(200, """{"choices":[]}"""));
        using var client = new GapGptVoiceClient(" key ", $"{server.Address}/v1//");
        using var vectors = new GapGptVectorDbClient(server.Address, " ", 10);
        Assert.Equal("", await client.ChatAsync("m", null, [new("assistant", "سلام")], "u", 3, 5, default));
        await client.SynthesizeSpeechAsync("m", "t", "v", "pcm", " ", 10, default);
        await vectors.QueryAsync("query", null, "t", 80, "no JSON", default);
        await vectors.UpsertAsync("/upsert", "c", "1", "t", """{ "a": 1 }""", default);
        Assert.Equal("", await client.TranscribeAsync([1], "m", " ", default));

        // Values out of range are brought to the nearest limit: temperature 3 becomes 2, 5 tokens
        // become 16, speed 10 becomes 4 and 80 hits become 50. Metadata that is valid JSON is
        // embedded as an object without its spaces, while a filter that is not JSON goes out as a
        // string.
        string[] expected =
        [
            """/v1/chat/completions {"model":"m","messages":[{"role":"system","content":null},{"role":"assistant","content":"سلام"},"""
                + """{"role":"user","content":"u"}],"temperature":2,"max_tokens":16,"stream":false}""",
            """/v1/audio/speech {"model":"m","input":"t","voice":"v","response_format":"pcm","speed":4}""",
            """/query {"collection":"","text":"t","topK":50,"filter":"no JSON"}""",
            """/upsert {"collection":"c","id":"1","text":"t","metadata":{"a":1}}""",
        ];
        // The calls are awaited one by one, so the requests are recorded in the order of the
        // calls.
        Assert.Equal(expected, server.Requests.Take(4).Select(request => $"{request.Path} {request.Text}"));
        Assert.Equal("Bearer key", server.Requests[0].Headers["Authorization"]);
        // A blank key sends no header at all, where a padded one is trimmed.
        Assert.DoesNotContain("Authorization", server.Requests[2].Headers.Keys);
        Assert.DoesNotContain("language", server.Requests[4].Text);
    }

    [Fact]
    public async Task A_stream_is_read_forgivingly_and_ends_at_its_mark_although_the_connection_stays()
    {
        // Comments and broken JSON are skipped, the prefix may be in capitals or missing, an empty
        // delta gives way to the message, and a number counts as text. Of the two lines with half
        // a surrogate pair only one yields a piece, as the replacement character. The piece after
        // the end mark must not appear.
        using var server = Stalling(Piece + """
            : a comment
            data: {broken
            DATA:{"choices":[{"delta":{"content":""},"message":{"content":"there"}}]}
            {"choices":[{"delta":{"content":7}}]}
            data: {"choices":[{"delta":{"content":"\ud83d"}}],"\ud83d":0}
            data: {"choices":[{"delta":{"content":"\ud83d"}}]}
            data: {"choices":[]}
            data:[DONE]

            """ + Piece);
        using var client = new GapGptVoiceClient("key", server.Address);
        var pieces = new List<string>();
        Assert.Equal("Hi there7\uFFFD", await client.ChatStreamAsync("m", "", null, "u", 1, 100, pieces.Add, default));
        Assert.Equal(["Hi ", "there", "7", "\uFFFD"], pieces);
    }

    [Fact]
    public async Task A_reply_without_end_is_cut()
    {
        var piece = Piece.Replace("Hi ", new string('x', 15_000));
        using var server = Stalling($"{piece}{piece}{piece}");
        using var client = new GapGptVoiceClient("key", server.Address);
        // The pieces hold 45000 letters, so the cut falls 5000 letters into the second one. The
        // call returns although the server keeps the connection open.
        Assert.Equal(20_000, (await client.ChatStreamAsync("m", "", null, "u", 1, 100, null, default)).Length);
    }

    [Fact]
    public async Task A_whole_web_page_as_a_refusal_is_cut()
    {
        using var server = new LocalServer((_, reply) => reply.Send(502, new string('x', 500_000)));
        using var client = new GapGptVoiceClient("key", server.Address);
        var failure = await Assert.ThrowsAsync<InvalidOperationException>(() => client.ChatAsync("m", "", null, "u", 1, 100, default));
        Assert.Matches("^Chat failed \\(502\\): x{1000}…$", failure.Message);
    }

    [Fact]
    public async Task A_stalled_stream_ends_with_the_token_or_with_what_it_has_brought()
    {
        using var server = Stalling(Piece);
        using var client = new GapGptVoiceClient("key", server.Address);
        using var cancel = new CancellationTokenSource();
        // Cancelled from within the callback, so a piece has already arrived. Cancelling still
        // throws, whereas running into the time limit below returns the text received so far.
        await Assert.ThrowsAnyAsync<OperationCanceledException>(
            () => client.ChatStreamAsync("m", "", null, "u", 1, 100, _ => cancel.CancelAsync(), cancel.Token));

        // On a busy machine a short limit may end before the first piece, which is rightly a failure.
        for (var seconds = 0.3; ; seconds *= 2)
        {
            using var impatient = new GapGptVoiceClient("key", server.Address) { TimeLimit = TimeSpan.FromSeconds(seconds) };
            var hasText = false;
            var reply = impatient.ChatStreamAsync("m", "", null, "u", 1, 100, _ => hasText = true, default);
            // WhenAny does not throw when the reply has failed, so hasText can be looked at before
            // the result is.
            await Task.WhenAny(reply);
            // The limit doubles from 0.3 seconds. At 38.4 there is no further try, and the
            // assertion reports the failure.
            if (!hasText && seconds < 30) continue;
            Assert.Equal("Hi", await reply);
            return;
        }
    }

    /// <summary>
    /// In the third case the number is no hit, an empty text drops its entry without a look at the
    /// content, and a null text is replaced by that of the payload. Scores are shown times 100, so
    /// "0.25" written as a string reads 25.
    /// </summary>
    [Theory]
    [InlineData("""{"results":[{"id":7,"text":" a ","score":0.5,"metadata":{"k": 1}}]}""", """7|a|50|{"k":1}""")]
    [InlineData("""{"results":"none","matches":[{"_id":"x","page_content":"a","similarity":"0.25"}]}""", "x|a|25|")]
    [InlineData("""{"data":[1,{"text":"","content":"hidden"},{"text":null,"payload":{"text":"a"}}]}""", """|a|0|{"text":"a"}""")]
    [InlineData("""[{"content":"a"}]""", "|a|0|")]
    [InlineData("<html>", "")]
    public void Hits_are_read_in_several_dialects(string answer, string hits) =>
        Assert.Equal(hits, string.Concat(ParseHits(answer).Select(hit => $"{hit.Id}|{hit.Text}|{100 * hit.Score}|{hit.MetadataJson}")));

    /// <summary>
    /// The long second hit does not fit and ends the block. The short third one is not used to fill
    /// the gap, so the order of the hits is kept.
    /// </summary>
    [Fact]
    public void The_context_block_ends_at_the_first_hit_that_does_not_fit() => Assert.EndsWith("):\n- (0.50) first",
        FormatContextBlock([new("", "first", 0.5f, ""), new("", new string('x', 150), 0, ""), new("", "short", 0, "")], 50));

    /// <summary>
    /// Five minutes is far longer than the longest limit used above, so a client that waits for the
    /// connection to close cannot pass.
    /// </summary>
    private static LocalServer Stalling(string lines) => new(async (_, reply) =>
    {
        await reply.Begin(200);
        await reply.Write(lines);
        await Task.Delay(TimeSpan.FromMinutes(5));
    });
}
