/*
 * Carries a question through vector lookup, chat and speech. A voice turn is transcribed first and
 * then joins the path of a text turn in CompleteTurnAsync; RunTurnAsync wraps both, cancels the
 * turn before and turns failures into a status. With sentence streaming a reply is spoken first
 * and stored afterwards, without it the other way round. Whether a turn may still report its end
 * depends on _newestTurn, and chat and speech share one client that is made on demand.
 */
using Kovra.Engine;
using static Kovra.Npc.GapGpt.GapGptVoiceClient;

namespace Kovra.Npc.GapGpt;

/// <summary>
/// The turns of one character, from a question to its spoken answer, and what it remembers of them. All steps run on the
/// main loop. A turn whose token is cancelled says, stores and replaces nothing any more.
/// </summary>
internal sealed class Conversation
{
    private const int LongestChunk = 160;

    private readonly GapGptVoiceNpc _npc;
    private readonly List<ChatTurn> _history = [];
    private GapGptVoiceClient? _client;
    private CancellationTokenSource? _newestTurn;

    public Conversation(GapGptVoiceNpc npc)
    {
        _npc = npc;
        // Speech gets the method rather than a client, since DropClient can make way for a new
        // client between two requests.
        Speech = new SpeechOutput(npc, EnsureClient);
        VectorMemory = new VectorMemory(npc);
    }

    public SpeechOutput Speech { get; }
    public VectorMemory VectorMemory { get; }
    public bool IsBusy { get; private set; }
    public int HistoryCount => _history.Count;
    public string LastUser { get; private set; } = "";

    /// <summary>While a reply streams in, it is written by the thread that reads the stream.</summary>
    public string LastNpc { get; private set; } = "";

    /// <summary>
    /// Switching memory off only withholds the history; what was stored before comes back when it
    /// is switched on again.
    /// </summary>
    private List<ChatTurn>? HistoryForChat => _npc.enableConversationMemory ? _history : null;

    public Task RunVoiceTurnAsync(byte[] wav) => RunTurnAsync(async ct =>
    {
        _npc.SetStatus("Transcribing…");
        var text = await EnsureClient().TranscribeAsync(wav, _npc.sttModel, _npc.sttLanguage, ct);
        ct.ThrowIfCancellationRequested();
        if (!text.IsBlank()) return await CompleteTurnAsync(text, ct);
        return new Ending(TalkState.NotHeard, "Heard nothing — try again (speak louder / raise Mic Gain)");
    });

    public Task RunTextTurnAsync(string userText) => RunTurnAsync(ct => CompleteTurnAsync(userText, ct));

    public void InterruptForBargeIn()
    {
        CancelInFlight();
        Speech.Stop();
        _npc.SetStatus("Interrupted — hold to talk");
    }

    public void Forget()
    {
        _history.Clear();
        LastUser = LastNpc = "";
    }

    /// <summary>Ends the turn and all connections. The memory stays.</summary>
    public void Stop()
    {
        CancelInFlight();
        Speech.Stop();
        DropClient();
        VectorMemory.Disconnect();
    }

    private async Task RunTurnAsync(Func<CancellationToken, Task<Ending>> body)
    {
        // The old source is cancelled while _newestTurn still holds it; replacing it then marks
        // the old turn as outdated.
        CancelInFlight();
        var turn = _newestTurn = new CancellationTokenSource();
        IsBusy = true;
        LastNpc = "";
        Speech.BeginReply();
        var ending = new Ending(TalkState.Ready);
        try
        {
            // The result is not needed yet: a missing key or address ends the turn here, before
            // any lookup or request.
            EnsureClient();
            ending = await body(turn.Token);
        }
        catch (Exception) when (turn.IsCancellationRequested)
        {
            // Any exception after the cancelling counts as its consequence, such as one from a
            // client that Stop has disposed of.
            if (turn == _newestTurn && !_npc.Recorder.IsRecording) _npc.SetStatus("Cancelled");
        }
        catch (Exception failure)
        {
            ending = new Ending(TalkState.Failed, $"Error: {failure.Message}");
            Log.Error(LogPrefix + failure);
        }
        // A newer turn owns IsBusy and the status by now.
        if (turn != _newestTurn) return;
        IsBusy = false;
        if (_npc.Recorder.IsRecording) return;
        _npc.Outcome = ending.Outcome;
        _npc.SetStatus(ending.Status ?? _npc.IdleStatus);
    }

    private void CancelInFlight()
    {
        // The source stays in _newestTurn, so a cancelled turn that no other has followed still
        // resets the state at its end. It is not disposed, hence cancelling twice does no harm.
        _newestTurn?.Cancel();
        IsBusy = false;
    }

    private async Task<Ending> CompleteTurnAsync(string userText, CancellationToken ct)
    {
        LastUser = userText;
        _npc.SetStatus(_npc.enableSentenceStreaming ? "Thinking (stream)…" : "Thinking…");
        // What the lookup adds goes into this request only; the history gets the bare userText.
        var message = await VectorMemory.BuildUserMessageWithRagAsync(userText, ct);
        ct.ThrowIfCancellationRequested();
        var reply = await (_npc.enableSentenceStreaming ? CompleteTurnStreamingAsync(message, ct) : ChatAsync(message, ct));
        ct.ThrowIfCancellationRequested();
        if (reply.IsBlank())
        {
            _npc.SetStatus("Empty reply");
            return new Ending(TalkState.Failed);
        }

        // A streamed reply has been spoken by now, so one that was interrupted is not remembered.
        LastNpc = reply;
        StoreTurnInMemory(userText, reply);
        await VectorMemory.UpsertTurnToVectorDbAsync(userText, reply, ct);
        ct.ThrowIfCancellationRequested();
        if (!_npc.enableSentenceStreaming) await Speech.SpeakFullReplyAsync(reply, ct);
        // Trouble counts as failure only if nothing was spoken: when a later chunk fails, the turn
        // still ends as Ready.
        return Speech is { HasSpoken: false, Trouble: { } trouble } ? new Ending(TalkState.Failed, trouble) : new Ending(TalkState.Ready);
    }

