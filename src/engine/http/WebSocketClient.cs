using System.Buffers;
using System.Net.WebSockets;
using System.Text;
using System.Threading.Channels;

namespace Kovra.Engine;

/// <summary>
/// One WebSocket connection that carries texts. Any thread may send; one receives. Nothing here needs the main loop to go on.
/// </summary>
/// <remarks>As with <see cref="Http"/>, certificates are always tested, and plain ws is for services on this machine.</remarks>
public sealed class WebSocketClient : IDisposable
{
    private const int ReceiveBufferBytes = 65_536;
    private static readonly TimeSpan ConnectLimit = TimeSpan.FromSeconds(30), KeepAlive = TimeSpan.FromSeconds(15);

    private readonly ClientWebSocket _socket = new();
    private readonly CancellationTokenSource _end = new();
    private readonly Channel<(string Text, TaskCompletionSource Sent)> _outgoing =
        Channel.CreateUnbounded<(string, TaskCompletionSource)>();
    private readonly ArrayBufferWriter<byte> _incoming = new(ReceiveBufferBytes);
    private readonly TaskCompletionSource _peerHasClosed = new(TaskCreationOptions.RunContinuationsAsynchronously);
    private Task _sending = Task.CompletedTask;

    public Dictionary<string, string> Headers { get; } = [];

    /// <summary>In bytes. A longer message fails the receive.</summary>
    public int MessageLimit { get; init; } = 16 << 20;

    public bool IsOpen => _socket.State == WebSocketState.Open;

    /// <summary>Disposing ends the wait.</summary>
    public Task ConnectAsync(string address) => Task.Run(async () =>
    {
        if (!Uri.TryCreate(address, UriKind.Absolute, out var uri)) throw new WebSocketException($"\"{address}\" is no web address.");
        if (uri.Scheme != Uri.UriSchemeWss && !(uri.Scheme == Uri.UriSchemeWs && uri.IsLoopback))
            throw new WebSocketException($"{address} is not encrypted. Use wss; plain ws is for services on this machine.");
        foreach (var (name, value) in Headers)
        {
            if (!value.All(letter => letter is >= ' ' and <= '~'))
                throw new WebSocketException($"The header {name} holds something that cannot be sent.");
            _socket.Options.SetRequestHeader(name, value);
        }
        // A peer that has vanished answers no ping; without them it would look connected for ever.
        _socket.Options.KeepAliveInterval = KeepAlive;
        _socket.Options.KeepAliveTimeout = KeepAlive;
        using var limit = CancellationTokenSource.CreateLinkedTokenSource(_end.Token);
        limit.CancelAfter(ConnectLimit);
        await _socket.ConnectAsync(uri, Http.ClientFor(null), limit.Token);
        _sending = SendInTurn();
    });

    /// <summary>Messages leave one at a time, in the order of the calls. While the socket is not open they are dropped.</summary>
    public Task SendAsync(string text)
    {
        var sent = new TaskCompletionSource(TaskCreationOptions.RunContinuationsAsynchronously);
        return IsOpen && _outgoing.Writer.TryWrite((text, sent)) ? sent.Task : Task.CompletedTask;
    }

    /// <summary>The next whole message, or null when the peer has closed the connection.</summary>
    public async Task<string?> ReceiveAsync()
    {
        _incoming.ResetWrittenCount();
        while (true)
        {
            var piece = await _socket.ReceiveAsync(_incoming.GetMemory(ReceiveBufferBytes), _end.Token).ConfigureAwait(false);
            if (piece.MessageType == WebSocketMessageType.Close)
            {
                _peerHasClosed.TrySetResult();
                return null;
            }
            _incoming.Advance(piece.Count);
            if (_incoming.WrittenCount > MessageLimit) throw new WebSocketException($"A message is larger than {MessageLimit} bytes.");
            // Only as a whole: a piece may end in the middle of a character.
            if (piece.EndOfMessage) return Encoding.UTF8.GetString(_incoming.WrittenSpan);
        }
    }

    /// <summary>Sends what still waits and the close frame, gives the peer so long to answer, and disposes. Never fails.</summary>
    public async Task CloseAsync(string reason, TimeSpan patience)
    {
        _outgoing.Writer.TryComplete();
        if (_socket.State is WebSocketState.Open or WebSocketState.CloseReceived)
            await Handshake(reason).WaitAsync(patience).ConfigureAwait(ConfigureAwaitOptions.SuppressThrowing);
        Dispose();
    }

    /// <summary>Drops the connection without a word.</summary>
    public void Dispose()
    {
        _outgoing.Writer.TryComplete();
        _end.Cancel();
        _socket.Dispose();
    }

    private async Task Handshake(string reason)
    {
        await _sending.ConfigureAwait(false);
        await _socket.CloseOutputAsync(WebSocketCloseStatus.NormalClosure, reason, _end.Token).ConfigureAwait(false);
        await _peerHasClosed.Task.ConfigureAwait(false);
    }

    private async Task SendInTurn()
    {
        await foreach (var (text, sent) in _outgoing.Reader.ReadAllAsync())
        {
            try
            {
                if (IsOpen) await _socket.SendAsync(Encoding.UTF8.GetBytes(text), WebSocketMessageType.Text, true, _end.Token);
                sent.SetResult();
            }
            catch (Exception failure) { sent.SetException(failure); }
        }
    }
}
