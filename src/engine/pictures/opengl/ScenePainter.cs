using System.Numerics;
using System.Runtime.CompilerServices;
using Silk.NET.OpenGL;

namespace Kovra.Engine;

/// <summary>Draws what the cameras of a world see, at the drawing step of each frame.</summary>
internal sealed unsafe class ScenePainter : IGraphicsDevice, IDisposable
{
    private const int SkyQueue = 1000;
    private const int LastQueue = int.MaxValue;

    private readonly World _world;
    private readonly Screen _screen;
    private readonly GL _gl;
    private readonly Gpu _gpu;
    private readonly GpuPrograms _programs;
    private readonly SceneWalk _walk;
    private readonly SunShadow _shadow;
    private readonly SkyLight _skyLight;
    private readonly RoomLight _roomLight;
    private readonly SheetPainter _sheets;
    private readonly LightTable _lights = new();
    private readonly List<Camera> _cameras = [];
    private readonly uint _sceneBlock, _noMesh;
    private readonly IDisposable _hook;
    private SceneBlock _scene;
    private Framebuffer? _picture;
    private DrawingStatistics _statistics;
    private int _shadersVersion;
    private bool _showsOverlaysAlone;
    private (Material?, int) _capturedSky;

    public ScenePainter(World world, Func<string, nint> addressOf)
    {
        _world = world;
        _screen = Screen.Of(world);
        _gl = GL.GetApi(addressOf);
        _gpu = new Gpu(_gl);
        _programs = new GpuPrograms(_gpu);
        _walk = new SceneWalk(_gpu, _programs);
        _shadow = new SunShadow(_gl);
        _skyLight = new SkyLight(_gl);
        _roomLight = new RoomLight(_gl);
        _sheets = new SheetPainter(_gpu, _programs);
        _noMesh = _gl.GenVertexArray();
        _sceneBlock = _gl.GenBuffer();
        _gl.BindBufferBase(BufferTargetARB.UniformBuffer, GpuPrograms.SceneBlock, _sceneBlock);
        _gl.Enable(EnableCap.DepthTest);
        _gl.Enable(EnableCap.TextureCubeMapSeamless);
        // Meshes without colours are white.
        _gl.VertexAttrib4(3, 1f, 1f, 1f, 1f);
        Shaders.WatchForChanges();
        _screen.Device = this;
        _hook = world.On(FrameStep.Draw, DrawFrame);
    }

    /// <summary>False after a frame that would have looked like the one before, and was not drawn.</summary>
    public bool HasNewPicture { get; private set; }

    public bool IsSettled => !_roomLight.IsMeasuring && _walk.IsSettled;

    /// <summary>The window has lost what it showed: the next frame is drawn in any case.</summary>
    public void ForgetScreen() => _showsOverlaysAlone = false;

    public void Draw(Camera camera)
    {
        if (!camera.Target.Exists()) return;
        var target = GpuTexture.Of(_gpu, camera.Target).Framebuffer!;
        Draw(camera, target);
        target.Finish();
    }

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

    public Picture ReadScreen()
    {
        // What a window holds after it was shown is anybody's guess.
        if (!HasNewPicture && _showsOverlaysAlone) DrawScreen();
        _gl.BindFramebuffer(FramebufferTarget.Framebuffer, 0);
        return ReadPixels(_screen.Width, _screen.Height);
    }

    /// <summary>Waits until the device has drawn all that it was given.</summary>
    public void Finish() => _gl.Finish();

    public void Dispose()
    {
        _hook.Dispose();
        _screen.Device = null;
        _walk.Objects.Dispose();
        _shadow.Dispose();
        _skyLight.Dispose();
        _roomLight.Dispose();
        _sheets.Dispose();
        _picture?.Dispose();
        _programs.Dispose();
        _gpu.Dispose();
        _gl.DeleteBuffer(_sceneBlock);
        _gl.DeleteVertexArray(_noMesh);
    }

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
        RefreshShaders();
        _sheets.Refresh(_world);
        _cameras.Clear();
        foreach (var list in _world.Index.Of(typeof(Camera)))
            foreach (var component in list)
                if (component.IsActive) _cameras.Add((Camera)component);
        _cameras.Sort(static (one, other) => (one.Order, one.InstanceId).CompareTo((other.Order, other.InstanceId)));
        // Textures first: the screen may show them.
        foreach (var camera in _cameras) Draw(camera);
        _cameras.RemoveAll(static camera => !camera.DrawsToScreen);
        if (_sheets.CoverScreen) _cameras.Clear();

