/*
 * Remembers program, material, mesh and switches between draw calls and passes on only what
 * differs. It knows nothing of changes made elsewhere, so a run of drawing has to begin with a new
 * DrawState, and anything that binds or switches by itself ends that run.
 */
using Silk.NET.OpenGL;

namespace Kovra.Engine;

/// <summary>The GPU's switches as they stand, so that only changes are told.</summary>
internal struct DrawState
{
    /// <summary>
    /// 0 stands for no program, so the first Use sets one.
    /// </summary>
    private uint _program;
    private GpuMaterial? _material;
    private GpuMesh? _mesh;
    /// <summary>
    /// Null at first, which differs from any look, so the first Use sets all switches.
    /// </summary>
    private (Blending, Culling, bool TestsDepth, bool Mirrored)? _look;

    public void Use(GL gl, GpuMaterial material, GpuMesh mesh, ShaderFlags flags, bool mirrored)
    {
        var program = material.Program(flags);
        if (program != _program) gl.UseProgram(_program = program);
        if (material != _material) (_material = material).Bind();
        if (mesh != _mesh) (_mesh = mesh).Bind();
        if ((flags & ShaderFlags.Shapes) != 0) mesh.BindShapes(GpuPrograms.ShapesUnit);
        var look = (material.Blending, material.Culling, material.TestsDepth, Mirrored: mirrored);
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
            // Only the colour factors vary. Add at opacity 0.25 lays a quarter of the colour on
            // top; the last case multiplies both colours.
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
        // See-through things leave the depth alone, so they do not hide what is drawn after them.
        gl.DepthMask(blending == Blending.None && testsDepth);
        gl.DepthFunc(testsDepth ? DepthFunction.Lequal : DepthFunction.Always);

        if (culling == Culling.None) gl.Disable(EnableCap.CullFace);
        else
        {
            gl.Enable(EnableCap.CullFace);
            gl.CullFace(culling == Culling.Back ? TriangleFace.Back : TriangleFace.Front);
        }
        // A negative size turns clockwise triangles counter-clockwise on the screen; without the
        // switch, culling would remove the wrong side.
        gl.FrontFace(mirrored ? FrontFaceDirection.Ccw : FrontFaceDirection.CW);
    }
}
