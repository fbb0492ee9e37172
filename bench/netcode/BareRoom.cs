/*
 * Passes raw bytes between connections, so that only the transport has a cost. Messages that come
 * in during Receive are gathered in two writers, one for reliable words and one for poses; Tick
 * then sends what was gathered to every connection, its sender included, empties the writers and
 * flushes. Receive must come first in a tick, and a writer may be cleared only after its last
 * send.
 */
using System.Net;
using Kovra.Netcode;

namespace Kovra.Bench;

/// <summary>The transport alone: every pose and every spoken frame goes on to everybody, and nothing else happens.</summary>
sealed class BareRoom : IRoom
{
    private readonly ServerTransport _server = new() { BindAddress = IPAddress.Loopback };
    private readonly List<int> _connections = [];
    private readonly MessageWriter _words = new();
    private readonly MessageWriter _poses = new();

    public BareRoom(int people)
    {
        _server.Connected += connection =>
        {
            _server.TryAdmit(connection);
            _connections.Add(connection);
        };
        _server.Disconnected += (connection, _) => _connections.Remove(connection);
        _server.MessageReceived += (_, message, channel) => (channel == Channel.Reliable ? _words : _poses).WriteRaw(message);
        _server.Start(0, people);
    }

    public string Kind => "bare";
    public ushort Port => _server.Port;
    public int People => _connections.Count;
    public int? LongestQueue => _connections.Max(connection => _server.QualityOf(connection).BytesWaiting);

    public void Tick(float seconds)
    {
        _server.Receive();
        // Everything is written once and sent to all.
        for (var poses = _poses.Written; !poses.IsEmpty;)
        {
            // Cuts only between poses, since BarePerson.Read takes 14 bytes at a time from the
            // start of each message and drops a shorter rest.
            var chunk = poses[..Math.Min(poses.Length, Pose.MostInOneMessage * Pose.Size)];
            foreach (var connection in _connections) _server.Send(connection, chunk, Channel.Unreliable);
            poses = poses[chunk.Length..];
        }
        _poses.Clear();
        if (_words.Length > 0) foreach (var connection in _connections) _server.Send(connection, _words.Written, Channel.Reliable);
        _words.Clear();
        _server.Flush();
    }

    public void Dispose() => _server.Dispose();
}
