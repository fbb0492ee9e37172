using Kovra.Engine;

namespace Kovra.Netcode;

/// <summary>
/// Gathers what the server sends in a frame. A message for many is written once and kept in order with the messages for
/// single connections; when the frame ends each connection gets its share in one piece.
/// </summary>
internal sealed class Outbox(ServerSession session)
{
    // With its length before it, it has to fit into what the transport takes at once.
    private const int LongestMessage = MessageLimits.LongestReliable - 8;

    // With the way itself that is about half a second; and a packet that is lost on top of it still comes within one.
    private const float MostSecondsBehind = 0.3f;

    private readonly MessageWriter _shared = new();
    private readonly List<SharedRange> _ranges = [];
    private readonly MessageWriter _share = new();
    private readonly MessageWriter _words = new();

    public void Send(NetworkConnection to, ReadOnlySpan<byte> message, Channel channel)
    {
        if (!to.IsOpen) return;
        if (channel == Channel.Reliable) to.Messages.Add(message, _shared.Length);
        else to.Pass(message, channel);
    }

    public void Send(Audience to, ReadOnlySpan<byte> message, Channel channel, NetworkConnection? except = null, bool isSkippable = false)
    {
        if (to.IsEmpty) return;
        if (channel == Channel.Reliable)
        {
            Frame(_shared, message);
            if (_ranges.Count > 0 && _ranges[^1] is var last && last.Continues(to, except, isSkippable))
                _ranges[^1] = last with { End = _shared.Length };
            else _ranges.Add(new SharedRange(to, except, isSkippable, _shared.Length));
            return;
        }
        foreach (var connection in session.Connections)
            if (connection != except && to.Contains(connection)) connection.Pass(message, channel);
    }

    public void Flush()
    {
        foreach (var connection in session.Connections) Flush(connection);
        _shared.Clear();
        _ranges.Clear();
    }

    /// <summary>Reliable messages stand one after the other, each with its length; an unreliable one travels alone.</summary>
    public static void Frame(MessageWriter packet, ReadOnlySpan<byte> message)
    {
        if (message.Length > LongestMessage)
        {
            Log.Error($"A message of {message.Length} bytes was not sent: {LongestMessage} is the most. Send large things in parts, "
                + "or as files.");
            return;
        }
        packet.WriteUInt((uint)message.Length);
        packet.WriteRaw(message);
    }

    /// <param name="isLast">For a connection that closes in the middle of a frame.</param>
    public void Flush(NetworkConnection connection, bool isLast = false)
    {
        var (own, late) = (connection.Messages, connection.DeferredMessages);
        if (_ranges.Count == 0 && own.Count == 0 && late.IsEmpty) return;
        var line = connection.Quality;
        var isBehind = late.IsNeeded(line);
        _share.Clear();
        _words.Clear();
        var (start, nextOwn) = (0, 0);
        foreach (var range in _ranges)
        {
            var isMeant = connection != range.Except && range.To.Contains(connection)
                && !(range.IsSkippable && line.SecondsBehind > MostSecondsBehind);
            if (isMeant && isBehind && range.IsSkippable) _words.WriteRaw(_shared.Written[start..range.End]);
            else if (isMeant)
            {
                while (nextOwn < own.Count && own[nextOwn].SharedBefore < range.End)
                {
                    // An own message can stand in the middle of a range.
                    var middle = Math.Max(start, own[nextOwn].SharedBefore);
                    _share.WriteRaw(_shared.Written[start..middle]);
                    _share.WriteRaw(own.BytesOf(nextOwn++));
                    start = middle;
                }
                _share.WriteRaw(_shared.Written[start..range.End]);
            }
            start = range.End;
        }
        while (nextOwn < own.Count) _share.WriteRaw(own.BytesOf(nextOwn++));
        own.Clear();
        if (isBehind)
        {
            late.Add(_share.Written);
            _share.Clear();
            _share.WriteRaw(_words.Written);
            if (isLast) late.TakeLast(_share);
            else late.Take(_share, line);
        }
        Send(connection, _share.Written);
    }

    // A share that is too long for the transport is cut between two messages.
    private static void Send(NetworkConnection connection, ReadOnlySpan<byte> share)
    {
        while (share.Length > MessageLimits.LongestReliable)
        {
            var reader = new MessageReader(share);
            var end = 0;
            for (var next = 0; next <= MessageLimits.LongestReliable; next = share.Length - reader.Remaining)
            {
                end = next;
                reader.ReadBlock();
            }
            connection.Pass(share[..end], Channel.Reliable);
            share = share[end..];
        }
        if (share.Length > 0) connection.Pass(share, Channel.Reliable);
    }

    private readonly record struct SharedRange(Audience To, NetworkConnection? Except, bool IsSkippable, int End)
    {
        public bool Continues(Audience to, NetworkConnection? except, bool isSkippable) =>
            Except == except && IsSkippable == isSkippable && To.SameAs(to);
    }
}

/// <summary>A frame's messages for one connection alone, and where they belong among the shared ones.</summary>
internal sealed class OwnMessages
{
    private readonly MessageWriter _bytes = new();
    private readonly List<(int SharedBefore, int End)> _messages = [];

    public int Count => _messages.Count;
    public (int SharedBefore, int End) this[int index] => _messages[index];

    public void Add(ReadOnlySpan<byte> message, int sharedBefore)
    {
        Outbox.Frame(_bytes, message);
        _messages.Add((sharedBefore, _bytes.Length));
    }

    public ReadOnlySpan<byte> BytesOf(int index) => _bytes.Written[(index == 0 ? 0 : _messages[index - 1].End).._messages[index].End];

    public void Clear()
    {
        _bytes.Clear();
        _messages.Clear();
    }
}
