/*
 * Paints the picture of one camera into a framebuffer. Draw first calls Prepare, which gathers the
 * lights, brings the light of sky and room up to date, picks what is seen and draws the shadows;
 * then it paints in the order that blending and depth need. The values for the shaders collect in
 * _scene and reach the GPU only through WriteScene, so a change must be followed by it before the
 * next drawing. Several steps leave another framebuffer, program or scene block behind, and the
 * later ones set their own again.
 */
using System.Numerics;
using Silk.NET.OpenGL;

namespace Kovra.Engine;

/// <summary>Draws what one camera sees: first the shadows, then solid things, the sky, and what can be seen through.</summary>
internal sealed class CameraPainter : IDisposable
{
    private readonly World _world;
    private readonly DrawingQuality _quality;
    private readonly GL _gl;
    private readonly Gpu _gpu;
    private readonly GpuPrograms _programs;
    private readonly SceneWalk _walk;
    private readonly SunShadow _shadow;
    private readonly SkyLight _skyLight;
    private readonly RoomLight _roomLight;
    private readonly DepthPicture _solidDepth;
    private readonly LightTable _lights = new();
    private readonly ValueBlock _sceneBlock;
    private readonly uint _noMesh;
    /// <summary>
    /// Shared by nearly all steps here. Capturing the sky and drawing shadows borrow it and put
    /// back what they changed.
    /// </summary>
    private SceneBlock _scene;
    /// <summary>
    /// What the kept sky light was made from. It starts without a material, so the first picture
    /// captures the sky.
    /// </summary>
    private (Material?, int Sky, int Shaders) _captured;

    public CameraPainter(World world, Gpu gpu, GpuPrograms programs)
    {
        _world = world;
        _quality = Screen.Of(world).Quality;
        _gl = gpu.GL;
        _gpu = gpu;
        _programs = programs;
        _walk = new SceneWalk(gpu, programs);
        _shadow = new SunShadow(_gl);
        _skyLight = new SkyLight(_gl);
        _roomLight = new RoomLight(_gl);
        _solidDepth = new DepthPicture(_gl, InternalFormat.DepthComponent24, GpuPrograms.DepthUnit, isCompared: false);
        // Holds no attributes; the sky is drawn without vertex data, but a vertex array still has
        // to be bound.
        _noMesh = _gl.GenVertexArray();
        _sceneBlock = new ValueBlock(gpu, GpuPrograms.SceneBlock, GpuPrograms.SceneValuesUnit);
        WriteScene();
        _sceneBlock.Bind();
        _gl.Enable(EnableCap.DepthTest);
        _gl.Enable(EnableCap.TextureCubeMapSeamless);
        // Meshes without colours are white.
        _gl.VertexAttrib4(3, 1f, 1f, 1f, 1f);
    }

    public bool IsSettled => !_roomLight.IsMeasuring && _walk.IsSettled;

    public static Material Sky => Atmosphere.Find()?.SkyToShow ?? Atmosphere.DefaultSky;

    /// <summary>
    /// Goes by the lights collected last, so it counts only after Collect.
    /// </summary>
    private Light? ShadowingSun => _lights.Sun is { CastsShadows: true } ? _lights.Sun : null;

