namespace Kovra.Netcode;

/// <summary>
/// Lets the links of a server flush on several threads at once. Sealing and sending is most of what a full room costs,
/// and no link knows of another. The caller works with them and goes on when all is sent.
/// </summary>
sealed class Departures
{
    // Waking a thread costs more than flushing a few links.
    private const int LinksPerThread = 100;
    private const int LinksAtOnce = 8;
    private const int MostThreads = 4;

    private readonly Worker[] _workers;
    private readonly CountdownEvent _busy = new(1);
    private IReadOnlyList<Link> _links = [];
    private double _now;
    private int _next;

    public Departures(IDatagramPort port)
    {
        _workers = new Worker[port.CanSendFromManyThreads ? Math.Min(MostThreads, Environment.ProcessorCount) : 1];
        for (var i = 0; i < _workers.Length; i++) _workers[i] = new Worker(this, new PacketTrain(port));
    }

    public void Flush(IReadOnlyList<Link> links, double now)
    {
        (_links, _now, _next) = (links, now, 0);
        var helpers = Math.Min(_workers.Length - 1, links.Count / LinksPerThread);
        _busy.Reset(1 + helpers);
        for (var i = 1; i <= helpers; i++) ThreadPool.UnsafeQueueUserWorkItem(_workers[i], preferLocal: false);
        _workers[0].Execute();
        _busy.Wait();
    }

    private sealed class Worker(Departures all, PacketTrain train) : IThreadPoolWorkItem
    {
        public void Execute()
        {
            while (true)
            {
                var first = Interlocked.Add(ref all._next, LinksAtOnce) - LinksAtOnce;
                if (first >= all._links.Count) break;
                for (var i = first; i < Math.Min(first + LinksAtOnce, all._links.Count); i++) all._links[i].Flush(all._now, train);
            }
            all._busy.Signal();
        }
    }
}
