namespace Kovra.Services;

/// <summary>Troubles that wait for their requests. Of several that fit, the oldest is taken.</summary>
public sealed class TroubleQueue<T> where T : class
{
    private readonly List<(T Trouble, string Path, int Left)> _waiting = [];

    /// <summary>For the next so many requests to a path and all below it; with 0, for all until it is cleared.</summary>
    public void Add(T trouble, string path, int times)
    {
        lock (_waiting) _waiting.Add((trouble, path, times));
    }

    public void Clear()
    {
        lock (_waiting) _waiting.Clear();
    }

    public T? TakeFor(PathString path)
    {
        lock (_waiting)
        {
            var index = _waiting.FindIndex(entry => path.StartsWithSegments(entry.Path));
            if (index < 0) return null;
            var found = _waiting[index];
            if (found.Left == 1) _waiting.RemoveAt(index);
            else _waiting[index] = found with { Left = found.Left - 1 };
            return found.Trouble;
        }
    }
}
