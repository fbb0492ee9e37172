using System.Buffers.Binary;
using System.Numerics;
using System.Runtime.InteropServices;
using System.Text;
using System.Text.Unicode;
using Kovra.Engine;

namespace Kovra.Netcode;

/// <summary>
/// Reads what <see cref="MessageWriter"/> wrote, from bytes that anyone may have sent. Nothing here throws: the first
/// value that is not there, or is no such value, sets <see cref="Failed"/>, and from then on every read gives nothing.
/// So read all values of a message first, look at <see cref="Failed"/>, and only then act on them.
/// </summary>
public ref struct MessageReader(ReadOnlySpan<byte> bytes)
{
    private ReadOnlySpan<byte> _rest = bytes;

    /// <summary>Refuses infinities and whatever is not a number, as in everything that a client asks of the server.</summary>
    public bool OnlyFinite { get; init; }

    public bool Failed { get; private set; }

    /// <summary>It failed over an infinity or the like: a slip that an honest sender can make, not damage.</summary>
    public bool FailedByNumber { get; private set; }

    /// <summary>The bytes that nobody read yet.</summary>
    public readonly int Remaining => _rest.Length;

    public byte ReadByte() => Take(1) is [var value] ? value : (byte)0;

    public bool ReadBool()
    {
        var value = ReadByte();
        if (value > 1) Fail();
        return value == 1;
    }

    public ushort ReadUShort() => Take(2) is { Length: 2 } bytes ? BinaryPrimitives.ReadUInt16LittleEndian(bytes) : (ushort)0;

    /// <summary>Always four bytes, low one first.</summary>
    public uint ReadFixedUInt() => Take(4) is { Length: 4 } bytes ? BinaryPrimitives.ReadUInt32LittleEndian(bytes) : 0;

    public int ReadInt()
    {
        var value = ReadUInt();
        return (int)(value >> 1) ^ -(int)(value & 1);
    }

    public uint ReadUInt()
    {
        var value = ReadULong();
        if (value <= uint.MaxValue) return (uint)value;
        Fail();
        return 0;
    }

    public long ReadLong()
    {
        var value = ReadULong();
        return (long)(value >> 1) ^ -(long)(value & 1);
    }

    public ulong ReadULong()
    {
        var first = ReadByte();
        if (first <= VarInt.MostInOneByte) return first;
        var rest = Take(VarInt.SizeAfter(first));
        return rest.IsEmpty ? 0 : VarInt.Read(first, rest);
    }

    public float ReadShortFloat()
    {
        var bytes = Take(3);
        return Failed ? 0 : BitConverter.UInt32BitsToSingle((uint)(bytes[0] << 8 | bytes[1] << 16 | bytes[2] << 24));
    }

    public float ReadFloat()
    {
        Span<float> value = stackalloc float[1];
        ReadFloats(value);
        return value[0];
    }

    public double ReadDouble()
    {
        var bytes = Take(8);
        if (bytes.IsEmpty) return 0;
        var value = BinaryPrimitives.ReadDoubleLittleEndian(bytes);
        if (!OnlyFinite || double.IsFinite(value)) return value;
        FailedByNumber = !Failed;
        Fail();
        return 0;
    }

    public Vector3 ReadVector3()
    {
        Span<float> values = stackalloc float[3];
        ReadFloats(values);
        return new Vector3(values);
    }

    public Quaternion ReadQuaternion()
    {
        Span<float> values = stackalloc float[4];
        ReadFloats(values);
        return new Quaternion(values[0], values[1], values[2], values[3]);
    }

    public Color ReadColor()
    {
        Span<float> values = stackalloc float[4];
        ReadFloats(values);
        return new Color(values[0], values[1], values[2], values[3]);
    }

    public string? ReadString()
    {
        var size = ReadUShort();
        if (size == 0) return null;
        var bytes = Take(size - 1);
        if (!Failed && Utf8.IsValid(bytes)) return Encoding.UTF8.GetString(bytes);
        Fail();
        return null;
    }

    /// <summary>A view of the message, without a copy: it ends with the message.</summary>
    public ReadOnlySpan<byte> ReadRaw(int count) => Take(count);

    public byte[]? ReadByteArray() => TryReadCount(1, out var count) ? Take(count).ToArray() : null;

    /// <summary>A byte array as a view of the message, without a copy; one that is not there is empty.</summary>
    public ReadOnlySpan<byte> ReadByteSpan() => TryReadCount(1, out var count) ? Take(count) : default;

    public bool[]? ReadBoolArray()
    {
        if (!TryReadCount(1, out var count)) return null;
        var values = new bool[count];
        for (var i = 0; i < count; i++) values[i] = ReadBool();
        return Failed ? null : values;
    }

    public float[]? ReadFloatArray()
    {
        if (!TryReadCount(4, out var count)) return null;
        var values = new float[count];
        ReadFloats(values);
        return Failed ? null : values;
    }

    public Vector3[]? ReadVector3Array()
    {
        if (!TryReadCount(12, out var count)) return null;
        var values = new Vector3[count];
        ReadFloats(MemoryMarshal.Cast<Vector3, float>(values.AsSpan()));
        return Failed ? null : values;
    }

    public string?[]? ReadStringArray()
    {
        if (!TryReadCount(2, out var count)) return null;
        var values = new string?[count];
        for (var i = 0; i < count; i++) values[i] = ReadString();
        return Failed ? null : values;
    }

    /// <summary>
    /// What stands between <see cref="MessageWriter.BeginBlock"/> and its end. This reader goes on after it, whether the
    /// block is read or not, and a failure inside it stays inside.
    /// </summary>
    public MessageReader ReadBlock()
    {
        var size = ReadULong();
        if (size > (ulong)_rest.Length) Fail();
        return new MessageReader(Failed ? default : Take((int)size)) { OnlyFinite = OnlyFinite, Failed = Failed };
    }

    /// <summary>For values that can be read but make no sense, such as a number of a thing that cannot exist.</summary>
    public void Fail()
    {
        Failed = true;
        _rest = default;
    }

    // The number of elements is believed only as far as the bytes that came can hold them, so that nobody makes us
    // reserve memory by a claim.
    private bool TryReadCount(int smallestElement, out int count)
    {
        var value = ReadULong();
        count = 0;
        if (value == 0) return false;
        if (value - 1 > (ulong)(_rest.Length / smallestElement))
        {
            Fail();
            return false;
        }
        count = (int)(value - 1);
        return true;
    }

    private void ReadFloats(scoped Span<float> values)
    {
        var bytes = Take(values.Length * 4);
        if (bytes.IsEmpty) { values.Clear(); return; }
        for (var i = 0; i < values.Length; i++)
        {
            values[i] = BinaryPrimitives.ReadSingleLittleEndian(bytes[(i * 4)..]);
            if (!OnlyFinite || float.IsFinite(values[i])) continue;
            values.Clear();
            FailedByNumber = !Failed;
            Fail();
            return;
        }
    }

    // All of the wanted bytes, or none and a failure.
    private ReadOnlySpan<byte> Take(int count)
    {
        if ((uint)count > (uint)_rest.Length)
        {
            Fail();
            return default;
        }
        var taken = _rest[..count];
        _rest = _rest[count..];
        return taken;
    }
}
