namespace Kovra.Netcode;

/// <summary>
/// Sends keep-alives, which tell the other ends that this program lives while it is too busy to flush, as when it loads
/// a room. Not for ever: a program that hangs has to be given up.
/// </summary>
sealed class Heartbeat : IDisposable
{
    private static readonly TimeSpan Interval = TimeSpan.FromSeconds(1);
    private static readonly TimeSpan LongestBusy = TimeSpan.FromMinutes(1);

    private readonly IDatagramPort _port;
    private readonly TimeProvider _time;
    private readonly ITimer _timer;
    private readonly List<Link> _links = [];
    private readonly byte[] _packet = new byte[Packet.HeaderSize + 1 + Packet.TagSize];
    private long _flushedAt;

    public Heartbeat(IDatagramPort port, TimeProvider time)
    {
        _port = port;
        _time = time;
        _flushedAt = time.GetTimestamp();
        _timer = time.CreateTimer(_ => Beat(), null, Interval, Interval);
    }

    public void Add(Link link)
    {
        lock (_links) _links.Add(link);
    }

    /// <summary>After this the link can be disposed.</summary>
    public void Remove(Link link)
    {
        lock (_links) _links.Remove(link);
    }

    public void NoteFlush() => Volatile.Write(ref _flushedAt, _time.GetTimestamp());

    /// <summary>After this the port can be disposed.</summary>
    public void Dispose()
    {
        _timer.Dispose();
        lock (_links) _links.Clear();
    }

    private void Beat()
    {
        var busy = _time.GetElapsedTime(Volatile.Read(ref _flushedAt));
        if (busy < Interval || busy > LongestBusy) return;
        lock (_links)
        {
            foreach (var link in _links)
            {
                link.WritePulse(_packet);
                _port.Send(link.Peer, _packet);
            }
        }
    }
}
