/*
 * Holds one realtime voice conversation over a WebSocket. ConnectAsync opens the socket, starts
 * the receive loop on a pool thread and sends the configuration; the session counts as ready only
 * when the service answers with "session.updated". The loop passes each message to
 * HandleServerMessage, which updates the transcripts and the reply audio at once but queues its
 * events, so the owner must call PumpMainThread regularly to get them. The _ws field decides which
 * socket is current: a loop whose socket is no longer in it ends without a word.
 */
using System.Buffers.Text;
using System.Collections.Concurrent;
using System.Text.Json.Nodes;
using Kovra.Engine;

namespace Kovra.Npc.Realtime;

/// <summary>
/// One conversation with a speech-to-speech service over a WebSocket. What the service says is handled on a worker thread;
/// the events of this class are raised by <see cref="PumpMainThread"/> alone. While it is not connected, sends are dropped.
/// </summary>
public sealed class OpenAIRealtimeSession : IDisposable
{
    public const int SampleRate = TalkingCharacter.SpeechRate;
    public const string LogPrefix = "[RealtimeNPC] ";

    private const string UsualModel = "gpt-realtime-2.1-mini", Ready = "Ready — speak into the mic";
    /// <summary>
    /// Looked for in the raw text of an error message, so that a cancel with no reply running is
    /// not reported as a failure.
    /// </summary>
    private const string NothingToCancel = "response_cancel_not_active";
    private const int LongestTranscript = 20_000;
    private const StringComparison AnyCase = StringComparison.OrdinalIgnoreCase;
    private static readonly TimeSpan CloseWait = TimeSpan.FromMilliseconds(500);

    /// <summary>
    /// Filled from the receive loop and from callers, emptied by PumpMainThread in the same order,
    /// so Failed is seen before the Disconnected that follows it.
    /// </summary>
    private readonly ConcurrentQueue<Action> _mainThreadActions = new();
    private readonly ReplyAudio _reply = new();
    /// <summary>
    /// Replaced by null on a disconnect and by a new socket on a connect. The receive loop compares
    /// its own socket with this one to learn whether it still speaks for the session.
    /// </summary>
    private volatile WebSocketClient? _ws;
    private volatile bool _sessionReady;
    /// <summary>
    /// Goes out with each request for a reply, not only with the configuration.
    /// </summary>
    private string _agentInstructions = "";
    private string _apiKey = "";

    public event Action? Connected, Disconnected, SpeechStarted, SpeechStopped;
    public event Action<string>? StatusChanged, UserTranscriptCompleted, AssistantTranscriptCompleted;

    /// <summary>A gathered reply, which is in the ring already.</summary>
    public event Action<float[]>? ReplyAudioReady;

    /// <summary>An error, or the end of the connection, came in the place of a reply or of the session's confirmation.</summary>
    public event Action? Failed;

    /// <summary>Scheme and host.</summary>
    public string ServiceBaseUrl { get; init; } = ServiceAccess.UsualRealtimeAddress;

    /// <summary>A service that says nothing for so long although a reply or the confirmation of the session is due has failed.</summary>
    public TimeSpan ReplyPatience { get; init; } = TimeSpan.FromMinutes(1);

    public bool BufferFullReplies { get => _reply.BufferFullReplies; set => _reply.BufferFullReplies = value; }
    public bool IsConnected => _ws is { IsOpen: true };
    public bool IsSessionReady => _sessionReady && IsConnected;
    public bool IsReplyPending => _reply.IsPending;
    public int PlaybackQueuedSamples => _reply.Ring.Count;
    /// <summary>
    /// Set at once on whichever thread reports it, while StatusChanged waits for the pump; so it
    /// can be ahead of what subscribers were told.
    /// </summary>
    public string Status { get; private set; } = "Idle";
    /// <summary>
    /// Stays after a recovery, until another error replaces it.
    /// </summary>
    public string LastError { get; private set; } = "";
    public string LastUserTranscript { get; private set; } = "";

    /// <summary>Grows while the reply arrives.</summary>
    public string LastAssistantTranscript { get; private set; } = "";

