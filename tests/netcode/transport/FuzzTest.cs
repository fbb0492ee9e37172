/*
 * Feeds random and damaged bytes to three layers: the message reader alone, a link behind its
 * seal, and a whole server that a stranger floods. The link test records a real conversation
 * between two links over a wire in memory, then damages one recorded body at a time and replaces
 * the link whenever it ends. The reader test and the damage both work in one shared buffer, so a
 * span into it holds only until the next packet is made.
 */
using System.Net;
using Kovra.Netcode;

namespace Kovra.Tests.Transport;

/// <summary>
/// Throws random and damaged packets at everything that reads them. KOVRA_FUZZ_PACKETS raises their number, for a long
/// run after changes to a reader.
/// </summary>
public sealed class FuzzTest
{
    /// <summary>
    /// Without the variable, or with text that is no int, 200,000 packets are used.
    /// </summary>
    public static readonly int Packets =
        int.TryParse(Environment.GetEnvironmentVariable("KOVRA_FUZZ_PACKETS"), out var count) ? count : 200_000;

    /// <summary>
    /// The fixed seed lets a failure come again; xUnit makes a new instance for each test, so no
    /// test shifts the numbers of another.
    /// </summary>
    private readonly Random _random = new(3);
    private readonly byte[] _packet = new byte[Packet.Size];

    [Fact]
    public void No_bytes_make_a_reader_throw_or_reserve_more_than_they_are_worth()
    {
        for (var i = 0; i < Packets; i++)
        {
            var bytes = _packet.AsSpan(0, _random.Next(64));
            _random.NextBytes(bytes);
            // The mask leaves values from 0 to 7, so a length read from them often fits into the
            // bytes that follow and the reader gets further than with plain noise.
            if (_random.Next(2) == 0) for (var j = 0; j < bytes.Length; j++) bytes[j] &= 7; // Many short values in a row.
            var before = GC.GetAllocatedBytesForCurrentThread();
            var reader = new MessageReader(bytes) { OnlyFinite = i % 2 == 0 };
            while (!reader.Failed && reader.Remaining > 0) ReadAnything(ref reader);
            // At most 63 bytes went in and 4,096 may be allocated. A reader that reserves an array
            // for a claimed length before it compares that length with what remains would go far
            // beyond this.
            Assert.InRange(GC.GetAllocatedBytesForCurrentThread() - before, 0, 64 * 64);
        }
    }

    [Fact]
    public void No_packet_behind_the_seal_breaks_a_link_or_makes_it_grow()
    {
        var real = RecordRealPackets();
        var link = NewLink();
        var (ended, memory) = (0, 0L);
        for (var i = 0; i < Packets; i++)
        {
            // The baseline is taken half way, when whatever is set up once is already there. What
            // is compared at the end is the growth over the second half alone.
            if (i == Packets / 2) memory = GC.GetTotalMemory(forceFullCollection: true);
            var body = Damage(real[_random.Next(real.Count)]);
            link.Read(PacketKind.Cargo, body, now: i * 0.001);
            if (i % 16 == 0) link.Flush(i * 0.001, new PacketTrain(new Nowhere()));
            // A link that survives is still replaced when i is a multiple of 1000, so ended counts
            // replacements: 200 of them at 200,000 packets come from this rule at most.
            if (link.End == null && i % 1000 != 0) continue;
            ended++;
            link.Dispose();
            link = NewLink();
        }
        // With 200,000 packets this allows 20,000 to 140,000. Fewer would mean that the damage
        // hardly reaches a check, more that links die before they have gathered any state.
        Assert.InRange(ended, Packets * 0.1, Packets * 0.7);
        // Memory may shrink by any amount but grow by no more than 4 MiB.
        Assert.InRange(GC.GetTotalMemory(forceFullCollection: true) - memory, long.MinValue, 4 << 20);
    }

    [Fact]
    public void No_datagram_from_a_stranger_disturbs_a_server()
    {
        using var network = new TestNetwork();
        var server = network.Server();
        var guest = new RawClient(network);
        guest.Connect();
        network.Step();
        var heard = 0;
        server.MessageReceived += (_, _, _) => heard++;
        var stranger = new RawClient(network);
        // Laid out as a hello is: one byte of kind, four of version, the key, the cookie.
        var hello = new byte[1 + 4 + KeyExchange.PublicSize + Cookies.Size];
        for (var i = 0; i < Packets / 10; i++)
        {
            _random.NextBytes(hello);
            hello[0] = (byte)_random.Next(8);
            if (i % 2 == 0) Packet.Version.CopyTo(hello.AsSpan(1));
            // The two conditions give four sorts by i % 4: 0 is whole with the right version, 1
            // whole with a random one, 2 cut with the right one, 3 cut with a random one. A cut
            // can leave nothing at all.
            stranger.SendAgain(hello[..(i % 4 < 2 ? hello.Length : _random.Next(hello.Length))]);
            if (i % 100 != 0) continue;
            guest.Send([0]);
            network.Step();
            // Empties the stranger's queue first and then the guest's, since the right side runs
            // only when the left has nothing.
            while (stranger.Port.TryReceive(out _) || guest.Port.TryReceive(out _)) { }
        }
        // No bytes of report, then a message of one byte. Exactly one must be heard: the guest's
        // earlier bodies held no message, and nothing of the stranger's may count as one.
        guest.Send([0, 1, 0xAA]);
        network.Step();
        Assert.Equal(1, heard);
    }

