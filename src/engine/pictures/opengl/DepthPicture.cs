/*
 * Wraps a depth texture and the framebuffer that draws into it. It serves in two ways: DrawInto
 * makes it the target of drawing, while TakeOver copies depth from the picture bound for reading.
 * Resize has to give it enough room before either, and Bind puts it on its fixed unit for shaders.
 * The constructor, DrawInto and TakeOver leave its framebuffer bound, so whoever draws elsewhere
 * next has to bind their own.
 */
using Silk.NET.OpenGL;

namespace Kovra.Engine;

/// <summary>Distances without colours: a texture that can be drawn into, and copied into from another picture.</summary>
internal sealed unsafe class DepthPicture : IDisposable
{
    private readonly GL _gl;
    private readonly InternalFormat _format;
    private readonly int _unit;
    private readonly uint _framebuffer, _texture;

    /// <param name="unit">Where shaders find it.</param>
    /// <param name="isCompared">Shaders do not read its distances, but ask whether a point lies before them.</param>
    public DepthPicture(GL gl, InternalFormat format, int unit, bool isCompared)
    {
        _gl = gl;
        _format = format;
        _unit = unit;
        (_framebuffer, _texture) = (gl.GenFramebuffer(), gl.GenTexture());
        // Width and Height are still 0, so this does not return early. It makes storage for the
        // framebuffer and binds the texture that the settings below apply to.
        Resize(1, 1);
        // Linear blends the answers of neighbouring comparisons; plain distances must not be mixed
        // across an edge.
        var filter = (int)(isCompared ? GLEnum.Linear : GLEnum.Nearest);
        gl.TexParameter(TextureTarget.Texture2D, TextureParameterName.TextureMinFilter, filter);
        gl.TexParameter(TextureTarget.Texture2D, TextureParameterName.TextureMagFilter, filter);
        gl.TexParameter(TextureTarget.Texture2D, TextureParameterName.TextureWrapS, (int)GLEnum.ClampToEdge);
        gl.TexParameter(TextureTarget.Texture2D, TextureParameterName.TextureWrapT, (int)GLEnum.ClampToEdge);
        if (isCompared) gl.TexParameter(TextureTarget.Texture2D, TextureParameterName.TextureCompareMode, (int)GLEnum.CompareRefToTexture);
        gl.BindFramebuffer(FramebufferTarget.Framebuffer, _framebuffer);
        gl.FramebufferTexture2D(FramebufferTarget.Framebuffer, FramebufferAttachment.DepthAttachment, TextureTarget.Texture2D, _texture, 0);
        // There is no colour to write or read, and GL would otherwise expect some.
        gl.DrawBuffer(DrawBufferMode.None);
        gl.ReadBuffer(ReadBufferMode.None);
    }

    public int Width { get; private set; }
    public int Height { get; private set; }

    public void Resize(int width, int height)
    {
        // The same size keeps the contents; a new one drops them.
        if ((width, height) == (Width, Height)) return;
        (Width, Height) = (width, height);
        Bind();
        _gl.TexImage2D(TextureTarget.Texture2D, 0, _format, (uint)width, (uint)height, 0, PixelFormat.DepthComponent,
            PixelType.UnsignedInt, null);
    }

    public void Bind()
    {
        _gl.ActiveTexture(TextureUnit.Texture0 + _unit);
        _gl.BindTexture(TextureTarget.Texture2D, _texture);
    }

    public void DrawInto()
    {
        _gl.BindFramebuffer(FramebufferTarget.Framebuffer, _framebuffer);
        _gl.Viewport(0, 0, (uint)Width, (uint)Height);
        // Drawing something see-through turns this off, and then neither clearing nor drawing
        // would reach the picture.
        _gl.DepthMask(true);
    }

    /// <summary>Takes over a part of the picture that was drawn into last; its rows count from below.</summary>
    public void TakeOver(PixelArea area)
    {
        // Binds for drawing only, so that the source stays bound for reading.
        _gl.BindFramebuffer(FramebufferTarget.DrawFramebuffer, _framebuffer);
        // The area lies at the same place in both pictures. GL allows only Nearest for depth and
        // wants both depth formats to match.
        _gl.BlitFramebuffer(area.Left, area.Top, area.Right, area.Bottom, area.Left, area.Top, area.Right, area.Bottom,
            ClearBufferMask.DepthBufferBit, BlitFramebufferFilter.Nearest);
    }

    public void Dispose()
    {
        _gl.DeleteFramebuffer(_framebuffer);
        _gl.DeleteTexture(_texture);
    }
}
