using System.Buffers.Binary;
using System.Net;
using Kovra.Engine;

namespace Kovra.Netcode;

/// <summary>
/// One end of a connection, the same on server and client: seals and opens packets, repeats what got lost, and notices
/// when the other end is gone. It has no clock and no socket of its own.
/// </summary>
sealed class Link : IDisposable
{
    public const double LongestSilence = 5;

    // Several in a row may get lost before the other end gives up.
    private const double LongestOwnSilence = 1;
    private const double LongestClosing = 2;

    // More than a program may be busy that only sends keep-alives.
    private const double LongestStuck = 75;

    // A client that takes anything gets nowhere near: the server sends it less.
    private const int MostWaiting = 4 * MessageLimits.LongestReliable;
    private const int PieceHeaderSize = 1 + 2 + 4;

    // A sixth of a packet. That costs less than another call of the system.
    private const int LargestPadding = Packet.Size / 6;

    // More than the 20 ms after which a speaker sends the next message.
    private const double SecondsBeforeLastCopy = 0.03;

    // Two messages of one speaker.
    private const double SecondsPerPacket = 0.04;
    private const int FarewellCopies = 3;
    private const byte FarewellOfFullRoom = 1, FarewellAfterLoss = 2;

    private readonly PacketSeal _seal;
    private readonly MessageHandler _handle;
    private readonly ReceivedNumbers _received = new();
    private readonly ReliableReceiver _reliableIn = new();
    private readonly ReliableSender _reliableOut = new();
    private readonly TickQueue _ticks = new();
    private readonly CongestionControl _congestion = new();
    private readonly SentPackets _sent;
    private readonly Backlog _backlog;

    private double _heardAt;
    private double _askedAt = double.NegativeInfinity;
    private double _nextPacketAt = double.NegativeInfinity;
    private double _closingAt = double.PositiveInfinity;
    private long _newestPulse;
    private long _pulsesSent;
    private long _bytesSent;
    private long _bytesReceived;
    private long _unreliableBytes;
    private bool _endsAsFull;

    public delegate void MessageHandler(ReadOnlySpan<byte> message, Channel channel);

    public Link(uint id, PacketSeal seal, SocketAddress peer, MessageHandler handle, double now)
    {
        Id = id;
        Peer = peer;
        _seal = seal;
        _handle = handle;
        _heardAt = now;
        _sent = new SentPackets(_reliableOut, _congestion);
        _backlog = new Backlog(_reliableOut, _congestion);
    }

    /// <summary>Stands in each packet. Random, so that nobody who cannot see the packets can even bother the cipher.</summary>
    public uint Id { get; }

    /// <summary>Replaced, never changed: the thread of <see cref="Heartbeat"/> reads it too.</summary>
    public SocketAddress Peer { get; private set; }

    /// <summary>All that the other end may send on each channel; more is bad data.</summary>
    public long MostBytes
    {
        get => _reliableIn.MostBytes;
        set => _reliableIn.MostBytes = value;
    }

    /// <summary>
    /// What the server calls this connection. 0 until the first sealed packet came; only then is the connection announced.
    /// </summary>
    public int Number { get; set; }

    /// <summary>Why the other end, or its data, ended this.</summary>
    public DisconnectReason? End { get; private set; }

    public bool IsOpen => End == null && double.IsPositiveInfinity(_closingAt);

    public ConnectionQuality Quality => new((float)_congestion.RoundTrip, (float)_congestion.Variance, _bytesSent, _bytesReceived,
        (float)_congestion.LossShare, _reliableOut.Waiting, (float)_backlog.Seconds,
        (float)_backlog.SecondsQueued, !_ticks.IsEmpty);

    public void Send(ReadOnlySpan<byte> message, Channel channel)
    {
        var longest = channel == Channel.Reliable ? MessageLimits.LongestReliable : MessageLimits.LongestUnreliable;
        if (message.Length > longest)
            throw new ArgumentException($"A message of {message.Length} bytes is too long for the {channel} channel, "
                + $"which takes {longest}. Split it{(channel == Channel.Unreliable ? ", or send it reliably" : "")}.");
        if (message.IsEmpty) throw new ArgumentException("An empty message would not arrive. Give it at least its id.");
        if (!IsOpen) return;
        if (channel == Channel.Unreliable) _ticks.Add(message);
        else if (_reliableOut.Waiting + message.Length <= MostWaiting) _reliableOut.Add(message);
        else End = DisconnectReason.TooSlow;
    }

