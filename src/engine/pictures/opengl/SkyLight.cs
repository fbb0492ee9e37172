using System.Numerics;
using Silk.NET.OpenGL;

namespace Kovra.Engine;

/// <summary>
/// Light that the sky sheds on the scene. The sky is drawn into a small cube; from it come the colours that matt
/// surfaces receive from each side, and blurred copies for the shine of smooth ones.
/// </summary>
internal sealed unsafe class SkyLight : IDisposable
{
    private const int Size = 64;
    private const int LevelToSum = 2, SumSize = Size >> LevelToSum;

    private static readonly (Vector3 Ahead, Vector3 Up)[] Sides =
    [
        (Vector3.UnitX, Vector3.UnitY), (-Vector3.UnitX, Vector3.UnitY), (Vector3.UnitY, -Vector3.UnitZ),
        (-Vector3.UnitY, Vector3.UnitZ), (Vector3.UnitZ, Vector3.UnitY), (-Vector3.UnitZ, Vector3.UnitY),
    ];

    private readonly GL _gl;
    private readonly uint _framebuffer, _texture;
    private Vector4[] _pixels = [];

    public SkyLight(GL gl)
    {
        _gl = gl;
        (_framebuffer, _texture) = (gl.GenFramebuffer(), gl.GenTexture());
        Bind();
        for (var side = 0; side < 6; side++)
            gl.TexImage2D(TextureTarget.TextureCubeMapPositiveX + side, 0, InternalFormat.Rgba16f, Size, Size, 0,
                PixelFormat.Rgba, PixelType.Float, null);
        gl.TexParameter(TextureTarget.TextureCubeMap, TextureParameterName.TextureMinFilter, (int)GLEnum.LinearMipmapLinear);
        gl.TexParameter(TextureTarget.TextureCubeMap, TextureParameterName.TextureMagFilter, (int)GLEnum.Linear);
        gl.GenerateMipmap(TextureTarget.TextureCubeMap);
    }

    /// <summary>By direction, as library/fragment.glsl puts them together.</summary>
    public SceneBlock.Harmonics Light { get; private set; }

    public void Bind()
    {
        _gl.ActiveTexture(TextureUnit.Texture0 + GpuPrograms.SkyUnit);
        _gl.BindTexture(TextureTarget.TextureCubeMap, _texture);
    }

    /// <summary>Looks at the sky from all sides. The call given draws it for one of them.</summary>
    public void Capture(Action<Matrix4x4> drawSky)
    {
        _gl.BindFramebuffer(FramebufferTarget.Framebuffer, _framebuffer);
        _gl.Viewport(0, 0, Size, Size);
        for (var side = 0; side < 6; side++)
        {
            _gl.FramebufferTexture2D(FramebufferTarget.Framebuffer, FramebufferAttachment.ColorAttachment0,
                TextureTarget.TextureCubeMapPositiveX + side, _texture, 0);
            var (ahead, up) = Sides[side];
            // Cube sides are stored from the top row down, so the picture is drawn upside down.
            var right = Vector3.Cross(up, ahead);
            drawSky(new Matrix4x4(right.X, right.Y, right.Z, 0, -up.X, -up.Y, -up.Z, 0, 0, 0, 0, 1, ahead.X, ahead.Y, ahead.Z, 0));
        }
        Bind();
        _gl.GenerateMipmap(TextureTarget.TextureCubeMap);
        Light = Sum();
    }

    public void Dispose()
    {
        _gl.DeleteFramebuffer(_framebuffer);
        _gl.DeleteTexture(_texture);
    }

    /// <summary>The sky as it is now, for others to look at in any direction and on any thread.</summary>
    public Func<Vector3, Vector3> Look(float strength)
    {
        var pixels = _pixels;
        return way =>
        {
            var size = Vector3.Abs(way);
            var side = size.X >= size.Y && size.X >= size.Z ? way.X > 0 ? 0 : 1 : size.Y >= size.Z ? way.Y > 0 ? 2 : 3 : way.Z > 0 ? 4 : 5;
            var (ahead, up) = Sides[side];
            way /= MathF.Max(Vector3.Dot(way, ahead), 1e-6f);
            var (x, y) = (Vector3.Dot(way, Vector3.Cross(up, ahead)), -Vector3.Dot(way, up));
            var light = pixels[(side * SumSize + Pixel(y)) * SumSize + Pixel(x)];
            return new Vector3(light.X, light.Y, light.Z) * strength;
        };

        static int Pixel(float across) => Math.Clamp((int)((across + 1) / 2 * SumSize), 0, SumSize - 1);
    }

    /// <summary>Each pixel counts by the part of the sky it covers, weighted as a matt surface would.</summary>
    private SceneBlock.Harmonics Sum()
    {
        // A new array: whoever asked for Look still reads the former one.
        _pixels = new Vector4[6 * SumSize * SumSize];
        fixed (Vector4* pixels = _pixels)
            for (var side = 0; side < 6; side++)
                _gl.GetTexImage(TextureTarget.TextureCubeMapPositiveX + side, LevelToSum, PixelFormat.Rgba, PixelType.Float,
                    pixels + side * SumSize * SumSize);
        var sums = new SceneBlock.Harmonics();
        var covered = 0f;
        for (var side = 0; side < 6; side++)
        {
            var (ahead, up) = Sides[side];
            var right = Vector3.Cross(up, ahead);
            for (var y = 0; y < SumSize; y++)
                for (var x = 0; x < SumSize; x++)
                {
                    var (across, down) = ((x + 0.5f) / SumSize * 2 - 1, (y + 0.5f) / SumSize * 2 - 1);
                    var way = ahead + right * across - up * down;
                    var share = 1 / (way.LengthSquared() * way.Length());
                    var n = Vector3.Normalize(way);
                    var light = _pixels[(side * SumSize + y) * SumSize + x] * share;
                    covered += share;
                    sums[0] += light;
                    sums[1] += light * n.Y;
                    sums[2] += light * n.Z;
                    sums[3] += light * n.X;
                    sums[4] += light * (n.X * n.Y);
                    sums[5] += light * (n.Y * n.Z);
                    sums[6] += light * (3 * n.Z * n.Z - 1);
                    sums[7] += light * (n.X * n.Z);
                    sums[8] += light * (n.X * n.X - n.Y * n.Y);
                }
        }
        // The factors of spherical harmonics for diffuse light; an even white sky gives 1 in every direction.
        ReadOnlySpan<float> factors = [1, 2, 2, 2, 15f / 4, 15f / 4, 5f / 16, 15f / 4, 15f / 16];
        for (var i = 0; i < 9; i++) sums[i] *= factors[i] / covered;
        return sums;
    }
}
