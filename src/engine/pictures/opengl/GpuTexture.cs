/*
 * Gives each texture a copy in OpenGL and brings it up to date when it is asked for. Of takes the
 * copy cached on the texture, or has Create make an empty one; Refresh then compares the
 * remembered version and look with the texture's present ones and sends only what differs.
 * Pictures go up in strips with their rows turned over, cubes as six whole sides, and render
 * textures send no pixels, because cameras draw into their framebuffer.
 */
using System.Buffers;
using Silk.NET.OpenGL;

namespace Kovra.Engine;

/// <summary>
/// A texture on the GPU. Its first row is the lowest, as the GPU wants it. Its bytes stay as they are, and shaders
/// turn them into light: software drawing reads plain bytes much faster than colours that it has to convert.
/// </summary>
internal sealed unsafe class GpuTexture : GpuCopy
{
    /// <summary>Rows are turned over in strips: fresh memory for a whole large picture costs more than the copying.</summary>
    private const int StripBytes = 1 << 18;

    private static readonly Dictionary<string, Picture> Plain = new()
    {
        ["white"] = Make(255, 255, 255, 255),
        ["black"] = Make(0, 0, 0, 255),
        ["grey"] = Make(128, 128, 128, 255),
        ["clear"] = Make(0, 0, 0, 0),
        ["normal"] = Make(128, 128, 255, 255),
    };

    /// <summary>
    /// Has to stay below Plain: static fields are filled in the order in which they are written,
    /// and this one reads the other.
    /// </summary>
    private static readonly Dictionary<string, CubeTexture> PlainCubes = Plain.ToDictionary(pair => pair.Key,
        pair => new CubeTexture([.. Enumerable.Repeat(pair.Value, 6)]));

    /// <summary>
    /// Starts below the 0 that Refresh uses for cubes and render textures, so that their first call
    /// finds a difference. Below 0 also means that a picture has no memory on the GPU yet.
    /// </summary>
    private int _version = -1;
    private (TextureWrap, TextureWrap, TextureFilter, int, bool Mipmaps) _look = ((TextureWrap)(-1), 0, 0, 0, false);

    public uint Id { get; private init; }
    public TextureTarget Target { get; private init; }

    /// <summary>Cameras draw here; for render textures alone.</summary>
    public Framebuffer? Framebuffer { get; private init; }

    public override bool CanBeMadeAgain => Framebuffer == null;

    /// <param name="readsMipmaps">They take longer than all the rest, so they are made only once somebody reads them.</param>
    public static GpuTexture Of(Gpu gpu, Texture texture, bool readsMipmaps = true)
    {
        // A copy that belongs to another Gpu is passed over, and Create puts a new one in its
        // place on the texture.
        var copy = texture.DeviceCopy is GpuTexture known && known.Gpu == gpu ? known : Create(gpu, texture);
        copy.LastUsed = gpu.Frame;
        if (texture is Picture picture) picture.WasDrawn = true;
        copy.Refresh(texture, readsMipmaps);
        return copy;
    }

    /// <summary>For a shader property that no material filled.</summary>
    public static Texture PlainTexture(ShaderProperty property)
    {
        var name = Plain.ContainsKey(property.DefaultTexture) ? property.DefaultTexture : "white";
        return property.Kind == ShaderPropertyKind.Cube ? PlainCubes[name] : Plain[name];
    }

    public override void Free()
    {
        // The id of a render texture is the colour texture of its framebuffer, so it is left to
        // the framebuffer and not deleted here.
        if (Framebuffer != null) Framebuffer.Dispose();
        else Gpu.GL.DeleteTexture(Id);
    }

    private static GpuTexture Create(Gpu gpu, Texture texture)
    {
        GpuTexture copy;
        if (texture is RenderTexture target)
        {
            var framebuffer = new Framebuffer(gpu, target.Width, target.Height, target.AntiAliasing);
            copy = new GpuTexture { Gpu = gpu, Id = framebuffer.Color, Target = TextureTarget.Texture2D, Framebuffer = framebuffer };
        }
        else
        {
            var kind = texture is CubeTexture ? TextureTarget.TextureCubeMap : TextureTarget.Texture2D;
            copy = new GpuTexture { Gpu = gpu, Id = gpu.GL.GenTexture(), Target = kind };
        }
        texture.DeviceCopy = copy;
        gpu.Keep(texture, copy);
        return copy;
    }

