/*
 * Answers three POST routes in the shapes of OpenAI's API: an upload becomes text through the
 * recogniser, a chat gets its reply from Answers, and a text becomes sound through the
 * synthesiser. Each handler asks for the key first, then checks the request, and throws a Refusal
 * for what it does not take. The Trouble of the request can replace a transcript or a reply,
 * disturb a stream or falsify the sizes in a WAV header. The handlers keep nothing between
 * requests.
 */
using System.Text.Json;
using System.Text.Json.Nodes;

namespace Kovra.StandIns;

/// <summary>Transcription, chat and speech, as an OpenAI-compatible gateway offers them.</summary>
public sealed class GatewayEndpoints(Control control, Recogniser recogniser, Synthesiser synthesiser)
{
    public void Map(IEndpointRouteBuilder root)
    {
        root.MapPost("/v1/audio/transcriptions", Transcribe);
        root.MapPost("/v1/chat/completions", Chat);
        root.MapPost("/v1/audio/speech", Speak);
    }

    private async Task Transcribe(HttpContext context)
    {
        Wire.RequireKey(context);
        if (!context.Request.HasFormContentType || context.Request.Form is not { } form || form.Files["file"] is not { } file)
            throw new Refusal(400, "A form with a \"file\" is required.");
        if (string.IsNullOrEmpty(form["model"])) throw new Refusal(400, "\"model\" is required.");
        using var wav = new MemoryStream();
        await file.CopyToAsync(wav);
        // Decoding comes before the record, because rate and length are read from the sound
        // itself. A file that is no WAV throws here, and is neither recorded nor heard.
        var audio = Audio.FromWav(wav.ToArray());
        control.Record("upload", new JsonObject { ["name"] = file.FileName, ["rate"] = audio.Rate, ["seconds"] = audio.Seconds });
        // A transcript set by the trouble leaves the recogniser out, so its script does not move
        // on either. A form without "language" gives an empty string, which Hear treats like "en".
        var text = Trouble.Of(context).Transcript ?? await recogniser.Hear(audio, $"{form["language"]}");
        await context.Response.WriteAsJsonAsync(new { text });
    }

    private static async Task Chat(HttpContext context)
    {
        Wire.RequireKey(context);
        var body = Wire.Body(context);
        var trouble = Trouble.Of(context);
        var model = body.Required("model");
        var id = $"chatcmpl-{Guid.NewGuid():N}";
        var messages = body["messages"] as JsonArray ?? throw new Refusal(400, "\"messages\" is required.");
        // A lookup gives an empty sequence for a role that is absent, so a chat without a system
        // message yields "" instead of an exception. Several system messages are joined with
        // nothing between them.
        var said = messages.ToLookup(message => message.Text("role"), message => message.Content());
        var reply = trouble.Reply ?? Answers.To([.. said["user"]], string.Concat(said["system"]));

        // Streams only for a literal true. A missing member, false or the string "true" gets the
        // whole answer in one JSON body.
        if (body["stream"]?.GetValueKind() != JsonValueKind.True)
        {
            var choice = new { index = 0, message = new { role = "assistant", content = reply }, finish_reason = "stop" };
            await context.Response.WriteAsJsonAsync(Completion("chat.completion", choice));
            return;
        }
        context.Response.ContentType = "text/event-stream";
        // Goes out before piece 0 and its troubles, so even a cut at 0 comes after the chunk that
        // names the role.
        await SendDelta(new { role = "assistant", content = "" }, null);
        foreach (var (number, piece) in Words.Pieces(reply).Index())
        {
            // Throws when the trouble cuts the stream, and then neither the "stop" chunk nor
            // "[DONE]" follows. With CutAfter = 2 the client gets pieces 0 and 1.
            await trouble.BeforePiece(number, context, context.RequestAborted);
            await SendDelta(new { content = piece }, null);
        }
        await SendDelta(new { }, "stop");
        await Send("[DONE]");

        object Completion(string kind, object choice) =>
            new { id, @object = kind, created = DateTimeOffset.UtcNow.ToUnixTimeSeconds(), model, choices = new[] { choice } };

        Task SendDelta(object delta, string? reason) =>
            Send(Wire.Json(Completion("chat.completion.chunk", new { index = 0, delta, finish_reason = reason })));

        // The blank line is what ends an event in a server-sent stream; without it the client
        // would go on waiting for more of the same event.
        Task Send(string data) => context.Response.WriteAsync($"data: {data}\n\n", context.RequestAborted);
    }

    private async Task Speak(HttpContext context)
    {
        Wire.RequireKey(context);
        var body = Wire.Body(context);
        var text = body.Required("input");
        var format = body.Text("response_format");
        if (text.Length > Synthesiser.LongestText) throw new Refusal(400, $"\"input\" has more than {Synthesiser.LongestText} characters.");
        if (format is not ("pcm" or "wav")) throw new Refusal(400, "\"response_format\" has to be pcm or wav.");

        var audio = await synthesiser.Speak(text, body.Required("voice"));
        var isEndless = Trouble.Of(context).EndlessWav;
        // Endless sizes need a header to stand in, so this trouble turns even a request for pcm
        // into a WAV.
        var isWav = format == "wav" || isEndless;
        await Results.Bytes(isWav ? audio.ToWav(isEndless) : audio.Pcm, isWav ? "audio/wav" : "audio/pcm").ExecuteAsync(context);
    }
}