    private async Task<string> CompleteTurnStreamingAsync(string message, CancellationToken ct)
    {
        // Null alone leads on to the plain request. A stream that ended well but empty gives "",
        // which is final.
        if (_npc.useChatTokenStream && await ChatAndSpeakLiveAsync(message, ct) is { } spoken) return spoken;
        var reply = await ChatWithRetryAsync(message, ct);
        ct.ThrowIfCancellationRequested();
        LastNpc = reply;
        if (reply.IsBlank()) return "";
        var chunks = ReplyChunks.CoalesceShortSentences(ReplyChunks.SplitReplyIntoSentences(reply), LongestChunk);
        Log.Info($"{LogPrefix}Speaking {chunks.Count} chunk(s) with prefetch");
        await Speech.SpeakSentencesWithPrefetchAsync(chunks, ct);
        return reply;
    }

    /// <summary>Null when the stream failed before any text had come.</summary>
    private async Task<string?> ChatAndSpeakLiveAsync(string message, CancellationToken ct)
    {
        var chunks = new ReplyChunks(_npc.liveFirstChunkChars);
        // Started before the request, so that the first chunk can be spoken while the rest still
        // streams in.
        var speaking = Speech.SpeakLiveQueueAsync(chunks.Queue, ct);
        var hasFailed = false;
        _npc.SetStatus("Streaming…");
        try
        {
            await EnsureClient().ChatStreamAsync(_npc.chatModel, _npc.BuildSystemInstructions(), HistoryForChat, message,
                _npc.chatTemperature, _npc.maxReplyTokens, OnChatDelta, ct);
        }
        catch (Exception failure) when (!ct.IsCancellationRequested)
        {
            hasFailed = true;
            Log.Warning($"{LogPrefix}Chat token stream failed ({failure.GetType().Name}): {failure.Message}");
        }
        // Has to come before the wait, also after a failure: the speaker reads the queue until it
        // is marked complete.
        chunks.Complete();
        await speaking;
        ct.ThrowIfCancellationRequested();
        // Text that came before a failure may already have been spoken, so it is kept as the
        // reply: asking again would say the beginning twice.
        if (!hasFailed || chunks.Text != "") return chunks.Text.Trim();
        DropClient();
        return null;

        void OnChatDelta(string delta)
        {
            // A late delta would otherwise overwrite the LastNpc of the turn that follows.
            if (ct.IsCancellationRequested) return;
            chunks.Add(delta);
            LastNpc = chunks.Text;
        }
    }

    private async Task<string> ChatWithRetryAsync(string message, CancellationToken ct)
    {
        try { return await ChatAsync(message, ct); }
        catch (Exception failure) when (!ct.IsCancellationRequested)
        {
            Log.Warning($"{LogPrefix}Chat failed, recreating client and retrying once: {failure.Message}");
            DropClient();
            // Goes through EnsureClient and so gets a new client. A second failure is not caught
            // here and ends the turn in RunTurnAsync.
            return await ChatAsync(message, ct);
        }
    }

    private Task<string> ChatAsync(string message, CancellationToken ct) => EnsureClient().ChatAsync(
        _npc.chatModel, _npc.BuildSystemInstructions(), HistoryForChat, message, _npc.chatTemperature, _npc.maxReplyTokens, ct);

    private void StoreTurnInMemory(string userText, string reply)
    {
        if (!_npc.enableConversationMemory) return;
        _history.Add(new ChatTurn("user", userText));
        _history.Add(new ChatTurn("assistant", reply));
        // Whole exchanges only.
        var limit = Math.Max(2, _npc.maxHistoryMessages + _npc.maxHistoryMessages % 2);
        // The limit is rounded up to an even number and is at least 2: 5 gives 6, 0 gives 2. With
        // 6 allowed and 8 stored, the oldest two go.
        _history.RemoveRange(0, Math.Max(0, _history.Count - limit));
    }

    private GapGptVoiceClient EnsureClient()
    {
        // Key and address are read only when a client is made, so a change to them waits for the
        // next DropClient.
        if (_client != null) return _client;
        var access = ServiceAccess.ToGateway(_npc.apiBaseUrl, _npc.apiKey);
        if (!ServiceAccess.IsKey(access.Key)) throw new InvalidOperationException("Set GapGPT API key on GapGptVoiceNpc.");
        if (access.Address.IsBlank()) throw new InvalidOperationException("Set KOVRA_GATEWAY, or an https address in the scene.");
        return _client = new GapGptVoiceClient(access.Key, access.Address);
    }

    /// <summary>The next request gets a new one, with new connections.</summary>
    private void DropClient()
    {
        _client?.Dispose();
        _client = null;
    }

    /// <param name="Status">Without one, the invitation to talk.</param>
    private readonly record struct Ending(TalkState Outcome, string? Status = null);
}
