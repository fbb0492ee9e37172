/*
 * Serves HTTP, or HTTPS with a certificate, on a loopback port so that tests can decide each
 * answer themselves. Accept takes in clients and starts a Serve for each; Serve reads one request,
 * records it and hands it with a Reply to the test's function. When that function is done the
 * connection closes, so each connection carries one request. The list of requests is shared
 * between these tasks and the test, and is therefore touched only under its lock.
 */
using System.Net;
using System.Net.Security;
using System.Net.Sockets;
using System.Security.Cryptography.X509Certificates;
using System.Text;

namespace Kovra.Tests;

/// <summary>A web service on this machine that answers as a test tells it to, also badly: late, half, or not at all.</summary>
public sealed class LocalServer : IDisposable
{
    /// <summary>
    /// Port 0 lets the system choose a free one, so servers can run side by side; Port knows the
    /// number once the listener has started.
    /// </summary>
    private readonly TcpListener _listener = new(IPAddress.Loopback, 0);
    private readonly Func<Request, Reply, Task> _answer;
    private readonly X509Certificate2? _certificate;
    private readonly List<Request> _requests = [];

    // Held here: nothing else holds one that never answers, and the garbage collector would hang up on its client.
    private readonly List<Task> _served = [];

    public sealed record Request(string Method, string Path, Dictionary<string, string> Headers, byte[] Body)
    {
        public string Text => Encoding.UTF8.GetString(Body);
    }

    public sealed class Reply(Stream stream)
    {
        public Task Send(int status, string body, params string[] headers) => Send(status, Encoding.UTF8.GetBytes(body), headers);

        public async Task Send(int status, byte[] body, params string[] headers)
        {
            // The length counts bytes, not letters: "é" is sent as 2.
            await Begin(status, [$"Content-Length: {body.Length}", .. headers]);
            await Write(body);
        }

        /// <summary>After this the body can be written in pieces. Without a length it ends with the connection.</summary>
        public Task Begin(int status, params string[] headers) =>
            Write(Encoding.UTF8.GetBytes($"HTTP/1.1 {status} Said so\r\nConnection: close\r\n"
                + $"{string.Concat(headers.Select(header => header + "\r\n"))}\r\n"));

        public Task Write(string text) => Write(Encoding.UTF8.GetBytes(text));

        public async Task Write(byte[] bytes)
        {
            await stream.WriteAsync(bytes);
            await stream.FlushAsync();
        }
    }

    public LocalServer(Func<Request, Reply, Task> answer, X509Certificate2? certificate = null)
    {
        (_answer, _certificate) = (answer, certificate);
        // The answer and the certificate are set before this, since clients can be served as soon
        // as Accept runs.
        _listener.Start();
        _ = Accept();
    }

    public int Port => ((IPEndPoint)_listener.LocalEndpoint).Port;
    public string Address => $"http://127.0.0.1:{Port}";

    public IReadOnlyList<Request> Requests
    {
        // A copy, so that a test can go through it while more requests come in.
        get { lock (_requests) return [.. _requests]; }
    }

    /// <summary>
    /// Ends the waiting accept, which leaves its loop through the exception caught there.
    /// Connections already taken in are not closed by this.
    /// </summary>
    public void Dispose() => _listener.Dispose();

    private async Task Accept()
    {
        try
        {
            while (true) _served.Add(Serve(await _listener.AcceptTcpClientAsync().ConfigureAwait(false)));
        }
        catch (Exception end) when (end is SocketException or ObjectDisposedException) { } // Disposed.
    }

    private async Task Serve(TcpClient client)
    {
        // Gives the task back to Accept at once, so a slow answer does not keep the next client
        // waiting.
        await Task.Yield();
        // Closing the client here is what ends a body sent without a length; an answer that sends
        // nothing leaves its client with a closed connection.
        using var _ = client;
        try
        {
            Stream stream = client.GetStream();
            if (_certificate != null)
            {
                var secure = new SslStream(stream);
                await secure.AuthenticateAsServerAsync(_certificate).ConfigureAwait(false);
                stream = secure;
            }
            var request = await Read(stream).ConfigureAwait(false);
            // Recorded before the answer, so a test also sees requests that are never answered.
            // One that breaks off half-way ends in an IOException before this and is not listed.
            lock (_requests) _requests.Add(request);
            await _answer(request, new Reply(stream)).ConfigureAwait(false);
        }
        // The client went away; its test knows why.
        catch (Exception end) when (end is IOException or System.Security.Authentication.AuthenticationException) { }
    }

    private static async Task<Request> Read(Stream stream)
    {
        var head = new StringBuilder();
        var letter = new byte[1];
        // Read byte by byte up to the empty line, so that nothing of the body is swallowed with
        // the head.
        while (!head.ToString().EndsWith("\r\n\r\n", StringComparison.Ordinal))
        {
            await stream.ReadExactlyAsync(letter).ConfigureAwait(false);
            head.Append((char)letter[0]);
        }
        var lines = head.ToString().Split("\r\n", StringSplitOptions.RemoveEmptyEntries);
        // Split into two parts at most, so a value that contains ": " itself stays whole.
        var headers = lines.Skip(1).Select(line => line.Split(": ", 2))
            .ToDictionary(parts => parts[0], parts => parts[1], StringComparer.OrdinalIgnoreCase);
        // Without a Content-Length the body is empty, and reading zero bytes returns without
        // waiting for the client.
        var body = new byte[headers.TryGetValue("Content-Length", out var length) ? int.Parse(length) : 0];
        await stream.ReadExactlyAsync(body).ConfigureAwait(false);
        // The first line, such as "GET /a?b=1 HTTP/1.1", gives the method GET and the path /a?b=1,
        // query included.
        return new Request(lines[0].Split(' ')[0], lines[0].Split(' ')[1], headers, body);
    }
}