    /// <param name="marksSeeThrough">Only see-through things add to the target's opacity.</param>
    public void Draw(Camera camera, Framebuffer target, bool marksSeeThrough, ref DrawingStatistics statistics)
    {
        // Has to come first: it moves the shadow and fills the lights that the next lines read.
        Prepare(camera, target, ref statistics);
        _scene.WorldToShadow = _shadow.WorldToTexture;
        // One pixel of the shadow picture and the width of its soft edge, as shares of the
        // picture. A size of 2048 and a radius of 2 give 1/2048 and 4/2048.
        _scene.ShadowPixel = new Vector4(1, _quality.ShadowRadius * 2, 0, 0) / _quality.ShadowSize;
        _scene.ToSun.W = ShadowingSun == null ? 0 : 1;
        // Needed even though Prepare may have written already: the GPU can still hold the sun's
        // matrix or that of a sky capture.
        WriteScene();
        _shadow.Bind();
        _skyLight.Bind();

        Begin(camera, target, marksSeeThrough);
        // Set after Begin, because clearing obeys the mask too and the opacity has to be cleared
        // to 0 first.
        _gl.ColorMask(true, true, true, !marksSeeThrough);
        var state = new DrawState();
        _walk.Seen.Draw(ref state, ref statistics, toQueue: Shader.BlendedQueue);
        // After the solid things, so that the depth test drops the sky wherever they cover it.
        if (camera.Background == CameraBackground.Sky) DrawSky(Sky, ShaderFlags.Sky);
        // Opened again for the see-through things, and for the clearing of the next picture.
        _gl.ColorMask(true, true, true, true);
        if (camera.KeepsDepth && _walk.Seen.ReadsDepth) KeepDepth(target);
        // The sky and the depth copy changed bindings behind the old state's back; a fresh one
        // tells the GPU everything anew.
        state = new DrawState();
        _walk.Seen.Draw(ref state, ref statistics, fromQueue: Shader.BlendedQueue);
        _gl.Disable(EnableCap.ScissorTest);
    }

    /// <summary>All that comes before the first pixel. The light of the sky and the shadows of still things are kept.</summary>
    public void Prepare(Camera camera, Framebuffer target, ref DrawingStatistics statistics)
    {
        // The height is that of the camera's part in pixels: 540 for half of a target of 1080.
        var view = CullingView.Of(camera, target.Height * camera.Viewport.Height, _quality.Tolerance);
        _scene.LookThrough(camera, target);
        _lights.Collect(_world, camera, view);
        DescribeLight(camera, Atmosphere.Find(), Sky);

        var sun = ShadowingSun;
        // Before the walk, which needs the sun's view to pick what casts shadows; they are drawn
        // after it, from the list it fills.
        if (sun != null) _shadow.Follow(camera, sun, _quality);
        _walk.Go(_world, camera, view, sun == null ? null : _shadow.View);
        statistics.Objects += _walk.Count;
        if (sun != null) DrawShadows(ref statistics);
    }

    /// <summary>What the shaders of the scene will need.</summary>
    public Lighting FindLighting(Camera camera)
    {
        _lights.Collect(_world, camera, CullingView.Of(camera, 1, _quality.Tolerance));
        return LightingOf(Atmosphere.Find());
    }

    public void Rehearse(Rehearsals rehearsals, bool marksSeeThrough)
    {
        _roomLight.Write(ref _scene);
        WriteScene();
        _walk.Bind();
        _shadow.Fit(_quality);
        _shadow.Bind();
        _skyLight.Bind();
        rehearsals.DrawNext(_shadow, marksSeeThrough);
    }

    public void Dispose()
    {
        _walk.Dispose();
        _shadow.Dispose();
        _skyLight.Dispose();
        _roomLight.Dispose();
        _solidDepth.Dispose();
        _sceneBlock.Dispose();
        _gl.DeleteVertexArray(_noMesh);
    }

    /// <summary>
    /// Needs collected lights. Without an atmosphere the scene does not count as open air, so walls
    /// are lit if the quality allows.
    /// </summary>
    private Lighting LightingOf(Atmosphere? atmosphere) => (_lights.HasLamps ? Lighting.Lamps : 0)
        | (_quality.RoomLight && atmosphere is not { OpenAir: true } ? Lighting.Walls : 0) | (_quality.HasFineLight ? Lighting.Fine : 0);

