/*
 * Puts a bad network in front of another port, for sending only; what is received passes
 * unchanged. Send cuts a batch into packets, loses some and holds the others in a queue ordered by
 * the time they are due. No timer empties it: held packets leave only when Send, TryReceive or
 * Dispose calls Deliver. One lock guards the queue and the draws from random.
 */
using System.Buffers;
using System.Net;

namespace Kovra.Netcode;

/// <summary>Loses, delays and reorders what is sent through another port, by whatever thread.</summary>
sealed class SimulatedPort(IDatagramPort port, LinkConditions conditions, TimeProvider time, Random random) : IDatagramPort
{
    private readonly PriorityQueue<(SocketAddress To, byte[] Packet, int Size), long> _onTheWay = new();

    public IPEndPoint Address => port.Address;
    public SocketAddress From => port.From;
    public bool CanSendFromManyThreads => false;
    public SocketAddress Reach(IPEndPoint peer) => port.Reach(peer);

    public void Send(SocketAddress to, ReadOnlySpan<byte> packets)
    {
        lock (_onTheWay)
        {
            for (; packets.Length > 0; packets = packets[Math.Min(Packet.Size, packets.Length)..])
                if (random.NextDouble() >= conditions.LossShare) Hold(to, packets[..Math.Min(Packet.Size, packets.Length)]);
        }
        Deliver(time.GetTimestamp());
    }

    public bool TryReceive(out Span<byte> packet)
    {
        Deliver(time.GetTimestamp());
        return port.TryReceive(out packet);
    }

    public void Dispose()
    {
        // What is on its way, a farewell above all, arrives also when its sender is gone.
        Deliver(long.MaxValue);
        port.Dispose();
    }

    /// <summary>
    /// Call it with the lock held. The packet is copied because the caller's span is valid only
    /// during the call.
    /// </summary>
    private void Hold(SocketAddress to, ReadOnlySpan<byte> packet)
    {
        var copy = ArrayPool<byte>.Shared.Rent(packet.Length);
        packet.CopyTo(copy);
        // With a delay of 50 ms and a jitter of 20 ms a packet waits 50 to 70 ms, so a later one
        // can overtake it.
        var wait = conditions.Delay + conditions.Jitter * random.NextDouble();
        _onTheWay.Enqueue((to.Copy(), copy, packet.Length), time.GetTimestamp() + (long)(wait.TotalSeconds * time.TimestampFrequency));
    }

    private void Deliver(long until)
    {
        lock (_onTheWay)
        {
            while (_onTheWay.TryPeek(out var next, out var due) && due <= until)
            {
                _onTheWay.Dequeue();
                port.Send(next.To, next.Packet.AsSpan(0, next.Size));
                ArrayPool<byte>.Shared.Return(next.Packet);
            }
        }
    }
}