    private void Refresh(Texture texture, bool readsMipmaps)
    {
        var gl = Gpu.GL;
        var version = texture is Picture { Version: var current } ? current : 0;
        // Once made, mipmaps are kept up even for callers that do not read them. Otherwise two
        // users of one picture would switch its look back and forth, and the levels would be made
        // anew each time.
        var mipmaps = texture is Picture { Mipmaps: true } && (readsMipmaps || _look.Mipmaps);
        var look = (texture.Wrap, texture.VerticalWrap, texture.Filter, texture.Anisotropy, mipmaps);
        if (version == _version && look == _look) return;

        gl.ActiveTexture(TextureUnit.Texture0);
        gl.BindTexture(Target, Id);
        // The levels come from the pixels, so new pixels call for new levels, even when the look
        // is the same.
        var needsMipmaps = mipmaps && (version != _version || !_look.Mipmaps);
        if (version != _version)
        {
            if (texture is Picture picture) Upload(picture, isNew: _version < 0);
            if (texture is CubeTexture cube) Upload(cube);
            _version = version;
        }
        if (needsMipmaps && texture is Picture { SmallerLevels: { } smaller })
            for (var i = 0; i < smaller.Length; i++) Upload(smaller[i], isNew: true, level: i + 1);
        else if (needsMipmaps) gl.GenerateMipmap(Target);
        if (look != _look)
        {
            var sharp = texture.Filter == TextureFilter.Sharp;
            gl.TexParameter(Target, TextureParameterName.TextureWrapS, (int)ModeOf(texture.Wrap));
            gl.TexParameter(Target, TextureParameterName.TextureWrapT, (int)ModeOf(texture.VerticalWrap));
            gl.TexParameter(Target, TextureParameterName.TextureMagFilter, (int)(sharp ? GLEnum.Nearest : GLEnum.Linear));
            // Mipmaps go before sharpness here: a sharp picture that has them is blended when
            // drawn small, and shows hard pixels only when enlarged.
            gl.TexParameter(Target, TextureParameterName.TextureMinFilter,
                (int)(mipmaps ? GLEnum.LinearMipmapLinear : sharp ? GLEnum.Nearest : GLEnum.Linear));
            if (texture.Anisotropy > 1 && mipmaps)
                gl.TexParameter(Target, (TextureParameterName)GLEnum.TextureMaxAnisotropy, (float)texture.Anisotropy);
            _look = look;
        }
    }

    private static GLEnum ModeOf(TextureWrap wrap) =>
        wrap switch { TextureWrap.Clamp => GLEnum.ClampToEdge, TextureWrap.Mirror => GLEnum.MirroredRepeat, _ => GLEnum.Repeat };

    private void Upload(Picture picture, bool isNew, int level = 0)
    {
        var gl = Gpu.GL;
        var area = picture.TakeChanges();
        if (isNew) area = new PixelArea(0, 0, picture.Width, picture.Height);
        if (picture.Pixels.Length == 0 || area.IsEmpty) return;

        var (width, rowBytes) = ((uint)area.Width, area.Width * 4);
        // Without pixels this only sets memory aside; the strips below fill it.
        if (isNew)
            gl.TexImage2D(Target, level, InternalFormat.Rgba8, width, (uint)area.Height, 0, PixelFormat.Rgba,
                PixelType.UnsignedByte, null);
        // The pool may hand out more than was asked for, so the loop goes by the real length. One
        // row always fits, however wide, and so each round moves on. With 1024 pixels a row takes
        // 4096 bytes, and a strip holds at least 64 rows.
        var strip = ArrayPool<byte>.Shared.Rent(Math.Max(StripBytes, rowBytes));
        // The GPU counts rows from below.
        for (var bottom = area.Bottom; bottom > area.Top;)
        {
            var rows = Math.Min(strip.Length / rowBytes, bottom - area.Top);
            for (var row = 0; row < rows; row++)
                picture.Pixels.AsSpan(((bottom - 1 - row) * picture.Width + area.Left) * 4, rowBytes).CopyTo(strip.AsSpan(row * rowBytes));
            // In a picture 10 rows high, a change from row 2 up to but not including row 5 has
            // bottom = 5. Rows 4, 3 and 2 are copied in this order and land in the GPU's rows 5, 6
            // and 7.
            gl.TexSubImage2D<byte>(Target, level, area.Left, picture.Height - bottom, width, (uint)rows, PixelFormat.Rgba,
                PixelType.UnsignedByte, strip);
            bottom -= rows;
        }
        ArrayPool<byte>.Shared.Return(strip);
    }

    /// <summary>
    /// The targets for the sides follow one another as +X, -X, +Y, -Y, +Z, -Z, so the sides must
    /// come in that order. Each has to hold Width times Width pixels, since the GPU gets a bare
    /// pointer without a length.
    /// </summary>
    private void Upload(CubeTexture cube)
    {
        // Seen from inside, with the top row first, is how the GPU wants the sides of a cube.
        for (var side = 0; side < cube.Sides.Count; side++)
            fixed (byte* pixels = cube.Sides[side].Pixels)
                Gpu.GL.TexImage2D(TextureTarget.TextureCubeMapPositiveX + side, 0, InternalFormat.Rgba8,
                    (uint)cube.Width, (uint)cube.Width, 0, PixelFormat.Rgba, PixelType.UnsignedByte, pixels);
    }

    private static Picture Make(byte red, byte green, byte blue, byte opacity) => new(1, 1, [red, green, blue, opacity]);
}
