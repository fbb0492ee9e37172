/*
 * Turns each compressed buffer view into a plain one, so that whatever reads the file afterwards
 * needs to know nothing of the compression. The public Unpack first adds up the sizes of all
 * lists, then decodes them one after another into a single new buffer and points each view at its
 * stretch. Mode and stride choose the decoder: MeshoptVertices, followed by MeshoptFilters, or
 * MeshoptIndices. Reader hands out packed bytes from either end and refuses the file when they run
 * out.
 */
using System.Runtime.InteropServices;
using System.Text.Json.Nodes;

namespace Kovra.Engine;

/// <summary>
/// Unpacks the lists that optimisers of glTF files compress with EXT_meshopt_compression, whose codecs are described with the
/// extension. Nothing in the data is trusted: whatever it holds, a damaged file is refused.
/// </summary>
internal static class Meshopt
{
    public const string Extension = "EXT_meshopt_compression";

    /// <summary>A few bytes can stand for many.</summary>
    private const long MostBytes = 256 << 20;
    private const int LongestElement = 256;

    /// <summary>Leaves plain lists, all of them in one more buffer.</summary>
    public static void Unpack(GltfFile file, CancellationToken cancellation)
    {
        var packed = file.Json.Objects("bufferViews").Where(view => view["extensions"]?[Extension] != null).ToArray();
        // Without compressed views the file stays untouched and gets no empty buffer.
        if (packed.Length == 0) return;
        var lists = Array.ConvertAll(packed, view => PackedList.Of(view["extensions"]![Extension]!.AsObject()));
        var length = lists.Sum(list => list.Length);
        // Checked before the memory is taken, for all lists together, because the counts are mere
        // claims of the file. Lengths are long up to here; below the limit of 268,435,456 bytes
        // they fit the casts to int that follow.
        if (length > MostBytes) throw ModelErrors.Refusal(ModelErrors.TooComplex, $"Unpacked it is larger than {MostBytes >> 20} MB.");

        var plain = new byte[length];
        var buffer = file.AddBuffer(plain);
        var start = 0;
        foreach (var (view, list) in packed.Zip(lists))
        {
            cancellation.ThrowIfCancellationRequested();
            // Has to come before the extensions are removed, as the extension says where the
            // packed bytes lie. Lists of 120 and 24 bytes end up at 0 and 120 of a buffer of 144.
            Unpack(file.Find(view["extensions"]![Extension]!), list, plain.AsSpan(start, (int)list.Length));
            view.Remove("extensions");
            (view["buffer"], view["byteOffset"], view["byteLength"]) = (buffer, start, (int)list.Length);
            start += (int)list.Length;
        }
    }

    public static InvalidDataException Damaged() => ModelErrors.Refusal(ModelErrors.Damaged, "Its compressed lists cannot be unpacked.");

    /// <summary>Odd numbers stand for the negative ones.</summary>
    public static uint FromZigzag(uint value) => value >> 1 ^ (uint)-(int)(value & 1);

    private static void Unpack(ReadOnlySpan<byte> packed, PackedList list, Span<byte> plain)
    {
        // Pairs that match no case are refused, such as attributes with a stride of 6 or triangles
        // with one of 8. A filter is undone for attributes only, in place and after decoding.
        switch (list.Mode, list.Stride)
        {
            case ("ATTRIBUTES", _) when list.Stride % 4 == 0:
                MeshoptVertices.Decode(packed, plain, list.Stride);
                MeshoptFilters.Undo(list.Filter, plain, list.Stride);
                break;
            case ("TRIANGLES" or "INDICES", 4):
                DecodeIndices(packed, list.Mode, MemoryMarshal.Cast<byte, uint>(plain));
                break;
            case ("TRIANGLES" or "INDICES", 2):
                // The decoders write 4 bytes for each index, so indices of 2 bytes take a detour
                // through a list of their own.
                var indices = new uint[list.Count];
                DecodeIndices(packed, list.Mode, indices);
                var narrow = MemoryMarshal.Cast<byte, ushort>(plain);
                for (var i = 0; i < indices.Length; i++) narrow[i] = (ushort)indices[i];
                break;
            default: throw Damaged();
        }
    }

    private static void DecodeIndices(ReadOnlySpan<byte> packed, string mode, Span<uint> indices)
    {
        if (mode == "TRIANGLES") MeshoptIndices.DecodeTriangles(packed, indices);
        else MeshoptIndices.DecodeSequence(packed, indices);
    }

    private sealed record PackedList(string Mode, string Filter, int Count, int Stride)
    {
        public long Length => (long)Count * Stride;

        public static PackedList Of(JsonObject view)
        {
            var (count, stride) = ((int)view["count"]!, (int)view["byteStride"]!);
            // A count of 0 passes and makes an empty list; a large one is left to the limit on the
            // sum.
            if (count < 0 || stride is < 2 or > LongestElement) throw Damaged();
            return new PackedList((string)view["mode"]!, (string?)view["filter"] ?? "NONE", count, stride);
        }
    }

    /// <summary>Never reads past the end.</summary>
    public ref struct Reader(ReadOnlySpan<byte> left)
    {
        private const int BitsInByte = 7, MostBits = 32;

        private ReadOnlySpan<byte> _left = left;

        public byte Byte() => Take(1)[0];

        public ReadOnlySpan<byte> Take(int count)
        {
            if (count > _left.Length) throw Damaged();
            var taken = _left[..count];
            _left = _left[count..];
            return taken;
        }

        /// <summary>
        /// Shortens the same rest as Take does, so a byte taken from the end cannot be read again
        /// from the front.
        /// </summary>
        public ReadOnlySpan<byte> TakeLast(int count)
        {
            if (count > _left.Length) throw Damaged();
            var taken = _left[^count..];
            _left = _left[..^count];
            return taken;
        }

        /// <summary>Seven bits in each byte, the lowest first; the eighth says that more follow.</summary>
        public uint Number()
        {
            var number = 0u;
            // The shifts are 0, 7, 14, 21 and 28, so a fifth byte that still announces another is
            // refused. The bytes 0xAC 0x02 give 44 + (2 << 7) = 300.
            for (var shift = 0; shift < MostBits; shift += BitsInByte)
            {
                var next = Byte();
                number |= (uint)(next & 0x7F) << shift;
                if (next < 0x80) return number;
            }
            throw Damaged();
        }
    }
}
