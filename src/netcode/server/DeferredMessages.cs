namespace Kovra.Netcode;

/// <summary>
/// The reliable messages that a client on a full line gets later, so that voices reach it in time. They keep their order. Of each
/// object only the latest pose is kept: whoever moves a thing wildly costs a narrow line little, and all see the same in the end.
/// </summary>
internal sealed class DeferredMessages(ServerSession session)
{
    // Seconds. Each voice has to wait for all that has left before it.
    private const float LongestQueue = 0.1f;

    // A flood pauses for less than that.
    private const double SecondsToRecover = 2;
    private const double SecondsToPayOff = 1;

    // Bytes a second. The smallest leaves even where voices alone fill the line; the first is half of a line of 500 kbit/s.
    private const double SmallestRate = 4_000, FirstRate = 30_000;

    // By half in a second: faster than lines change, and slow enough to notice the queue in time.
    private const double Growth = 0.5;

    // Minutes on a line of 500 kbit/s.
    private const int MostBytes = 4 * MessageLimits.LongestReliable;

    private readonly LinkedList<Deferred> _messages = [];
    private readonly Dictionary<uint, LinkedListNode<Deferred>> _poses = [];
    private readonly MessageWriter _writer = new();
    private double _neededUntil;
    private double _tookAt;
    private double _bytesPerSecond = FirstRate;
    private double _room;

    /// <summary>With hysteresis: from the longest queue on until nothing queues. Otherwise there would always be a short one.</summary>
    private bool _isLineFull;
    private int _bytes;

    public bool IsEmpty => _messages.Count == 0;

    /// <summary>The client takes so little that it will never catch up.</summary>
    public bool IsHopeless => _bytes > MostBytes;

    /// <summary>Stays true for a while after the client has caught up, or a flood would fill its line again and again.</summary>
    public bool IsNeeded(ConnectionQuality line)
    {
        if (!IsEmpty || line.SecondsQueued > LongestQueue) _neededUntil = session.Now + SecondsToRecover;
        return session.Now < _neededUntil;
    }

    /// <param name="messages">Each after its length.</param>
    public void Add(ReadOnlySpan<byte> messages)
    {
        for (var rest = new MessageReader(messages); rest.Remaining > 0;)
        {
            var block = rest.ReadBlock();
            var message = block.ReadRaw(block.Remaining);
            var reader = new MessageReader(message);
            if (reader.ReadUShort() == MessageKind.ExactPose) AddPose(ExactPose.Read(ref reader, session.Clock));
            else AddLast(message);
        }
    }

    /// <summary>Appends what may leave now.</summary>
    public void Take(MessageWriter share, ConnectionQuality line)
    {
        NoteQueue(line.SecondsQueued);
        var rate = _isLineFull ? SmallestRate : _bytesPerSecond;
        // A long message leaves as a whole and uses up the allowance of many seconds. Once the line is free, one second is enough.
        if (!_isLineFull) _room = Math.Max(_room, -rate * SecondsToPayOff);
        // In a quiet room this is called rarely, and a long pause must not save up a flood.
        _room = Math.Min(_room + rate * Math.Min(session.Now - _tookAt, SecondsToPayOff), rate * LongestQueue);
        _tookAt = session.Now;
        while (!IsEmpty && _room > 0) _room -= TakeOne(share);
        if (!IsEmpty && !_isLineFull) _bytesPerSecond *= 1 + Growth * session.Clock.FrameSeconds;
    }

    /// <summary>Appends the rest, if the client can still have it in time.</summary>
    public void TakeLast(MessageWriter share)
    {
        while (!IsEmpty && !IsHopeless) TakeOne(share);
    }

    // Nobody knows how much room voices and movements leave on the line. So the rate grows until packets queue, and then halves.
    private void NoteQueue(float seconds)
    {
        var wasFull = _isLineFull;
        _isLineFull = seconds > (wasFull ? 0 : LongestQueue);
        if (_isLineFull && !wasFull) _bytesPerSecond = Math.Max(_bytesPerSecond / 2, SmallestRate);
    }

    // It goes to the end, for a call that came in between may have moved the object as well.
    private void AddPose(ExactPose pose)
    {
        if (_poses.TryGetValue(pose.Id, out var overtaken))
        {
            var reader = new MessageReader(overtaken.Value.Message.AsSpan(sizeof(ushort)));
            if (ExactPose.Read(ref reader, session.Clock).IsJump) pose = pose with { IsJump = true };
            Remove(overtaken);
        }
        _writer.Clear();
        pose.Write(_writer, session.Clock);
        _poses[pose.Id] = AddLast(_writer.Written, pose.Id);
    }

    private LinkedListNode<Deferred> AddLast(ReadOnlySpan<byte> message, uint pose = 0)
    {
        _bytes += message.Length;
        return _messages.AddLast(new Deferred(message.ToArray(), pose));
    }

    private int TakeOne(MessageWriter share)
    {
        var next = _messages.First!;
        Outbox.Frame(share, next.Value.Message);
        Remove(next);
        return next.Value.Message.Length;
    }

    private void Remove(LinkedListNode<Deferred> node)
    {
        _messages.Remove(node);
        _bytes -= node.Value.Message.Length;
        if (node.Value.Pose != 0) _poses.Remove(node.Value.Pose);
    }

    /// <param name="Pose">The number of the transform whose exact pose this is; 0 for all else.</param>
    private readonly record struct Deferred(byte[] Message, uint Pose);
}
