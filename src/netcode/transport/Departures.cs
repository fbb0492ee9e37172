namespace Kovra.Netcode;

/// <summary>
/// Lets the links of a server flush on several threads at once. Sealing and sending is most of what a full room costs,
/// and no link knows of another. The caller works too, and goes on when all is sent.
/// </summary>
sealed class Departures
{
    // Waking a thread costs more than flushing a few links.
    private const int LinksPerThread = 100;
    private const int LinksAtOnce = 8;
    private const int MostThreads = 4;

    private readonly Lock _gate = new();
    private readonly PacketTrain _train;
    private readonly Helper[] _helpers;
    private IReadOnlyList<Link> _links = [];
    private double _now;
    private int _next;
    private int _end;
    private int _underWay;

    public Departures(IDatagramPort port)
    {
        _train = new PacketTrain(port);
        _helpers = new Helper[port.CanSendFromManyThreads ? Math.Min(MostThreads, Environment.ProcessorCount) - 1 : 0];
        for (var i = 0; i < _helpers.Length; i++) _helpers[i] = new Helper(this, new PacketTrain(port));
    }

    public void Flush(IReadOnlyList<Link> links, double now)
    {
        lock (_gate)
        {
            _links = links;
            _now = now;
            _next = 0;
            _end = links.Count;
        }
        for (var i = 0; i < Math.Min(_helpers.Length, links.Count / LinksPerThread); i++) _helpers[i].Call();
        Work(_train);

        // Helpers that found no free thread until now are not waited for: there is nothing left for them.
        for (var wait = new SpinWait(); Volatile.Read(ref _underWay) > 0;) wait.SpinOnce(sleep1Threshold: -1);
    }

    private void Work(PacketTrain train)
    {
        while (TryTake(out var first, out var end))
        {
            for (var i = first; i < end; i++) _links[i].Flush(_now, train);
            Interlocked.Decrement(ref _underWay);
        }
    }

    private bool TryTake(out int first, out int end)
    {
        lock (_gate)
        {
            first = _next;
            end = _next = Math.Min(first + LinksAtOnce, _end);
            if (first < end) Interlocked.Increment(ref _underWay);
            return first < end;
        }
    }

    private sealed class Helper(Departures all, PacketTrain train) : IThreadPoolWorkItem
    {
        private int _isCalled;

        public void Call()
        {
            if (Interlocked.Exchange(ref _isCalled, 1) == 0) ThreadPool.UnsafeQueueUserWorkItem(this, preferLocal: false);
        }

        public void Execute()
        {
            all.Work(train);
            Volatile.Write(ref _isCalled, 0);
        }
    }
}