    /// <summary>
    /// "gpt-4o-realtime-preview" becomes "gpt-realtime-2.1-mini" with a warning, while
    /// "gpt-realtime-2.1" passes unchanged.
    /// </summary>
    public static string NormalizeGaModel(string? model)
    {
        model = model.TrimmedOr(UsualModel);
        if (!model.StartsWith("gpt-4o-realtime", AnyCase) && !model.Contains("realtime-preview", AnyCase)) return model;
        Log.Warning($"{LogPrefix}Replacing retired model '{model}' with '{UsualModel}'.");
        return UsualModel;
    }

    /// <summary>Ends when the configuration is sent; the service confirms it a little later.</summary>
    public async Task ConnectAsync(string? apiKey, string? model, string voice, string? instructions, bool useLegacySessionShape,
        bool manualTurnDetection, string? inputLanguage, string? transcriptionModel)
    {
        // Checked before anything is touched: a key that is refused leaves a running connection as
        // it was.
        if (!ServiceAccess.IsKey(apiKey) || apiKey.TrimmedOr("") is not { Length: >= 20 } key)
            throw new InvalidOperationException($"Paste a real OpenAI API key ({ServiceAccess.KeyPrefix}...) "
                + "on RealtimeNpcTalker → Open Ai Api Key. GapGPT keys are not supported for Realtime.");
        model = NormalizeGaModel(model);
        if (useLegacySessionShape) Log.Warning($"{LogPrefix}Legacy session shape ignored — GA only.");
        // The old socket leaves _ws here, so its loop cannot report its end as the end of the new
        // connection.
        if (_ws != null) await DisconnectAsync().ConfigureAwait(false);

        _apiKey = key;
        // Stored before it is open, so that a DisconnectAsync during the handshake finds it and
        // closes it.
        var socket = _ws = new WebSocketClient { Headers = { ["Authorization"] = $"Bearer {key}" } };
        var address = $"{ServiceBaseUrl.TrimEnd('/')}/v1/realtime?model={Uri.EscapeDataString(model)}";
        SetStatus($"Connecting to {model}...");
        Log.Info($"{LogPrefix}WS connect (GA, no beta header): {address}");
        // A failure here reaches the caller alone: the receive loop does not run yet, so neither
        // Failed nor Disconnected is queued.
        await socket.ConnectAsync(address).ConfigureAwait(false);
        SetStatus("Connected — configuring session...");
        EnqueueMain(() => Connected?.Invoke());
        // The loop's awaits have no ConfigureAwait(false); Task.Run keeps them off the caller's
        // synchronization context. It gets its own socket, because _ws may change under it.
        _ = Task.Run(() => ReceiveLoopAsync(socket));

        _agentInstructions = instructions ?? "";
        var language = inputLanguage.TrimmedOr("fa");
        var transcriber = transcriptionModel.TrimmedOr("");
        Log.Info($"{LogPrefix}session.update model={model} lang={language} "
            + $"asr={transcriber.TrimmedOr("off")} manualTurn={manualTurnDetection}");
        var configuration = ClientEvents.Configure(model, voice, _agentInstructions, manualTurnDetection, language, transcriber);
        await socket.SendAsync(configuration).ConfigureAwait(false);
    }

    /// <summary>Takes half a second at most, and never fails.</summary>
    public async Task DisconnectAsync()
    {
        _sessionReady = false;
        // The exchange lets only one of two simultaneous calls close the socket. From here on the
        // receive loop keeps quiet, and Disconnected is queued below instead, even if nothing was
        // connected.
        if (Interlocked.Exchange(ref _ws, null) is { } socket) await socket.CloseAsync("bye", CloseWait).ConfigureAwait(false);
        _reply.BrokeOff();
        _reply.Cancel();
        SetStatus("Disconnected");
        EnqueueMain(() => Disconnected?.Invoke());
    }

    /// <summary>
    /// Blocks until the close is done. The waits in DisconnectAsync do not return to the caller's
    /// context, so blocking the main thread here does not lock it up.
    /// </summary>
    public void Dispose() => DisconnectAsync().GetAwaiter().GetResult();

    /// <summary>Once a frame.</summary>
    public void PumpMainThread()
    {
        // Runs until the queue is empty, including what handlers add meanwhile. A handler that
        // throws is logged and the next action still runs, but later subscribers of that same
        // event are skipped.
        while (_mainThreadActions.TryDequeue(out var action))
        {
            try { action(); }
            catch (Exception failure) { Log.Error(LogPrefix + failure); }
        }
    }

