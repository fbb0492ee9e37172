namespace Kovra.Engine;

/// <summary>
/// Hands the newest state from one thread to another. Neither ever waits: each owns one of three boxes, and both swap
/// theirs for the one in the middle.
/// </summary>
internal sealed class Latest<T>(T one, T two, T three) where T : class
{
    private const int Unread = 4;
    private readonly T[] _boxes = [one, two, three];
    private int _writing, _middle = 1, _reading = 2;

    /// <summary>The writer's own box. What stands in it is old, not the last thing sent.</summary>
    public T Next => _boxes[_writing];

    public void Send() => _writing = Interlocked.Exchange(ref _middle, _writing | Unread) & ~Unread;

    /// <summary>For the reader; null when nothing came since the last time. Valid until the next call.</summary>
    public T? Take()
    {
        if ((Volatile.Read(ref _middle) & Unread) == 0) return null;
        _reading = Interlocked.Exchange(ref _middle, _reading) & ~Unread;
        return _boxes[_reading];
    }
}