    private void DescribeLight(Camera camera, Atmosphere? atmosphere, Material sky)
    {
        var skyVersion = atmosphere?.SkyVersion ?? 0;
        _programs.Lighting = LightingOf(atmosphere);
        _lights.Write(ref _scene);
        _scene.Clock = new Vector4((float)_world.Clock.Now, 0, 0, 0);
        // The density takes the place of the colour's opacity, which is why Air.Y below tells
        // separately whether there was any.
        _scene.Fog = (atmosphere?.FogColor.Linear ?? Color.Clear).ToVector() with { W = atmosphere?.FogDensity ?? 0 };
        _scene.Air.X = camera.KeepsDepth ? 1 : 0;
        _scene.Air.Y = atmosphere is { FogColor.A: > 0 } ? 0 : 1;
        _scene.Air.W = atmosphere?.SkyLight ?? 1;
        // Before the room light and the values at the end, which both read the captured light.
        if (_captured != (sky, skyVersion, _programs.Version)) CaptureSky(sky);
        _captured = (sky, skyVersion, _programs.Version);

        // Only cameras that draw to the screen measure the room; others use what was measured
        // last.
        if ((_programs.Lighting & Lighting.Walls) == 0) _roomLight.Forget();
        else if (camera.DrawsToScreen && atmosphere is not { HoldsRoomLight: true })
            _roomLight.Update(_world, camera, _lights, _skyLight, (skyVersion, _scene.Air.W));
        _roomLight.Write(ref _scene);
        _scene.Exposure = new Vector4(_roomLight.Eyes * (atmosphere?.Exposure ?? 1), 0);
        for (var i = 0; i < 9; i++) _scene.SkyLight[i] = _skyLight.Light[i] * _scene.Air.W;
    }

    private void CaptureSky(Material sky)
    {
        // A copy of the whole struct. The GPU keeps the values of the last captured side until the
        // next WriteScene.
        var kept = _scene;
        _scene.Eye = default;
        _skyLight.Capture(clipToWorld =>
        {
            _scene.ClipToWorld = clipToWorld;
            WriteScene();
            DrawSky(sky, ShaderFlags.Sky | ShaderFlags.Capture);
        });
        _scene = kept;
    }

    private void DrawShadows(ref DrawingStatistics statistics)
    {
        var toClip = _scene.WorldToClip;
        _scene.WorldToClip = _shadow.WorldToClip;
        WriteScene();
        _shadow.Draw(_walk.Shadows, ref statistics);
        // Restores only the copy here; Draw writes it to the GPU.
        _scene.WorldToClip = toClip;
    }

    private void Begin(Camera camera, Framebuffer target, bool marksSeeThrough)
    {
        target.DrawInto();
        // The viewport is given in shares of the target: X = 0.5 of 1920 starts at pixel 960.
        var (x, y) = ((int)(camera.Viewport.X * target.Width), (int)(camera.Viewport.Y * target.Height));
        var (width, height) = ((uint)(camera.Viewport.Width * target.Width), (uint)(camera.Viewport.Height * target.Height));
        _gl.Viewport(x, y, width, height);
        _gl.Enable(EnableCap.ScissorTest);
        _gl.Scissor(x, y, width, height);
        // See-through things leave depth writing off, and clearing would then skip the depth.
        _gl.DepthMask(true);
        var background = camera.BackgroundColor;
        _gl.ClearColor(background.R, background.G, background.B, marksSeeThrough ? 0 : background.A);
        // Cleared only inside the scissor, so other cameras' parts stay. Colours are left alone
        // unless the background is one.
        _gl.Clear(ClearBufferMask.DepthBufferBit | (camera.Background == CameraBackground.Color ? ClearBufferMask.ColorBufferBit : 0));
    }

    private void DrawSky(Material sky, ShaderFlags flags)
    {
        var material = GpuMaterial.Of(_gpu, _programs, sky, null, 0);
        _gl.UseProgram(material.Program(flags));
        material.Bind();
        _gl.BindVertexArray(_noMesh);
        _gl.Disable(EnableCap.Blend);
        _gl.Disable(EnableCap.CullFace);
        // Set here because the last thing drawn may have switched the test to Always. Less would
        // reject a sky that lies exactly at the cleared depth.
        _gl.DepthFunc(DepthFunction.Lequal);
        _gl.DrawArrays(PrimitiveType.Triangles, 0, 3);
    }

    /// <summary>A copy, because no shader may read the picture that it draws into.</summary>
    private void KeepDepth(Framebuffer target)
    {
        _solidDepth.Resize(target.Width, target.Height);
        // Reads from the target, which is still bound. The scissor holds here too, so only this
        // camera's part is copied.
        _solidDepth.TakeOver(new PixelArea(0, 0, target.Width, target.Height));
        _solidDepth.Bind();
        target.DrawInto();
    }

    private void WriteScene() => _sceneBlock.Write(new ReadOnlySpan<SceneBlock>(in _scene), BufferUsageARB.StreamDraw);
}
