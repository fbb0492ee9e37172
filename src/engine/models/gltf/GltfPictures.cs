using System.Collections.Concurrent;
using Gltf = SharpGLTF.Schema2;

namespace Kovra.Engine;

/// <summary>The pictures of a glTF file, scaled down so far that all of them together fit into a fixed amount of memory.</summary>
internal sealed class GltfPictures
{
    private const int MostAtOnce = 4;
    private const long MostPixelsKept = 24 << 20, MostPixelsDecoded = 512 << 20, MostPixelsAtOnce = 32 << 20;

    private readonly Dictionary<Gltf.Texture, Picture?> _ofTexture = [];
    private readonly ConcurrentBag<Picture> _missing = [];

    /// <summary>A picture knows how it wraps and whether it is blurred, so an image that is used in two ways makes two.</summary>
    private sealed record Use(GltfImage Image, TextureWrap Across, TextureWrap Up, bool IsPixelArt);

    public GltfPictures(GltfFile file, IEnumerable<Gltf.Texture> textures, CancellationToken cancellation)
    {
        var uses = textures.Distinct().ToDictionary(texture => texture, texture => file.ImageOfTexture(texture.LogicalIndex) is { } image
            ? new Use(image, WrapOf(texture.Sampler?.WrapS), WrapOf(texture.Sampler?.WrapT),
                texture.Sampler?.MagFilter == Gltf.TextureInterpolationFilter.NEAREST)
            : null);
        // A picture goes to the GPU within one frame, and a guest's model arrives in the middle of a meeting.
        var longestSide = file.StandsAlone ? 2048 : 4096;
        var pictures = Decode([.. uses.Values.OfType<Use>().Distinct()], longestSide, file, cancellation);
        foreach (var (texture, use) in uses) _ofTexture[texture] = use == null ? null : pictures[use];
    }

    /// <param name="isColor">Where a picture is missing, colour is chequered. Chequered bumps or shine would only look strange.</param>
    public Picture? Of(Gltf.Texture? texture, bool isColor)
    {
        if (texture == null || _ofTexture[texture] is not { } picture) return null;
        return isColor || !_missing.Contains(picture) ? picture : null;
    }

    private Dictionary<Use, Picture> Decode(Use[] uses, int side, GltfFile file, CancellationToken cancellation)
    {
        var sizes = Array.ConvertAll(uses, use => use.Image.Bytes is { } bytes ? PictureFile.SizeOf(bytes) : default);
        if (sizes.Sum(size => PixelsOf(size, int.MaxValue)) > MostPixelsDecoded)
            throw new InvalidDataException(ModelErrors.LargePictures);
        while (sizes.Sum(size => PixelsOf(size, side)) > MostPixelsKept) side /= 2;

        // Nearly all the time that a model takes goes into its pictures, but each needs its full size while it is decoded.
        var largest = sizes.Select(size => PixelsOf(size, int.MaxValue)).Append(1).Max();
        var atOnce = (int)Math.Clamp(MostPixelsAtOnce / largest, 1, MostAtOnce);
        var options = new ParallelOptions { MaxDegreeOfParallelism = atOnce, CancellationToken = cancellation };
        var pictures = new Picture[uses.Length];
        Parallel.For(0, uses.Length, options, i => pictures[i] = Decode(uses[i], side, file));
        return uses.Zip(pictures).ToDictionary();
    }

    private Picture Decode(Use use, int longestSide, GltfFile file)
    {
        var trouble = "It is missing.";
        if (use.Image.Bytes is not { } bytes || !PictureFile.TryDecode([.. bytes], out var picture, out trouble, longestSide))
        {
            // The author of a room can mend that, whoever sees a stranger's avatar cannot.
            Action<string> tell = file.StandsAlone ? Log.Warning : Log.Error;
            tell($"{file.Name}: Its picture \"{use.Image.Name}\" cannot be shown. {trouble}");
            picture = PictureFile.Checkerboard();
            _missing.Add(picture);
        }
        picture.Name = use.Image.Name;
        picture.Wrap = use.Across;
        picture.VerticalWrap = use.Up;
        if (use.IsPixelArt) picture.Filter = TextureFilter.Sharp;
        picture.Mipmaps = true;
        return picture;
    }

    private static double PixelsOf(PixelSize size, int longestSide)
    {
        var scale = Math.Min(1, (double)longestSide / Math.Max(1, Math.Max(size.Width, size.Height)));
        return size.Width * scale * size.Height * scale;
    }

    private static TextureWrap WrapOf(Gltf.TextureWrapMode? mode) => mode switch
    {
        Gltf.TextureWrapMode.CLAMP_TO_EDGE => TextureWrap.Clamp,
        Gltf.TextureWrapMode.MIRRORED_REPEAT => TextureWrap.Mirror,
        _ => TextureWrap.Repeat,
    };
}
