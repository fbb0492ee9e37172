using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// Lets two hands stretch the <see cref="GrabInteractable"/> on its object, within limits by the size that it began with.
/// </summary>
[OnlyOne, OpenToPacks]
public sealed class GrabScaler : Behaviour
{
    private float _firstSize;

    public float MinimumRatio { get; set; } = 0.25f;
    public float MaximumRatio { get; set; } = 2;

    /// <summary>Gives the object a multiple of a scale, and answers the multiple that the limits left.</summary>
    internal float Stretch(Vector3 scale, float wanted)
    {
        if (scale == default || _firstSize == 0) return 1;
        var ratio = scale.Length() / _firstSize;
        var allowed = MathF.Max(MinimumRatio, MathF.Min(MaximumRatio, ratio * wanted)) / ratio;
        Transform.LocalScale = scale * allowed;
        return allowed;
    }

    protected override void OnCreated() => _firstSize = Transform.LocalScale.Length();
}
