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

    public readonly bool GoesWith(in DrawItem other) => Material == other.Material && Mesh == other.Mesh && Triangles == other.Triangles
        && Flags == other.Flags && Mirrored == other.Mirrored;
}

/// <summary>
/// What one camera or shadow shows, in the order of drawing. Things of one mesh and material stand together and are
/// drawn by one call; see-through things come last, the farthest first.
/// </summary>
internal sealed unsafe class DrawList(Gpu gpu)
{
    private DrawItem[] _items = new DrawItem[256];
    private ulong[] _keys = new ulong[256];
    private int[] _order = new int[256];
    private int _count, _firstObject;

    public void Clear()
    {
        Array.Clear(_items, 0, _count);
        _count = 0;
    }

    /// <param name="distance">Metres to its middle.</param>
    /// <param name="reach">Metres to its far end.</param>
    public void Add(in DrawItem item, float distance, float reach)
    {
        if (_count == _items.Length)
        {
            Array.Resize(ref _items, _count * 2);
            Array.Resize(ref _keys, _count * 2);
            Array.Resize(ref _order, _count * 2);
        }
        _items[_count] = item;
        _keys[_count] = KeyOf(item, distance, reach);
        _order[_count] = _count;
        _count++;
    }

    /// <summary>Sorts everything and writes its places into the table.</summary>
    public void Plan(ObjectTable objects)
    {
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
    public void Draw(ref DrawState state, int fromQueue, int toQueue, ref DrawingStatistics statistics)
    {
        var gl = gpu.GL;
        for (var i = 0; i < _count;)
        {
            ref var item = ref _items[_order[i]];
            var first = i++;
            if (item.Material.Queue < fromQueue || item.Material.Queue >= toQueue) continue;
            while (i < _count && item.GoesWith(_items[_order[i]])) i++;

            var (start, count) = item.Triangles;
            state.Use(gl, item);
            gl.VertexAttribI1(7, _firstObject + first * ObjectTable.GroupsPerObject);
            gl.DrawElementsInstanced(PrimitiveType.Triangles, (uint)count, DrawElementsType.UnsignedInt, (void*)(start * sizeof(int)), (uint)(i - first));
            statistics.DrawCalls++;
            statistics.Triangles += count / 3 * (i - first);
        }
    }

    // From the highest bits down: the queue; then for solid things roughly how far they reach and whatever saves changes
    // between calls, for see-through ones the sorting order and the distance.
    private static ulong KeyOf(in DrawItem item, float distance, float reach)
    {
        var key = (ulong)Math.Clamp(item.Material.Queue, 0, 0xFFFF) << 48;
        if (item.Material.Queue < Shader.BlendedQueue)
        {
            // Near things first and the ground last: what is hidden already is not shaded.
            var zone = (ulong)Math.Clamp((int)(MathF.Log2(1 + reach / 4) * 2), 0, 15);
            return key | zone << 44 | (ulong)(item.Material.Number & 0xFFF) << 32 | (ulong)(ushort)item.Mesh.Number << 16 | (ushort)item.Triangles.First;
        }
        var order = (ulong)(ushort)(Math.Clamp(item.Renderer.SortingOrder, -0x8000, 0x7FFF) + 0x8000);
        return key | order << 32 | ~BitConverter.SingleToUInt32Bits(MathF.Max(distance, 0));
    }
}

/// <summary>The device's switches as they stand, so that only changes are told.</summary>
internal struct DrawState
{
    private uint _program;
    private GpuMaterial? _material;
    private GpuMesh? _mesh;
    private (Blending, Culling, bool TestsDepth, bool Mirrored)? _look;

    public void Use(GL gl, in DrawItem item)
    {
        var program = item.Material.Program(item.Flags);
        if (program != _program) gl.UseProgram(_program = program);
        if (item.Material != _material) (_material = item.Material).Bind();
        if (item.Mesh != _mesh)
        {
            (_mesh = item.Mesh).Bind();
            if ((item.Flags & ShaderFlags.Shapes) != 0) item.Mesh.BindShapes(GpuPrograms.ShapesUnit);
        }
        var look = (item.Material.Blending, item.Material.Culling, item.Material.TestsDepth, item.Mirrored);
        if (look == _look) return;
        _look = look;
        Set(gl, look.Blending, look.Culling, look.TestsDepth, look.Mirrored);
    }

    public static void Set(GL gl, Blending blending, Culling culling, bool testsDepth, bool mirrored)
    {
        if (blending == Blending.None) gl.Disable(EnableCap.Blend);
        else
        {
            gl.Enable(EnableCap.Blend);
            var (source, target) = blending switch
            {
                Blending.Alpha => (BlendingFactor.SrcAlpha, BlendingFactor.OneMinusSrcAlpha),
                Blending.Premultiplied => (BlendingFactor.One, BlendingFactor.OneMinusSrcAlpha),
                Blending.Add => (BlendingFactor.SrcAlpha, BlendingFactor.One),
                _ => (BlendingFactor.DstColor, BlendingFactor.Zero),
            };
            // The picture's own opacity grows, so that a render texture stays solid where something solid was drawn.
            gl.BlendFuncSeparate(source, target, BlendingFactor.One, BlendingFactor.OneMinusSrcAlpha);
        }
        gl.DepthMask(blending == Blending.None && testsDepth);
        gl.DepthFunc(testsDepth ? DepthFunction.Lequal : DepthFunction.Always);

        if (culling == Culling.None) gl.Disable(EnableCap.CullFace);
        else
        {
            gl.Enable(EnableCap.CullFace);
            gl.CullFace(culling == Culling.Back ? TriangleFace.Back : TriangleFace.Front);
        }
        gl.FrontFace(mirrored ? FrontFaceDirection.Ccw : FrontFaceDirection.CW);
    }
}
