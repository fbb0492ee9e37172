using System.Diagnostics.CodeAnalysis;

namespace Kovra.Engine;

/// <summary>
/// Does each piece of work once, whoever asks for it first and on whatever thread; all others wait for that one. Work
/// that in the end would wait for itself is refused, also when the circle runs over several threads.
/// </summary>
internal sealed class SharedLoads<TKey, TValue>(Func<TKey, TValue> work, Predicate<TValue> isGone) where TKey : notnull
{
    private sealed class Load : LoadInProgress
    {
        public TValue? Value;
    }

    private const int DeepestNesting = 50;

    private readonly Dictionary<TKey, Load> _loads = [];

    /// <summary>False when the work would contain itself, or when too many hold one another for the stack.</summary>
    public bool TryGet(TKey key, [MaybeNullWhen(false)] out TValue value)
    {
        var outer = LoadInProgress.OfThisThread;
        Load? load;
        bool isMine;
        lock (LoadInProgress.Gate)
        {
            isMine = !_loads.TryGetValue(key, out load) || load.IsDone && isGone(load.Value!);
            if (isMine && outer is { Depth: DeepestNesting }) return Refuse(out value);
            if (isMine) _loads[key] = load = new Load { Depth = outer == null ? 0 : outer.Depth + 1 };
            else if (!load!.IsDone)
            {
                if (load.WaitsInTheEndFor(outer)) return Refuse(out value);
                outer?.WaitsFor = load;
                while (!load.IsDone) Monitor.Wait(LoadInProgress.Gate);
                outer?.WaitsFor = null;
            }
            if (!isMine)
            {
                value = load!.Value!;
                return true;
            }
            outer?.WaitsFor = load;
        }
        LoadInProgress.OfThisThread = load;
        try { value = load!.Value = work(key); }
        finally
        {
            LoadInProgress.OfThisThread = outer;
            lock (LoadInProgress.Gate)
            {
                load!.IsDone = true;
                outer?.WaitsFor = null;
                Monitor.PulseAll(LoadInProgress.Gate);
            }
        }
        return true;
    }

    private static bool Refuse(out TValue? value)
    {
        value = default;
        return false;
    }

    /// <summary>All that was made so far, and forgets it.</summary>
    public List<TValue> TakeAll()
    {
        lock (LoadInProgress.Gate)
        {
            List<TValue> made = [.. _loads.Values.Where(load => load.IsDone).Select(load => load.Value!)];
            _loads.Clear();
            return made;
        }
    }
}

internal abstract class LoadInProgress
{
    public static readonly object Gate = new();

    [ThreadStatic] public static LoadInProgress? OfThisThread;

    public bool IsDone;
    public int Depth;
    public LoadInProgress? WaitsFor;

    public bool WaitsInTheEndFor(LoadInProgress? other)
    {
        for (var next = this; next != null; next = next.WaitsFor)
            if (next == other) return true;
        return false;
    }
}
