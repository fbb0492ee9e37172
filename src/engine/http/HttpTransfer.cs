/*
 * Carries one HTTP request to its end on the thread pool, and turns errors, timeouts and
 * cancellation into states of the answer. The constructor starts Run, which lets Follow send the
 * request and chase redirects until headers arrive, then lets Receive read the body into memory, a
 * file or line callbacks. Both steps share one timer; when the request sets no total time limit,
 * each piece sent or received winds it up again through NoteLife. The byte counters are written by
 * the worker while other threads read them, hence the Interlocked calls.
 */
using System.Net;
using System.Runtime.CompilerServices;
using System.Text;

namespace Kovra.Engine;

/// <summary>A request under way.</summary>
public sealed class HttpTransfer
{
    /// <summary>
    /// Ten hops are followed; an eleventh redirect in a row fails the transfer.
    /// </summary>
    private const int MostRedirects = 10;
    /// <summary>
    /// In bytes, 1,048,576. Takes the place of the request's SizeLimit when the status is not a
    /// success.
    /// </summary>
    private const int LongestErrorPage = 1 << 20;

    // The system still holds megabytes of what has left, for which a slow line takes minutes, and then the service has to keep it.
    private const int SilencesAfterSending = 5;

    // All that another host needs to know. Every other header may hold a token or key.
    private static readonly string[] HeadersForAnyone = ["Accept", "Accept-Language", "Range"];

    private readonly HttpRequest _request;
    private readonly CancellationTokenSource _cancel = new();
    /// <summary>
    /// Captured while the constructor still runs on the caller's thread; inside Run the pool thread
    /// would have no such context. ReadLines posts to it.
    /// </summary>
    private readonly SynchronizationContext? _caller = SynchronizationContext.Current;
    private long _bytesReceived, _bytesExpected;

    internal HttpTransfer(HttpRequest request, CancellationToken cancellation)
    {
        // Must be set before Task.Run, because Run reads it from another thread at once.
        _request = request;
        // Off this thread from the first step: names are looked up and certificates loaded.
        Answer = Task.Run(() => Run(cancellation), CancellationToken.None);
    }

    /// <summary>Never fails.</summary>
    public Task<HttpAnswer> Answer { get; }

    public bool IsDone => Answer.IsCompleted;

    /// <summary>How much of the answer has arrived, 0 to 1. Stays 0 when the service does not say how long it is.</summary>
    public float Progress => IsDone ? 1 : BytesExpected == 0 ? 0 : Math.Min(1, BytesReceived / (float)BytesExpected);

    public long BytesReceived => Interlocked.Read(ref _bytesReceived);

    /// <summary>0 until the service has said how long its answer is.</summary>
    public long BytesExpected => Interlocked.Read(ref _bytesExpected);

    /// <summary>
    /// Only asks: Answer completes a little later as Aborted, or keeps its result if the transfer
    /// was already over.
    /// </summary>
    public void Cancel() => _cancel.Cancel();

    /// <summary>Goes on in a later frame however quick the service was, so what a caller locks meanwhile is always seen locked.</summary>
    public ConfiguredTaskAwaitable<HttpAnswer>.ConfiguredTaskAwaiter GetAwaiter() =>
        Answer.ConfigureAwait(ConfigureAwaitOptions.ContinueOnCapturedContext | ConfigureAwaitOptions.ForceYielding).GetAwaiter();

    private async Task<HttpAnswer> Run(CancellationToken cancellation)
    {
        using var limit = new CancellationTokenSource();
        // With a TimeLimit this is set once and spans everything, redirects included. Otherwise it
        // is the first silence, which also covers connecting.
        limit.CancelAfter(_request.TimeLimit ?? _request.LongestSilence);
        using var any = CancellationTokenSource.CreateLinkedTokenSource(limit.Token, _cancel.Token, cancellation);
        try
        {
            // With a LongestSilence of 30 seconds, each piece sent allows 30 more, and the last
            // one 150.
            Action<bool> onSent = isLast => NoteLife(limit, isLast ? SilencesAfterSending : 1);
            using var response = await Follow(_request, any.Token, onSent).ConfigureAwait(false);
            return await Receive(response, limit, any.Token).ConfigureAwait(false);
        }
        catch (OperationCanceledException failure)
        {
            // The exception does not tell which of the three sources fired, so the two that mean
            // cancelling are asked. Whatever is left counts as a timeout; if both happened,
            // cancelling wins.
            if (_cancel.IsCancellationRequested || cancellation.IsCancellationRequested)
                return new HttpAnswer { State = HttpState.Aborted, Error = "The transfer was cancelled.", Failure = failure };
            var timeout = new TimeoutException("The transfer timed out.", failure);
            return new HttpAnswer { State = HttpState.TimedOut, Error = timeout.Message, Failure = timeout };
        }
        catch (Exception failure)
        {
            return new HttpAnswer { State = HttpState.Failed, Error = Explain(failure), Failure = failure };
        }
    }

