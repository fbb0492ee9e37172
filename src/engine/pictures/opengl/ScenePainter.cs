/*
 * Draws a world through OpenGL, as the device of its screen. At each drawing step DrawFrame
 * refreshes the canvases, draws cameras into their textures, and then gives the frame to scene
 * preparation, to DrawScreen, to a rehearsal or to nothing. The camera list it leaves behind,
 * together with the flags for what the window shows, is what ReadScreen relies on when it has to
 * draw again between frames. The GL context must be current on the calling thread.
 */
using Silk.NET.OpenGL;

namespace Kovra.Engine;

/// <summary>Draws what the cameras of a world see, at the drawing step of each frame.</summary>
internal sealed unsafe class ScenePainter : IGraphicsDevice, IDisposable
{
    /// <summary>For so many frames the screen has not changed before a rehearsal may hold one up: the user does nothing.</summary>
    private const int CalmFrames = 15;

    private readonly World _world;
    private readonly Screen _screen;
    private readonly GL _gl;
    private readonly Gpu _gpu;
    private readonly GpuPrograms _programs;
    private readonly CameraPainter _views;
    private readonly SheetPainter _sheets;
    private readonly ScreenPicture _picture;
    private readonly Rehearsals _rehearsals;
    private readonly ScenePreparation _preparation;
    private readonly WarmUps _warmUps;
    private readonly List<Camera> _cameras = [];
    private readonly IDisposable _hook;
    private readonly IDisposable? _shaderWatch = Shaders.WatchSources();
    private DrawingStatistics _statistics;
    /// <summary>
    /// The GPU's frame number at the last DrawScreen. After a drawing in frame 100, frame 116 is
    /// the first that may rehearse, since the difference has to exceed 15.
    /// </summary>
    private long _lastDrawn;
    private bool _hasPicture, _showsOverlaysAlone;

    public ScenePainter(World world, Func<string, nint> addressOf)
    {
        _world = world;
        _screen = Screen.Of(world);
        _gl = GL.GetApi(addressOf);
        _gpu = new Gpu(_gl);
        _programs = new GpuPrograms(_gpu);
        _views = new CameraPainter(world, _gpu, _programs);
        _sheets = new SheetPainter(_gpu, _programs);
        _picture = new ScreenPicture(_gpu, _screen, _sheets);
        _rehearsals = new Rehearsals(_gpu, _programs, _screen.Quality);
        // Preparation and warm-ups get lists of their own: preparation clears its list when a
        // scene starts or has been drawn, which would otherwise drop what Rehearse had queued.
        _preparation = new ScenePreparation(world, new Rehearsals(_gpu, _programs, _screen.Quality), _views, _picture);
        _warmUps = new WarmUps(new Rehearsals(_gpu, _programs, _screen.Quality), _views, _picture);
        _screen.Device = this;
        // Hooked last, because DrawFrame uses everything made above.
        _hook = world.On(FrameStep.Draw, DrawFrame);
    }

    /// <summary>False after a frame that was not drawn: it would have looked like the one before, or its scene is not ready.</summary>
    public bool HasNewPicture { get; private set; }

    public bool IsPreparing { get; private set; }

    public int KeptCount => _gpu.Count;

    /// <summary>
    /// With overlays alone no camera draws to the screen, so the queue of rehearsals tells whether
    /// work is left.
    /// </summary>
    public bool IsSettled => !IsPreparing && (_showsOverlaysAlone ? _rehearsals.AreDone : _views.IsSettled);

    /// <summary>The window has lost what it showed: the next frame is drawn in any case.</summary>
    public void ForgetScreen() => _hasPicture = _showsOverlaysAlone = false;

    /// <summary>
    /// Does nothing for a camera without a target texture, so DrawFrame can pass every active
    /// camera through here.
    /// </summary>
    public void Draw(Camera camera)
    {
        if (!camera.Target.Exists()) return;
        var target = GpuTexture.Of(_gpu, camera.Target).Framebuffer!;
        // As the screen is drawn, if that can be: software drivers compile every shader anew for another way.
        var marksSeeThrough = _picture.IsSmoothed && camera.FillsPicture;
        _views.Draw(camera, target, marksSeeThrough, ref _statistics);
        // While see-through things were marked, the opacity held those marks; it is made whole
        // before anyone uses the texture as a picture.
        if (marksSeeThrough) target.MakeOpaque();
        target.Finish();
    }

    public void Rehearse(Mesh mesh, Material material, bool receivesShadows) =>
        _rehearsals.Add(mesh, material, receivesShadows, Lighting.Walls, Lighting.None);

    public Task WarmUp(SceneObject thing) => _warmUps.Add(thing);

    /// <summary>
    /// Clear leaves the target bound, and the sheet is drawn into it. A cube texture is skipped by
    /// the sheet painter, so the target then stays transparent.
    /// </summary>
    public void Copy(Texture source, RenderTexture target)
    {
        var framebuffer = Clear(target, Color.Clear);
        _sheets.Draw(source, new Rect(0, 0, target.Width, target.Height), Color.White);
        framebuffer.Finish();
    }

    public void Fill(RenderTexture target, Color color) => Clear(target, color).Finish();

