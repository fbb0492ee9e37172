using System.Numerics;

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

    /// <summary>Runs with the server's send rate.</summary>
    public void Send()
    {
        Settle();
        if (_changing.Count > 0)
        {
            var entries = Collect();
            foreach (var connection in session.Connections)
                if (connection is { IsReady: true, IsLocal: false }) Send(connection, entries);
        }
        _tick++;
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

    private ReadOnlySpan<Entry> Collect()
    {
        if (_entries.Length < _changing.Count) _entries = new Entry[_changing.Count * 2];
        _values.Clear();
        for (var i = 0; i < _changing.Count; i++)
        {
            var component = _changing[i];
            var thing = component.NetworkObject!;
            var start = _values.Length;
            _values.WriteUInt((uint)component.Number);
            var block = _values.BeginBlock();
            component.WriteStreamed(_values, exactly: false);
            _values.EndBlock(block);
            _entries[i] = new Entry(thing.NetworkId, (int)(_tick - component.StreamedTick), start, _values.Length, thing.Observers,
                component.IsStreamedFar ? null : thing.Transform.Position);
        }
        return _entries.AsSpan(0, _changing.Count);
    }

    private void Send(NetworkConnection connection, ReadOnlySpan<Entry> entries)
    {
        var view = Viewpoint.Of(connection, session.Manager!.NearDistance, entries.Length);
        var lastId = Begin();
        foreach (ref readonly var entry in entries)
        {
            if (!entry.Observers.Contains(connection)) continue;
            var step = entry.Place is { } place ? view.StepTo(place) : 1;
            if (entry.TicksAgo >= step || (_tick + entry.Id) % step != 0) continue;
            if (_packet.Length + sizeof(ulong) + entry.End - entry.Start > MessageLimits.LongestUnreliable)
            {
                connection.Pass(_packet.Written, Channel.Unreliable);
                lastId = Begin();
            }
            _packet.WriteUInt(entry.Id - lastId);
            _packet.WriteRaw(_values.Written[entry.Start..entry.End]);
            lastId = entry.Id;
        }
        if (lastId > 0) connection.Pass(_packet.Written, Channel.Unreliable);
    }

    private uint Begin()
    {
        _packet.Clear();
        _packet.WriteUShort(MessageKind.Stream);
        _packet.WriteFixedUInt(session.Clock.ToWire(session.Clock.Now));
        return 0;
    }

    /// <param name="Place">Null for what everybody sees as from near by.</param>
    private readonly record struct Entry(uint Id, int TicksAgo, int Start, int End, Audience Observers, Vector3? Place);
}
