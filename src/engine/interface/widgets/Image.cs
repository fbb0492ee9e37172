using System.Numerics;

namespace Kovra.Engine;

public enum FillDirection { Horizontal, Vertical, Circle }

/// <summary>A coloured panel, or a picture with that colour laid over it.</summary>
[OpenToPacks]
public class Image : Graphic
{
    private Color _color = Color.White;
    private Picture? _picture;
    private Material? _material;
    private float _corners, _fill = 1, _lineWidth, _margin;
    private Vector4 _slices;
    private bool _keepsAspect, _crops, _flips;
    private FillDirection _direction;
    private Color _lineColor = Theme.Line;

    public Color Color { get => _color; set => Show(ref _color, value); }
    public Picture? Picture { get => _picture.OrNone(); set => ShowAndResize(ref _picture, value); }

    /// <summary>Its main texture is shown where no picture is set, and its colour is laid over both.</summary>
    public Material? Material { get => _material.OrNone(); set => Show(ref _material, value); }

    /// <summary>The radius of its corners.</summary>
    public float Corners { get => _corners; set => Show(ref _corners, value); }

    /// <summary>Stays free on every side: a small picture on a button that fingers still hit.</summary>
    public float Margin { get => _margin; set => Show(ref _margin, value); }

    /// <summary>A line along its edge.</summary>
    public float LineWidth { get => _lineWidth; set => Show(ref _lineWidth, value); }
    public Color LineColor { get => _lineColor; set => Show(ref _lineColor, value); }

    /// <summary>Shows the whole picture undistorted, as large as it fits.</summary>
    public bool KeepsAspect { get => _keepsAspect; set => Show(ref _keepsAspect, value); }

    /// <summary>Fills its whole rectangle with the middle of the picture, undistorted.</summary>
    public bool Crops { get => _crops; set => Show(ref _crops, value); }

    /// <summary>Turns the picture round on a canvas that reads from right to left, as an arrow needs it.</summary>
    public bool Flips { get => _flips; set => Show(ref _flips, value); }

    /// <summary>The share that is shown, 0 to 1, for progress.</summary>
    public float FillAmount { get => _fill; set => Show(ref _fill, Math.Clamp(value, 0, 1)); }
    public FillDirection FillDirection { get => _direction; set => Show(ref _direction, value); }

    /// <summary>Pixels at the left, bottom, right and top of the picture that keep their size when it is stretched.</summary>
    public Vector4 Slices { get => _slices; set => Show(ref _slices, value); }

    protected internal override Vector2? NeededSize(float width) =>
        Shown is { } picture ? new Vector2(picture.Width, picture.Height) : null;

    protected internal override void Draw(Painter painter)
    {
        if (_fill <= 0) return;
        var area = Rect.Rect.Grown(-_margin);
        if (Shown == null && _fill < 1 && _direction != FillDirection.Circle)
        {
            painter.Fill(Filled(area), Tint, _corners);
            return;
        }
        if (_fill < 1 && _direction != FillDirection.Circle) painter.BeginClip(Filled(area));
        else if (_fill < 1) painter.BeginWedge(area, _fill * 360);

        var flipped = _flips && Rect.IsMirrored;
        if (flipped) painter.BeginFlip(area);
        if (Shown is not { } picture) painter.Fill(area, Tint, _corners);
        else if (_slices != default) DrawSliced(painter, picture, area);
        else if (_crops) painter.DrawCropped(picture, area, Tint, _corners);
        else painter.Draw(picture, _keepsAspect ? area.Fitting(new Vector2(picture.Width, picture.Height)) : area, Tint, _corners);
        if (flipped) painter.EndFlip();
        if (_lineWidth > 0) painter.Outline(area, _lineColor, _lineWidth, _corners);

        if (_fill < 1) painter.EndClip();
    }

    private Picture? Shown => Picture ?? Material?.GetTexture(Engine.Material.MainTexture) as Picture;

    private Color Tint => Material is { } material ? _color * material.GetColor(Engine.Material.MainColor) : _color;

    private Rect Filled(Rect area) => _direction == FillDirection.Vertical
        ? area with { Height = area.Height * _fill }
        : Rect.IsMirrored ? area with { X = area.XMax - area.Width * _fill, Width = area.Width * _fill }
        : area with { Width = area.Width * _fill };

    private void DrawSliced(Painter painter, Picture picture, Rect area)
    {
        // Corners shrink together when there is no room for them.
        var slicesWidth = Math.Max(1, _slices.X + _slices.Z);
        var slicesHeight = Math.Max(1, _slices.Y + _slices.W);
        var scale = Math.Min(1, Math.Min(area.Width / slicesWidth, area.Height / slicesHeight));
        Span<float> toX = [area.X, area.X + _slices.X * scale, area.XMax - _slices.Z * scale, area.XMax];
        Span<float> toY = [area.YMax, area.YMax - _slices.W * scale, area.Y + _slices.Y * scale, area.Y];
        Span<int> fromX = [0, (int)_slices.X, picture.Width - (int)_slices.Z, picture.Width];
        Span<int> fromY = [0, (int)_slices.W, picture.Height - (int)_slices.Y, picture.Height];
        for (var row = 0; row < 3; row++)
            for (var column = 0; column < 3; column++)
            {
                var to = new Rect(toX[column], toY[row + 1], toX[column + 1] - toX[column], toY[row] - toY[row + 1]);
                var from = new PixelArea(fromX[column], fromY[row], fromX[column + 1] - fromX[column], fromY[row + 1] - fromY[row]);
                if (to.Width > 0 && to.Height > 0 && !from.IsEmpty) painter.Draw(picture, to, Tint, 0, from);
            }
    }
}
