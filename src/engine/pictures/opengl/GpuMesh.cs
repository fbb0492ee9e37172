/*
 * Keeps the vertex data, triangles and blend shapes of a mesh in GPU buffers, and picks how
 * coarsely each part is drawn. Of is the way in: it uploads when the mesh's version has changed,
 * and otherwise lets Refine move the LODs one step on. Refine waits for the mesh to settle, has a
 * worker simplify it, and on a later call puts the coarser triangles behind the full ones in the
 * same index buffer. To draw, a caller binds the layout and asks Choose for the range of each
 * part.
 */
using System.Numerics;
using System.Runtime.CompilerServices;
using Silk.NET.OpenGL;

namespace Kovra.Engine;

/// <summary>
/// A mesh on the GPU: one buffer for each kind of vertex data that it has, and one for its triangles. A mesh that
/// stays as it is gets LODs after a while, for when it is seen from far away.
/// </summary>
internal sealed unsafe class GpuMesh : GpuCopy
{
    /// <summary>
    /// The index of a buffer is also its vertex attribute. Attribute 5 has no buffer of its own: it
    /// reads the second half of the bone weights in buffer 4.
    /// </summary>
    private const int Kinds = 5;

    /// <summary>Smaller parts cost too little to get LODs.</summary>
    private const int FewestTriangles = 300;
    private const int FramesToSettle = 30;

    /// <summary>
    /// Marks that no simplifying is left to do. It is compared by reference, so a worker's result
    /// is not mistaken for it, even an empty one.
    /// </summary>
    private static readonly Task<List<SimplerShape>[]> NothingSimpler = Task.FromResult<List<SimplerShape>[]>([]);

    // Two at a time: a scene that has just come in has hundreds of meshes, and the frames go on meanwhile.
    private static readonly TaskFactory Workers = new(new ConcurrentExclusiveSchedulerPair(TaskScheduler.Default, 2).ConcurrentScheduler);

    /// <summary>
    /// An entry is 0 until the mesh first has that kind of data. Once made, a buffer is kept until
    /// Free, even if the data goes away.
    /// </summary>
    private readonly uint[] _buffers = new uint[Kinds];
    private readonly uint _triangles;
    private readonly uint _layout;
    private int _version = -1;
    private uint _shapes, _shapeTexture;
    /// <summary>
    /// The array that was uploaded last, compared by reference, so that a mesh whose vertices move
    /// does not send its unchanged shapes again.
    /// </summary>
    private BlendShape[]? _shapesOf;
    private long _uploadedIn;
    /// <summary>
    /// Null while the mesh settles, then a worker's task, then NothingSimpler.
    /// </summary>
    private Task<List<SimplerShape>[]>? _simplifying;
    private Piece[] _parts = [];

    private GpuMesh(GL gl)
    {
        _layout = gl.GenVertexArray();
        _triangles = gl.GenBuffer();
    }

    /// <summary>For sorting; meshes that are drawn together should stand together.</summary>
    public int Number { get; private init; }

    public int PartCount => _parts.Length;

    /// <summary>What shaders have to take care of when they draw it.</summary>
    public ShaderFlags Flags { get; private set; }

    /// <summary>
    /// Stays true after the worker is done, until Refine has taken over the result.
    /// </summary>
    public bool IsBeingSimplified => _simplifying != null && _simplifying != NothingSimpler;

    public static GpuMesh Of(Gpu gpu, Mesh mesh)
    {
        if (mesh.DeviceCopy is not GpuMesh copy || copy.Gpu != gpu)
        {
            copy = new GpuMesh(gpu.GL) { Gpu = gpu, Number = mesh.InstanceId };
            mesh.DeviceCopy = copy;
            gpu.Keep(mesh, copy);
        }
        // Each call counts as use and keeps the sweep of Gpu from freeing the copy as idle.
        copy.LastUsed = gpu.Frame;
        if (copy._version != mesh.Version) copy.Upload(mesh);
        else copy.Refine(mesh);
        return copy;
    }

