using System.Numerics;
using Silk.NET.OpenGL;

namespace Kovra.Engine;

/// <summary>
/// How far the sun sees, drawn from its side: whatever lies farther is in shadow. What stands still is drawn once into a
/// picture that is kept. Each frame wipes out with it what moved in the frame before, and draws only what moves.
/// </summary>
internal sealed class SunShadow(GL gl) : IDisposable
{
    /// <summary>Metres from where shadows may fall.</summary>
    private const float TowardsSun = 100;

    /// <summary>Shares of the radius: how far ahead of the viewer the middle belongs, and how far it may be left behind.</summary>
    private const float Ahead = 0.55f, Slack = 0.25f;

    private readonly DepthPicture _still = new(gl, InternalFormat.DepthComponent16, GpuPrograms.ShadowUnit, isCompared: true);
    private readonly DepthPicture _all = new(gl, InternalFormat.DepthComponent16, GpuPrograms.ShadowUnit, isCompared: true);
    private Vector3 _middle;
    private (Matrix4x4 WorldToClip, int Size, int Casters) _kept;
    private PixelArea _differs;

    public Matrix4x4 WorldToClip { get; private set; }

    /// <summary>To 0 to 1 in each direction, as textures are read.</summary>
    public Matrix4x4 WorldToTexture => WorldToClip * Matrix4x4.CreateScale(0.5f) * Matrix4x4.CreateTranslation(0.5f, 0.5f, 0.5f);

    public CullingView View { get; private set; }

    private PixelArea Whole => new(0, 0, _all.Width, _all.Height);

    public void Fit(DrawingQuality quality)
    {
        _still.Resize(quality.ShadowSize, quality.ShadowSize);
        _all.Resize(quality.ShadowSize, quality.ShadowSize);
    }

    /// <summary>Turns to the part of the world that the camera looks at.</summary>
    public void Follow(Camera camera, Light sun, DrawingQuality quality)
    {
        var (size, radius) = (quality.ShadowSize, quality.ShadowRadius);
        Fit(quality);
        var wanted = camera.Transform.Position + camera.Transform.Forward * (radius * Ahead);
        if (!(Vector3.Distance(wanted, _middle) < radius * Slack)) _middle = wanted;

        var toLight = Matrix4x4.CreateFromQuaternion(Quaternion.Conjugate(sun.Transform.WorldRotation));
        // In whole pixels, or the edges of shadows would twitch whenever the middle moves.
        var pixel = radius * 2 / size;
        var middle = Vector3.Round(Vector3.Transform(_middle, toLight) / pixel) * pixel;

        var (near, far) = (-TowardsSun, radius * 2);
        var projection =
            new Matrix4x4 { M11 = 1 / radius, M22 = 1 / radius, M33 = 2 / (far - near), M43 = -(far + near) / (far - near), M44 = 1 };
        WorldToClip = toLight * Matrix4x4.CreateTranslation(-middle) * projection;
        var frustum = new Frustum(WorldToClip);
        frustum.OpenNear();
        View = new CullingView(frustum, default, 1 / pixel, false, 1);
    }

    /// <summary>The scene's block has to hold <see cref="WorldToClip"/> meanwhile.</summary>
    public void Draw(ShadowCasters casters, ref DrawingStatistics statistics)
    {
        // What stands too near to the sun for the picture is pressed flat against its front.
        gl.Enable(EnableCap.DepthClamp);
        var state = new DrawState();
        _still.DrawInto();
        if (_kept != (WorldToClip, _still.Width, casters.StillState))
        {
            (_kept, _differs) = ((WorldToClip, _still.Width, casters.StillState), Whole);
            gl.Clear(ClearBufferMask.DepthBufferBit);
            casters.Still.Draw(ref state, ref statistics);
        }
        if (!_differs.IsEmpty) _all.TakeOver(_differs);
        _all.DrawInto();
        casters.Moving.Draw(ref state, ref statistics);
        _differs = casters.AroundMoving is { } box ? AreaOf(box) : default;
        gl.Disable(EnableCap.DepthClamp);
    }

    /// <summary>What is drawn next is drawn as shadows are, and wiped out before anybody sees it.</summary>
    public void BeginRehearsal()
    {
        gl.Enable(EnableCap.DepthClamp);
        _all.DrawInto();
        _differs = Whole;
    }

    public void Bind() => _all.Bind();

    public void Dispose()
    {
        _still.Dispose();
        _all.Dispose();
    }

    private PixelArea AreaOf(Bounds box)
    {
        var seen = box.Transformed(WorldToTexture);
        var area = new Rect(seen.Min.X, seen.Min.Y, seen.Size.X, seen.Size.Y);
        return Pixels.Around(area, Matrix3x2.CreateScale(_all.Width)).Common(Whole);
    }
}