    /// <summary>
    /// The reader goes by reference, so that the caller's loop sees how far this read came and
    /// whether it failed.
    /// </summary>
    private void ReadAnything(ref MessageReader reader)
    {
        switch (_random.Next(19))
        {
            case 0: reader.ReadByte(); break;
            case 1: reader.ReadBool(); break;
            case 2: reader.ReadUShort(); break;
            case 3: reader.ReadInt(); break;
            case 4: reader.ReadUInt(); break;
            case 5: reader.ReadLong(); break;
            case 6: reader.ReadULong(); break;
            case 7: reader.ReadFloat(); break;
            case 8: reader.ReadDouble(); break;
            case 9: reader.ReadVector3(); break;
            case 10: reader.ReadQuaternion(); break;
            case 11: reader.ReadString(); break;
            case 12: reader.ReadByteArray(); break;
            case 13: reader.ReadByteSpan(); break;
            case 14: reader.ReadBoolArray(); break;
            case 15: reader.ReadFloatArray(); break;
            case 16: reader.ReadVector3Array(); break;
            case 17: reader.ReadStringArray(); break;
            case 18:
                // A block is a reader of its own and is read by the same method, so blocks inside
                // blocks are tried too.
                var block = reader.ReadBlock();
                while (!block.Failed && block.Remaining > 0) ReadAnything(ref block);
                break;
        }
    }

    /// <summary>What two links say to each other while both channels are busy.</summary>
    private List<byte[]> RecordRealPackets()
    {
        var bodies = new List<byte[]>();
        var wire = new Wire();
        var train = new PacketTrain(wire);
        var (one, other) = (NewLink(), NewLink());
        for (var i = 1; i < 200; i++)
        {
            // Sizes run from 1 to 600 here and from 1 to 1000 below, never 0. For i = 17, 629 %
            // 600 is 29, so 30 bytes are sent.
            one.Send(new byte[1 + i * 37 % 600], Channel.Reliable);
            other.Send(new byte[1 + i * 11 % 1000], Channel.Unreliable);
            foreach (var (from, to) in new[] { (one, other), (other, one) })
            {
                from.Flush(i * 0.02, train);
                foreach (var packet in wire.Take())
                {
                    // Every seventh round loses its packets in both directions, so the recording
                    // also holds what links say after a loss.
                    if (i % 7 == 0 || !to.TryOpen(packet, i * 0.02, out var body)) continue;
                    // The first byte is the length of the report. If it is 6, the second copy is a
                    // 0 followed by everything from index 7 on.
                    bodies.Add(body.ToArray());
                    // Also without its report, which only makes sense to the link that it was for.
                    bodies.Add([0, .. body[(1 + body[0])..]]);
                    to.Read(PacketKind.Cargo, body, i * 0.02);
                }
            }
        }
        // Is null only if neither link has ended; otherwise the recording would not be of a
        // healthy conversation.
        Assert.Null(one.End ?? other.End);
        return bodies;
    }

    /// <summary>
    /// The draw of 4 has no case and leaves the body whole, so that a link also gets on with good
    /// packets between the bad. Cases 2 and 3 stay within the first 24 bytes, where a change is
    /// likelier to hit a length or a number than mere content.
    /// </summary>
    private ReadOnlySpan<byte> Damage(byte[] real)
    {
        real.CopyTo(_packet, 0);
        var length = real.Length;
        switch (_random.Next(5))
        {
            case 0: length = _random.Next(length); break;
            case 1: _random.NextBytes(_packet.AsSpan(_random.Next(length))); break;
            case 2: _packet[_random.Next(Math.Min(length, 24))] = (byte)_random.Next(256); break;
            case 3: _packet[_random.Next(Math.Min(length, 24))] ^= (byte)(1 << _random.Next(8)); break;
        }
        return _packet.AsSpan(0, length);
    }

    // Both ends have the same two keys, which serves to talk to oneself.
    private static Link NewLink()
    {
        var key = new byte[PacketSeal.KeySize];
        return new Link(1, new PacketSeal(key, key), new IPEndPoint(IPAddress.Loopback, 1).Serialize(), (_, _) => { }, now: 0);
    }

    private class Nowhere : IDatagramPort
    {
        public IPEndPoint Address => new(IPAddress.Loopback, 1);
        public SocketAddress From => Address.Serialize();
        public bool CanSendFromManyThreads => false;
        public SocketAddress Reach(IPEndPoint peer) => peer.Serialize();
        public virtual void Send(SocketAddress to, ReadOnlySpan<byte> packets) { }
        public void Dispose() { }

        public bool TryReceive(out Span<byte> packet)
        {
            packet = default;
            return false;
        }
    }

    private sealed class Wire : Nowhere
    {
        private readonly List<byte[]> _packets = [];

        /// <summary>
        /// One call may bring several packets in a row, so they are cut apart at the full packet
        /// size; only the last may be shorter.
        /// </summary>
        public override void Send(SocketAddress to, ReadOnlySpan<byte> packets) => _packets.AddRange(packets.ToArray().Chunk(Packet.Size));

        public byte[][] Take()
        {
            byte[][] taken = [.. _packets];
            _packets.Clear();
            return taken;
        }
    }
}