    /// <summary>One channel of PCM16 at <see cref="SampleRate"/>.</summary>
    public Task SendPcm16Base64Async(string? base64Audio) =>
        string.IsNullOrEmpty(base64Audio) ? Task.CompletedTask : SendJsonAsync(ClientEvents.Append(base64Audio));

    public Task ClearInputBufferAsync() => SendJsonAsync(ClientEvents.Clear);

    public Task CommitInputAndRespondAsync()
    {
        // Without this the status would say "thinking" although both sends are dropped.
        if (!IsConnected) return Task.CompletedTask;
        // First, or it could come after the service's answer, and hide an error.
        SetStatus("NPC thinking...");
        // The commit is handed over first, since the reply is to answer the audio it closes.
        return Task.WhenAll(SendJsonAsync(ClientEvents.Commit), SendResponseCreateAsync());
    }

    public Task SendTextAsync(string? text) =>
        text.IsBlank() ? Task.CompletedTask : Task.WhenAll(SendJsonAsync(ClientEvents.UserText(text)), SendResponseCreateAsync());

    public Task SendResponseCreateAsync()
    {
        // Noted before the request is sent, so the answer cannot overtake it; and only while
        // connected, because a dropped request gets no answer that would end the wait.
        if (IsConnected) _reply.Requested();
        return SendJsonAsync(ClientEvents.Respond(_agentInstructions));
    }

    public Task CancelResponseAsync()
    {
        // Silences the local sound first, without waiting for the service to obey.
        ClearPlayback();
        return SendJsonAsync(ClientEvents.Cancel);
    }

    public Task UpdateInstructionsAsync(string? instructions)
    {
        if (instructions.IsBlank() || !IsConnected) return Task.CompletedTask;
        // Kept as well as sent, or the next request for a reply would carry the old text.
        _agentInstructions = instructions;
        return SendJsonAsync(ClientEvents.Instruct(instructions));
    }

    /// <summary>For the audio thread.</summary>
    public int ReadPlaybackResampled(Span<float> interleaved, int channels, int outputSampleRate) =>
        _reply.Ring.ReadResampled(interleaved, channels, outputSampleRate);

    /// <summary>Nothing more of the current reply is heard.</summary>
    public void ClearPlayback() => _reply.Cancel();

    /// <summary>
    /// Also true from the start of a connection until "session.updated", so a service that never
    /// confirms counts as failed.
    /// </summary>
    private bool IsAnswerDue => IsReplyPending || !_sessionReady;

    private Task SendJsonAsync(string json) => _ws?.SendAsync(json) ?? Task.CompletedTask;

    private async Task ReceiveLoopAsync(WebSocketClient socket)
    {
        try
        {
            // After a disconnect it reads on, only to see the peer's close frame.
            while (await ReceiveAsync(socket) is { } message)
                if (socket == _ws) HandleServerMessage(message);
            if (socket != _ws) return;
            SetStatus("Server closed connection");
        }
        catch (Exception failure)
        {
            if (socket != _ws) return;
            // Left open, it would look connected and never answer.
            socket.Dispose();
            Log.Error($"{LogPrefix}Receive loop error: {failure}");
            LastError = failure.Message;
            SetStatus($"Receive error: {failure.Message}");
        }
        // Services end a session in which nothing was said for a while. Nobody misses an answer then.
        if (IsAnswerDue) EnqueueMain(() => Failed?.Invoke());
        // Only after the check above: cleared earlier, it would make IsAnswerDue true for every
        // ending, and an idle close would raise Failed.
        _sessionReady = false;
        _reply.BrokeOff();
        EnqueueMain(() => Disconnected?.Invoke());
        await socket.CloseAsync("bye", CloseWait);
    }

    private async Task<string?> ReceiveAsync(WebSocketClient socket)
    {
        // One receive is started and waited for in slices of ReplyPatience; a timeout ends the
        // wait, not the receive, so no message is lost.
        for (var message = socket.ReceiveAsync(); ;)
        {
            // Taken at the start of a slice, so a question asked midway gets a whole further
            // slice. With one minute, a question asked at 50 s is spared at 60 s and fails at 120
            // s, after 70 s of silence. The timeout then leaves through the filter below and ends
            // the receive loop. A receive that itself failed with a TimeoutException gets out too,
            // as waiting for it again would throw at once.
            var isAnswerDue = IsAnswerDue;
            try { return await message.WaitAsync(ReplyPatience); }
            catch (TimeoutException) when (!isAnswerDue && !message.IsCompleted)
            {
                // Between questions a service may be silent for hours.
            }
        }
    }

