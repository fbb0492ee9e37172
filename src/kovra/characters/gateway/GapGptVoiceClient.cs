using System.Net.Sockets;
using System.Text;
using System.Text.Json.Nodes;
using Kovra.Engine;

namespace Kovra.Npc.GapGpt;

/// <summary>
/// Transcription, chat and speech from an OpenAI-compatible gateway. Several requests may be under way at once; they end on
/// worker threads, and none is tried twice.
/// </summary>
public sealed partial class GapGptVoiceClient : IDisposable
{
    public const string LogPrefix = "[GapGptNPC] ";

    private const string ChatPath = "/chat/completions";

    /// <summary>In letters, twice what any request allows. A room can name a gateway of its own, which may never come to an end.</summary>
    private const int LongestReply = 20_000;

    private readonly ServiceClient _http;
    private readonly string _apiKey;
    private readonly string _baseUrl;

    public readonly record struct ChatTurn(string Role, string Content);

    public GapGptVoiceClient(string? apiKey, string baseUrl)
    {
        if (apiKey.IsBlank()) throw new ArgumentException("API key is required.", nameof(apiKey));
        _apiKey = apiKey.Trim();
        _baseUrl = baseUrl.TrimEnd('/');
        _http = new ServiceClient(_apiKey, "application/json, text/event-stream");
    }

    /// <summary>For each request as a whole, so that a stream that stalls ends too.</summary>
    public TimeSpan TimeLimit { get; init; } = TimeSpan.FromSeconds(120);

    public async Task<string> TranscribeAsync(byte[] wavBytes, string sttModel, string? language, CancellationToken ct)
    {
        List<HttpPart> parts = [HttpPart.File("file", wavBytes, "speech.wav", "audio/wav"), HttpPart.Text("model", sttModel)];
        if (!language.IsBlank()) parts.Add(HttpPart.Text("language", language.Trim()));
        var form = HttpBody.Multipart([.. parts]);
        var answer = await _http.Post("STT", _baseUrl + "/audio/transcriptions", form, TimeLimit, ct).ConfigureAwait(false);
        return ServiceJson.ParseObject(answer.Text)["text"].AsText().TrimmedOr("").Truncate(LongestReply);
    }

    public async Task<string> ChatAsync(string chatModel, string? systemInstructions, IReadOnlyList<ChatTurn>? history, string userText,
        float temperature, int maxTokens, CancellationToken ct)
    {
        var payload = BuildChatPayload(chatModel, systemInstructions, history, userText, temperature, maxTokens, stream: false);
        var answer = await Post("Chat", ChatPath, payload, ct).ConfigureAwait(false);
        return ContentOf(ServiceJson.ParseObject(answer.Text), "message").Truncate(LongestReply).Trim();
    }

    /// <summary>A stream that breaks after some text has come is no failure: that text is the reply.</summary>
    /// <param name="onDelta">Gets each piece as it arrives, on the thread that reads the stream.</param>
    public async Task<string> ChatStreamAsync(string chatModel, string? systemInstructions, IReadOnlyList<ChatTurn>? history,
        string userText, float temperature, int maxTokens, Action<string>? onDelta, CancellationToken ct)
    {
        var payload = BuildChatPayload(chatModel, systemInstructions, history, userText, temperature, maxTokens, stream: true);
        var reply = new StringBuilder(256);
        var isDone = false;
        using var reading = CancellationTokenSource.CreateLinkedTokenSource(ct);
        try { await Post("Chat stream", ChatPath, payload, reading.Token, OnLine).ConfigureAwait(false); }
        catch (Exception) when (isDone && !ct.IsCancellationRequested)
        {
            // All was said; how the connection ends after that does not matter.
        }
        catch (Exception failure) when (reply.Length > 0 && IsBrokenConnection(failure))
        {
            Log.Warning($"{LogPrefix}Chat stream truncated ({failure.GetType().Name}); using partial reply ({reply.Length} chars).");
        }
        return reply.ToString().Trim();

        void OnLine(string line)
        {
            if (isDone) return;
            if (line.StartsWith("data:", StringComparison.OrdinalIgnoreCase)) line = line["data:".Length..].TrimStart();
            isDone = line == "[DONE]" || reply.Length >= LongestReply;
            // Not at once: a stream that ends by itself leaves its connection to the next request.
            if (isDone) reading.CancelAfter(TimeSpan.FromMilliseconds(100));
            if (!line.TrimStart().StartsWith('{') || ServiceJson.TryParse(line) is not { } chunk) return;
            var delta = ContentOf(chunk, "delta");
            var piece = (delta != "" ? delta : ContentOf(chunk, "message")).Truncate(LongestReply - reply.Length, "");
            if (piece == "") return;
            reply.Append(piece);
            onDelta?.Invoke(piece);
        }
    }

    /// <summary>The answer as it came; <see cref="DecodeSpeechAudio"/> finds out what it is.</summary>
    public async Task<byte[]> SynthesizeSpeechAsync(
        string ttsModel, string text, string voice, string responseFormat, string? instructions, float speed, CancellationToken ct)
    {
        var payload = new JsonObject
        {
            ["model"] = ttsModel,
            ["input"] = text,
            ["voice"] = voice,
            ["response_format"] = responseFormat,
            ["speed"] = Math.Clamp(speed, 0.25f, 4),
        };
        if (!instructions.IsBlank()) payload["instructions"] = instructions.Trim();
        return (await Post("TTS", "/audio/speech", payload, ct).ConfigureAwait(false)).Bytes;
    }

    public static JsonObject BuildChatPayload(string chatModel, string? systemInstructions, IReadOnlyList<ChatTurn>? history,
        string userText, float temperature, int maxTokens, bool stream)
    {
        var messages = new JsonArray(Message("system", systemInstructions));
        foreach (var turn in history ?? []) messages.Add(Message(turn.Role, turn.Content));
        messages.Add(Message("user", userText));
        return new JsonObject
        {
            ["model"] = chatModel,
            ["messages"] = messages,
            ["temperature"] = Math.Clamp(temperature, 0, 2),
            ["max_tokens"] = Math.Clamp(maxTokens, 16, 2048),
            ["stream"] = stream,
        };

        static JsonNode Message(string role, string? content) => new JsonObject { ["role"] = role, ["content"] = content };
    }

    /// <summary>One channel of 16 bits.</summary>
    public static byte[] BuildWav(ReadOnlySpan<float> samples, int sampleRate) => WavFile.Write(samples, 1, sampleRate);

    /// <summary>For text from this gateway that is to be shown or logged.</summary>
    public string Quote(string text) => ServiceAccess.Quote(text, _apiKey);

    public void Dispose() => _http.Dispose();

    private Task<HttpAnswer> Post(string operation, string path, JsonObject payload, CancellationToken ct, Action<string>? onLine = null) =>
        _http.Post(operation, _baseUrl + path, HttpBody.Json(ServiceJson.Write(payload)), TimeLimit, ct, onLine);

    private static string ContentOf(JsonNode completion, string member) =>
        (completion.At("choices") as JsonArray)?.FirstOrDefault().At(member).At("content").AsText() ?? "";

    private static bool IsBrokenConnection(Exception failure) =>
        failure is IOException or HttpRequestException or TimeoutException
        || failure is not OperationCanceledException && failure.InnerException is IOException or SocketException;
}