    public static ShaderFlags FlagsOf(Mesh mesh) => (Has(mesh.Colors, mesh.Positions.Length) ? ShaderFlags.Colors : 0)
        | (Has(mesh.BoneWeights, mesh.Positions.Length) ? ShaderFlags.Bones : 0) | (mesh.BlendShapes.Length > 0 ? ShaderFlags.Shapes : 0);

    /// <summary>The coarsest shape of a part whose outline is off by no more than this.</summary>
    public TriangleRange Choose(int part, float tolerance)
    {
        // Relies on errors that rise along the list. With errors 0.01, 0.05 and 0.2 and a
        // tolerance of 0.1, the second shape is taken. Without any that fits, the part is drawn in
        // full.
        var piece = _parts[part];
        var range = piece.Full;
        foreach (var (simpler, error) in piece.Simpler)
        {
            if (error > tolerance) break;
            range = simpler;
        }
        return range;
    }

    public void Bind() => Gpu.GL.BindVertexArray(_layout);

    public void BindShapes(int unit)
    {
        Gpu.GL.ActiveTexture(TextureUnit.Texture0 + unit);
        Gpu.GL.BindTexture(TextureTarget.TextureBuffer, _shapeTexture);
    }

    public override void Free()
    {
        var gl = Gpu.GL;
        foreach (var buffer in _buffers)
            if (buffer != 0) gl.DeleteBuffer(buffer);
        gl.DeleteBuffer(_triangles);
        gl.DeleteVertexArray(_layout);
        if (_shapes == 0) return;
        gl.DeleteTexture(_shapeTexture);
        gl.DeleteBuffer(_shapes);
    }

    private void Upload(Mesh mesh)
    {
        _version = mesh.Version;
        var gl = Gpu.GL;
        // The layout records the attribute pointers and the index buffer, so it is bound before
        // any of them is set.
        gl.BindVertexArray(_layout);
        // Has to be read before Fill makes buffer 0. An upload after the first shows that the mesh
        // changes, and the driver is told to expect more.
        var usage = _buffers[0] == 0 ? BufferUsageARB.StaticDraw : BufferUsageARB.DynamicDraw;
        var count = mesh.Positions.Length;
        Flags = FlagsOf(mesh);

        // The pointer refers to the buffer that Fill has just left bound, so it is set before the
        // next Fill.
        if (Fill(0, mesh.Positions, count, usage)) gl.VertexAttribPointer(0, 3, VertexAttribPointerType.Float, false, 0, null);
        if (Fill(1, mesh.Normals, count, usage)) gl.VertexAttribPointer(1, 3, VertexAttribPointerType.Float, false, 0, null);
        if (Fill(2, mesh.TextureCoordinates, count, usage)) gl.VertexAttribPointer(2, 2, VertexAttribPointerType.Float, false, 0, null);
        if (Fill(3, mesh.Colors, count, usage)) gl.VertexAttribPointer(3, 4, VertexAttribPointerType.Float, false, 0, null);
        if (Fill(4, mesh.BoneWeights, count, usage))
        {
            var stride = (uint)sizeof(BoneWeights);
            gl.VertexAttribIPointer(4, 4, VertexAttribIType.Int, stride, null);
            gl.VertexAttribPointer(5, 4, VertexAttribPointerType.Float, false, stride, (void*)sizeof(Vector4));
            gl.EnableVertexAttribArray(5);
        }
        else gl.DisableVertexAttribArray(5);
        UploadTriangles(mesh, count, usage);
        if (mesh.BlendShapes.Length > 0 && _shapesOf != mesh.BlendShapes) UploadShapes(mesh, count);
    }

    /// <summary>Data that the mesh does not have for each vertex is left out.</summary>
    private static bool Has(Array data, int vertices) => data.Length > 0 && data.Length == vertices;

