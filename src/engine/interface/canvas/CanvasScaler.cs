using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// Lets an overlay canvas grow with the window: its widgets are laid out for a reference size, whatever the pixels.
/// </summary>
[Requires(typeof(Canvas)), OpenToPacks]
public sealed class CanvasScaler : Behaviour
{
    public Vector2 ReferenceSize { get; set { field = value; Apply(); } } = new(1920, 1080);

    /// <summary>0 follows the width of the window, 1 its height, between them a mixture.</summary>
    public float Match { get; set { field = Math.Clamp(value, 0, 1); Apply(); } } = 0.5f;

    /// <summary>
    /// On a phone, in place of the two above: this size always fits, and the canvas is larger where the screen is. With a
    /// shorter side of 400, a control is as large as a thumb.
    /// </summary>
    public Vector2? PhoneSize { get; set { field = value; Apply(); } }

    public float ScaleFor(Vector2 window)
    {
        if (PhoneSize is { } least && SceneObject.World.Settings.Device == DeviceKind.Phone)
            return Math.Min(window.X / least.X, window.Y / least.Y);
        // Mixed as powers, so that half the width and twice the height cancel out.
        return MathF.Pow(2, Scalars.Lerp(MathF.Log2(window.X / ReferenceSize.X), MathF.Log2(window.Y / ReferenceSize.Y), Match));
    }

    protected override void OnEnabled() => Apply();
    protected override void OnDisabled() => Apply();

    private void Apply() => SceneObject?.Find<Canvas>()?.FitToWindow();
}
