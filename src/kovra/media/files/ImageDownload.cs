using Kovra.API;
using Kovra.Engine;

namespace Kovra.Network;

/// <summary>
/// A picture that a guest has named. Unlike those of <see cref="ApiEngineRunner.DownloadImage"/>, which are kept whole and for
/// good, it is scaled down, can be cancelled and goes when it is no longer shown.
/// </summary>
public sealed class ImageDownload : MediaDownload<Picture>
{
    public const int LongestSide = 1536;
    private const int LargestFile = 24 << 20;

    /// <summary>A small file can take 256 MB while it is decoded.</summary>
    private static readonly SemaphoreSlim Decoder = new(1);

    public ImageDownload(string address) : base(address) => Begin(RequestFor(address, LargestFile));

    protected override async Task<Outcome> Read(byte[] file, CancellationToken cancellation)
    {
        await Decoder.WaitAsync(cancellation);
        try
        {
            if (!PictureFile.TryDecode(file, out var picture, out var trouble, LongestSide)) return Failure(MediaErrors.NoPicture, trouble);
            LayOnWhite(picture.Pixels);
            picture.Wrap = TextureWrap.Clamp;
            picture.MakeMipmapsAhead();
            return new Outcome(picture);
        }
        finally { Decoder.Release(); }
    }

    protected override void Free(Picture value) => value.Destroy();

    /// <summary>A print has no see-through parts, and charts are mostly drawn for white paper.</summary>
    private static void LayOnWhite(byte[] pixels)
    {
        for (var at = 0; at < pixels.Length; at += 4)
        {
            var opacity = pixels[at + 3];
            if (opacity == byte.MaxValue) continue;
            for (var i = at; i < at + 3; i++) pixels[i] = (byte)(byte.MaxValue - (byte.MaxValue - pixels[i]) * opacity / byte.MaxValue);
            pixels[at + 3] = byte.MaxValue;
        }
    }
}
