namespace Kovra.Netcode;

/// <summary>
/// Passes on values that change all the time, such as where people look. While one changes, clients get it as they get poses:
/// rounded, at the risk of being lost, and from far away less often. Once it rests they get it exactly, and for certain.
/// </summary>
internal sealed class ServerStreams(ServerSession session)
{
    // Three times as long as between two looks that a player sends.
    private const double RestsAfter = 0.15;

    private readonly List<NetworkComponent> _changing = [];
    private readonly DueUpdates _due = new();
    private readonly MessageWriter _values = new();
    private readonly MessageWriter _packet = new();
    private Entry[] _entries = new Entry[64];
    private long _tick;

    public void NoteChange(NetworkComponent component)
    {
        component.StreamedAt = session.Now;
        component.StreamedTick = _tick;
        if (component.IsStreaming) return;
        component.IsStreaming = true;
        _changing.Add(component);
    }

    /// <summary>Runs with the server's send rate; <see cref="Send"/> follows for each client.</summary>
    public void Collect()
    {
        Settle();
        List();
        _tick++;
    }

    /// <summary>Several threads do this for different clients.</summary>
    public void Send(NetworkConnection connection, Viewpoint view, UpdateWriter writer)
    {
        var packet = writer.Values;
        var lastId = Begin(packet);
        foreach (var index in writer.Find(_due, view))
        {
            ref readonly var entry = ref _entries[index];
            if (!entry.Observers.Contains(connection)) continue;
            if (packet.Length + sizeof(ulong) + entry.End - entry.Start > MessageLimits.LongestUnreliable)
            {
                connection.Pass(packet.Written, Channel.Unreliable);
                lastId = Begin(packet);
            }
            packet.WriteUInt(entry.Id - lastId);
            packet.WriteRaw(_values.Written[entry.Start..entry.End]);
            lastId = entry.Id;
        }
        if (lastId > 0) connection.Pass(packet.Written, Channel.Unreliable);
    }

    private void Settle()
    {
        var kept = 0;
        for (var i = 0; i < _changing.Count; i++)
        {
            var component = _changing[i];
            component.IsStreaming = !component.IsDestroyed && component.IsServer;
            if (component.IsStreaming && session.Now - component.StreamedAt >= RestsAfter)
            {
                component.IsStreaming = false;
                SendExact(component);
            }
            if (component.IsStreaming) _changing[kept++] = component;
        }
        _changing.RemoveRange(kept, _changing.Count - kept);
        // Within a packet numbers ascend, so that the steps between them are short.
        _changing.Sort(static (one, other) => one.NetworkObject!.NetworkId.CompareTo(other.NetworkObject!.NetworkId));
    }

    private void SendExact(NetworkComponent component)
    {
        var thing = component.NetworkObject!;
        _packet.Clear();
        _packet.WriteUShort(MessageKind.StreamRests);
        _packet.WriteFixedUInt(session.Clock.ToWire(session.Clock.Now));
        _packet.WriteUInt(thing.NetworkId);
        _packet.WriteUInt((uint)component.Number);
        component.WriteStreamed(_packet, exactly: true);
        session.Outbox.Send(thing.Observers, _packet.Written, Channel.Reliable);
    }

    private void List()
    {
        if (_entries.Length < _changing.Count) _entries = new Entry[_changing.Count * 2];
        _values.Clear();
        _due.Begin(_changing.Count, _tick);
        for (var i = 0; i < _changing.Count; i++)
        {
            var component = _changing[i];
            var thing = component.NetworkObject!;
            var start = _values.Length;
            _values.WriteUInt((uint)component.Number);
            var block = _values.BeginBlock();
            component.WriteStreamed(_values, exactly: false);
            _values.EndBlock(block);
            _due.Set(i, thing.NetworkId, (int)(_tick - component.StreamedTick), component.IsStreamedFar ? null : thing.Transform.Position);
            _entries[i] = new Entry(thing.NetworkId, start, _values.Length, thing.Observers);
        }
    }

    private uint Begin(MessageWriter packet)
    {
        packet.Clear();
        packet.WriteUShort(MessageKind.Stream);
        packet.WriteFixedUInt(session.Clock.ToWire(session.Clock.Now));
        return 0;
    }

    private readonly record struct Entry(uint Id, int Start, int End, Audience Observers);
}
