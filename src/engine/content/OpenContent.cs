namespace Kovra.Engine;

/// <summary>
/// What is loaded out of bundles. All who use the same bundles share their resources, which go when the last one has let
/// go. On any thread.
/// </summary>
internal sealed class OpenContent(BundleStore store, Resources shipped)
{
    private readonly Dictionary<string, Opened> _opened = [];

    private sealed class Opened(string key, Bundle[] bundles, Resources resources, IDisposable hold)
    {
        public int Users { get; set; }
        public string Key => key;
        public Resources Resources => resources;

        public void Close()
        {
            resources.Dispose();
            foreach (var bundle in bundles) bundle.Dispose();
            hold.Dispose();
            // A room has gone, and with it most of what native libraries held.
            Task.Run(NativeHeap.GiveBackSmallBlocks);
        }
    }

    /// <summary>Fetches what is missing. Dispose the answer when nothing out of it is used any more.</summary>
    public async Task<Lease> Open(IReadOnlyCollection<ContentCatalog.Bundle> bundles, IProgress<float> progress,
        CancellationToken cancellation)
    {
        var key = string.Join(' ', bundles.Select(bundle => bundle.Checksum));
        lock (_opened)
            if (_opened.TryGetValue(key, out var known)) return new Lease(this, known);

        var hold = store.Hold(bundles);
        Bundle[] read;
        try
        {
            await store.Fetch(bundles, progress, cancellation).ConfigureAwait(false);
            read = await store.Open(bundles, cancellation).ConfigureAwait(false);
        }
        catch
        {
            hold.Dispose();
            throw;
        }
        var opened = new Opened(key, read, new Resources(new BundleFiles(read), shipped), hold);
        lock (_opened)
        {
            if (_opened.TryAdd(key, opened)) return new Lease(this, opened);
            opened.Close(); // Somebody else was faster.
            return new Lease(this, _opened[key]);
        }
    }

    /// <summary>One use of opened bundles.</summary>
    public sealed class Lease : IDisposable
    {
        private readonly OpenContent _owner;
        private Opened? _opened;

        internal Lease(OpenContent owner, object opened)
        {
            (_owner, _opened) = (owner, (Opened)opened);
            _opened.Users++;
            Resources = _opened.Resources;
        }

        public Resources Resources { get; }

        public void Dispose()
        {
            lock (_owner._opened)
            {
                if (_opened is not { } opened) return;
                _opened = null;
                if (--opened.Users > 0) return;
                _owner._opened.Remove(opened.Key);
                opened.Close();
            }
        }
    }
}