    private void NoteLife(CancellationTokenSource limit, int silences = 1)
    {
        // CancelAfter replaces the running countdown, so the silence is measured from now. Once
        // the limit has fired, this revives nothing.
        if (_request.TimeLimit == null) limit.CancelAfter(_request.LongestSilence * silences);
    }

    /// <summary>Follows redirects as far as the rules allow, and comes back once the headers of the answer are there.</summary>
    /// <param name="onSent">Told of each piece of the body that has left, and whether it was the last.</param>
    internal static async Task<HttpResponseMessage> Follow(HttpRequest request, CancellationToken cancellation, Action<bool>? onSent = null)
    {
        if (!Uri.TryCreate(request.Address, UriKind.Absolute, out var address))
            throw new HttpRequestException($"\"{request.Address}\" is no web address.");
        var (method, body) = (new HttpMethod(request.Method), request.Body);
        IEnumerable<KeyValuePair<string, string>> headers = request.Headers;
        for (var redirects = 0; ; redirects++)
        {
            // Tested on each hop, so a redirect cannot lead to an address that the first request
            // would have been refused.
            Check(address);
            // A message can be sent only once, so each hop builds a new one, with new content
            // around the same bytes.
            using var message = new HttpRequestMessage(method, address);
            foreach (var (name, value) in headers) AddHeader(message, name, value);
            if (body != null)
            {
                message.Content = new SentContent(body.Bytes, onSent);
                message.Content.Headers.Add("Content-Type", body.ContentType);
            }
            var client = request.Pool?.Client ?? Http.ClientFor(request.CertificateHandler);
            // Returns at the headers and leaves the body unread, so that Receive can count it and
            // stop it at the size limit.
            var response = await client.SendAsync(message, HttpCompletionOption.ResponseHeadersRead, cancellation).ConfigureAwait(false);
            var isRedirect = response.StatusCode is HttpStatusCode.Moved or HttpStatusCode.Found or HttpStatusCode.SeeOther
                or HttpStatusCode.TemporaryRedirect or HttpStatusCode.PermanentRedirect;
            // A redirect without a Location leads nowhere and is handed back as the answer, which
            // then reports its status as an error.
            if (!isRedirect || response.Headers.Location is not { } location) return response;

            response.Dispose();
            if (redirects == MostRedirects)
                throw new HttpRequestException($"{request.Address} leads from one address to the next without end.");
            // A relative location is resolved against the current address: from /a/b, "c" leads to
            // /a/c.
            var next = new Uri(address, location);
            if (address.Scheme == Uri.UriSchemeHttps && next.Scheme != Uri.UriSchemeHttps)
                throw new HttpRequestException($"{address} leads to an address that is not encrypted.");
            // After 301, 302 or 303 a POST goes on as a GET without a body; 307 and 308 repeat
            // method and body. HEAD stays HEAD.
            if (response.StatusCode is not (HttpStatusCode.TemporaryRedirect or HttpStatusCode.PermanentRedirect)
                && method != HttpMethod.Head)
                (method, body) = (HttpMethod.Get, null);
            // Scheme, host and port all count, so another port on the same host is another server.
            // This comes after the body may have been dropped: a POST answered with 302 may change
            // hosts, one answered with 307 may not.
            if (Uri.Compare(address, next, UriComponents.SchemeAndServer, UriFormat.SafeUnescaped, StringComparison.OrdinalIgnoreCase) != 0)
            {
                if (body != null) throw new HttpRequestException($"{address} wants what was sent to go to another host, {next.Host}.");
                // The shortened list replaces the full one for all later hops, even if one leads
                // back to the first host.
                headers = headers.Where(header => HeadersForAnyone.Contains(header.Key, StringComparer.OrdinalIgnoreCase)).ToArray();
            }
            address = next;
        }
    }

    private static void AddHeader(HttpRequestMessage message, string name, string value)
    {
        // The caught exception is not passed on as the inner one either, since Explain would add
        // its message to the error.
        try { message.Headers.Add(name, value); }
        // Its own sentence quotes the value, which may be a token, and would end up in the log.
        catch (FormatException) { throw new HttpRequestException($"The header {name} holds something that cannot be sent."); }
    }

