using System.Numerics;
using Silk.NET.OpenGL;

namespace Kovra.Engine;

/// <summary>
/// Draws screen quads ("sheets") over a picture: canvases of the interface, and the video textures ("films") and camera
/// views that show through holes in them.
/// </summary>
internal sealed class SheetPainter : IDisposable
{
    private readonly Material _page = new(Shaders.Canvas);
    private readonly Material _film = new(Shaders.Sprite);
    private readonly List<Canvas> _canvases = [];
    private readonly List<TextureImage> _films = [];
    private readonly List<(Picture?, int Version)> _drawn = [];
    private readonly Gpu _gpu;
    private readonly GpuPrograms _programs;
    private readonly uint _noMesh;
    private bool _showedFilm;

    public SheetPainter(Gpu gpu, GpuPrograms programs)
    {
        (_gpu, _programs) = (gpu, programs);
        _noMesh = gpu.GL.GenVertexArray();
    }

    /// <summary>An overlay hides all that lies below it, and with it whatever cameras would draw.</summary>
    public bool CoverScreen { get; private set; }

    /// <summary>The overlays would look as they did when they were drawn last.</summary>
    public bool AreUnchanged
    {
        get
        {
            if (_drawn.Count != _canvases.Count || _showedFilm) return false;
            for (var i = 0; i < _drawn.Count; i++)
                if (_drawn[i] != StateOf(_canvases[i])) return false;
            return true;
        }
    }

    /// <summary>Brings the canvases up to date, those in the world among them, before cameras look at them.</summary>
    public void Refresh(World world)
    {
        _canvases.Clear();
        Canvas.DrawAll(world, _canvases);
        var cover = _canvases.FindLastIndex(static canvas => canvas.IsOpaque);
        CoverScreen = cover >= 0;
        if (CoverScreen) _canvases.RemoveRange(0, cover);
    }

    /// <summary>Everything that lies over the window, the lowest first.</summary>
    public void DrawOverlays(ref DrawingStatistics statistics)
    {
        _drawn.Clear();
        _showedFilm = false;
        foreach (var canvas in _canvases)
        {
            _drawn.Add(StateOf(canvas));
            if (canvas.Picture is not { } picture || canvas.DrawnArea is not { IsEmpty: false } drawn) continue;
            DrawFilms(canvas);
            var part = new Rect(drawn.Left, picture.Height - drawn.Bottom, drawn.Width, drawn.Height);
            Draw(_page, GpuTexture.Of(_gpu, picture).Id, new Rect(0, 0, picture.Width, picture.Height), part);
            statistics.DrawCalls++;
        }
    }

    /// <summary>Stretches a texture over a part of the picture that is drawn into now, in pixels from the lower left corner.</summary>
    public void Draw(Texture texture, Rect area, Color tint)
    {
        _film.SetColor(Material.MainColor, tint);
        if (texture is not CubeTexture) Draw(_film, GpuTexture.Of(_gpu, texture).Id, area);
    }

    /// <summary>The same for a picture of the GPU, through a shader that works on it.</summary>
    public void Draw(Material look, uint texture, Rect area) => Draw(look, texture, area, area);

    public void Dispose() => _gpu.GL.DeleteVertexArray(_noMesh);

    private static (Picture?, int) StateOf(Canvas canvas) => (canvas.Picture, canvas.Picture?.Version ?? 0);

    private void DrawFilms(Canvas canvas)
    {
        _films.Clear();
        canvas.SceneObject.FindAllInChildren(_films);
        foreach (var film in _films)
        {
            if (film is not { IsActive: true, ShowsBehind: true, Texture: { } texture }) continue;
            Draw(texture, OnScreen(film), film.Color);
            _showedFilm = true;
        }
    }

    private void Draw(Material look, uint texture, Rect area, Rect part)
    {
        var gl = _gpu.GL;
        var material = GpuMaterial.Of(_gpu, _programs, look, null, 0);
        gl.UseProgram(material.Program(ShaderFlags.Sky));
        material.Bind();
        gl.ActiveTexture(TextureUnit.Texture0 + GpuPrograms.FirstMaterialUnit);
        gl.BindTexture(TextureTarget.Texture2D, texture);

        gl.Viewport((int)area.X, (int)area.Y, (uint)area.Width, (uint)area.Height);
        gl.Enable(EnableCap.ScissorTest);
        gl.Scissor((int)part.X, (int)part.Y, (uint)part.Width, (uint)part.Height);
        DrawState.Set(gl, material.Blending, Culling.None, testsDepth: false, mirrored: false);
        gl.BindVertexArray(_noMesh);
        gl.DrawArrays(PrimitiveType.Triangles, 0, 3);
        gl.Disable(EnableCap.ScissorTest);
    }

    /// <summary>A point of an overlay's space is a pixel of the window.</summary>
    private static Rect OnScreen(TextureImage film)
    {
        var area = film.ShownArea;
        var from = film.Transform.ToWorldPoint(new Vector3(area.X, area.Y, 0));
        var to = film.Transform.ToWorldPoint(new Vector3(area.XMax, area.YMax, 0));
        return new Rect(from.X, from.Y, to.X - from.X, to.Y - from.Y);
    }
}