    public Picture Read(RenderTexture texture)
    {
        GpuTexture.Of(_gpu, texture).Framebuffer!.ReadFrom();
        return ReadPixels(texture.Width, texture.Height);
    }

    /// <summary>
    /// Drawing here uses the cameras of the last frame. If a scene was still being prepared, this
    /// cuts the preparation short and draws it at once, however long that takes.
    /// </summary>
    public Picture ReadScreen()
    {
        // What a window holds after it was shown is anybody's guess.
        if (IsPreparing || (!HasNewPicture && _showsOverlaysAlone)) DrawScreen();
        _gl.BindFramebuffer(FramebufferTarget.Framebuffer, 0);
        return ReadPixels(_screen.Width, _screen.Height);
    }

    /// <summary>Waits until the GPU has drawn all that it was given.</summary>
    public void Finish() => _gl.Finish();

    /// <summary>
    /// The hook goes first, so that no frame starts on disposed parts; the programs and the GPU go
    /// last, as the painters were built on them.
    /// </summary>
    public void Dispose()
    {
        _hook.Dispose();
        _shaderWatch?.Dispose();
        _screen.Device = null;
        _views.Dispose();
        _sheets.Dispose();
        _picture.Dispose();
        _rehearsals.Dispose();
        _preparation.Dispose();
        _warmUps.Dispose();
        _programs.Dispose();
        _gpu.Dispose();
    }

    /// <summary>
    /// Returns with the target still bound; the caller draws what it wants and then calls Finish on
    /// the result.
    /// </summary>
    private Framebuffer Clear(RenderTexture target, Color color)
    {
        var framebuffer = GpuTexture.Of(_gpu, target).Framebuffer!;
        framebuffer.DrawInto();
        _gl.ClearColor(color.R, color.G, color.B, color.A);
        _gl.Clear(ClearBufferMask.ColorBufferBit);
        return framebuffer;
    }

    private void DrawFrame()
    {
        _gpu.BeginFrame();
        _statistics = default;
        // Forgetting the screen rules out preparation and forces DrawScreen in this very frame.
        if (_programs.Refresh()) ForgetScreen();
        _sheets.Refresh(_world);
        _cameras.Clear();
        foreach (var list in _world.Index.Of(typeof(Camera)))
            foreach (var component in list)
                if (component.IsActive) _cameras.Add((Camera)component);
        // List.Sort does not keep the order of equals, so the id decides between cameras of the
        // same Order, and overlapping ones do not swap places from frame to frame.
        _cameras.Sort(static (one, other) => (one.Order, one.InstanceId).CompareTo((other.Order, other.InstanceId)));
        // Textures first: the screen may show them.
        foreach (var camera in _cameras) Draw(camera);
        _cameras.RemoveAll(static camera => !camera.DrawsToScreen);
        if (_sheets.CoverScreen) _cameras.Clear();

        HasNewPicture = false;
        // Without an earlier picture there is nothing to keep showing, so the first one is never
        // held up. The lowest camera stands for all in the preparation.
        IsPreparing = _hasPicture && _cameras.Count > 0 && _preparation.TakesFrame(_cameras[0], ref _statistics);
        if (!IsPreparing) _warmUps.DoPortion(_cameras.Count > 0 ? _cameras[0] : null);
        // No picture is shown that would set the GPU to work.
        if (IsPreparing) _gl.Flush();
        else if (!_showsOverlaysAlone || _cameras.Count > 0 || !_sheets.AreUnchanged) DrawScreen();
        else if (!_rehearsals.AreDone && _gpu.Frame - _lastDrawn > CalmFrames) _views.Rehearse(_rehearsals, _picture.IsSmoothed);
        _screen.Statistics = _statistics;
    }

    private void DrawScreen()
    {
        if (_cameras.Count == 0) _picture.ShowNothing();
        else
        {
            var target = _picture.Begin();
            foreach (var camera in _cameras) _views.Draw(camera, target, _picture.IsSmoothed, ref _statistics);
            _picture.Finish();
            // Marks the active scene as done, even if it was drawn unprepared, so that later
            // frames do not prepare it again.
            _preparation.End();
        }
        // Both branches above leave the window's framebuffer bound, which is where the overlays
        // have to go.
        _sheets.DrawOverlays(ref _statistics);
        HasNewPicture = true;
        _showsOverlaysAlone = _cameras.Count == 0;
        _lastDrawn = _gpu.Frame;
        (_hasPicture, IsPreparing) = (true, false);
    }

    /// <summary>
    /// Reads from whichever framebuffer the caller has bound, and waits for the GPU to finish it.
    /// </summary>
    private Picture ReadPixels(int width, int height)
    {
        var picture = new Picture(width, height);
        var below = new byte[picture.Pixels.Length];
        fixed (byte* pixels = below) _gl.ReadPixels(0, 0, (uint)width, (uint)height, PixelFormat.Rgba, PixelType.UnsignedByte, pixels);
        // OpenGL delivers the lowest row first, while a Picture begins with the top one. With 3
        // rows of 2 pixels, row 0 is taken from byte 16, the last row read.
        for (var row = 0; row < height; row++)
            below.AsSpan((height - 1 - row) * width * 4, width * 4).CopyTo(picture.Pixels.AsSpan(row * width * 4));
        return picture;
    }
}