    /// <summary>
    /// Https may go to any host, http only to loopback or a host listed in PlainHosts, compared
    /// without its port. Other schemes are refused.
    /// </summary>
    internal static bool IsAllowed(Uri address) =>
        address.Scheme == Uri.UriSchemeHttps || address.Scheme == Uri.UriSchemeHttp
        && (address.IsLoopback || Http.PlainHosts.Contains(address.Host, StringComparer.OrdinalIgnoreCase));

    private static void Check(Uri address)
    {
        if (IsAllowed(address)) return;
        throw new HttpRequestException($"{address} is not encrypted. Use https; plain http is for services on this machine, and for the "
            + "hosts in KOVRA_PLAIN_HTTP.");
    }

    private async Task<HttpAnswer> Receive(HttpResponseMessage response, CancellationTokenSource timeLimit, CancellationToken cancellation)
    {
        var limit = response.IsSuccessStatusCode ? _request.SizeLimit : LongestErrorPage;
        // Without a Content-Length this stays 0, and only the count of arriving bytes enforces the
        // limit.
        Interlocked.Exchange(ref _bytesExpected, response.Content.Headers.ContentLength ?? 0);
        // The answer to HEAD tells a length and brings nothing.
        if (BytesExpected > limit && response.RequestMessage?.Method != HttpMethod.Head) throw new DownloadTooLargeException(limit);
        var content = await response.Content.ReadAsStreamAsync(cancellation).ConfigureAwait(false);
        await using var closing = content.ConfigureAwait(false);
        var stream = new CountingStream(content, count =>
        {
            NoteLife(timeLimit);
            // Exactly the limit still passes; one byte more throws, which also ends a body longer
            // than its stated length.
            if (Interlocked.Add(ref _bytesReceived, count) > limit) throw new DownloadTooLargeException(limit);
        });
        var bytes = Array.Empty<byte>();
        // OnLine goes before SaveTo, and in both cases Bytes stays empty. An error page always
        // goes to memory, so it reaches neither the callback nor the file.
        if (response.IsSuccessStatusCode && _request.OnLine != null)
            await ReadLines(stream, _request.OnLine, cancellation).ConfigureAwait(false);
        else if (response.IsSuccessStatusCode && _request.SaveTo != null)
            await WriteFile(stream, _request.SaveTo, cancellation).ConfigureAwait(false);
        else
        {
            using var memory = new MemoryStream();
            await stream.CopyToAsync(memory, cancellation).ConfigureAwait(false);
            bytes = memory.ToArray();
        }

        var headers = new Dictionary<string, string>(StringComparer.OrdinalIgnoreCase);
        // Headers such as Content-Type are kept with the content, so both sets are merged.
        // Repeated values become one text: "a" and "b" give "a, b".
        foreach (var (name, values) in response.Headers.Concat(response.Content.Headers)) headers[name] = string.Join(", ", values);
        // Completed means only that an answer arrived, so a 404 ends here too, with Error filled.
        return new HttpAnswer
        {
            State = HttpState.Completed,
            Status = (int)response.StatusCode,
            Bytes = bytes,
            Headers = headers,
            Error = response.IsSuccessStatusCode ? "" : $"The service answered {(int)response.StatusCode} {response.ReasonPhrase}.",
        };
    }

    private async Task ReadLines(Stream stream, Action<string> onLine, CancellationToken cancellation)
    {
        using var reader = new StreamReader(stream, Encoding.UTF8);
        while (await reader.ReadLineAsync(cancellation).ConfigureAwait(false) is { } line)
        {
            // Without a context the callback runs on the pool thread, and an exception from it
            // fails the transfer. Post does not wait, so reading goes on before the line has been
            // handled.
            if (_caller == null) onLine(line);
            else _caller.Post(_ => onLine(line), null);
        }
    }

    private static async Task WriteFile(Stream stream, string path, CancellationToken cancellation)
    {
        var unfinished = path + ".part";
        try
        {
            var file = File.Create(unfinished);
            // The file is closed at the end of this statement, before it is moved into place.
            await using (file.ConfigureAwait(false)) await stream.CopyToAsync(file, cancellation).ConfigureAwait(false);
            FileMoves.Replace(path, unfinished);
        }
        catch
        {
            // Cancelling comes through here too. The rethrow keeps the exception's type, by which
            // Run picks the state.
            File.Delete(unfinished);
            throw;
        }
    }

    /// <summary>The outer message often only says that something went wrong; the innermost says what.</summary>
    private static string Explain(Exception failure)
    {
        // Without an inner exception this is the failure's own message, which is then not
        // repeated. "Send failed." around "Connection refused." gives "Send failed. Connection
        // refused."
        var cause = failure.GetBaseException().Message;
        return failure.Message.Contains(cause, StringComparison.Ordinal) ? failure.Message : $"{failure.Message} {cause}";
    }
}
