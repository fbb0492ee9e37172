/*
 * Holds sent packets back in a queue ordered by due time and loses a share of them, while received
 * ones pass straight through. Nothing runs in the background: Send and TryReceive each deliver
 * what is due by then. The queue has no lock, so CanSendFromManyThreads must stay false.
 */
using System.Buffers;
using System.Net;

namespace Kovra.Netcode;

/// <summary>Loses, delays and reorders what is sent through another port.</summary>
sealed class WeatherPort(IDatagramPort port, LinkWeather weather, TimeProvider time, Random random) : IDatagramPort
{
    private readonly PriorityQueue<(SocketAddress To, byte[] Packet, int Size), long> _onTheWay = new();

    public IPEndPoint Address => port.Address;
    public SocketAddress From => port.From;
    public bool CanSendFromManyThreads => false;
    public SocketAddress Reach(IPEndPoint peer) => port.Reach(peer);

    public void Send(SocketAddress to, ReadOnlySpan<byte> packets)
    {
        for (; packets.Length > 0; packets = packets[Math.Min(Packet.Size, packets.Length)..])
        {
            // Drawn for each packet, not for the batch; the loop still steps past a lost one. A
            // share of 0 loses nothing.
            if (random.NextDouble() < weather.LossShare) continue;
            var size = Math.Min(Packet.Size, packets.Length);
            var packet = ArrayPool<byte>.Shared.Rent(size);
            packets[..size].CopyTo(packet);
            var wait = weather.Delay + weather.Jitter * random.NextDouble();
            // The size is kept because a rented array may be longer than asked for.
            _onTheWay.Enqueue((to.Copy(), packet, size), time.GetTimestamp() + (long)(wait.TotalSeconds * time.TimestampFrequency));
        }
        Deliver();
    }

    public bool TryReceive(out Span<byte> packet)
    {
        Deliver();
        return port.TryReceive(out packet);
    }

    public void Dispose() => port.Dispose();

    private void Deliver()
    {
        while (_onTheWay.TryPeek(out var next, out var due) && due <= time.GetTimestamp())
        {
            _onTheWay.Dequeue();
            port.Send(next.To, next.Packet.AsSpan(0, next.Size));
            // Only after Send, since the pool may hand the array out again at once.
            ArrayPool<byte>.Shared.Return(next.Packet);
        }
    }
}
