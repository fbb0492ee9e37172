/// <summary>A queue of samples with a fixed capacity. When it is full, new samples overwrite the oldest.</summary>
public sealed class FloatRingBuffer(int capacity)
{
    private const int SmallestCapacity = 256;

    /// <summary>
    /// A request below 256, even zero or negative, still gets 256 slots, so the modulo in Skip has
    /// a divisor above zero.
    /// </summary>
    private readonly float[] _buffer = new float[Math.Max(capacity, SmallestCapacity)];
    private int _head;
    /// <summary>
    /// Equal to _head both when the queue is empty and when it is full; Count tells the two apart.
    /// </summary>
    private int _tail;

    public int Count { get; private set; }
    public int Capacity => _buffer.Length;

    public void Write(float sample)
    {
        _buffer[_tail] = sample;
        _tail = After(_tail);
        // Full: the sample just written replaced the oldest, so the head follows the tail.
        if (Count == Capacity) _head = _tail;
        else Count++;
    }

    public void Write(ReadOnlySpan<float> samples)
    {
        foreach (var sample in samples) Write(sample);
    }

    /// <summary>0 when it is empty.</summary>
    public float Read()
    {
        if (Count == 0) return 0;
        var sample = _buffer[_head];
        _head = After(_head);
        Count--;
        return sample;
    }

    public void Skip(int samples)
    {
        // A negative number skips nothing, and one beyond Count empties the queue.
        var skipped = Math.Clamp(samples, 0, Count);
        _head = (_head + skipped) % Capacity;
        Count -= skipped;
    }

    public void Clear() => _head = _tail = Count = 0;

    private int After(int index) => index + 1 == _buffer.Length ? 0 : index + 1;
}
