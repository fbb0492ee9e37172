namespace Kovra.Netcode;

/// <summary>Puts the stream of a <see cref="ReliableSender"/> together again and cuts it into messages.</summary>
sealed class ReliableReceiver
{
    // More holes than this never come from a sender of ours.
    private const int MostHoles = 1024;
    private const int LargestKept = 64 << 10;

    private byte[] _bytes = [];
    private int _taken;
    private readonly ByteRanges _ahead = new();

    // Positions in the stream: the first byte that we keep, and the first one that is missing.
    private long _start;
    private long _missing;

    /// <summary>Set when the stream holds what no sender of ours would send.</summary>
    public bool IsBroken { get; private set; }

    /// <summary>How long the whole stream may get.</summary>
    public long MostBytes { get; set; } = long.MaxValue;

    public void Add(uint lowHalfOfPosition, ReadOnlySpan<byte> piece)
    {
        ForgetTaken();
        var position = _missing + (int)(lowHalfOfPosition - (uint)_missing);
        var end = position + piece.Length;
        IsBroken |= position < 0 || end > Math.Min(MostBytes, ReliableWindow.EndAfter(_missing)) || _ahead.Count > MostHoles;
        if (IsBroken || end <= _missing) return;

        if (position < _missing)
        {
            piece = piece[(int)(_missing - position)..];
            position = _missing;
        }
        Reserve((int)(end - _start));
        piece.CopyTo(_bytes.AsSpan((int)(position - _start)));
        _ahead.Add(position, end);
        if (_ahead[0].Start > _missing) return;
        _missing = _ahead[0].End;
        _ahead.Remove(_ahead[0].Start, _missing);
    }

    /// <summary>The next message that is complete. It is a view that ends with the next call.</summary>
    public bool TryTake(out ReadOnlySpan<byte> message)
    {
        message = default;
        var ready = _bytes.AsSpan(_taken, (int)(_missing - _start) - _taken);
        if (ready.IsEmpty) return false;
        var sizeOfLength = 1 + VarInt.SizeAfter(ready[0]);
        if (ready.Length < sizeOfLength) return false;
        var length = VarInt.Read(ready[0], ready[1..sizeOfLength]);
        IsBroken |= length is 0 or > MessageLimits.LongestReliable;
        if (IsBroken || ready.Length - sizeOfLength < (int)length) return false;
        message = ready.Slice(sizeOfLength, (int)length);
        _taken += sizeOfLength + (int)length;
        return true;
    }

    private void ForgetTaken()
    {
        if (_taken == 0) return;
        var last = _ahead.Count > 0 ? _ahead[_ahead.Count - 1].End : _missing;
        var rest = _bytes.AsSpan(_taken, (int)(last - _start) - _taken);
        if (rest.IsEmpty && _bytes.Length > LargestKept) _bytes = [];
        else rest.CopyTo(_bytes);
        _start += _taken;
        _taken = 0;
    }

    private void Reserve(int size)
    {
        if (size > _bytes.Length) Array.Resize(ref _bytes, Math.Max(size, Math.Max(256, _bytes.Length * 2)));
    }
}
