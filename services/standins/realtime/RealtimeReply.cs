/*
 * Makes one reply in a task that Begin starts: it announces the reply, waits for the text, speaks
 * it sentence by sentence in small deltas, and ends with the outcome. Cancel signals that task and
 * waits for it, so its caller can go on without further events from this reply. IsActive is how
 * the connection sees whether another may begin. An instance serves one reply, and its Trouble can
 * refuse, delay, alter or interrupt it.
 */
namespace Kovra.StandIns;

/// <summary>One spoken reply, from "response.created" to "response.done". It is sent much faster than it is played.</summary>
public sealed class RealtimeReply(HttpContext context, EventSocket socket, Synthesiser synthesiser, Trouble trouble)
{
    /// <summary>A tenth of a second.</summary>
    private const int DeltaBytes = 2 * Audio.SpeechRate / 10;

    /// <summary>Unlike other troubles, this one is found only after the reply has begun.</summary>
    private const int OverQuota = 429;

    private readonly string _id = $"resp_{Guid.NewGuid():N}";
    /// <summary>
    /// Linked to the request, so a lost connection ends the reply just as Cancel does.
    /// </summary>
    private readonly CancellationTokenSource _cancel = CancellationTokenSource.CreateLinkedTokenSource(context.RequestAborted);
    /// <summary>
    /// Already complete, so that Cancel has something to wait for even before Begin.
    /// </summary>
    private Task _sending = Task.CompletedTask;
    /// <summary>
    /// Written by the sending task and read by the connection's loop, hence volatile.
    /// </summary>
    private volatile bool _isOver;
    private byte[] _lastDelta = [];

    public bool IsActive => !_isOver;

    private object Place => new { response_id = _id, item_id = $"item_{_id}", output_index = 0, content_index = 0 };

    public void Begin(Func<Task<string>> think, string voice) => _sending = Task.Run(() => Send(think, voice));

    /// <summary>Comes back when its last event is sent.</summary>
    public async Task Cancel()
    {
        await _cancel.CancelAsync();
        await _sending;
    }

    private async Task Send(Func<Task<string>> think, string voice)
    {
        // Set on the shared socket, so it holds for all events of the connection until another
        // reply sets it anew.
        socket.SplitsCharacters = trouble.SplitCharacters;
        // Such a reply is refused outright: the client gets an error event, and neither
        // "response.created" nor "response.done".
        if (trouble.Status is not (0 or OverQuota))
        {
            _isOver = true;
            await socket.SendError($"status_{trouble.Status}", $"This went wrong on purpose, for the key {Wire.KeyOf(context)}.");
            return;
        }
        var outcome = "completed";
        object? details = null;
        try
        {
            // Takes no token, so a cancelled reply also waits this out and announces itself before
            // it reports its end.
            await Task.Delay(TimeSpan.FromSeconds(trouble.Delay));
            await SendState("response.created", "in_progress");
            if (trouble.Status == OverQuota) throw new Refusal(OverQuota, "The quota is used up.");
            if (trouble.Body != null) await socket.SendText(trouble.Body);
            // A reply set by the trouble means that think is never called. Otherwise a
            // cancellation ends only the waiting; the transcriptions run on.
            await Speak(trouble.Reply ?? await think().WaitAsync(_cancel.Token), voice);
        }
        catch (OperationCanceledException)
        {
            outcome = "cancelled";
            // Imitates sound that was on its way when the cancellation came: the last delta again,
            // or an empty one if none was reached.
            for (var i = 0; i < trouble.LateDeltas; i++) await SendAudio(_lastDelta);
        }
        catch (Exception failure) when (failure is Refusal or InvalidDataException)
        {
            outcome = "failed";
            details = new { type = outcome, error = new { message = failure.Message } };
        }
        // Before the client learns of it, or its next request could find this reply still active.
        _isOver = true;
        await SendState("response.done", outcome, details);
    }

    private async Task Speak(string reply, string voice)
    {
        // Counts deltas across all sentences, so the places a trouble names refer to the whole
        // reply.
        var number = 0;
        foreach (var sentence in Words.Sentences(reply))
        {
            // One sentence at a time, so the first sound leaves before the rest is synthesised.
            var audio = await synthesiser.Speak(sentence, voice);
            await socket.Send("response.output_audio_transcript.delta", Place, new { delta = number == 0 ? sentence : $" {sentence}" });
            // Pieces of 4,800 bytes, the last perhaps shorter: 10,000 bytes become 4,800, 4,800
            // and 400.
            foreach (var delta in audio.Pcm.Chunk(DeltaBytes))
            {
                if (number == trouble.CloseAfter) await socket.Close();
                await trouble.BeforePiece(number++, context, _cancel.Token);
                await SendAudio(_lastDelta = delta);
            }
        }
        await socket.Send("response.output_audio.done", Place);
        await socket.Send("response.output_audio_transcript.done", Place, new { transcript = reply });
    }

    /// <summary>
    /// The serialiser writes a byte array as base64, which is how the event carries its sound.
    /// </summary>
    private Task SendAudio(byte[] pcm) => socket.Send("response.output_audio.delta", Place, new { delta = pcm });

    private Task SendState(string type, string status, object? details = null) => socket.Send(type, new
    {
        response = new { id = _id, @object = "realtime.response", status, status_details = details, output = Array.Empty<object>() },
    });
}
