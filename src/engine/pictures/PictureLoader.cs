/*
 * Decodes the bytes of an image asset through PictureFile; bytes it refuses end in an
 * InvalidDataException that carries the decoder's reason.
 */
namespace Kovra.Engine;

internal sealed class PictureLoader : AssetLoader<Picture>
{
    public override IReadOnlyList<string> Endings => [".png", ".jpg", ".webp", ".jpeg"];
    protected override Picture StandIn => PictureFile.Checkerboard();

    protected override Picture Load(AssetFile file) =>
        PictureFile.TryDecode(file.ReadBytes(), out var picture, out var trouble) ? picture : throw new InvalidDataException(trouble);
}