    private bool Fill<T>(uint kind, T[] data, int count, BufferUsageARB usage) where T : unmanaged
    {
        var gl = Gpu.GL;
        if (!Has(data, count))
        {
            // Switched off, the attribute gives a constant value, and the shader does not read
            // what an earlier upload left in the buffer.
            gl.DisableVertexAttribArray(kind);
            return false;
        }
        if (_buffers[kind] == 0) _buffers[kind] = gl.GenBuffer();
        gl.BindBuffer(BufferTargetARB.ArrayBuffer, _buffers[kind]);
        gl.BufferData<T>(BufferTargetARB.ArrayBuffer, data, usage);
        gl.EnableVertexAttribArray(kind);
        return true;
    }

    /// <summary>
    /// Starts the wait for LODs anew, or rules them out when the mesh limits its indices or asks to
    /// be drawn in full. A task still working on the former triangles is let go here, and its
    /// result is not used.
    /// </summary>
    private void UploadTriangles(Mesh mesh, int vertices, BufferUsageARB usage)
    {
        (_uploadedIn, _simplifying) = (Gpu.Frame, mesh.IndicesInUse == null && !mesh.DrawnInFull ? null : NothingSimpler);
        if (_parts.Length != mesh.Triangles.Length) _parts = new Piece[mesh.Triangles.Length];
        var total = 0;
        for (var part = 0; part < _parts.Length; part++)
        {
            // Whole triangles only: 100 indices in use give 99.
            var count = Math.Min(mesh.Triangles[part].Length, mesh.IndicesInUse ?? int.MaxValue) / 3 * 3;
            // A driver may read anywhere for a vertex that does not exist.
            foreach (var index in mesh.Triangles[part])
            {
                // As an unsigned number a negative index is huge, so one comparison catches both
                // ends. A single bad index empties this part, while the others are still drawn.
                if ((uint)index < (uint)vertices) continue;
                Log.Error($"{mesh} is not drawn in full: part {part} asks for vertex {index} of {vertices}.");
                count = 0;
                break;
            }
            _parts[part] = new Piece(new TriangleRange(total, count), []);
            total += count;
        }
        // The size is known only after all parts are counted, and Write needs the memory to exist.
        Allocate(total, usage);
        for (var part = 0; part < _parts.Length; part++) Write(_parts[part].Full, mesh.Triangles[part]);
    }

    /// <summary>Begins to make LODs once the mesh has settled, and takes them over when they are there.</summary>
    private void Refine(Mesh mesh)
    {
        if (_simplifying == null)
        {
            if (Gpu.Frame - _uploadedIn < FramesToSettle) return;
            // The worker gets the arrays as they are now and does not touch the mesh or the GPU.
            var (positions, triangles) = (mesh.Positions, mesh.Triangles);
            var normals = mesh.Normals.Length == positions.Length ? mesh.Normals : [];
            var bones = mesh.BoneWeights.Length == positions.Length ? mesh.BoneWeights : [];
            // Counted from the checked ranges, so a part that was emptied for a bad index has 0
            // triangles and is not simplified. 897 indices are 299 triangles, one too few.
            var counts = _parts.Select(part => part.Full.Count / 3).ToArray();
            _simplifying = Array.TrueForAll(counts, static count => count < FewestTriangles) ? NothingSimpler
                : Workers.StartNew(() => triangles
                    .Select((part, i) => counts[i] < FewestTriangles ? []
                        : MeshSimplifier.Simplify(positions, normals, part, bones)).ToArray());
            return;
        }
        // NothingSimpler is itself a completed task, so it needs a test of its own.
        if (!_simplifying.IsCompleted || _simplifying == NothingSimpler) return;
        if (_simplifying.IsCompletedSuccessfully) UploadSimpler(mesh, _simplifying.Result);
        else Log.Warning($"{mesh} is always drawn in full. {_simplifying.Exception!.InnerException!.Message}");
        // Also after a failure, which is thus logged once and not tried again until the next
        // upload.
        _simplifying = NothingSimpler;
    }