        HasNewPicture = false;
        if (!_showsOverlaysAlone || _cameras.Count > 0 || !_sheets.AreUnchanged) DrawScreen();
        _screen.Statistics = _statistics;
    }

    private void DrawScreen()
    {
        if (_cameras.Count == 0) ClearScreen(null);
        else
        {
            BeginScreen();
            foreach (var camera in _cameras) Draw(camera, _picture);
            FinishScreen();
        }
        _sheets.DrawOverlays(ref _statistics);
        (HasNewPicture, _showsOverlaysAlone) = (true, _cameras.Count == 0);
    }

    /// <summary>Cameras draw straight into the window, unless their picture has to be worked on first.</summary>
    private void BeginScreen()
    {
        var quality = _screen.Quality;
        var (width, height) = (Math.Max(1, (int)(_screen.Width * quality.RenderScale)), Math.Max(1, (int)(_screen.Height * quality.RenderScale)));
        var isPlain = quality is { RenderScale: 1, AntiAliasing: 0 } && !_cameras.Exists(static camera => camera.KeepsDepth);
        if (_picture != null && (isPlain || (_picture.Width, _picture.Height, _picture.Samples) != (width, height, quality.AntiAliasing)))
        {
            _picture.Dispose();
            _picture = null;
        }
        if (!isPlain) _picture ??= new Framebuffer(_gpu, width, height, quality.AntiAliasing);
        ClearScreen(_picture);
    }

    private void ClearScreen(Framebuffer? picture)
    {
        Bind(picture);
        _gl.Disable(EnableCap.ScissorTest);
        _gl.ClearColor(0, 0, 0, 1);
        _gl.Clear(ClearBufferMask.ColorBufferBit);
    }

    private void FinishScreen()
    {
        if (_picture == null) return;
        _picture.Finish();
        _picture.ReadFrom();
        _gl.BindFramebuffer(FramebufferTarget.DrawFramebuffer, 0);
        _gl.BlitFramebuffer(0, 0, _picture.Width, _picture.Height, 0, 0, _screen.Width, _screen.Height, ClearBufferMask.ColorBufferBit, BlitFramebufferFilter.Linear);
    }

    private void Bind(Framebuffer? target)
    {
        if (target == null) _gl.BindFramebuffer(FramebufferTarget.Framebuffer, 0);
        else target.DrawInto();
    }

    private void RefreshShaders()
    {
        if (Shaders.Find(Shaders.Error) == null || _shadersVersion == Shaders.Version) return;
        _programs.Clear();
        ForgetScreen();
        _shadersVersion = Shaders.Version;
    }

    private void Draw(Camera camera, Framebuffer? target)
    {
        var atmosphere = Atmosphere.Find();
        var sky = atmosphere?.SkyToShow ?? Atmosphere.DefaultSky;
        _scene.LookThrough(camera);
        var (wide, high) = target == null ? (_screen.Width, _screen.Height) : (target.Width, target.Height);
        var view = Sight.Of(camera, high * camera.Viewport.Height, _screen.Quality.Tolerance);
        _lights.Collect(_world, camera, view);
        _lights.Write(ref _scene);
        _scene.Clock = new Vector4((float)_world.Clock.Now, 0, 0, 0);
        _scene.Fog = (atmosphere?.FogColor.Linear ?? Color.Clear).ToVector() with { W = atmosphere?.FogDensity ?? 0 };
        _scene.Air.Y = atmosphere is { FogColor.A: > 0 } ? 0 : 1;
        CaptureSky(sky, atmosphere);
        _scene.Air.W = atmosphere?.SkyLight ?? 1;
        var isOutdoors = !_screen.Quality.RoomLight || atmosphere is { OpenAir: true };
        if (isOutdoors) _roomLight.Forget();
        else if (camera.DrawsToScreen) _roomLight.Update(_world, camera, _lights, _skyLight, (atmosphere?.SkyVersion ?? 0, _scene.Air.W));
        _roomLight.Write(ref _scene);
        _scene.Exposure = new Vector4(_roomLight.Eyes * (atmosphere?.Exposure ?? 1), 0);
        for (var i = 0; i < 9; i++) _scene.SkyLight[i] = _skyLight.Light[i] * _scene.Air.W;

        var sun = _lights.Sun is { CastsShadows: true } ? _lights.Sun : null;
        if (sun != null) _shadow.Follow(camera, sun, _screen.Quality);
        var lighting = (_lights.HasLamps ? 0 : ShaderFlags.Lampless) | (isOutdoors ? ShaderFlags.Outdoors : 0);
        _walk.Go(_world, camera, view, sun == null ? null : _shadow.Sight, lighting);
        _walk.Objects.Upload();
        _statistics.Objects += _walk.Count;

        if (sun != null) DrawShadows();
        _scene.WorldToShadow = _shadow.WorldToTexture;
        _scene.ToSun.W = sun == null ? 0 : 1;
        WriteScene();
        _shadow.Bind();
        _skyLight.Bind();

        Bind(target);
        var (x, y) = ((int)(camera.Viewport.X * wide), (int)(camera.Viewport.Y * high));
        var (width, height) = ((uint)(camera.Viewport.Width * wide), (uint)(camera.Viewport.Height * high));
        _gl.Viewport(x, y, width, height);
        _gl.Enable(EnableCap.ScissorTest);
        _gl.Scissor(x, y, width, height);
        _gl.DepthMask(true);
        var background = camera.BackgroundColor;
        _gl.ClearColor(background.R, background.G, background.B, background.A);
        _gl.Clear(camera.Background == CameraBackground.Color ? ClearBufferMask.ColorBufferBit | ClearBufferMask.DepthBufferBit : ClearBufferMask.DepthBufferBit);

        var state = new DrawState();
        _walk.Seen.Draw(ref state, 0, Shader.BlendedQueue, ref _statistics);
        if (camera.Background == CameraBackground.Sky)
        {
            DrawSky(GpuMaterial.Of(_gpu, _programs, sky, null, 0), ShaderFlags.Sky);
            state = new DrawState();
        }
        _walk.Seen.Draw(ref state, Shader.BlendedQueue, LastQueue, ref _statistics);
        _gl.Disable(EnableCap.ScissorTest);
    }

    private void DrawShadows()
    {
        var toClip = _scene.WorldToClip;
        _scene.WorldToClip = _shadow.WorldToClip;
        WriteScene();
        _shadow.DrawInto();
        // What stands too near to the sun for the picture is pressed flat against its front.
        _gl.Enable(EnableCap.DepthClamp);
        var state = new DrawState();
        _walk.Shadows.Draw(ref state, 0, LastQueue, ref _statistics);
        _gl.Disable(EnableCap.DepthClamp);
        _scene.WorldToClip = toClip;
    }

    private void CaptureSky(Material sky, Atmosphere? atmosphere)
    {
        if (_capturedSky == (sky, atmosphere?.SkyVersion ?? 0)) return;
        _capturedSky = (sky, atmosphere?.SkyVersion ?? 0);
        var kept = _scene;
        var material = GpuMaterial.Of(_gpu, _programs, sky, null, 0);
        _scene.Eye = default;
        _skyLight.Capture(clipToWorld =>
        {
            _scene.ClipToWorld = clipToWorld;
            WriteScene();
            DrawSky(material, ShaderFlags.Sky | ShaderFlags.Capture);
        });
        _scene = kept;
    }

    private void DrawSky(GpuMaterial material, ShaderFlags flags)
    {
        _gl.UseProgram(material.Program(flags));
        material.Bind();
        _gl.BindVertexArray(_noMesh);
        _gl.Disable(EnableCap.Blend);
        _gl.Disable(EnableCap.CullFace);
        _gl.DepthFunc(DepthFunction.Lequal);
        _gl.DrawArrays(PrimitiveType.Triangles, 0, 3);
    }

    private void WriteScene()
    {
        _gl.BindBuffer(BufferTargetARB.UniformBuffer, _sceneBlock);
        _gl.BufferData(BufferTargetARB.UniformBuffer, (nuint)Unsafe.SizeOf<SceneBlock>(), Unsafe.AsPointer(ref _scene), BufferUsageARB.StreamDraw);
    }

    private Picture ReadPixels(int width, int height)
    {
        var picture = new Picture(width, height);
        var below = new byte[picture.Pixels.Length];
        fixed (byte* pixels = below) _gl.ReadPixels(0, 0, (uint)width, (uint)height, PixelFormat.Rgba, PixelType.UnsignedByte, pixels);
        for (var row = 0; row < height; row++)
            below.AsSpan((height - 1 - row) * width * 4, width * 4).CopyTo(picture.Pixels.AsSpan(row * width * 4));
        return picture;
    }
}
