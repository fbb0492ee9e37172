namespace Kovra.Netcode;

/// <summary>
/// Lets several threads work for the clients of a full room at once, as no client's share knows of another's. The caller works too,
/// and goes on when all is done.
/// </summary>
/// <typeparam name="TTool">What each thread has for itself.</typeparam>
/// <param name="work">Gets the tool, and which client it is for.</param>
sealed class Crew<TTool>(Func<TTool> newTool, Action<TTool, int> work, bool isAlone = false)
{
    // Waking a thread costs more than the work for a few clients.
    private const int ClientsPerThread = 100;
    private const int ClientsAtOnce = 8;
    private const int MostThreads = 4;

    private readonly Lock _gate = new();
    private readonly TTool _tool = newTool();
    private readonly Helper[] _helpers = isAlone ? [] : new Helper[Math.Min(MostThreads, Environment.ProcessorCount) - 1];
    private int _next;
    private int _end;
    private int _underWay;

    public void Work(int clients)
    {
        lock (_gate) (_next, _end) = (0, clients);
        var called = Math.Min(_helpers.Length, clients / ClientsPerThread);
        for (var i = 0; i < called; i++) (_helpers[i] ??= new Helper(this, newTool())).Call();
        Work(_tool);

        // Helpers that found no free thread until now are not waited for: there is nothing left for them.
        for (var wait = new SpinWait(); Volatile.Read(ref _underWay) > 0;) wait.SpinOnce(sleep1Threshold: -1);
    }

    private void Work(TTool tool)
    {
        while (TryTake(out var first, out var end))
        {
            try
            {
                for (var i = first; i < end; i++) work(tool, i);
            }
            finally { Interlocked.Decrement(ref _underWay); }
        }
    }

    private bool TryTake(out int first, out int end)
    {
        lock (_gate)
        {
            first = _next;
            end = _next = Math.Min(first + ClientsAtOnce, _end);
            if (first < end) Interlocked.Increment(ref _underWay);
            return first < end;
        }
    }

    private sealed class Helper(Crew<TTool> crew, TTool tool) : IThreadPoolWorkItem
    {
        private int _isCalled;

        public void Call()
        {
            if (Interlocked.Exchange(ref _isCalled, 1) == 0) ThreadPool.UnsafeQueueUserWorkItem(this, preferLocal: false);
        }

        public void Execute()
        {
            crew.Work(tool);
            Volatile.Write(ref _isCalled, 0);
        }
    }
}
