/*
 * Draws a soft shadow of its object's rectangle, moved by the offset, with setters that hand each
 * new value to Show.
 */
using System.Numerics;

namespace Kovra.Engine;

/// <summary>A soft shadow behind everything else on its object.</summary>
[OpenToPacks]
public sealed class DropShadow : Graphic
{
    private Vector2 _offset = new(0, -6);
    private float _blur = 24, _corners = Theme.PanelCorners;
    private Color _color = Theme.Shade;

    public Vector2 Offset { get => _offset; set => Show(ref _offset, value); }
    public float Blur { get => _blur; set => Show(ref _blur, value); }
    public float Corners { get => _corners; set => Show(ref _corners, value); }
    public Color Color { get => _color; set => Show(ref _color, value); }

    /// <summary>
    /// Blur and offset add up, in whatever direction the offset points: 24 + 6 = 30 with the first
    /// values.
    /// </summary>
    protected internal override float Overflow => _blur + _offset.Length();

    protected internal override void Draw(Painter painter)
    {
        var area = Rect.Rect;
        painter.Shadow(area with { X = area.X + _offset.X, Y = area.Y + _offset.Y }, _color, _blur, _corners);
    }
}
