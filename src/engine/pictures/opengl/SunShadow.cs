using System.Numerics;
using Silk.NET.OpenGL;

namespace Kovra.Engine;

/// <summary>How far the sun sees, drawn from its side: whatever lies farther is in shadow.</summary>
internal sealed unsafe class SunShadow : IDisposable
{
    /// <summary>Metres from where shadows may fall.</summary>
    private const float TowardsSun = 100;

    private readonly GL _gl;
    private readonly uint _framebuffer, _texture;
    private int _size;

    public SunShadow(GL gl)
    {
        _gl = gl;
        _texture = gl.GenTexture();
        Resize(1);
        gl.TexParameter(TextureTarget.Texture2D, TextureParameterName.TextureMinFilter, (int)GLEnum.Linear);
        gl.TexParameter(TextureTarget.Texture2D, TextureParameterName.TextureMagFilter, (int)GLEnum.Linear);
        gl.TexParameter(TextureTarget.Texture2D, TextureParameterName.TextureWrapS, (int)GLEnum.ClampToEdge);
        gl.TexParameter(TextureTarget.Texture2D, TextureParameterName.TextureWrapT, (int)GLEnum.ClampToEdge);
        gl.TexParameter(TextureTarget.Texture2D, TextureParameterName.TextureCompareMode, (int)GLEnum.CompareRefToTexture);
        _framebuffer = gl.GenFramebuffer();
        gl.BindFramebuffer(FramebufferTarget.Framebuffer, _framebuffer);
        gl.FramebufferTexture2D(FramebufferTarget.Framebuffer, FramebufferAttachment.DepthAttachment, TextureTarget.Texture2D, _texture, 0);
        gl.DrawBuffer(DrawBufferMode.None);
        gl.ReadBuffer(ReadBufferMode.None);
    }

    public Matrix4x4 WorldToClip { get; private set; }

    /// <summary>To 0 to 1 in each direction, as textures are read.</summary>
    public Matrix4x4 WorldToTexture => WorldToClip * Matrix4x4.CreateScale(0.5f) * Matrix4x4.CreateTranslation(0.5f, 0.5f, 0.5f);

    public Sight Sight { get; private set; }

    /// <summary>Turns to the part of the world that the camera looks at.</summary>
    public void Follow(Camera camera, Light sun, DrawingQuality quality)
    {
        if (quality.ShadowSize != _size) Resize(quality.ShadowSize);
        var radius = quality.ShadowRadius;
        var toLight = Matrix4x4.CreateFromQuaternion(Quaternion.Conjugate(sun.Transform.WorldRotation));
        var middle = Vector3.Transform(camera.Transform.Position + camera.Transform.Forward * (radius * 0.7f), toLight);
        // In whole pixels, or the edges of shadows would shimmer with each step of the viewer.
        var pixel = radius * 2 / _size;
        middle = new Vector3(MathF.Round(middle.X / pixel) * pixel, MathF.Round(middle.Y / pixel) * pixel, middle.Z);

        var (near, far) = (-TowardsSun, radius * 2);
        var projection = new Matrix4x4 { M11 = 1 / radius, M22 = 1 / radius, M33 = 2 / (far - near), M43 = -(far + near) / (far - near), M44 = 1 };
        WorldToClip = toLight * Matrix4x4.CreateTranslation(-middle) * projection;
        var frustum = new Frustum(WorldToClip);
        frustum.OpenNear();
        Sight = new Sight(frustum, default, 1 / pixel, false, 1);
    }

    public void DrawInto()
    {
        _gl.BindFramebuffer(FramebufferTarget.Framebuffer, _framebuffer);
        _gl.Viewport(0, 0, (uint)_size, (uint)_size);
        _gl.DepthMask(true);
        _gl.Clear(ClearBufferMask.DepthBufferBit);
    }

    public void Bind()
    {
        _gl.ActiveTexture(TextureUnit.Texture0 + GpuPrograms.ShadowUnit);
        _gl.BindTexture(TextureTarget.Texture2D, _texture);
    }

    public void Dispose()
    {
        _gl.DeleteFramebuffer(_framebuffer);
        _gl.DeleteTexture(_texture);
    }

    private void Resize(int size)
    {
        _size = size;
        Bind();
        _gl.TexImage2D(TextureTarget.Texture2D, 0, InternalFormat.DepthComponent24, (uint)size, (uint)size, 0,
            PixelFormat.DepthComponent, PixelType.UnsignedInt, null);
    }
}
