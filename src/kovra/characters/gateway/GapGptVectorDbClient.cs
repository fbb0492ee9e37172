/*
 * Posts JSON to a vector store over HTTP and turns its answers into hits that a chat prompt can
 * carry. A query goes out through Post and its answer text passes through ParseHits; the caller
 * can then hand the hits to FormatContextBlock. An upsert sends one text and reads nothing from
 * the answer. Blank text ends either call before a request is made. The instance owns its
 * ServiceClient, so it has to be disposed.
 */
using System.Globalization;
using System.Text;
using System.Text.Json.Nodes;
using Kovra.Engine;

namespace Kovra.Npc.GapGpt;

/// <summary>A character's memory beyond its chat history: finds the stored texts nearest to a question, and stores more.</summary>
public sealed class GapGptVectorDbClient : IDisposable
{
    private const string Heading = "دانش بازیابی‌شده از vector database (فقط اگر مرتبط است استفاده کن؛ اختراع نکن):";
    /// <summary>
    /// A floor for maxChars, with the heading counted in. A caller that asks for 50 still gets up
    /// to 200 characters.
    /// </summary>
    private const int SmallestBlock = 200;

    private readonly ServiceClient _http;
    private readonly string _baseUrl;
    private readonly TimeSpan _timeLimit;

    public readonly record struct VectorHit(string Id, string Text, float Score, string MetadataJson);

    public GapGptVectorDbClient(string? baseUrl, string? apiKey, float timeoutSeconds)
    {
        if (baseUrl.IsBlank()) throw new ArgumentException("Vector DB base URL is required.", nameof(baseUrl));
        // JoinUrl puts the slash in itself, so one left here would be doubled.
        _baseUrl = baseUrl.TrimEnd('/');
        _timeLimit = TimeSpan.FromSeconds(Math.Clamp(timeoutSeconds, 3, 120));
        _http = new ServiceClient(apiKey.IsBlank() ? null : apiKey.Trim(), "application/json");
    }

    /// <summary>In the order of the service.</summary>
    public async Task<IReadOnlyList<VectorHit>> QueryAsync(
        string? queryPath, string? collection, string? text, int topK, string? filterJson, CancellationToken ct)
    {
        if (text.IsBlank()) return [];
        var body = new JsonObject { ["collection"] = collection ?? "", ["text"] = text, ["topK"] = Math.Clamp(topK, 1, 50) };
        // A filter that does not parse is sent as a plain JSON string, not dropped.
        if (!filterJson.IsBlank()) body["filter"] = ServiceJson.TryParse(filterJson) ?? filterJson;
        return ParseHits((await Post("Vector query", queryPath, body, ct).ConfigureAwait(false)).Text);
    }

    public Task UpsertAsync(string? upsertPath, string? collection, string? id, string? text, string? metadataJson, CancellationToken ct)
    {
        if (text.IsBlank()) return Task.CompletedTask;
        // The new id is not given back to the caller. The same text stored twice without an id
        // goes out under two ids.
        if (id.IsBlank()) id = $"{Guid.NewGuid():N}";
        var body = new JsonObject { ["collection"] = collection ?? "", ["id"] = id, ["text"] = text };
        if (!metadataJson.IsBlank()) body["metadata"] = ServiceJson.TryParse(metadataJson) ?? metadataJson;
        return Post("Vector upsert", upsertPath, body, ct);
    }

    /// <summary>Understands the answers of several kinds of service. Anything else has no hits.</summary>
    public static IReadOnlyList<VectorHit> ParseHits(string? raw)
    {
        var root = ServiceJson.TryParse(raw ?? "");
        // The first of these that is an array wins, even when it is empty: an empty "results"
        // hides a filled "matches". The root comes last, for an answer that is a bare array.
        JsonNode?[] places = [root.At("results"), root.At("matches"), root.At("data"), root];
        var hits = new List<VectorHit>();
        foreach (var hit in places.OfType<JsonArray>().FirstOrDefault() ?? [])
        {
            var text = (hit.At("text") ?? hit.At("content") ?? hit.At("page_content") ?? hit.At("payload").At("text")).AsText();
            if (text.IsBlank()) continue;
            var id = (hit.At("id") ?? hit.At("_id")).AsText() ?? "";
            // The outcome of the parse is not checked, because a missing or unreadable score
            // leaves 0 and the hit is still kept. The invariant culture reads "0.83" alike on a
            // machine that writes decimal commas.
            float.TryParse((hit.At("score") ?? hit.At("similarity")).AsText(), CultureInfo.InvariantCulture, out var score);
            var metadata = hit.At("metadata") ?? hit.At("payload");
            hits.Add(new VectorHit(id, text.Trim(), score, metadata == null ? "" : ServiceJson.Write(metadata)));
        }
        return hits;
    }

    /// <summary>For the chat model: a heading, and a line for each hit up to the first that does not fit.</summary>
    public static string FormatContextBlock(IReadOnlyList<VectorHit>? hits, int maxChars)
    {
        if (hits is not { Count: > 0 }) return "";
        var block = new StringBuilder(Heading).Append('\n');
        foreach (var hit in hits.Where(hit => !hit.Text.IsBlank()))
        {
            var line = FormattableString.Invariant($"- ({hit.Score:F2}) {hit.Text.Trim()}\n");
            // The heading and the line break count too. At a limit of 200, a block of 180 refuses
            // a line of 30. When the first line is too long, the heading comes back alone.
            if (block.Length + line.Length > Math.Max(maxChars, SmallestBlock)) break;
            block.Append(line);
        }
        return block.ToString().Trim();
    }

    /// <summary>
    /// Needs a base without a slash at its end. "query" and "/query" then give the same address,
    /// while a path that starts with "http" replaces the base altogether.
    /// </summary>
    public static string JoinUrl(string baseUrl, string? path) => path.TrimmedOr("") switch
    {
        "" => baseUrl,
        var whole when whole.StartsWith("http", StringComparison.OrdinalIgnoreCase) => whole,
        ['/', ..] rooted => baseUrl + rooted,
        var relative => $"{baseUrl}/{relative}",
    };

    public void Dispose() => _http.Dispose();

    /// <summary>
    /// ServiceClient throws unless the answer succeeded, so the callers have no status to check.
    /// </summary>
    private Task<HttpAnswer> Post(string operation, string? path, JsonObject body, CancellationToken ct) =>
        _http.Post(operation, JoinUrl(_baseUrl, path), HttpBody.Json(ServiceJson.Write(body)), _timeLimit, ct);
}