    /// <summary>False for a packet that the other end did not make, or that came before: nothing has changed then.</summary>
    public bool TryOpen(Span<byte> packet, double now, out Span<byte> body)
    {
        body = default;
        if (packet.Length <= Packet.HeaderSize + Packet.TagSize) return false;
        var isPulse = packet[0] == (byte)PacketKind.Pulse;
        var number = isPulse ? Packet.LowNumberOf(packet) : _received.Complete(Packet.LowNumberOf(packet));
        var isNew = isPulse ? number > _newestPulse : _received.IsNew(number);
        if (!isNew || !_seal.TryOpen(packet, number, out body)) return false;
        if (isPulse) _newestPulse = number;
        else
        {
            if (number > _received.Newest + 1) _congestion.NoteLossOfPeer(now);
            _received.Add(number, now);
        }
        _heardAt = now;
        _bytesReceived += packet.Length;
        return true;
    }

    /// <summary>
    /// For a packet that has just opened: answers go to where the newest came from. A router may give a client another port,
    /// and a phone changes its network.
    /// </summary>
    public void FollowSender(ReadOnlySpan<byte> packet, SocketAddress from)
    {
        var isNewest = packet[0] == (byte)PacketKind.Cargo && Packet.LowNumberOf(packet) == (uint)_received.Newest;
        if (isNewest && !from.Equals(Peer)) Peer = from.Copy();
    }

    /// <summary>Takes in an opened packet and hands on the messages that it completes.</summary>
    public void Read(PacketKind kind, ReadOnlySpan<byte> body, double now)
    {
        if (End != null || kind == PacketKind.Pulse) return;
        if (kind == PacketKind.Farewell)
        {
            End = body switch
            {
                [FarewellOfFullRoom] => DisconnectReason.Full,
                [FarewellAfterLoss] => DisconnectReason.NothingHeard,
                _ => DisconnectReason.ClosedByPeer,
            };
            return;
        }
        var packet = new MessageReader(body);
        if (!_sent.TryReadReport(ref packet, now)) End = DisconnectReason.BadData;
        else if (packet.Remaining > 0)
        {
            _received.WantReport(now);
            ReadMessages(ref packet);
        }
    }

    /// <summary>Sends the disconnect packet as soon as the other end has all reliable messages.</summary>
    /// <param name="asFull">Tells the client that the last place went to somebody else while it waited.</param>
    public void BeginClose(double now, bool asFull = false)
    {
        _endsAsFull |= asFull;
        if (double.IsPositiveInfinity(_closingAt)) _closingAt = now;
    }

    public bool HasClosed(double now) => _closingAt <= now && (_reliableOut.Waiting == 0 || now - _closingAt > LongestClosing);

    public bool IsSilent(double now, double patience = LongestSilence) => now - _heardAt > patience;

    public void Flush(double now, PacketTrain train)
    {
        _sent.GiveUpUnanswered(now);
        if (WaitsForMore(now)) return;
        _ticks.CompleteTick();
        var allowed = _congestion.Allow(now);
        if (allowed > 0) RepeatLatest(now);
        var isFirst = true;
        for (; HasMore && allowed > 0; isFirst = false) allowed -= SendCargo(now, train, isFirst);
        if (HasMore) _congestion.WasFull();
        if (!isFirst && _congestion.WantsFewerPackets(now))
            _nextPacketAt = Math.Clamp(_nextPacketAt, now - SecondsPerPacket / 2, now) + SecondsPerPacket;
        if (isFirst && (_received.IsReportDue(now) || now - _askedAt >= LongestOwnSilence)) SendCargo(now, train, true);
        train.Leave(Peer);
        _backlog.Update(now);
        if (_backlog.SecondsStuck > LongestStuck) End ??= DisconnectReason.TooSlow;
    }

    /// <summary>Tells the other end that this is over. Several times, since nobody will repeat it.</summary>
    /// <param name="afterLoss">Tells the server that nobody wanted to leave, and that the client will try to come back.</param>
    public void SayFarewell(PacketTrain train, bool afterLoss = false)
    {
        for (var i = 0; i < FarewellCopies; i++)
        {
            train.Next[Packet.HeaderSize] = _endsAsFull ? FarewellOfFullRoom : afterLoss ? FarewellAfterLoss : default;
            SealAndAdd(PacketKind.Farewell, 1, train);
            train.Leave(Peer);
            _sent.Add(0, 0, 0, 0, false);
        }
    }

    /// <summary>For the thread of <see cref="Heartbeat"/>: this touches nothing that the rest of the link uses.</summary>
    public void WritePulse(Span<byte> packet)
    {
        packet[Packet.HeaderSize] = 0;
        Packet.WriteHeader(packet, PacketKind.Pulse, Id, ++_pulsesSent);
        _seal.ClosePulse(packet, _pulsesSent);
    }

    public void Dispose() => _seal.Dispose();

    // On a tight line several messages share a packet. Never while the other end waits for something, or when nothing will follow.
    private bool WaitsForMore(double now) =>
        now < _nextPacketAt && IsOpen && !_reliableOut.IsLate && !_received.IsReportDue(now);

