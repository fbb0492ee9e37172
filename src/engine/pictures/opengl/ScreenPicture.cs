using Silk.NET.OpenGL;

namespace Kovra.Engine;

/// <summary>What the cameras of the screen draw into, and its way into the window: stretched to fit, and with smooth edges.</summary>
internal sealed class ScreenPicture(Gpu gpu, Screen screen, SheetPainter sheets) : IDisposable
{
    private readonly Material _smoothing = new(Shaders.SmoothEdges);
    private readonly PaintingEffort _effort = new();
    private Framebuffer? _picture;

    /// <summary>Then the picture's opacity has to tell where see-through things were drawn, and nothing else.</summary>
    public bool IsSmoothed => screen.Quality is { AntiAliasing: 0, SmoothsEdges: true };

    public Framebuffer Begin()
    {
        var quality = screen.Quality;
        if (gpu.IsSoftware) _effort.Measure(quality.AntiAliasing);
        var scale = quality.RenderScale * Headset.Current.PictureScale * _effort.Scale;
        var (width, height) = (Math.Max(1, (int)(screen.Width * scale)), Math.Max(1, (int)(screen.Height * scale)));
        if (_picture == null || (_picture.Width, _picture.Height, _picture.Samples) != (width, height, quality.AntiAliasing))
        {
            _picture?.Dispose();
            _picture = new Framebuffer(gpu, width, height, quality.AntiAliasing);
        }
        _picture.DrawInto();
        Clear(opacity: IsSmoothed ? 0 : 1);
        return _picture;
    }

    public void Finish()
    {
        var (gl, picture) = (gpu.GL, _picture!);
        picture.Finish();
        gl.BindFramebuffer(FramebufferTarget.Framebuffer, 0);
        if (IsSmoothed)
        {
            _smoothing.SetKeyword("STRETCHED", (picture.Width, picture.Height) != (screen.Width, screen.Height));
            sheets.Draw(_smoothing, picture.Color, new Rect(0, 0, screen.Width, screen.Height));
            return;
        }
        picture.ReadFrom();
        gl.BlitFramebuffer(0, 0, picture.Width, picture.Height, 0, 0, screen.Width, screen.Height,
            ClearBufferMask.ColorBufferBit, BlitFramebufferFilter.Linear);
    }

    /// <summary>In place of both, when no camera draws.</summary>
    public void ShowNothing()
    {
        gpu.GL.BindFramebuffer(FramebufferTarget.Framebuffer, 0);
        Clear(opacity: 1);
    }

    public void Dispose() => _picture?.Dispose();

    private void Clear(float opacity)
    {
        gpu.GL.ClearColor(0, 0, 0, opacity);
        gpu.GL.Clear(ClearBufferMask.ColorBufferBit);
    }
}
