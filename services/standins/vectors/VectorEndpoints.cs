/*
 * Keeps texts in a dictionary under collection and id, and finds them by counting words in common
 * with the query. Map fills in the topics from Answers before the routes exist; Upsert adds or
 * replaces entries, and Query ranks those of one collection.
 */
using System.Collections.Concurrent;
using System.Text.Json.Nodes;

namespace Kovra.StandIns;

/// <summary>A vector database without vectors: it keeps texts in memory, and scores them by the words they share with a query.</summary>
public sealed class VectorEndpoints
{
    /// <summary>Holds the answers about Kovra from the start, so that a real language model can look them up too.</summary>
    private const string UsualCollection = "kovra-npc";

    private static readonly string[] Fillers = "a an and are can do does how i in is it me my of on the to what where who you your".Split();

    private readonly ConcurrentDictionary<(string Collection, string Id), (string Text, JsonNode? Metadata)> _texts = [];

    public void Map(IEndpointRouteBuilder root)
    {
        foreach (var (number, topic) in Answers.Topics.Index()) _texts[(UsualCollection, $"topic-{number}")] = (topic.English, null);
        root.MapPost("/v1/query", Query);
        root.MapPost("/v1/upsert", Upsert);
    }

    private Task Query(HttpContext context)
    {
        var body = Wire.Body(context);
        // Except also removes duplicates, so a repeated word counts once. A query of nothing but
        // fillers leaves an empty list and finds nothing.
        var wanted = Words.Of(body.Required("text")).Except(Fillers).ToList();
        // Without a filter the object is empty, and All holds for every entry.
        var filter = body["filter"] as JsonObject ?? [];
        var count = body["topK"] is JsonValue value && value.TryGetValue(out int topK) ? topK : 4;
        // The score is the share of wanted words found: 3 of 4 give 0.75. Entries without a shared
        // word are gone by then, so the divisor is never zero. Equal counts are ordered by id,
        // which keeps the answer the same from call to call.
        var hits =
            from entry in _texts
            where entry.Key.Collection == body.Text("collection")
            where filter.All(member => JsonNode.DeepEquals(member.Value, entry.Value.Metadata.At(member.Key)))
            let shared = wanted.Intersect(Words.Of(entry.Value.Text)).Count()
            where shared > 0
            orderby shared descending, entry.Key.Id
            select new { id = entry.Key.Id, text = entry.Value.Text, score = (double)shared / wanted.Count, entry.Value.Metadata };
        return context.Response.WriteAsJsonAsync(new { results = hits.Take(count) });
    }

    private Task Upsert(HttpContext context)
    {
        var body = Wire.Body(context);
        var id = body.Required("id");
        // An entry with the same collection and id is replaced, its metadata included, even when
        // the new one brings none.
        _texts[(body.Text("collection"), id)] = (body.Required("text"), body["metadata"]);
        return context.Response.WriteAsJsonAsync(new { id });
    }
}