    private bool HasMore => !_ticks.IsEmpty || _reliableOut.Ready > 0;

    // Copies travel with the next message. The last one before a silence has no next, and its copy gets a packet of its own.
    private void RepeatLatest(double now)
    {
        if (!HasMore && now - _askedAt < SecondsBeforeLastCopy) return;
        var ready = _reliableOut.Ready;
        _reliableOut.RepeatLatest(_congestion.Copies, _congestion.RoomToRepeat(now) - ready, _congestion.SpareRoomToRepeat(now) - ready);
    }

    private int SendCargo(double now, PacketTrain train, bool withReport)
    {
        var body = train.Next.Slice(Packet.HeaderSize, Packet.BodySize);
        body[0] = 0;
        var reportEnd = withReport ? _received.WriteReport(body, now) : 1;
        var length = reportEnd + _ticks.Take(body[reportEnd..^RoomForPiece(body.Length - reportEnd)]);
        length += WritePiece(body[length..], out var position, out var pieceSize);

        // Anything beyond an ack makes the other end ack in turn, which shows that it lives and how far it is.
        if (length == reportEnd && now - _askedAt >= LongestOwnSilence) body[length++] = 0;
        var isAwaited = length > reportEnd;
        if (isAwaited) _askedAt = now;

        // A full packet lets the next one join the same batched send.
        if (HasMore && body.Length - length <= LargestPadding)
        {
            body[length..].Clear();
            length = body.Length;
        }
        var size = SealAndAdd(PacketKind.Cargo, length, train) + Packet.HeadersBelow;
        _sent.Add(now, size, position, pieceSize, isAwaited);
        return size;
    }

    // Reliable messages go first, for a late movement is forgiven, a late voice is not. But where so many have queued up
    // that they fill packets alone, both channels take turns.
    private int RoomForPiece(int room)
    {
        var ready = _reliableOut.Ready;
        var isTicksTurn = ready >= room && _sent.Next % 2 == 0;
        return ready == 0 || isTicksTurn ? 0 : Math.Min(PieceHeaderSize + ready, room);
    }

    private int WritePiece(Span<byte> target, out long position, out int size)
    {
        (position, size) = (0, 0);
        var ready = _reliableOut.Ready;
        if (ready == 0 || target.Length <= PieceHeaderSize) return 0;
        size = _reliableOut.Take(target[PieceHeaderSize..], out position);
        target[0] = 0;
        BinaryPrimitives.WriteUInt16LittleEndian(target[1..], (ushort)size);
        BinaryPrimitives.WriteUInt32LittleEndian(target[3..], (uint)position);
        return PieceHeaderSize + size;
    }

    private int SealAndAdd(PacketKind kind, int bodyLength, PacketTrain train)
    {
        var size = Packet.HeaderSize + bodyLength + Packet.TagSize;
        var packet = train.Next[..size];
        Packet.WriteHeader(packet, kind, Id, _sent.Next);
        _seal.Close(packet, _sent.Next);
        _bytesSent += size;
        train.Add(size, Peer);
        return size;
    }

    private void ReadMessages(ref MessageReader packet)
    {
        while (packet.Remaining > 0)
        {
            var length = packet.ReadUInt();
            if (length == 0 && !packet.Failed)
            {
                ReadPiece(ref packet);
                return;
            }
            var message = packet.ReadRaw((int)Math.Min(length, int.MaxValue));
            _unreliableBytes += message.Length;
            if (packet.Failed || _unreliableBytes > MostBytes) End = DisconnectReason.BadData;
            if (!IsOpen) return;
            HandOn(message, Channel.Unreliable);
        }
    }

    // What is left in a packet after the last message: a piece of the reliable stream, or padding.
    private void ReadPiece(ref MessageReader packet)
    {
        if (packet.Remaining < PieceHeaderSize - 1) return;
        var length = packet.ReadUShort();
        var position = BinaryPrimitives.ReadUInt32LittleEndian(packet.ReadRaw(4));
        if (length == 0 || !IsOpen) return;
        var piece = packet.ReadRaw(length);
        if (!packet.Failed)
        {
            _reliableIn.Add(position, piece);
            while (IsOpen && _reliableIn.TryTake(out var message)) HandOn(message, Channel.Reliable);
        }
        if (packet.Failed || _reliableIn.IsBroken) End = DisconnectReason.BadData;
    }

    // A handler that fails has cost this message, not the connection, and not the packets of others.
    private void HandOn(ReadOnlySpan<byte> message, Channel channel)
    {
        try
        {
            _handle(message, channel);
        }
        catch (Exception failure)
        {
            Log.Error($"A message of {message.Length} bytes could not be handled. {failure}");
        }
    }
}