    private void UploadSimpler(Mesh mesh, List<SimplerShape>[] shapes)
    {
        // Full ranges stay where they are and the coarser ones follow. With full parts of 3000 and
        // 900 indices, a first LOD of 1500 begins at 3900 and the next at 5400.
        var total = _parts.Sum(part => part.Full.Count);
        for (var part = 0; part < _parts.Length; part++)
        {
            var simpler = new (TriangleRange, float)[shapes[part].Count];
            for (var i = 0; i < simpler.Length; i++)
            {
                simpler[i] = (new TriangleRange(total, shapes[part][i].Triangles.Length), shapes[part][i].Error);
                total += shapes[part][i].Triangles.Length;
            }
            _parts[part] = new Piece(_parts[part].Full, simpler);
        }
        // Allocate binds the index buffer, which would otherwise be recorded in the layout of
        // whatever mesh was bound last.
        Gpu.GL.BindVertexArray(_layout);
        // New memory replaces the old, so the full triangles have to be written again too.
        Allocate(total, BufferUsageARB.StaticDraw);
        for (var part = 0; part < _parts.Length; part++)
        {
            Write(_parts[part].Full, mesh.Triangles[part]);
            for (var i = 0; i < shapes[part].Count; i++) Write(_parts[part].Simpler[i].Range, shapes[part][i].Triangles);
        }
    }

    private void Allocate(int indices, BufferUsageARB usage)
    {
        Gpu.GL.BindBuffer(BufferTargetARB.ElementArrayBuffer, _triangles);
        Gpu.GL.BufferData(BufferTargetARB.ElementArrayBuffer, (nuint)(indices * sizeof(int)), null, usage);
    }

    private void Write(TriangleRange range, int[] triangles)
    {
        if (range.Count > 0)
            Gpu.GL.BufferSubData<int>(BufferTargetARB.ElementArrayBuffer, range.First * sizeof(int), triangles.AsSpan(0, range.Count));
    }

    private void UploadShapes(Mesh mesh, int vertices)
    {
        var gl = Gpu.GL;
        _shapesOf = mesh.BlendShapes;
        var texels = new Vector4[mesh.BlendShapes.Length * vertices * 2];
        for (var shape = 0; shape < mesh.BlendShapes.Length; shape++)
        {
            var (positions, normals) = (mesh.BlendShapes[shape].PositionOffsets, mesh.BlendShapes[shape].NormalOffsets);
            for (var vertex = 0; vertex < Math.Min(vertices, positions.Length); vertex++)
            {
                // Two texels for each vertex, position and then normal. With 100 vertices, vertex
                // 5 of shape 2 stands at (2 * 100 + 5) * 2 = 410, and its normal at 411. Offsets
                // that are missing stay zero and move nothing.
                var at = (shape * vertices + vertex) * 2;
                texels[at] = new Vector4(positions[vertex], 0);
                if (normals != null && vertex < normals.Length) texels[at + 1] = new Vector4(normals[vertex], 0);
            }
        }
        if (_shapes == 0) (_shapes, _shapeTexture) = (gl.GenBuffer(), gl.GenTexture());
        gl.BindBuffer(BufferTargetARB.TextureBuffer, _shapes);
        gl.BufferData<Vector4>(BufferTargetARB.TextureBuffer, texels, BufferUsageARB.StaticDraw);
        gl.ActiveTexture(TextureUnit.Texture0);
        gl.BindTexture(TextureTarget.TextureBuffer, _shapeTexture);
        // The texture has no memory of its own and is a view of the buffer.
        gl.TexBuffer(TextureTarget.TextureBuffer, SizedInternalFormat.Rgba32f, _shapes);
    }

    private readonly record struct Piece(TriangleRange Full, (TriangleRange Range, float Error)[] Simpler);
}

/// <summary>Where triangles stand in the mesh's list, in vertices.</summary>
internal readonly record struct TriangleRange(int First, int Count);
