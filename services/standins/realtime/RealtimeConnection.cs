/*
 * Holds one realtime session: Accept upgrades the request, Run reads one event after another, and
 * Handle passes each to its method. Sound gathers in _input until silence or a commit ends the
 * turn. Commit then puts a running transcription into _asked, and Respond starts a RealtimeReply
 * that waits for those asked so far. The fields are changed by the reading loop alone, while
 * transcriptions and the reply run beside it and send over the same EventSocket.
 */
using System.Net.WebSockets;
using System.Text.Json;
using System.Text.Json.Nodes;

namespace Kovra.StandIns;

/// <summary>One client's conversation with the realtime speech service.</summary>
public sealed class RealtimeConnection(HttpContext context, EventSocket socket, Control control, Recogniser recogniser, Synthesiser voices)
{
    /// <summary>
    /// All in seconds. While nobody speaks, only the last 0.3 s of sound are kept, so that the
    /// start of the first word is not lost when a voice is noticed.
    /// </summary>
    private const double ShortestTurn = 0.1, SilenceThatEndsTurn = 0.7, PaddingBeforeSpeech = 0.3, LongestTurn = 60;
    private const int BytesPerSecond = 2 * Audio.SpeechRate;

    private readonly List<byte> _input = [];
    /// <summary>
    /// Everything the user has said or typed, in order. Tasks stand here instead of texts, so that
    /// a reply can be requested while a transcription still runs.
    /// </summary>
    private readonly List<Task<string>> _asked = [];
    private JsonNode? _transcription;
    private string _instructions = "", _voice = "";
    private bool _detectsTurns = true;
    private bool _isUserSpeaking;
    private double _silentSeconds;
    private RealtimeReply? _reply;

    /// <summary>
    /// Changes only when something is added to _asked, so the events of one spoken turn name the
    /// same item if nothing is added in between. The first is "item_0".
    /// </summary>
    private string NextItem => $"item_{_asked.Count}";

    public static async Task Accept(HttpContext context, Control control, Recogniser recogniser, Synthesiser voices)
    {
        // Key and kind of request are checked before the upgrade, while a refusal can still be an
        // ordinary HTTP answer.
        Wire.RequireKey(context);
        if (!context.WebSockets.IsWebSocketRequest) throw new Refusal(400, "This is a WebSocket.");
        // Null when the client does not offer "realtime"; the handshake then names no protocol.
        var protocol = context.WebSockets.WebSocketRequestedProtocols.FirstOrDefault(name => name == "realtime");
        using var socket = await context.WebSockets.AcceptWebSocketAsync(protocol);
        try { await new RealtimeConnection(context, new EventSocket(socket, control), control, recogniser, voices).Run(); }
        catch (Exception failure) when (failure is WebSocketException or JsonException or FormatException)
        {
            // A client that vanishes or talks nonsense loses its connection, and that is all.
            context.Abort();
        }
    }

    private async Task Run()
    {
        await SendSession("session.created");
        for (var number = 0; await socket.Receive(context.RequestAborted) is { } message; number++)
        {
            // The event is still handled after this close, but InTurn drops what would be sent for
            // it. The loop runs on until the client closes too.
            if (number == Trouble.Of(context).CloseAfter) await socket.Close();
            await Trouble.Of(context).BeforePiece(number, context, context.RequestAborted);
            await Handle(message);
        }
        // Cancel waits for the reply's task, which must not outlast the socket that Accept
        // disposes of.
        if (_reply != null) await _reply.Cancel();
    }

    private Task Handle(JsonNode message) => message.Text("type") switch
    {
        "session.update" => Update(message.At("session")),
        "input_audio_buffer.append" => Append(Convert.FromBase64String(message.Text("audio"))),
        "input_audio_buffer.commit" => Commit(),
        "input_audio_buffer.clear" => Clear(),
        "conversation.item.create" => AddText(message.At("item").Content()),
        "response.create" => Respond(),
        "response.cancel" when _reply is { IsActive: true } => _reply.Cancel(),
        "response.cancel" => socket.SendError("response_cancel_not_active", "There is no reply to cancel."),
        var other => socket.SendError("invalid_value", $"The event \"{other}\" is not known here."),
    };

    /// <summary>What an update does not name stays as it is.</summary>
    private Task Update(JsonNode? session)
    {
        if (session.At("instructions") != null) _instructions = session.Text("instructions");
        if (session.At("audio", "output", "voice") != null) _voice = session.Text("audio", "output", "voice");
        if (session.At("audio", "input") is JsonObject input)
        {
            // TryGetPropertyValue tells a missing member from an explicit null: null switches the
            // detection of turns off, a missing one changes nothing. The transcription below
            // follows the same rule.
            if (input.TryGetPropertyValue("turn_detection", out var detection)) _detectsTurns = detection != null;
            if (input.TryGetPropertyValue("transcription", out var transcription)) _transcription = transcription;
        }
        return SendSession("session.updated");
    }

