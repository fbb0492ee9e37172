using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// Lets an overlay canvas grow with the window: its widgets are laid out for a reference size, whatever the pixels.
/// </summary>
[Requires(typeof(Canvas))]
public sealed class CanvasScaler : Behaviour
{
    public Vector2 ReferenceSize { get; set { field = value; Apply(); } } = new(1920, 1080);

    /// <summary>0 follows the width of the window, 1 its height, between them a mixture.</summary>
    public float Match { get; set { field = Math.Clamp(value, 0, 1); Apply(); } } = 0.5f;

    /// <summary>Mixed as powers, so that half the width and twice the height cancel out.</summary>
    public float ScaleFor(Vector2 window) =>
        MathF.Pow(2, Scalars.Lerp(MathF.Log2(window.X / ReferenceSize.X), MathF.Log2(window.Y / ReferenceSize.Y), Match));

    protected override void OnEnabled() => Apply();
    protected override void OnDisabled() => Apply();

    private void Apply() => SceneObject?.Find<Canvas>()?.FitToWindow();
}
