using System.Collections.Concurrent;

namespace Kovra.Engine;

/// <summary>
/// Brings bundles from the network into the cache and opens them there. A bundle counts only when its bytes are those that
/// the catalog says. On any thread.
/// </summary>
internal sealed class BundleStore(BundleCaches caches, Func<HttpRequest, HttpTransfer> send)
{
    // The systems' own numbers, since .NET has no failure of its own for a full disk.
    private const int NoSpaceOnUnix = 28, NoSpaceOnWindows = 112;

    private readonly ConcurrentDictionary<string, SemaphoreSlim> _gates = [];
    private readonly Dictionary<string, int> _inUse = [];

    public long BytesToFetch(IEnumerable<ContentCatalog.Bundle> bundles)
    {
        var cache = caches.Current;
        return bundles.Where(bundle => !bundle.IsHere && !cache.Has(bundle)).Sum(bundle => bundle.Bytes);
    }

    /// <summary>Keeps the bundles in the cache, whatever its limit, until the answer is disposed.</summary>
    public IDisposable Hold(IReadOnlyCollection<ContentCatalog.Bundle> bundles)
    {
        lock (_inUse)
            foreach (var bundle in bundles) _inUse[bundle.Checksum] = _inUse.GetValueOrDefault(bundle.Checksum) + 1;
        return new Undo(() =>
        {
            lock (_inUse)
                foreach (var bundle in bundles)
                    if (--_inUse[bundle.Checksum] == 0) _inUse.Remove(bundle.Checksum);
        });
    }

    public async Task Fetch(IReadOnlyCollection<ContentCatalog.Bundle> bundles, IProgress<float> progress, CancellationToken cancellation)
    {
        var (total, done) = (bundles.Sum(bundle => (double)bundle.Bytes), 0.0);
        foreach (var bundle in bundles)
        {
            await Fetch(bundle, part => progress.Report((float)((done + part * bundle.Bytes) / total)), cancellation)
                .ConfigureAwait(false);
            progress.Report((float)((done += bundle.Bytes) / total));
        }
    }

    /// <summary>Opens all or none.</summary>
    public async Task<Bundle[]> Open(IEnumerable<ContentCatalog.Bundle> bundles, CancellationToken cancellation)
    {
        var opening = bundles.Select(bundle => Task.Run(() => Open(bundle, cancellation), CancellationToken.None)).ToArray();
        try { return await Task.WhenAll(opening).ConfigureAwait(false); }
        catch
        {
            foreach (var done in opening.Where(task => task.IsCompletedSuccessfully)) done.Result.Dispose();
            throw;
        }
    }

    /// <summary>Fetches it again when its file is gone, or was damaged since.</summary>
    private async Task<Bundle> Open(ContentCatalog.Bundle bundle, CancellationToken cancellation)
    {
        if (bundle.IsHere) return new Bundle(bundle.Address!.LocalPath, bundle.Checksum);
        for (var repaired = false; ; repaired = true)
        {
            await Fetch(bundle, _ => { }, cancellation).ConfigureAwait(false);
            var opened = TryOpen(bundle);
            if (opened != null) return opened;
            if (repaired) throw Mismatch(bundle);
        }
    }

    private Bundle? TryOpen(ContentCatalog.Bundle bundle)
    {
        var file = caches.Current.FileOf(bundle);
        try { return new Bundle(file, bundle.Checksum); }
        catch (Exception failure) when (failure is IOException or InvalidDataException)
        {
            // Damaged, or cleared away a moment ago.
            BundleCache.TryDelete(new FileInfo(file));
            return null;
        }
    }

    private async Task Fetch(ContentCatalog.Bundle bundle, Action<float> report, CancellationToken cancellation)
    {
        if (bundle.IsHere) return;
        // Whoever wants the same bundle waits here and then finds it, or goes on when the first one gave up.
        var gate = _gates.GetOrAdd(bundle.Checksum, _ => new SemaphoreSlim(1));
        await gate.WaitAsync(cancellation).ConfigureAwait(false);
        try
        {
            var cache = caches.Current;
            if (cache.Has(bundle)) cache.Touch(bundle);
            else await Download(bundle, cache, report, cancellation).ConfigureAwait(false);
        }
        finally { gate.Release(); }
    }

    private async Task Download(ContentCatalog.Bundle bundle, BundleCache cache, Action<float> report, CancellationToken cancellation)
    {
        if (!cache.IsValid) throw NoFolder(cache);
        var unfinished = Path.ChangeExtension(cache.FileOf(bundle), ".new");
        try
        {
            await Transfer(bundle, unfinished, report, cancellation).ConfigureAwait(false);
            using (var arrived = File.OpenRead(unfinished))
                if (arrived.Length != bundle.Bytes || Bundle.ChecksumOf(arrived) != bundle.Checksum) throw Mismatch(bundle);
            lock (_inUse) cache.Add(bundle, unfinished, _inUse.Keys.ToHashSet());
        }
        catch (Exception failure) when (IsTroubleWithFolder(failure))
        {
            throw new IOException($"Couldn't write to the cache folder {cache.Path}. {failure.Message}", failure);
        }
        finally { BundleCache.TryDelete(new FileInfo(unfinished)); }
    }

    private async Task Transfer(ContentCatalog.Bundle bundle, string file, Action<float> report, CancellationToken cancellation)
    {
        // A large room on a slow line may take its time. One on a line that has died must not keep the user waiting for as long.
        var request = new HttpRequest("GET", bundle.Address!.AbsoluteUri) { SaveTo = file, TimeLimit = null, SizeLimit = bundle.Bytes };
        var transfer = send(request);
        using (cancellation.Register(transfer.Cancel))
            while (!transfer.IsDone)
            {
                report(transfer.Progress);
                await Task.WhenAny(transfer.Answer, Task.Delay(30, CancellationToken.None)).ConfigureAwait(false);
            }
        var answer = await transfer.Answer.ConfigureAwait(false);
        cancellation.ThrowIfCancellationRequested();
        if (answer.Failure is DownloadTooLargeException) throw Mismatch(bundle);
        if (IsTroubleWithFolder(answer.Failure)) throw answer.Failure!;
        if (!answer.Succeeded) throw new IOException($"{bundle.Address} cannot be downloaded. {answer.Error}", answer.Failure);
    }

    /// <summary>
    /// It was emptied or removed during the download, or is not ours to write in. Or the disk is full, and perhaps of old rooms.
    /// </summary>
    private static bool IsTroubleWithFolder(Exception? failure) =>
        failure is FileNotFoundException or DirectoryNotFoundException or UnauthorizedAccessException
        || failure is IOException && (ushort)failure.HResult is NoSpaceOnUnix or NoSpaceOnWindows;

    // Callers know the two failures that a fresh cache may cure by the words "CRC Mismatch" and "cache folder".
    private static IOException Mismatch(ContentCatalog.Bundle bundle) =>
        new($"CRC Mismatch: what {bundle.Address} sends is not what the catalog describes.");

    public static IOException NoFolder(BundleCache cache) => new($"Couldn't create cache folder {cache.Path}.");

    private sealed class Undo(Action action) : IDisposable
    {
        private Action? _action = action;
        public void Dispose() => Interlocked.Exchange(ref _action, null)?.Invoke();
    }
}
