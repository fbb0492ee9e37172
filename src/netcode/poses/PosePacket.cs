using System.Buffers.Binary;

namespace Kovra.Netcode;

/// <summary>
/// Many poses in one packet: the sender's time, then for each pose the step from the number before (one byte, as they are
/// in order), its age (one byte) and twelve bytes of pose.
/// </summary>
internal sealed class PosePacket(SessionClock clock)
{
    private const int HeaderSize = 6;
    private const int LongestEntry = 5 + 1 + PackedPose.Size;

    /// <summary>Seconds in one step of the age.</summary>
    private const double AgeStep = 0.002;

    private readonly byte[] _bytes = new byte[MessageLimits.LongestUnreliable];
    private int _length;
    private uint _lastId;

    public bool IsEmpty => _length <= HeaderSize;
    public bool IsFull => _length + LongestEntry > _bytes.Length;
    public ReadOnlySpan<byte> Written => _bytes.AsSpan(0, _length);

    public void Begin(double now)
    {
        BinaryPrimitives.WriteUInt16LittleEndian(_bytes, MessageKind.Poses);
        BinaryPrimitives.WriteUInt32LittleEndian(_bytes.AsSpan(2), clock.ToWire(now));
        _length = HeaderSize;
        _lastId = 0;
    }

    public static byte AgeOf(double seconds) => (byte)Math.Clamp(seconds / AgeStep, 0, byte.MaxValue);

    /// <summary>Ids have to ascend within a packet.</summary>
    public void Add(uint id, byte age, in PackedPose pose)
    {
        var step = id - _lastId;
        _lastId = id;
        if (step <= VarInt.MostInOneByte) _bytes[_length++] = (byte)step;
        else
        {
            var size = VarInt.SizeOf(step);
            VarInt.Write(_bytes.AsSpan(_length, size), step);
            _length += size;
        }
        _bytes[_length++] = age;
        pose.Write(_bytes.AsSpan(_length, PackedPose.Size));
        _length += PackedPose.Size;
    }

    public struct Reader(ref MessageReader packet, SessionClock clock)
    {
        private readonly double _sentAt = clock.FromWire(packet.ReadFixedUInt());
        private uint _id;

        public bool TryRead(ref MessageReader packet, out uint id, out double at, out PackedPose pose)
        {
            (id, at, pose) = (0, 0, default);
            if (packet.Remaining == 0) return false;
            id = _id += packet.ReadUInt();
            at = _sentAt - packet.ReadByte() * AgeStep;
            var bytes = packet.ReadRaw(PackedPose.Size);
            if (packet.Failed) return false;
            pose = PackedPose.Read(bytes);
            return true;
        }
    }
}
