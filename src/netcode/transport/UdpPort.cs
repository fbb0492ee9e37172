using System.Net;
using System.Net.Sockets;
using Kovra.Engine;

namespace Kovra.Netcode;

/// <summary>
/// A UDP socket. On Linux the kernel cuts a batch of packets itself (GSO) and may join them (GRO) at the other end, so that all
/// that one peer gets in a tick takes one call; elsewhere each packet takes a call of its own.
/// </summary>
sealed class UdpPort : IDatagramPort
{
    private const int BufferSize = 4 << 20;

    // Names and numbers of the kernel.
    private const int UdpLevel = 17;
    private const int UdpSegment = 103;
    private const int UdpGro = 104;

    private readonly Socket _socket;
    private bool _kernelCuts;

    // The kernel may join packets of one sender; they are handed out one by one.
    private readonly byte[] _received = new byte[1 << 16];
    private int _first;
    private int _end;

    /// <param name="address">Null means every address of this machine, of both families where it has both.</param>
    /// <param name="useKernel">False works as on systems whose kernel cuts nothing.</param>
    public UdpPort(IPAddress? address, ushort port, bool useKernel = true)
    {
        address ??= Socket.OSSupportsIPv6 ? IPAddress.IPv6Any : IPAddress.Any;
        _socket = new Socket(address.AddressFamily, SocketType.Dgram, ProtocolType.Udp) { Blocking = false };
        if (address.Equals(IPAddress.IPv6Any)) _socket.DualMode = true;
        _socket.SendBufferSize = _socket.ReceiveBufferSize = BufferSize;
        if (OperatingSystem.IsWindows()) IgnoreUnreachablePeers();
        _kernelCuts = useKernel && OperatingSystem.IsLinux() && TryLetKernelCut();
        From = new SocketAddress(address.AddressFamily);
        try
        {
            _socket.Bind(new IPEndPoint(address, port));
        }
        catch (SocketException failure)
        {
            _socket.Dispose();
            throw new IOException(
                $"UDP port {port} of {address} cannot be opened. Does another server use it? {failure.Message}.", failure);
        }
    }

    public static OpenPort In(LinkConditions conditions) => (address, port) =>
    {
        var udp = new UdpPort(address, port);
        return conditions == default ? udp : new SimulatedPort(udp, conditions, TimeProvider.System, Random.Shared);
    };

    public IPEndPoint Address => (IPEndPoint)_socket.LocalEndPoint!;

    public SocketAddress From { get; }
    public bool CanSendFromManyThreads => true;

    public SocketAddress Reach(IPEndPoint peer) =>
        (_socket.AddressFamily == AddressFamily.InterNetworkV6 ? new IPEndPoint(peer.Address.MapToIPv6(), peer.Port) : peer).Serialize();

    public void Send(SocketAddress to, ReadOnlySpan<byte> packets)
    {
        if (_kernelCuts || packets.Length <= Packet.Size)
        {
            if (TrySend(to, packets) || !_kernelCuts || packets.Length <= Packet.Size) return;
            // Some tunnels refuse batched sends; single packets pass.
            _kernelCuts = false;
            SetSegmentSize(0);
        }
        for (; packets.Length > Packet.Size; packets = packets[Packet.Size..]) TrySend(to, packets[..Packet.Size]);
        TrySend(to, packets);
    }

    public bool TryReceive(out Span<byte> packet)
    {
        if (_first == _end) (_first, _end) = (0, ReceiveNext());
        var size = Packet.SizeOfFirst(_received.AsSpan(_first.._end));
        packet = _received.AsSpan(_first, size);
        _first += size;
        return size > 0;
    }

    public void Dispose() => _socket.Dispose();

    private int ReceiveNext()
    {
        while (_socket.Poll(0, SelectMode.SelectRead))
        {
            try
            {
                if (_socket.ReceiveFrom(_received, SocketFlags.None, From) is > 0 and var length) return length;
            }
            catch (SocketException)
            {
                // A datagram that is longer than any of ours, or news of a peer that is gone. The next one may be good.
            }
        }
        return 0;
    }

    private bool TrySend(SocketAddress to, ReadOnlySpan<byte> packets)
    {
        try
        {
            _socket.SendTo(packets, SocketFlags.None, to);
            return true;
        }
        catch (SocketException failure)
        {
            // No way to the peer right now, or a full buffer: the same to us as a packet lost on its way. The others are what
            // a kernel says of a batch that it cannot cut.
            return failure.SocketErrorCode is not (SocketError.InvalidArgument or SocketError.MessageSize or SocketError.SocketError);
        }
    }

    private bool TryLetKernelCut()
    {
        try
        {
            SetSegmentSize(Packet.Size);
            _socket.SetRawSocketOption(UdpLevel, UdpGro, BitConverter.GetBytes(1));
            return true;
        }
        catch (SocketException)
        {
            Log.Info("This kernel does not cut packets for us; a full room will cost more processor time.");
            return false;
        }
    }

    private void SetSegmentSize(int bytes) => _socket.SetRawSocketOption(UdpLevel, UdpSegment, BitConverter.GetBytes(bytes));

    // SIO_UDP_CONNRESET: without this, one client that vanished makes the next receive calls fail for everybody.
    private void IgnoreUnreachablePeers() => _socket.IOControl(-1744830452, [0, 0, 0, 0], null);
}
