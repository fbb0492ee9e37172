/*
 * Draws a picture into a texture, by way of separate multisampled buffers when Samples is 2 or
 * more. DrawInto binds the place to draw, MakeOpaque can then fill in its alpha, and Finish
 * resolves the samples into the texture, after which Color and ReadFrom give the finished picture.
 * Below 2 samples the drawing goes straight into the texture, and Finish has nothing to do.
 */
using Silk.NET.OpenGL;

namespace Kovra.Engine;

/// <summary>
/// A picture that can be drawn into and then shown. With anti-aliasing the drawing happens beside it, several samples
/// for each pixel, and <see cref="Finish"/> brings it over.
/// </summary>
internal sealed unsafe class Framebuffer : IDisposable
{
    private readonly Gpu _gpu;
    private readonly uint _plain, _depth;
    /// <summary>
    /// These stay 0 when Samples is below 2; the same test in DrawInto, Finish and Dispose keeps
    /// them out of use then.
    /// </summary>
    private readonly uint _sampled, _sampledColor, _sampledDepth;

    public Framebuffer(Gpu gpu, int width, int height, int samples)
    {
        _gpu = gpu;
        // NewTexture and NewBuffer read the size and the samples from these properties, so they
        // are set before either is called.
        Width = width;
        Height = height;
        Samples = samples;
        var gl = gpu.GL;
        Color = NewTexture(InternalFormat.Rgba8, PixelFormat.Rgba, PixelType.UnsignedByte);
        _depth = NewTexture(InternalFormat.DepthComponent24, PixelFormat.DepthComponent, PixelType.UnsignedInt);
        _plain = gl.GenFramebuffer();
        gl.BindFramebuffer(FramebufferTarget.Framebuffer, _plain);
        gl.FramebufferTexture2D(FramebufferTarget.Framebuffer, FramebufferAttachment.ColorAttachment0, TextureTarget.Texture2D, Color, 0);
        gl.FramebufferTexture2D(FramebufferTarget.Framebuffer, FramebufferAttachment.DepthAttachment, TextureTarget.Texture2D, _depth, 0);
        if (samples < 2) return;

        _sampled = gl.GenFramebuffer();
        gl.BindFramebuffer(FramebufferTarget.Framebuffer, _sampled);
        // NewBuffer attaches to whichever framebuffer is bound, so _sampled has to be bound first.
        _sampledColor = NewBuffer(InternalFormat.Rgba8, FramebufferAttachment.ColorAttachment0);
        _sampledDepth = NewBuffer(InternalFormat.DepthComponent24, FramebufferAttachment.DepthAttachment);
    }

    public int Width { get; }
    public int Height { get; }
    public int Samples { get; }

    /// <summary>The texture that holds the finished picture.</summary>
    public uint Color { get; }

    public void DrawInto() => _gpu.GL.BindFramebuffer(FramebufferTarget.Framebuffer, Samples < 2 ? _plain : _sampled);

    public void MakeOpaque()
    {
        var gl = _gpu.GL;
        DrawInto();
        // Clearing obeys the colour mask. With alpha alone writable, a pixel of (0.2, 0.4, 0.6,
        // 0.3) becomes (0.2, 0.4, 0.6, 1). The mask is opened again afterwards, or later drawing
        // would lose its colours.
        gl.ColorMask(false, false, false, true);
        gl.ClearColor(0, 0, 0, 1);
        gl.Clear(ClearBufferMask.ColorBufferBit);
        gl.ColorMask(true, true, true, true);
    }

    public void ReadFrom() => _gpu.GL.BindFramebuffer(FramebufferTarget.ReadFramebuffer, _plain);

    public void Finish()
    {
        if (Samples < 2) return;
        var gl = _gpu.GL;
        gl.BindFramebuffer(FramebufferTarget.ReadFramebuffer, _sampled);
        gl.BindFramebuffer(FramebufferTarget.DrawFramebuffer, _plain);
        // Resolving samples needs rectangles of equal size. Depth is not brought over, so _depth
        // does not receive what was drawn with several samples.
        gl.BlitFramebuffer(0, 0, Width, Height, 0, 0, Width, Height, ClearBufferMask.ColorBufferBit, BlitFramebufferFilter.Nearest);
    }

    public void Dispose()
    {
        var gl = _gpu.GL;
        gl.DeleteFramebuffer(_plain);
        gl.DeleteTexture(Color);
        gl.DeleteTexture(_depth);
        if (Samples < 2) return;
        gl.DeleteFramebuffer(_sampled);
        gl.DeleteRenderbuffer(_sampledColor);
        gl.DeleteRenderbuffer(_sampledDepth);
    }

    private uint NewTexture(InternalFormat format, PixelFormat pixels, PixelType type)
    {
        var gl = _gpu.GL;
        var texture = gl.GenTexture();
        gl.ActiveTexture(TextureUnit.Texture0);
        gl.BindTexture(TextureTarget.Texture2D, texture);
        gl.TexImage2D(TextureTarget.Texture2D, 0, format, (uint)Width, (uint)Height, 0, pixels, type, null);
        // GL's default filter reads mipmaps, and there is memory for level 0 alone; without this
        // line the texture would be incomplete and could not be sampled.
        gl.TexParameter(TextureTarget.Texture2D, TextureParameterName.TextureMinFilter, (int)GLEnum.Linear);
        gl.TexParameter(TextureTarget.Texture2D, TextureParameterName.TextureWrapS, (int)GLEnum.ClampToEdge);
        gl.TexParameter(TextureTarget.Texture2D, TextureParameterName.TextureWrapT, (int)GLEnum.ClampToEdge);
        return texture;
    }

    private uint NewBuffer(InternalFormat format, FramebufferAttachment place)
    {
        var gl = _gpu.GL;
        var buffer = gl.GenRenderbuffer();
        gl.BindRenderbuffer(RenderbufferTarget.Renderbuffer, buffer);
        gl.RenderbufferStorageMultisample(RenderbufferTarget.Renderbuffer, (uint)Samples, format, (uint)Width, (uint)Height);
        gl.FramebufferRenderbuffer(FramebufferTarget.Framebuffer, place, RenderbufferTarget.Renderbuffer, buffer);
        return buffer;
    }
}
