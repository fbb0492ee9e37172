namespace Kovra.Engine;

/// <summary>The two meshopt codecs for the corners of faces.</summary>
internal static class MeshoptIndices
{
    private const byte TrianglesHeader = 0xE1, SequenceHeader = 0xD1;
    private const int CommonPairs = 16, SequenceTail = 4;

    /// <summary>One byte for each triangle, then what did not fit into it, then the pairs of codes that this file uses most.</summary>
    public static void DecodeTriangles(ReadOnlySpan<byte> packed, Span<uint> corners)
    {
        var source = new Meshopt.Reader(packed);
        if (corners.Length % 3 != 0 || source.Byte() != TrianglesHeader) throw Meshopt.Damaged();
        var codes = source.Take(corners.Length / 3);
        var pairs = source.TakeLast(CommonPairs);
        var recent = new RecentTriangles();
        for (var i = 0; i < codes.Length; i++) recent.Read(codes[i], pairs, ref source, corners.Slice(i * 3, 3));
    }

    /// <summary>Two rows of numbers run side by side; each number is the difference to the last one of its row.</summary>
    public static void DecodeSequence(ReadOnlySpan<byte> packed, Span<uint> indices)
    {
        var source = new Meshopt.Reader(packed);
        if (source.Byte() != SequenceHeader) throw Meshopt.Damaged();
        source.TakeLast(SequenceTail);
        Span<uint> last = stackalloc uint[2];
        foreach (ref var index in indices)
        {
            var value = source.Number();
            ref var row = ref last[(int)(value & 1)];
            index = row += Meshopt.FromZigzag(value >> 1);
        }
    }

    /// <summary>
    /// A triangle mostly shares an edge with a recent one, and its third corner is the next vertex that none has used, or a recent
    /// one as well.
    /// </summary>
    private sealed class RecentTriangles
    {
        private const int Kept = 16, NoEdge = 15, New = 0, Before = 13, After = 14, Written = 15;

        private readonly (uint From, uint To)[] _edges = new (uint, uint)[Kept];
        private readonly uint[] _vertices = new uint[Kept];
        private int _edgeCount, _vertexCount;
        private uint _next, _lastWritten;

        public void Read(byte code, ReadOnlySpan<byte> commonPairs, ref Meshopt.Reader source, Span<uint> corners)
        {
            var (edge, corner) = (code >> 4, code & 15);
            if (edge == NoEdge)
            {
                ReadAlone(corner, commonPairs, ref source, corners);
                return;
            }
            (corners[0], corners[1]) = _edges[_edgeCount - 1 - edge & Kept - 1];
            corners[2] = corner switch
            {
                Before => _lastWritten -= 1,
                After => _lastWritten += 1,
                _ => Corner(corner, distance: corner + 1, ref source),
            };
            if (corner is New or >= Before) Keep(corners[2]);
            KeepEdges(corners[1..], corners[0]);
        }

        private void ReadAlone(int code, ReadOnlySpan<byte> commonPairs, ref Meshopt.Reader source, Span<uint> corners)
        {
            var isCommon = code < After;
            var pair = isCommon ? commonPairs[code] : source.Byte();
            if (!isCommon && pair == 0) _next = 0; // Another mesh begins.
            ReadOnlySpan<int> codes = [code == Written ? Written : New, pair >> 4, pair & 15];
            for (var i = 0; i < codes.Length; i++) corners[i] = Corner(codes[i], distance: codes[i], ref source);
            for (var i = 0; i < codes.Length; i++)
                if (codes[i] is New or Written) Keep(corners[i]);
            _edges[_edgeCount++ & Kept - 1] = (corners[1], corners[0]);
            KeepEdges(corners[1..], corners[0]);
        }

        private uint Corner(int code, int distance, ref Meshopt.Reader source) => code switch
        {
            New => _next++,
            Written => _lastWritten += Meshopt.FromZigzag(source.Number()),
            _ => _vertices[_vertexCount - distance & Kept - 1],
        };

        private void Keep(uint vertex) => _vertices[_vertexCount++ & Kept - 1] = vertex;

        /// <summary>Turned round, as the neighbour sees them.</summary>
        private void KeepEdges(ReadOnlySpan<uint> others, uint first)
        {
            _edges[_edgeCount++ & Kept - 1] = (others[1], others[0]);
            _edges[_edgeCount++ & Kept - 1] = (first, others[1]);
        }
    }
}
