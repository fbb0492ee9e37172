namespace Kovra.Netcode;

/// <summary>
/// The unreliable messages to one peer. What is queued between two flushes belongs together and leaves together. While a
/// slow link is still busy with one tick, each later one takes the place of the one before: ticks get rarer, but none is
/// old or holds only the first half of the people.
/// </summary>
sealed class TickQueue
{
    private byte[] _leaving = [];
    private int _leavingAt;
    private int _leavingEnd;
    private byte[] _next = [];
    private int _nextEnd;
    private bool _isNextComplete;

    public bool IsEmpty => _leavingAt == _leavingEnd;

    public void Add(ReadOnlySpan<byte> message)
    {
        if (_isNextComplete)
        {
            _isNextComplete = false;
            _nextEnd = 0;
        }
        var sizeOfLength = VarInt.SizeOf((ulong)message.Length);
        var end = _nextEnd + sizeOfLength + message.Length;
        if (end > _next.Length) Array.Resize(ref _next, Math.Max(end, Math.Max(256, _next.Length * 2)));
        VarInt.Write(_next.AsSpan(_nextEnd, sizeOfLength), (ulong)message.Length);
        message.CopyTo(_next.AsSpan(_nextEnd + sizeOfLength));
        _nextEnd = end;
    }

    public void CompleteTick()
    {
        _isNextComplete = true;
        if (!IsEmpty || _nextEnd == 0) return;
        (_leaving, _next) = (_next, _leaving);
        _leavingAt = 0;
        _leavingEnd = _nextEnd;
        _nextEnd = 0;
    }

    /// <summary>As many whole messages as fit, each after its length.</summary>
    public int Take(Span<byte> target)
    {
        var start = _leavingAt;
        while (_leavingAt < _leavingEnd)
        {
            var sizeAfter = VarInt.SizeAfter(_leaving[_leavingAt]);
            var length = VarInt.Read(_leaving[_leavingAt], _leaving.AsSpan(_leavingAt + 1, sizeAfter));
            var end = _leavingAt + 1 + sizeAfter + (int)length;
            if (end - start > target.Length) break;
            _leavingAt = end;
        }
        _leaving.AsSpan(start, _leavingAt - start).CopyTo(target);
        return _leavingAt - start;
    }
}