    private Task SendSession(string type) => socket.Send(type,
        new { session = new { type = "realtime", model = $"{context.Request.Query["model"]}", instructions = _instructions } });

    private async Task Append(byte[] pcm)
    {
        recogniser.Prepare();
        _input.AddRange(pcm);
        KeepLast(LongestTurn);
        // Only the newest piece is judged, not all that has gathered.
        if (_detectsTurns) await DetectTurn(Audio.FromPcm(pcm, Audio.SpeechRate));
    }

    private async Task DetectTurn(Audio heard)
    {
        var hasVoice = heard.HasVoice;
        // Silence is measured by the length of the pieces, not by a clock. With pieces of 0.2 s
        // the turn ends at the fourth silent one, at 0.8 s; a voice in between starts the count
        // again.
        _silentSeconds = hasVoice ? 0 : _silentSeconds + heard.Seconds;
        if (hasVoice && !_isUserSpeaking)
        {
            _isUserSpeaking = true;
            await socket.Send("input_audio_buffer.speech_started", new { item_id = NextItem, audio_start_ms = 0 });
            // The user is interrupting. The old reply has sent its last event before the next
            // piece of sound is handled.
            if (_reply != null) await _reply.Cancel();
        }
        else if (!_isUserSpeaking) KeepLast(PaddingBeforeSpeech);
        else if (_silentSeconds >= SilenceThatEndsTurn)
        {
            _isUserSpeaking = false;
            // Computed as a long, because a full minute is 2,880,000 bytes, and a thousand times
            // that does not fit an int. 72,000 bytes give 1500 ms.
            var length = 1000L * _input.Count / BytesPerSecond;
            await socket.Send("input_audio_buffer.speech_stopped", new { item_id = NextItem, audio_end_ms = length });
            // Has to come before Respond, which waits only for what is in _asked by then.
            await Commit();
            await Respond();
        }
    }

    /// <summary>
    /// Drops the oldest bytes, and nothing if there are fewer. 0.3 s are 14,400 bytes; an even
    /// number keeps the two bytes of a sample together.
    /// </summary>
    private void KeepLast(double seconds) => _input.RemoveRange(0, Math.Max(0, _input.Count - (int)(seconds * BytesPerSecond)));

    private async Task Commit()
    {
        var audio = Audio.FromPcm([.. _input], Audio.SpeechRate);
        // Less than 4,800 bytes. They stay in the buffer, and more sound can still complete them.
        if (audio.Seconds < ShortestTurn)
        {
            await socket.SendError("input_audio_buffer_commit_empty", "There is too little audio to commit.");
            return;
        }
        _input.Clear();
        // Taken before the Add below, which moves NextItem on.
        var item = NextItem;
        await socket.Send("input_audio_buffer.committed", new { item_id = item });
        // Runs beside the loop, so that events are still read while the recogniser works.
        _asked.Add(Task.Run(() => Transcribe(audio, item)));
    }

    private async Task<string> Transcribe(Audio audio, string item)
    {
        var transcript = await recogniser.Hear(audio, _transcription.Text("language"));
        if (_transcription != null)
            await socket.Send("conversation.item.input_audio_transcription.completed",
                new { item_id = item, content_index = 0, transcript });
        // The reply needs the transcript even when the client has not asked for transcription
        // events.
        return transcript;
    }

    private Task Clear()
    {
        _input.Clear();
        return socket.Send("input_audio_buffer.cleared");
    }

    private Task AddText(string text)
    {
        // Typed text needs no recogniser, so it joins the spoken turns as a finished task.
        _asked.Add(Task.FromResult(text));
        return Task.CompletedTask;
    }

    private Task Respond()
    {
        if (_reply is { IsActive: true }) return socket.SendError("conversation_already_has_active_response", "A reply is under way.");
        // WhenAll copies the list now, so what is added later belongs to a later reply, and the
        // reply's task never reads the list while it grows.
        var asked = Task.WhenAll(_asked);
        _reply = new RealtimeReply(context, socket, voices, control.TakeTrouble("/reply"));
        // The voice is fixed here, but the instructions are read once the transcripts are there,
        // so an update until then still counts.
        _reply.Begin(async () => Answers.To(await asked, _instructions), _voice);
        return Task.CompletedTask;
    }
}
