/*
 * Carries JSON events over one WebSocket and records in Control what the client sends. Receive
 * joins the frames of a message and parses it. Every send, and the close as well, passes through
 * InTurn, which lets one task at a time use the socket and drops what comes after the closing.
 * Receive has no such guard and fills a shared buffer, so it needs a single reader.
 */
using System.Net.WebSockets;
using System.Text;
using System.Text.Json;
using System.Text.Json.Nodes;

namespace Kovra.StandIns;

/// <summary>JSON events over a WebSocket. Several tasks may send.</summary>
public sealed class EventSocket(WebSocket socket, Control control)
{
    /// <summary>
    /// 16 &lt;&lt; 20 is 16,777,216 bytes. The length is compared after each piece, so a message is
    /// given up while it arrives and not only at its end.
    /// </summary>
    private const int LargestEvent = 16 << 20;

    /// <summary>
    /// A WebSocket allows one send at a time. The semaphore does not know its holder: a send from
    /// within another's turn would wait for ever.
    /// </summary>
    private readonly SemaphoreSlim _turn = new(1);
    private readonly byte[] _buffer = new byte[65_536];
    private int _sent;

    /// <summary>Sends an event in two frames that divide its first character of several bytes.</summary>
    public bool SplitsCharacters { get; set; }

    /// <summary>Null once the client has closed the connection.</summary>
    public async Task<JsonNode?> Receive(CancellationToken cancellation)
    {
        using var message = new MemoryStream();
        WebSocketReceiveResult piece;
        do
        {
            piece = await socket.ReceiveAsync(_buffer, cancellation);
            message.Write(_buffer, 0, piece.Count);
            if (message.Length > LargestEvent) throw new WebSocketException("The event is too large.");
        }
        while (!piece.EndOfMessage);

        if (piece.MessageType == WebSocketMessageType.Close)
        {
            control.Record("close", piece.CloseStatusDescription);
            await Close();
            return null;
        }
        // The JSON text "null" parses to a C# null, which the caller would take for a closed
        // connection; an empty object stands in for it.
        var received = JsonNode.Parse(message.ToArray()) ?? new JsonObject();
        var type = received.Text("type");
        // Of sound only the length of its base64 text is recorded, not the text itself.
        control.Record(type, type == "input_audio_buffer.append" ? received.Text("audio").Length : received);
        return received;
    }

    public Task Send(string type, params object[] members)
    {
        var message = new JsonObject { ["type"] = type, ["event_id"] = $"event_{Interlocked.Increment(ref _sent)}" };
        // Spreads the members of all parts over one flat object, a later part winning over an
        // earlier one. The clone is needed because a JsonNode that already has a parent cannot be
        // put under another.
        foreach (var (name, value) in members.SelectMany(part => JsonSerializer.SerializeToNode(part)!.AsObject()))
            message[name] = value?.DeepClone();
        return SendText(Wire.Json(message));
    }

    public Task SendError(string code, string message) =>
        Send("error", new { error = new { type = "invalid_request_error", code, message } });

    public Task SendText(string text) => InTurn(async () =>
    {
        var bytes = Encoding.UTF8.GetBytes(text).AsMemory();
        // Bytes from 0x80 to 0xBF continue a character in UTF-8, so a cut before the first of them
        // divides it. "aé" is 61 C3 A9: the index is 2, and the frames hold 61 C3 and A9. Plain
        // ASCII gives -1 and goes out in one frame.
        var split = SplitsCharacters ? bytes.Span.IndexOfAnyInRange<byte>(0x80, 0xBF) : 0;
        if (split > 0) await socket.SendAsync(bytes[..split], WebSocketMessageType.Text, false, default);
        await socket.SendAsync(bytes[Math.Max(split, 0)..], WebSocketMessageType.Text, true, default);
    });

    /// <summary>
    /// Sends the close frame without waiting for the client's, so the loop that receives can read
    /// on until that one arrives.
    /// </summary>
    public Task Close() => InTurn(() => socket.CloseOutputAsync(WebSocketCloseStatus.NormalClosure, null, default));

    private async Task InTurn(Func<Task> send)
    {
        await _turn.WaitAsync();
        try
        {
            // Looked at only once the turn is ours, since whoever had it before may have closed
            // the socket.
            if (socket.State is WebSocketState.Open or WebSocketState.CloseReceived) await send();
        }
        finally { _turn.Release(); }
    }
}
