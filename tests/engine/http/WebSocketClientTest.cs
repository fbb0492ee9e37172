/*
 * Tests what WebSocketClient refuses and how it copes with a difficult server. The first test
 * expects ConnectAsync to fail on the address or the header. The second plays the server by hand:
 * it answers the handshake, sends two frames and falls silent, while the client receives, closes
 * and sends once more.
 */
using System.Net.WebSockets;
using System.Security.Cryptography;
using System.Text;
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class WebSocketClientTest
{
    /// <summary>
    /// The third address is this very machine, so that case gets past the check for encryption and
    /// fails on the line break in the header.
    /// </summary>
    [Theory]
    [InlineData("ws://192.0.2.1/", "key", "is not encrypted")]
    [InlineData("nowhere", "key", "is no web address")]
    [InlineData("ws://127.0.0.1:1/", "secret\r\nOther: header", "The header Authorization holds something that cannot be sent.")]
    public async Task A_key_is_neither_sent_in_the_clear_nor_quoted(string address, string key, string message)
    {
        using var socket = new WebSocketClient { Headers = { ["Authorization"] = key } };
        Assert.Contains(message, (await Assert.ThrowsAsync<WebSocketException>(() => socket.ConnectAsync(address))).Message);
    }

    [Fact]
    public async Task A_peer_can_neither_fill_the_memory_nor_hold_up_the_close()
    {
        using var server = new LocalServer(async (request, reply) =>
        {
            const string ProtocolId = "258EAFA5-E914-47DA-95CA-C5AB0DC85B11";
            var accept = SHA1.HashData(Encoding.ASCII.GetBytes(request.Headers["Sec-WebSocket-Key"] + ProtocolId));
            await reply.Write("HTTP/1.1 101 Switching\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n"
                + $"Sec-WebSocket-Accept: {Convert.ToBase64String(accept)}\r\n\r\n");
            // Two text frames, of 2 and of 5 bytes. Then it says nothing more.
            await reply.Write([0x81, 2, .. "ok"u8, 0x81, 5, .. "large"u8]);
            await Task.Delay(TimeSpan.FromMinutes(5));
        });
        // "ok" has 2 bytes and fits the limit of 4; "large" has 5 and makes the second
        // ReceiveAsync throw.
        using var socket = new WebSocketClient { MessageLimit = 4 };
        await socket.ConnectAsync($"ws://127.0.0.1:{server.Port}/");
        Assert.Equal("ok", await socket.ReceiveAsync());
        await Assert.ThrowsAsync<WebSocketException>(socket.ReceiveAsync);

        // The server never answers the close, so CloseAsync has to give up after its 50
        // milliseconds; the minute only turns a hang into a failed test.
        await socket.CloseAsync("bye", TimeSpan.FromMilliseconds(50)).WaitAsync(TimeSpan.FromMinutes(1));
        Assert.False(socket.IsOpen);
        // Sending after the close has to return quietly: an exception here would fail the test.
        await socket.SendAsync("dropped");
    }
}
