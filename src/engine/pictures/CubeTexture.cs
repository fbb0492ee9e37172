namespace Kovra.Engine;

/// <summary>
/// Six square pictures around a point, for skies and reflections: right, left, up, down, front, back. Each is seen from
/// inside with the way up that a person has who turns there; up and down are seen after bending the head from the front.
/// </summary>
public sealed class CubeTexture : Texture
{
    public CubeTexture(params Picture[] sides)
    {
        if (sides.Length != 6 || sides.Any(side => side.Width != sides[0].Width || side.Height != sides[0].Width))
            throw new ArgumentException("A cube takes six square pictures of one size: right, left, up, down, front, back.");
        Sides = sides;
        Width = Height = sides[0].Width;
        Wrap = TextureWrap.Clamp;
    }

    public IReadOnlyList<Picture> Sides { get; private set; }

    protected override void Release() => Sides = [];
}
