namespace Kovra.Engine;

/// <summary>A model on its way from a web address. Made by <see cref="Model.Download"/>.</summary>
public sealed class ModelDownload
{
    private const float ShareOfTransfer = 0.9f;
    private static readonly TimeSpan TimeLimit = TimeSpan.FromMinutes(5);

    private readonly HttpTransfer _transfer;

    internal ModelDownload(string address, string fileName, CancellationToken cancellation)
    {
        _transfer = Http.Send(new HttpRequest("GET", address) { SizeLimit = Model.LargestFile, TimeLimit = TimeLimit }, cancellation);
        Result = Read(fileName, cancellation);
    }

    /// <summary>Cancelled with its token; else it never fails.</summary>
    public Task<ReadResult<Model>> Result { get; }

    /// <summary>0 to 1, which it reaches when the file has also been read.</summary>
    public float Progress => Result.IsCompleted ? 1 : _transfer.Progress * ShareOfTransfer;

    private async Task<ReadResult<Model>> Read(string fileName, CancellationToken cancellation)
    {
        var answer = await _transfer.Answer.ConfigureAwait(false);
        cancellation.ThrowIfCancellationRequested();
        if (!answer.Succeeded) return ReadResult<Model>.Failure(answer.Error);
        return await Model.TryRead(answer.Bytes, fileName, cancellation).ConfigureAwait(false);
    }
}
