using System.Numerics;

namespace Kovra.Engine;

/// <summary>What a ray or a cast has met. The normal points away from the surface.</summary>
public readonly record struct RayHit(Collider Collider, Vector3 Point, Vector3 Normal, float Distance)
{
    public SceneObject SceneObject => Collider.SceneObject;
    public Transform Transform => Collider.Transform;
}
