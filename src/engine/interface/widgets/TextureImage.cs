using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// Shows any texture, also one that lives on the GPU, such as a camera's view or a video. Those are shown
/// through a hole in the canvas, so that a running video does not make the canvas draw.
/// </summary>
[OpenToPacks]
public sealed class TextureImage : Graphic
{
    private Texture? _texture;
    private Color _color = Color.White;
    private float _corners;
    private bool _keepsAspect, _crops;

    public Texture? Texture { get => _texture.OrNone(); set => ShowAndResize(ref _texture, value); }
    public Color Color { get => _color; set => Show(ref _color, value); }
    public float Corners { get => _corners; set => Show(ref _corners, value); }

    /// <summary>Shows the whole texture undistorted, as large as it fits.</summary>
    public bool KeepsAspect { get => _keepsAspect; set => Show(ref _keepsAspect, value); }

    /// <summary>Fills its whole rectangle with the middle of a still picture, undistorted. Other textures are stretched.</summary>
    public bool Crops { get => _crops; set => Show(ref _crops, value); }

    /// <summary>The part of its rectangle that the texture takes.</summary>
    [NotInScenes]
    public Rect ShownArea => _keepsAspect && Texture is { Width: > 0, Height: > 0 } texture
        ? Rect.Rect.Fitting(new Vector2(texture.Width, texture.Height))
        : Rect.Rect;

    /// <summary>Whether the drawing side has to put the texture behind the canvas.</summary>
    internal bool ShowsBehind => Texture is not (null or Picture { IsLive: false });

    protected internal override Vector2? NeededSize(float width) =>
        Texture is { } texture ? new Vector2(texture.Width, texture.Height) : null;

    protected internal override void Draw(Painter painter)
    {
        if (ShowsBehind) painter.Hole(ShownArea, _color.A, _corners);
        else if (_crops && Texture is Picture cropped) painter.DrawCropped(cropped, Rect.Rect, _color, _corners);
        else if (Texture is Picture picture) painter.Draw(picture, ShownArea, _color, _corners);
        else painter.Fill(Rect.Rect, _color * Theme.Raised, _corners);
    }
}
