/*
 * Measures the steady cost of a server tick with sixty moving players, in allocations and in bytes
 * sent. Crowd takes the place of the network: the test raises its events to let clients join and
 * speak, and it adds up the length of what the server sends. Each simulated client joins, says it
 * is ready and asks for a player; from then on Tick feeds in one pose per client and steps the
 * world once. The first fifty ticks warm up, and the next thirty are measured.
 */
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests.Netcode.Poses;

public sealed class SteadyTickTest
{
    /// <summary>Connections without anybody behind them: what is sent is counted and dropped.</summary>
    private sealed class Crowd : IServerTransport
    {
        public event Action<int>? Connected;
        public event ServerMessageHandler? MessageReceived;
        /// <summary>
        /// Nobody in this crowd leaves, so the accessors are empty and keep no handler.
        /// </summary>
        public event Action<int, DisconnectReason>? Disconnected { add { } remove { } }
        public long Bytes { get; private set; }

        public void Join(int connection) => Connected!(connection);
        public void Say(int connection, ReadOnlySpan<byte> message, Channel channel) => MessageReceived!(connection, message, channel);
        /// <summary>
        /// Adds up the length and keeps nothing of the message, so the transport adds no allocation
        /// to the measurement.
        /// </summary>
        public void Send(int connection, ReadOnlySpan<byte> message, Channel channel) => Bytes += message.Length;
        public void Start(ushort port, int mostConnections) { }
        public void Stop() { }
        public bool TryAdmit(int connection, int keptPlaces = 0) => true;
        public void Disconnect(int connection, DisconnectReason reason) { }
        public void Receive() { }
        public void Flush() { }
        public ConnectionQuality QualityOf(int connection) => default;
        public void Dispose() { }
    }

    [Fact]
    public void A_room_full_of_moving_people_allocates_nothing_and_sends_14_bytes_a_pose()
    {
        const int people = 60;
        using var world = new World();
        var crowd = new Crowd();
        var manager = new SceneObject("Manager").Add<NetworkManager>();
        manager.PlayerTemplate = Templates.Guest;
        // The factory has to be in place before StartServer, so that the server listens to this
        // crowd and not to a socket.
        manager.NewServerTransport = () => crowd;
        manager.StartServer();
        var packets = new PosePacket[people];
        for (var i = 0; i < people; i++)
        {
            crowd.Join(i);
            SayReliably<ReadyMessage>(crowd, i);
            SayReliably<AddPlayerMessage>(crowd, i);
            // One packet per client is made up front and begun anew in each tick, so the test's
            // own sending does not allocate.
            packets[i] = new PosePacket(SessionClock.Of(world));
        }
        for (var tick = 0; tick < 50; tick++) Tick(tick);

        var (next, bytes) = (50, crowd.Bytes);
        Allocations.AssertNone(() =>
        {
            // Read again inside the action, so that the count covers the last run of thirty ticks
            // even if the action is run more than once.
            bytes = crowd.Bytes;
            for (var i = 0; i < 30; i++) Tick(next++);
        });
        // Everybody gets everybody else's pose: one byte of id, one of age, twelve of pose, and a few for the packet.
        Assert.InRange((crowd.Bytes - bytes) / 30.0 / people / (people - 1), 14, 14.3);

        void Tick(int tick)
        {
            for (var i = 0; i < people; i++)
            {
                packets[i].Begin(world.Clock.UnscaledNow);
                // Counts on the players having the ids 1 to 60 in the order of joining. The tick
                // goes into the pose, so it differs from the last one and nobody counts as
                // standing still.
                packets[i].Add((uint)i + 1, 0, new PackedPose((ulong)tick, 0));
                crowd.Say(i, packets[i].Written, Channel.Unreliable);
            }
            world.Step(1 / 30f);
        }
    }

    /// <summary>
    /// Builds a reliable message as it would arrive: the wire id goes into one writer, and Outbox
    /// frames that into a second. No fields are written, so it suits just those messages that have
    /// none.
    /// </summary>
    private static void SayReliably<T>(Crowd crowd, int connection) where T : struct, INetworkMessage<T>
    {
        using var writer = MessageWriter.Rent();
        using var message = MessageWriter.Rent();
        message.WriteUShort(T.WireId);
        Outbox.Frame(writer, message.Written);
        crowd.Say(connection, writer.Written, Channel.Reliable);
    }
}
