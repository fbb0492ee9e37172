namespace Kovra.Engine;

/// <summary>A queue of samples for one thread at a time. When it is full, new samples overwrite the oldest.</summary>
public sealed class FloatRingBuffer(int capacity)
{
    private const int SmallestCapacity = 256;

    private readonly float[] _buffer = new float[Math.Max(capacity, SmallestCapacity)];
    private int _head;
    private int _tail;

    public int Count { get; private set; }
    public int Capacity => _buffer.Length;

    /// <summary>Without taking it; 0 is the oldest of those that are there.</summary>
    public float this[int index] => _buffer[(_head + index) % Capacity];

    public void Write(float sample)
    {
        _buffer[_tail] = sample;
        _tail = After(_tail);
        if (Count == Capacity) _head = _tail;
        else Count++;
    }

    public void Write(ReadOnlySpan<float> samples)
    {
        while (!samples.IsEmpty)
        {
            var length = Math.Min(samples.Length, Capacity - _tail);
            samples[..length].CopyTo(_buffer.AsSpan(_tail));
            samples = samples[length..];
            _tail = (_tail + length) % Capacity;
            Count = Math.Min(Count + length, Capacity);
        }
        if (Count == Capacity) _head = _tail;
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

    /// <summary>As many as are there and fit. Gives their number.</summary>
    public int Read(Span<float> output)
    {
        var length = Math.Min(output.Length, Count);
        var beforeWrap = Math.Min(length, Capacity - _head);
        _buffer.AsSpan(_head, beforeWrap).CopyTo(output);
        _buffer.AsSpan(0, length - beforeWrap).CopyTo(output[beforeWrap..]);
        Skip(length);
        return length;
    }

    public void Skip(int samples)
    {
        var skipped = Math.Clamp(samples, 0, Count);
        _head = (_head + skipped) % Capacity;
        Count -= skipped;
    }

    public void Clear() => _head = _tail = Count = 0;

    private int After(int index) => index + 1 == _buffer.Length ? 0 : index + 1;
}