    private void HandleServerMessage(string text)
    {
        if (ServiceJson.TryParse(text) is not JsonObject message)
        {
            Log.Warning($"{LogPrefix}Non-JSON frame: {ServiceAccess.Quote(text, _apiKey)}");
            return;
        }
        // A missing field becomes empty text, which the guards below rely on. Types without a
        // case, and cases whose guard fails, are passed over.
        var delta = message["delta"].AsString() ?? "";
        var transcript = (message["transcript"].AsString() ?? "").Truncate(LongestTranscript);
        switch (message["type"].AsString())
        {
            case "session.created":
                SetStatus("Session created");
                break;
            case "session.updated":
                _sessionReady = true;
                SetStatus(Ready);
                break;
            case "input_audio_buffer.speech_started":
                // Cuts the character off on this thread already, without waiting for the next
                // pump.
                ClearPlayback();
                EnqueueMain(() => SpeechStarted?.Invoke());
                break;
            case "input_audio_buffer.speech_stopped":
                EnqueueMain(() => SpeechStopped?.Invoke());
                break;
            case "response.created":
                // The deltas that follow are appended, so the previous reply must go first.
                LastAssistantTranscript = "";
                _reply.Began();
                SetStatus("NPC preparing speech…");
                break;
            case "response.output_audio.delta" or "response.audio.delta" when Base64.IsValid(delta):
                // The guard matters: an exception from malformed Base64 would end the receive
                // loop, and the connection with it. Such a piece is dropped instead.
                _reply.Add(Convert.FromBase64String(delta));
                break;
            case "response.output_audio_transcript.delta" or "response.audio_transcript.delta":
                LastAssistantTranscript = (LastAssistantTranscript + delta).Truncate(LongestTranscript);
                break;
            case "response.output_audio_transcript.done" or "response.audio_transcript.done" when transcript != "":
                // The full text replaces what the deltas added up to.
                LastAssistantTranscript = transcript;
                EnqueueMain(() => AssistantTranscriptCompleted?.Invoke(transcript));
                break;
            case "conversation.item.input_audio_transcription.completed" when transcript != "":
                LastUserTranscript = transcript;
                EnqueueMain(() => UserTranscriptCompleted?.Invoke(transcript));
                break;
            case "response.done":
                EndReply(message["response"]);
                break;
            // Every press of the key cancels, whether a reply runs or not.
            case "error" when !text.Contains(NothingToCancel, AnyCase):
                // IsAnswerDue is read before Refused touches the reply state it rests on.
                ReportError(message["error"], text, IsAnswerDue);
                _reply.Refused();
                break;
        }
    }

    private void EndReply(JsonNode? response)
    {
        // Queued only when Ended hands over a gathered reply; otherwise there is nothing to
        // announce.
        if (_reply.Ended() is { } whole) EnqueueMain(() => ReplyAudioReady?.Invoke(whole));
        // A quota that is used up, for one, is told in no other way.
        if (response.At("status").AsString() == "failed") ReportError(response.At("status_details").At("error"), "The reply failed.", true);
        else SetStatus(Ready);
    }

    private void ReportError(JsonNode? error, string whenUntold, bool isInsteadOfAnswer)
    {
        // Takes the error's message, else the error itself if it is plain text, else whenUntold,
        // which for an "error" event is the whole frame.
        var message = ServiceAccess.Quote((error.At("message") ?? error).AsText() ?? whenUntold, _apiKey);
        var code = error.At("code").AsText() ?? "";
        Log.Error(LogPrefix + message + (code == "" ? "" : $" ({code})"));
        LastError = message;
        SetStatus($"Error: {message}");
        if (isInsteadOfAnswer) EnqueueMain(() => Failed?.Invoke());
    }

    private void SetStatus(string status)
    {
        Status = status;
        // Captures its own text, so subscribers get each status in turn even if Status has moved
        // on.
        EnqueueMain(() => StatusChanged?.Invoke(status));
    }

    private void EnqueueMain(Action action) => _mainThreadActions.Enqueue(action);
}
