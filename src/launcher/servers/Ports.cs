using System.Net;
using System.Net.Sockets;

namespace Kovra.Launcher;

/// <summary>Finds ports on this machine: the usual one while nobody else has it, else any.</summary>
public static class Ports
{
    public static int FreeForService(int usual = 0) => Free(usual, SocketType.Stream, ProtocolType.Tcp);
    public static int FreeForRoom(int usual = 0) => Free(usual, SocketType.Dgram, ProtocolType.Udp);

    /// <summary>Keeps a UDP port until the socket is disposed.</summary>
    public static Socket Hold(int port)
    {
        var socket = new Socket(AddressFamily.InterNetwork, SocketType.Dgram, ProtocolType.Udp);
        try { socket.Bind(new IPEndPoint(IPAddress.Loopback, port)); }
        catch (SocketException)
        {
            socket.Dispose();
            throw;
        }
        return socket;
    }

    /// <summary>Keeps any free UDP port but these.</summary>
    public static Socket Hold(Predicate<int> except)
    {
        while (true)
        {
            var socket = Hold(0);
            if (!except(((IPEndPoint)socket.LocalEndPoint!).Port)) return socket;
            socket.Dispose();
        }
    }

    private static int Free(int usual, SocketType kind, ProtocolType protocol)
    {
        using var socket = new Socket(AddressFamily.InterNetwork, kind, protocol);
        try { socket.Bind(new IPEndPoint(IPAddress.Loopback, usual)); }
        catch (SocketException) { socket.Bind(new IPEndPoint(IPAddress.Loopback, 0)); }
        return ((IPEndPoint)socket.LocalEndPoint!).Port;
    }
}
