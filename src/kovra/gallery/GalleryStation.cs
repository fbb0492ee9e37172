using System.Numerics;
using Kovra.Engine;

/// <summary>One stop of the gallery: what is said about it, and from where it is seen best.</summary>
public sealed class GalleryStation : Behaviour
{
    public string Caption { get; set; } = "";

    /// <summary>What the visitor looks at, in the station's own space.</summary>
    public Vector3 Focus { get; set; } = Vector3.UnitY;

    /// <summary>Degrees that the visitor looks down.</summary>
    public float Pitch { get; set; } = 10;

    /// <summary>Metres.</summary>
    public float Distance { get; set; } = 5;

    /// <summary>The one of the gallery's skies that suits it; none for the first.</summary>
    public Atmosphere? Sky { get; set; }

    /// <summary>What would disturb or slow down the other stations is there only during a visit.</summary>
    public SceneObject[] DuringVisit { get; set; } = [];

    public OrbitView View =>
        new(Transform.ToWorldPoint(Focus), Rotation.Difference(0, Transform.WorldRotation.ToAngles().Y), Pitch, Distance);

    public void SetVisited(bool isVisited)
    {
        foreach (var thing in DuringVisit) thing.ActiveSelf = isVisited;
    }
}
