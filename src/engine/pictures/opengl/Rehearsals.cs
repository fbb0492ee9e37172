using Silk.NET.OpenGL;

namespace Kovra.Engine;

/// <summary>
/// Shader warm-up. A driver compiles a shader when something is first drawn with it, which takes a software driver a
/// tenth of a second for each. So what will soon be seen is drawn once beforehand, one variant at a time, off screen.
/// </summary>
internal sealed class Rehearsals(Gpu gpu, GpuPrograms programs, DrawingQuality quality) : IDisposable
{
    private readonly Queue<(Mesh Mesh, Material Material, ShaderFlags Flags, Lighting Lighting)> _waiting = [];
    private Framebuffer? _picture;

    public bool AreDone => _waiting.Count == 0;

    /// <param name="lightings">Of the scenes in which it may be seen.</param>
    public void Add(Mesh mesh, Material material, bool receivesShadows, params ReadOnlySpan<Lighting> lightings)
    {
        if (Shaders.Find(material.Shader) is not { } shader) return;
        if (shader.Queue == Shader.SkyQueue)
        {
            _waiting.Enqueue((mesh, material, ShaderFlags.Sky, Lighting.None));
            return;
        }
        var flags = GpuMesh.FlagsOf(mesh) | (receivesShadows ? 0 : ShaderFlags.Unshadowed);
        foreach (var lighting in shader.IsLit ? lightings : [Lighting.None]) _waiting.Enqueue((mesh, material, flags, lighting));
        if (shader.CastsShadows) _waiting.Enqueue((mesh, material, flags.ForShadow(), Lighting.None));
    }

    public void Add(IEnumerable<Renderer> renderers, Lighting lighting)
    {
        var listed = new HashSet<(Mesh, Material, bool)>();
        foreach (var renderer in renderers)
            foreach (var material in renderer.SharedMaterials)
                if (renderer.DrawnMesh is { } mesh && material.Exists() && listed.Add((mesh, material, renderer.ReceivesShadows)))
                    Add(mesh, material, renderer.ReceivesShadows, lighting);
    }

    public void Clear() => _waiting.Clear();

    /// <summary>The scene's textures have to be bound, and every switch has to stand as it will: drivers look at them all.</summary>
    public void DrawNext(SunShadow shadow, bool marksSeeThrough)
    {
        var gl = gpu.GL;
        var (mesh, material, flags, lighting) = _waiting.Dequeue();
        if (!mesh.Exists() || !material.Exists() || mesh.Positions.Length < 3) return;
        programs.Lighting = lighting | (quality.HasFineLight ? Lighting.Fine : 0);
        var look = GpuMaterial.Of(gpu, programs, material, null, 0);
        if (flags.HasFlag(ShaderFlags.DepthOnly))
        {
            look = look.ForShadow();
            shadow.BeginRehearsal();
        }
        else
        {
            (_picture ??= new Framebuffer(gpu, 4, 4, quality.AntiAliasing)).DrawInto();
            gl.Enable(EnableCap.ScissorTest);
            gl.ColorMask(true, true, true, !marksSeeThrough || look.Queue >= Shader.BlendedQueue);
        }
        new DrawState().Use(gl, look, GpuMesh.Of(gpu, mesh), flags, mirrored: false);
        gl.VertexAttribI1(7, 0);
        gl.DrawArrays(PrimitiveType.Triangles, 0, 3);
        gl.ColorMask(true, true, true, true);
        gl.Disable(EnableCap.ScissorTest);
        gl.Disable(EnableCap.DepthClamp);
    }

    public void Dispose() => _picture?.Dispose();
}
