namespace Kovra.Engine;

public enum LightType
{
    /// <summary>Far away and the same everywhere; shines along the object's forward.</summary>
    Sun,
    /// <summary>Shines in all directions.</summary>
    Point,
    /// <summary>A cone along the object's forward.</summary>
    Spot,
}

[OpenToPacks]
public sealed class Light : Behaviour
{
    public LightType Type { get; set; } = LightType.Point;
    public Color Color { get; set; } = Color.White;
    public float Intensity { get; set; } = 1;

    /// <summary>Metres after which a point or spot light has faded to nothing.</summary>
    public float Range { get; set; } = 10;

    /// <summary>Degrees across the whole cone of a spot light.</summary>
    public float SpotAngle { get; set; } = 50;

    /// <summary>Only the strongest sun throws shadows.</summary>
    public bool CastsShadows { get; set; } = true;
}
