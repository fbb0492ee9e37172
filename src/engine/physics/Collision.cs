using System.Numerics;

namespace Kovra.Engine;

/// <summary>A touch as one of the two sees it. The normal points away from the other one's surface.</summary>
public readonly record struct Collision(Collider Other, Vector3 Point, Vector3 Normal)
{
    /// <summary>The body that was touched, or the object of the collider when it belongs to none.</summary>
    public SceneObject SceneObject => Other.Body?.SceneObject ?? Other.SceneObject;
}

/// <summary>The steps of a component that tell of touches; each is called "On" and the name given here.</summary>
internal enum TouchStep
{
    TriggerEntered,
    TriggerStayed,
    TriggerLeft,
    CollisionStarted,
    CollisionStayed,
    CollisionEnded,
    ControllerTouched,
}
