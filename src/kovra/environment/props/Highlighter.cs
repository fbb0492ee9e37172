/*
 * Callers only store a target point and a visible flag, and the tick turns them into the marker's
 * pose. Start-up sets the starting scale and applies the flag, so the marker is hidden unless it
 * was shown before. While visible, height and size are computed afresh from the clock, so nothing
 * drifts.
 */
using System.Numerics;
using Kovra.Engine;

/// <summary>Shows a marker that bobs and pulses above a point of the room.</summary>
[OpenToScripts, OpenToPacks]
public sealed class Highlighter : Behaviour
{
    private const float BobMetres = 0.15f;

    public Transform? highlight;
    public float floatHeight = 0.5f;

    /// <summary>Radians a second, like <see cref="blinkSpeed"/>.</summary>
    public float floatSpeed = 2;
    public float blinkSpeed = 6;
    public float scaleAmount = 0.4f;
    public float baseScale = 1;
    public bool faceCamera = true;

    private Vector3 targetPosition;
    private Vector3 startScale;
    private bool isVisible;

    public void Show(Vector3 position)
    {
        SetPosition(position);
        SetVisible(true);
    }

    public void Show(float x, float y, float z) => Show(new Vector3(x, y, z));

    public void Hide() => SetVisible(false);

    public void SetPosition(Vector3 position) => targetPosition = position;

    public void SetPosition(float x, float y, float z) => SetPosition(new Vector3(x, y, z));

    protected override void OnStarted()
    {
        startScale = new Vector3(baseScale);
        // A script may have shown it already.
        SetVisible(isVisible);
    }

    protected override void Tick()
    {
        if (!isVisible || !highlight.Exists()) return;
        var bob = (float)Math.Sin(Time.Now * floatSpeed);
        // Shifts the sine from -1..1 to 0..1; with the defaults the scale swings between 1 and
        // 1.4.
        var pulse = (float)(Math.Sin(Time.Now * blinkSpeed) + 1) / 2;
        // With the defaults, 0.35 to 0.65 m above the target.
        highlight.Position = targetPosition + Vector3.UnitY * (floatHeight + BobMetres * bob);
        highlight.LocalScale = startScale * (baseScale + scaleAmount * pulse);
        // Takes the camera's own direction, not the line to it, so the marker stays parallel to
        // the view.
        if (faceCamera && Camera.Main is { } camera) highlight.WorldRotation = Rotation.Looking(camera.Transform.Forward);
    }

    private void SetVisible(bool visible)
    {
        isVisible = visible;
        highlight.OrNone()?.SceneObject.ActiveSelf = visible;
    }
}
