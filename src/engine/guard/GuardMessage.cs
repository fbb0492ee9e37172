using System.Buffers.Binary;
using System.Text;

namespace Kovra.Engine;

internal enum GuardMessageKind : byte { Request, Answer, Refusal, FileWanted, File, NoFile }

/// <summary>
/// What parent and child say to each other: a kind, a length and so many bytes. The parent sends a Request. The child may ask
/// with FileWanted, and gets a File or NoFile each time; it ends its turn with an Answer, or a Refusal in words.
/// </summary>
internal readonly record struct GuardMessage(GuardMessageKind Kind, byte[] Bytes)
{
    private const int HeaderLength = 5, Longest = 160 << 20;

    public GuardMessage(GuardMessageKind kind, string text) : this(kind, Encoding.UTF8.GetBytes(text)) { }

    public string Text => Encoding.UTF8.GetString(Bytes);

    /// <exception cref="IOException">The other side is gone.</exception>
    public static GuardMessage ReadFrom(Stream stream)
    {
        Span<byte> header = stackalloc byte[HeaderLength];
        stream.ReadExactly(header);
        var length = BinaryPrimitives.ReadUInt32LittleEndian(header[1..]);
        if (length > Longest) throw new InvalidDataException($"It holds more than {Longest >> 20} MB.");
        var bytes = new byte[length];
        stream.ReadExactly(bytes);
        return new GuardMessage((GuardMessageKind)header[0], bytes);
    }

    public void WriteTo(Stream stream)
    {
        Span<byte> header = stackalloc byte[HeaderLength];
        header[0] = (byte)Kind;
        BinaryPrimitives.WriteInt32LittleEndian(header[1..], Bytes.Length);
        stream.Write(header);
        stream.Write(Bytes);
        stream.Flush();
    }
}
