using System.Buffers.Binary;
using System.Numerics;
using System.Runtime.InteropServices;
using System.Text;
using Kovra.Engine;

namespace Kovra.Netcode;

/// <summary>
/// Writes values one after the other, in the form that <see cref="MessageReader"/> reads. Keep one and call
/// <see cref="Clear"/>, or borrow one with <see cref="Rent"/>: either way it allocates only until it has grown to the
/// size of the usual message.
/// </summary>
public sealed class MessageWriter : IDisposable
{
    /// <summary>The most UTF-8 bytes that one text can have.</summary>
    public const int LongestText = ushort.MaxValue - 1;

    private const int LargestKept = 1 << 20;

    [ThreadStatic] private static Stack<MessageWriter>? _resting;

    private byte[] _bytes = new byte[256];
    private bool _isRented;

    /// <summary>Disposing gives it back, also its bytes: copy or send them before.</summary>
    public static MessageWriter Rent()
    {
        _resting ??= new Stack<MessageWriter>();
        if (!_resting.TryPop(out var writer)) writer = new MessageWriter();
        writer._isRented = true;
        return writer;
    }

    public int Length { get; private set; }
    public ReadOnlySpan<byte> Written => _bytes.AsSpan(0, Length);

    public void Clear() => Length = 0;

    public void Dispose()
    {
        Clear();
        if (!_isRented) return;
        _isRented = false;
        if (_bytes.Length <= LargestKept) (_resting ??= new Stack<MessageWriter>()).Push(this);
    }

    public void WriteByte(byte value) => Extend(1)[0] = value;
    public void WriteBool(bool value) => WriteByte(value ? (byte)1 : (byte)0);

    /// <summary>Always two bytes, low one first: for ids.</summary>
    public void WriteUShort(ushort value) => BinaryPrimitives.WriteUInt16LittleEndian(Extend(2), value);

    /// <summary>Always four bytes, low one first.</summary>
    public void WriteFixedUInt(uint value) => BinaryPrimitives.WriteUInt32LittleEndian(Extend(4), value);

    public void WriteInt(int value) => WriteULong((uint)(value << 1 ^ value >> 31));
    public void WriteUInt(uint value) => WriteULong(value);
    public void WriteLong(long value) => WriteULong((ulong)(value << 1 ^ value >> 63));

    /// <summary>One byte up to 240, two up to 2287, three up to 67823, then one more than the number itself needs.</summary>
    public void WriteULong(ulong value)
    {
        if (value <= VarInt.MostInOneByte) Extend(1)[0] = (byte)value;
        else VarInt.Write(Extend(VarInt.SizeOf(value)), value);
    }

    public void WriteFloat(float value) => BinaryPrimitives.WriteSingleLittleEndian(Extend(4), value);

    /// <summary>Three bytes: a direction to a hundredth of a degree.</summary>
    public void WriteShortFloat(float value)
    {
        // Rounded, unless that would make the largest numbers infinite.
        var bits = BitConverter.SingleToUInt32Bits(value);
        if ((bits & 0x7FFFFF00) < 0x7F7FFF00) bits += 0x80;
        var target = Extend(3);
        (target[0], target[1], target[2]) = ((byte)(bits >> 8), (byte)(bits >> 16), (byte)(bits >> 24));
    }

    public void WriteDouble(double value) => BinaryPrimitives.WriteDoubleLittleEndian(Extend(8), value);

    public void WriteVector3(Vector3 value) => WriteFloats([value.X, value.Y, value.Z]);
    public void WriteQuaternion(Quaternion value) => WriteFloats([value.X, value.Y, value.Z, value.W]);
    public void WriteColor(Color value) => WriteFloats([value.R, value.G, value.B, value.A]);

    public void WriteString(string? value)
    {
        if (value == null) { WriteUShort(0); return; }
        var size = Encoding.UTF8.GetByteCount(value);
        if (size > LongestText)
            throw new ArgumentException($"A text of {size} bytes is too long for a message; {LongestText} is the most. Cut it, "
                + "or send it as bytes.", nameof(value));
        WriteUShort((ushort)(size + 1));
        Encoding.UTF8.GetBytes(value, Extend(size));
    }

    /// <summary>The bytes alone, without their number.</summary>
    public void WriteRaw(ReadOnlySpan<byte> bytes) => bytes.CopyTo(Extend(bytes.Length));

    public void WriteByteArray(byte[]? values)
    {
        if (WriteCount(values)) WriteRaw(values);
    }

    /// <summary>The same on the wire as an array that is there.</summary>
    public void WriteByteArray(ReadOnlySpan<byte> values)
    {
        WriteULong((ulong)values.Length + 1);
        WriteRaw(values);
    }

    public void WriteBoolArray(bool[]? values)
    {
        if (WriteCount(values)) foreach (var value in values!) WriteBool(value);
    }

    public void WriteFloatArray(float[]? values)
    {
        if (WriteCount(values)) WriteFloats(values);
    }

    public void WriteVector3Array(Vector3[]? values)
    {
        if (WriteCount(values)) WriteFloats(MemoryMarshal.Cast<Vector3, float>(values));
    }

    public void WriteStringArray(string?[]? values)
    {
        if (WriteCount(values)) foreach (var value in values!) WriteString(value);
    }

    /// <summary>
    /// Begins a part that a reader can skip without knowing what is in it. Give the result to <see cref="EndBlock"/>.
    /// </summary>
    public int BeginBlock()
    {
        WriteByte(0);
        return Length;
    }

    public void EndBlock(int start)
    {
        var size = Length - start;
        var sizeOfSize = VarInt.SizeOf((ulong)size);
        if (sizeOfSize > 1)
        {
            Extend(sizeOfSize - 1);
            _bytes.AsSpan(start, size).CopyTo(_bytes.AsSpan(start - 1 + sizeOfSize));
        }
        VarInt.Write(_bytes.AsSpan(start - 1, sizeOfSize), (ulong)size);
    }

    // Zero stands for an array that is not there.
    private bool WriteCount(Array? values)
    {
        WriteULong(values == null ? 0 : (ulong)values.Length + 1);
        return values != null;
    }

    private void WriteFloats(ReadOnlySpan<float> values)
    {
        var target = Extend(values.Length * 4);
        if (BitConverter.IsLittleEndian) MemoryMarshal.AsBytes(values).CopyTo(target);
        else for (var i = 0; i < values.Length; i++) BinaryPrimitives.WriteSingleLittleEndian(target[(i * 4)..], values[i]);
    }

    private Span<byte> Extend(int count)
    {
        var start = Length;
        if (start + count > _bytes.Length) Array.Resize(ref _bytes, Math.Max(start + count, _bytes.Length * 2));
        Length = start + count;
        return _bytes.AsSpan(start, count);
    }
}
