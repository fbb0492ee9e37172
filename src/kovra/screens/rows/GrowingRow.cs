using System.Numerics;
using Kovra.Engine;

/// <summary>A row of a list that grows a little while a pointer is over it.</summary>
public abstract class GrowingRow(float animationSpeed) : Behaviour, IHoverable
{
    /// <summary>Nearer than this, nobody sees a difference, and the canvas can stop drawing.</summary>
    private const float NearEnough = 0.0005f;

    [InScenes] private float _hoverScale = 1.05f;
    [InScenes] private float _animationSpeed = animationSpeed;

    private Vector3 _normalScale;
    private Vector3 _targetScale;

    void IHoverable.PointerEntered(PointerEvent pointer) => _targetScale = _normalScale * _hoverScale;
    void IHoverable.PointerLeft(PointerEvent pointer) => _targetScale = _normalScale;

    protected override void OnCreated() => _targetScale = _normalScale = Transform.LocalScale;

    // A click often hides the panel under the pointer, which then never leaves the row.
    protected override void OnDisabled() => Transform.LocalScale = _targetScale = _normalScale;

    protected override void Tick()
    {
        var scale = Transform.LocalScale;
        if (scale == _targetScale) return;
        scale = Vector3.Lerp(scale, _targetScale, Math.Clamp(Time.Delta * _animationSpeed, 0, 1));
        Transform.LocalScale = Vector3.Distance(scale, _targetScale) < NearEnough ? _targetScale : scale;
    }
}
