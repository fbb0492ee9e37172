namespace Kovra.Engine;

/// <summary>
/// The meshopt codec for vertices, keys and all else that is equally long. A block of them holds the first byte of each, then
/// the second of each and so on, as the difference to the one before. Sixteen differences form a group that takes 0, 2, 4 or 8
/// bits for each; where all bits are set, a whole byte follows behind the group.
/// </summary>
internal static class MeshoptVertices
{
    private const byte Header = 0xA0;
    private const int LargestBlock = 8192, MostInBlock = 256, GroupLength = 16, ShortestTail = 32;

    public static void Decode(ReadOnlySpan<byte> packed, Span<byte> elements, int stride)
    {
        var source = new Meshopt.Reader(packed);
        if (source.Byte() != Header) throw Meshopt.Damaged();
        var before = source.TakeLast(Math.Max(stride, ShortestTail))[^stride..];
        var blockLength = Math.Min(LargestBlock / stride / GroupLength * GroupLength, MostInBlock) * stride;
        Span<byte> differences = stackalloc byte[MostInBlock];
        while (elements.Length > 0)
        {
            var block = elements[..Math.Min(blockLength, elements.Length)];
            for (var place = 0; place < stride; place++)
            {
                ReadDifferences(ref source, differences, block.Length / stride);
                var value = before[place];
                for (var (i, at) = (0, place); at < block.Length; i++, at += stride)
                {
                    var difference = differences[i];
                    block[at] = value += (byte)(-(difference & 1) ^ (difference >> 1));
                }
            }
            before = block[^stride..];
            elements = elements[block.Length..];
        }
    }

    private static void ReadDifferences(ref Meshopt.Reader source, scoped Span<byte> differences, int count)
    {
        var groups = (count + GroupLength - 1) / GroupLength;
        var sizes = source.Take((groups + 3) / 4);
        for (var group = 0; group < groups; group++)
        {
            var values = differences.Slice(group * GroupLength, GroupLength);
            switch (sizes[group / 4] >> group % 4 * 2 & 3)
            {
                case 0: values.Clear(); break;
                case 1: ReadGroup(ref source, values, bits: 2); break;
                case 2: ReadGroup(ref source, values, bits: 4); break;
                default: source.Take(GroupLength).CopyTo(values); break;
            }
        }
    }

    private static void ReadGroup(ref Meshopt.Reader source, scoped Span<byte> values, int bits)
    {
        var (inByte, whole) = (8 / bits, (1 << bits) - 1);
        var narrow = source.Take(GroupLength / inByte);
        for (var i = 0; i < GroupLength; i++)
        {
            var value = narrow[i / inByte] >> 8 - bits - i % inByte * bits & whole;
            values[i] = value == whole ? source.Byte() : (byte)value;
        }
    }
}
