using System.Numerics;
using Silk.NET.OpenGL;

namespace Kovra.Engine;

/// <summary>
/// Where everything stands and how it is bent, for the GPU to read while it draws: a long list of numbers in groups
/// of four. An object takes four groups; bones take three each.
/// </summary>
internal sealed unsafe class ObjectTable : IDisposable
{
    public const int GroupsPerObject = 4;

    private readonly GL _gl;
    private readonly uint _buffer, _texture;
    private Vector4[] _groups = new Vector4[4096];

    public ObjectTable(GL gl)
    {
        _gl = gl;
        (_buffer, _texture) = (gl.GenBuffer(), gl.GenTexture());
    }

    /// <summary>Groups written so far; the next one gets this number.</summary>
    public int Count { get; private set; }

    public void Clear() => Count = 0;

    public void AddMatrix(in Matrix4x4 toWorld)
    {
        var groups = Take(3);
        groups[0] = new Vector4(toWorld.M11, toWorld.M21, toWorld.M31, toWorld.M41);
        groups[1] = new Vector4(toWorld.M12, toWorld.M22, toWorld.M32, toWorld.M42);
        groups[2] = new Vector4(toWorld.M13, toWorld.M23, toWorld.M33, toWorld.M43);
    }

    public void Add(Vector4 group) => Take(1)[0] = group;

    public void Upload()
    {
        _gl.BindBuffer(BufferTargetARB.TextureBuffer, _buffer);
        // New memory each time: the GPU may still be reading what the last camera left.
        _gl.BufferData(BufferTargetARB.TextureBuffer, (nuint)(_groups.Length * sizeof(Vector4)), null, BufferUsageARB.StreamDraw);
        _gl.BufferSubData<Vector4>(BufferTargetARB.TextureBuffer, 0, _groups.AsSpan(0, Count));
        _gl.ActiveTexture(TextureUnit.Texture0 + GpuPrograms.ObjectsUnit);
        _gl.BindTexture(TextureTarget.TextureBuffer, _texture);
        _gl.TexBuffer(TextureTarget.TextureBuffer, SizedInternalFormat.Rgba32f, _buffer);
    }

    public void Dispose()
    {
        _gl.DeleteTexture(_texture);
        _gl.DeleteBuffer(_buffer);
    }

    private Span<Vector4> Take(int count)
    {
        if (Count + count > _groups.Length) Array.Resize(ref _groups, Math.Max(_groups.Length * 2, Count + count));
        Count += count;
        return _groups.AsSpan(Count - count, count);
    }
}
