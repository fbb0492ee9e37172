using Kovra.Engine;

namespace Kovra.Network;

/// <summary>
/// A file on its way from an address to something that can be shown. All of it happens on other threads; ask in each frame.
/// What it has made is freed when it is disposed, whether that is before or after it is done.
/// </summary>
public abstract class MediaDownload<T>(string address) : IDisposable where T : class
{
    private const float ShareOfTransfer = 0.9f;

    private readonly CancellationTokenSource _closing = new();
    private HttpTransfer? _transfer;
    private Task<Outcome>? _work;

    public string Address => address;
    public bool IsDone => _work is { IsCompleted: true };

    /// <summary>0 to 1.</summary>
    public float Progress => IsDone ? 1 : (_transfer?.Progress ?? 1) * ShareOfTransfer;

    /// <summary>The file has arrived, though it may be of no use.</summary>
    public bool WasFetched => Result?.WasFetched == true;

    /// <summary>Null until it is done, and after a failure.</summary>
    public T? Value => Result?.Value;

    /// <summary>One of <see cref="MediaErrors"/> or <see cref="ModelErrors"/> after a failure; else null.</summary>
    public string? Error => Result?.Error;

    /// <summary>More about a failure, for the log.</summary>
    public string Detail => PeerText.OneLine(Result?.Detail);

    private Outcome? Result => _work is { IsCompletedSuccessfully: true } && !_closing.IsCancellationRequested ? _work.Result : null;

    public void Dispose()
    {
        if (_closing.IsCancellationRequested) return;
        if (Value is { } value) Free(value);
        else _work?.ContinueWith(FreeLate, TaskScheduler.FromCurrentSynchronizationContext());
        _closing.Cancel();
    }

    /// <summary>
    /// Without a time limit: whoever enters a room fetches all that hangs there at once, and on a slow line each file would come
    /// too late. One of which nothing arrives any more is given up.
    /// </summary>
    protected static HttpRequest RequestFor(string address, long sizeLimit)
    {
        var request = new HttpRequest("GET", address) { SizeLimit = sizeLimit, TimeLimit = null };
        SharedAddress.AddTokenForBackendFile(request);
        return request;
    }

    protected void Begin(HttpRequest request)
    {
        _transfer = Http.Send(request, _closing.Token);
        _work = Task.Run(async () =>
        {
            var answer = await _transfer.Answer;
            return answer.Succeeded ? await ReadFetched(answer.Bytes) : Failure(MediaErrors.Of(address, answer), answer.Error);
        });
    }

    /// <summary>For an address that is no web address: only a shipped file is ever opened.</summary>
    protected void BeginShipped()
    {
        var path = SharedAddress.FindShippedFile(address);
        _work = Task.Run(async () =>
        {
            if (path == null) return Failure(MediaErrors.AddressRefused, "It names none of the shipped files.");
            try { return await ReadFetched(await File.ReadAllBytesAsync(path)); }
            catch (IOException failure) { return Failure(MediaErrors.NotFetched, failure.Message); }
        });
    }

    /// <summary>On another thread.</summary>
    protected abstract Task<Outcome> Read(byte[] file, CancellationToken cancellation);

    protected abstract void Free(T value);

    protected static Outcome Failure(string error, string detail) => new(null, error, detail);

    private async Task<Outcome> ReadFetched(byte[] file) => await Read(file, _closing.Token) with { WasFetched = true };

    private void FreeLate(Task<Outcome> work)
    {
        if (work is { IsCompletedSuccessfully: true, Result.Value: { } value }) Free(value);
    }

    protected sealed record Outcome(T? Value, string? Error = null, string Detail = "", bool WasFetched = false);
}
