/*
 * Puts matching texts from a vector database in front of a user's message, and stores finished
 * turns there. Both paths take their client from EnsureVectorDb, which keeps one until the access
 * settings change. A failure is logged and the turn goes on, but once the token is cancelled
 * exceptions pass to the caller.
 */
using Kovra.Engine;
using static Kovra.Npc.GapGpt.GapGptVoiceClient;

namespace Kovra.Npc.GapGpt;

/// <summary>Looks things up before a reply, and stores the turn afterwards. A turn goes on without it when it fails.</summary>
internal sealed class VectorMemory(GapGptVoiceNpc npc)
{
    private GapGptVectorDbClient? _client;
    private ServiceAccess _boundTo;

    public int LastHits { get; private set; }

    public async Task<string> BuildUserMessageWithRagAsync(string userText, CancellationToken ct)
    {
        // Reset first, so that a disabled or failed search shows 0 and not the count of the turn
        // before.
        LastHits = 0;
        if (!npc.enableVectorMemory) return userText;
        try
        {
            // Inside the try, so an empty address also ends as a warning and the plain message.
            var client = EnsureVectorDb();
            npc.SetStatus("Vector search…");
            var hits = await client.QueryAsync(
                npc.vectorQueryPath, npc.vectorCollection, userText, npc.vectorTopK, npc.vectorFilterJson, ct);
            LastHits = hits.Count;
            var block = GapGptVectorDbClient.FormatContextBlock(hits, npc.vectorContextMaxChars);
            return block == "" ? userText : $"{block}\n\nپیام کاربر:\n{userText}";
        }
        catch (Exception failure) when (!ct.IsCancellationRequested)
        {
            Log.Warning($"{LogPrefix}Vector query failed: {failure.Message}");
            return userText;
        }
    }

    public async Task UpsertTurnToVectorDbAsync(string userText, string reply, CancellationToken ct)
    {
        if (!npc.enableVectorMemory || !npc.upsertTurnsToVectorDb) return;
        var now = DateTime.UtcNow;
        var text = $"کاربر: {userText}\n{npc.agentName}: {reply}";
        var metadata = ServiceJson.Write(new { agent = npc.agentName, ts = $"{now:O}" });
        // The id is the time in hexadecimal ticks, so turns stored at different ticks get
        // different ids.
        try { await EnsureVectorDb().UpsertAsync(npc.vectorUpsertPath, npc.vectorCollection, $"turn-{now.Ticks:x}", text, metadata, ct); }
        catch (Exception failure) when (!ct.IsCancellationRequested)
        {
            Log.Warning($"{LogPrefix}Vector upsert failed: {failure.Message}");
        }
    }

    /// <summary>
    /// May be called at any time between requests, as the next one makes a new client.
    /// </summary>
    public void Disconnect()
    {
        _client?.Dispose();
        _client = null;
    }

    private GapGptVectorDbClient EnsureVectorDb()
    {
        var access = ServiceAccess.ToVectorDb(
            npc.vectorDbBaseUrl, npc.vectorDbApiKey, npc.apiKey, npc.vectorQueryPath, npc.vectorUpsertPath);
        if (access.Address == "") throw new InvalidOperationException("Vector DB enabled but Base URL is empty.");
        // Settings can change while the character lives, so a client for another address or key is
        // dropped here. The timeout is not among the compared values: a new one counts only when
        // the next client is made.
        if (!access.Equals(_boundTo)) Disconnect();
        _boundTo = access;
        return _client ??= new GapGptVectorDbClient(access.Address, access.Key, npc.vectorTimeoutSeconds);
    }
}
