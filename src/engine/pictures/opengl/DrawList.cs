using System.Numerics;
using Silk.NET.OpenGL;

namespace Kovra.Engine;

/// <summary>One part of a mesh with one material, at the place of one renderer.</summary>
internal struct DrawItem
{
    public required Renderer Renderer;
    public GpuMaterial Material;
    public required GpuMesh Mesh;
    public TriangleRange Triangles;
    public ShaderFlags Flags;

    /// <summary>Turned inside out by a negative size, so that its front faces run the other way round.</summary>
    public bool Mirrored;

    /// <summary>Where its bones and blend shapes stand in the object table.</summary>
    public Vector4 Pose;

    public float Distance;

    public readonly bool GoesWith(in DrawItem other) => Material == other.Material && Mesh == other.Mesh && Triangles == other.Triangles
        && Flags == other.Flags && Mirrored == other.Mirrored;
}

/// <summary>
/// What one camera or shadow shows, in the order of drawing. Things of one mesh and material stand together and are
/// drawn by one call. Solid ones come first, the nearest first, so that little is painted and then painted over;
/// see-through things come last, the farthest first.
/// </summary>
internal sealed unsafe class DrawList(Gpu gpu)
{
    private DrawItem[] _items = new DrawItem[256];
    private ulong[] _keys = new ulong[256];
    private int[] _order = new int[256];
    private int _count, _firstObject;

    /// <summary>Something in it asks how far the solid things behind it are.</summary>
    public bool ReadsDepth { get; private set; }

    public void Clear()
    {
        Array.Clear(_items, 0, _count);
        _count = 0;
        ReadsDepth = false;
    }

    public void Add(in DrawItem item, float distance)
    {
        if (_count == _items.Length)
        {
            Array.Resize(ref _items, _count * 2);
            Array.Resize(ref _keys, _count * 2);
            Array.Resize(ref _order, _count * 2);
        }
        _items[_count] = item;
        _items[_count].Distance = distance;
        _keys[_count] = KindOf(item);
        _order[_count] = _count;
        _count++;
        ReadsDepth |= item.Material.ReadsDepth;
    }

    /// <summary>Sorts everything and writes its places into the table.</summary>
    public void Plan(ObjectTable objects)
    {
        Array.Sort(_keys, _order, 0, _count);
        for (var i = 0; i < _count;) i = RankKind(i);
        Array.Sort(_keys, _order, 0, _count);
        _firstObject = objects.Count;
        for (var i = 0; i < _count; i++)
        {
            ref var item = ref _items[_order[i]];
            objects.AddMatrix(item.Renderer.DrawnAt);
            objects.Add(item.Pose);
        }
    }

    /// <summary>Draws the part of the list whose render queues lie in this range.</summary>
    public void Draw(ref DrawState state, ref DrawingStatistics statistics, int fromQueue = 0, int toQueue = int.MaxValue)
    {
        var gl = gpu.GL;
        for (var i = 0; i < _count;)
        {
            ref var item = ref _items[_order[i]];
            var first = i++;
            if (item.Material.Queue < fromQueue || item.Material.Queue >= toQueue) continue;
            while (i < _count && item.GoesWith(_items[_order[i]])) i++;

            var (start, count) = item.Triangles;
            state.Use(gl, item.Material, item.Mesh, item.Flags, item.Mirrored);
            gl.VertexAttribI1(7, _firstObject + first * ObjectTable.GroupsPerObject);
            gl.DrawElementsInstanced(PrimitiveType.Triangles, (uint)count, DrawElementsType.UnsignedInt, (void*)(start * sizeof(int)),
                (uint)(i - first));
            statistics.DrawCalls++;
            statistics.Triangles += count / 3 * (i - first);
            gpu.NoteTriangles(count / 3 * (i - first));
        }
    }

    /// <summary>The same for all that one call can draw. Two kinds that share a number by chance only cost more calls.</summary>
    private static ulong KindOf(in DrawItem item) => (ulong)(ushort)item.Material.Number << 48 | (ulong)(ushort)item.Mesh.Number << 32
        | (ulong)(item.Triangles.First & 0xFFFFFF) << 8 | (ulong)item.Flags << 1 | (item.Mirrored ? 1u : 0);

    /// <summary>
    /// Gives the items of one kind their places in the order of drawing, and answers with where the next kind begins.
    /// From the highest bits down: the queue; then for solid things the distance of the kind's nearest one, the kind and
    /// the own distance, for see-through ones the sorting order and the distance.
    /// </summary>
    private int RankKind(int first)
    {
        var (end, nearest) = (first, float.MaxValue);
        for (; end < _count && _keys[end] == _keys[first]; end++) nearest = MathF.Min(nearest, _items[_order[end]].Distance);
        for (var i = first; i < end; i++)
        {
            ref var item = ref _items[_order[i]];
            var order = (ulong)(Math.Clamp(item.Renderer.SortingOrder, -0x8000, 0x7FFF) + 0x8000);
            _keys[i] = (ulong)Math.Clamp(item.Material.Queue, 0, 0xFFFF) << 48 | (item.Material.Queue < Shader.BlendedQueue
                ? Roughly(nearest) << 32 | (ulong)(ushort)first << 16 | Roughly(item.Distance)
                : order << 32 | ~BitConverter.SingleToUInt32Bits(item.Distance));
        }
        return end;

        static ulong Roughly(float distance) => BitConverter.SingleToUInt32Bits(distance) >> 16;
    }
}
