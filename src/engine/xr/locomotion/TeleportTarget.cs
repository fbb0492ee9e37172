using System.Numerics;

namespace Kovra.Engine;

/// <summary>A place to teleport to: point a ray at it, select, and let go while still pointing there.</summary>
public abstract class TeleportTarget : Interactable
{
    protected TeleportTarget() => Layers = InteractionLayers.MaskOf(InteractionLayers.Teleport);

    /// <summary>Left empty, it is the first one there is.</summary>
    public TeleportProvider? Provider { get => field.OrNone(); set; }

    /// <summary>Where somebody who points like this would stand, and facing which way; null where nobody can stand.</summary>
    internal abstract (Vector3 Feet, float? Heading)? DestinationOf(RayHit hit);

    protected override void OnSelectExited(InteractionEvent happened)
    {
        if (happened is not { IsCancelled: false, Interactor: RayInteractor { Hit: { } hit } ray } || ray.Target != this) return;
        if (DestinationOf(hit) is var (feet, heading)) (Provider ?? Search.First<TeleportProvider>())?.Request(feet, heading);
    }
}

/// <summary>A floor: the user arrives where the ray ends.</summary>
[OpenToPacks]
public sealed class TeleportArea : TeleportTarget
{
    private const float SteepestStand = 45;

    /// <summary>Metres that leave room for the round end of a body, which would else begin within the slope and be stuck.</summary>
    private const float AboveSlide = 0.3f;

    /// <summary>Degrees; what is steeper is a wall. Nobody stands on more than 45: whoever arrives there slides down.</summary>
    public float SlopeLimit { get; set; } = SteepestStand;

    /// <summary>A zone below its object, such as the one that notices a lift's riders, is no floor and hides none.</summary>
    internal override bool IsFoundBy(Collider part) => !part.IsTrigger || part.SceneObject == SceneObject;

    internal override (Vector3, float?)? DestinationOf(RayHit hit)
    {
        var slope = Vectors.Angle(hit.Normal, Vector3.UnitY);
        if (slope > SlopeLimit) return null;
        return (slope > SteepestStand ? hit.Point + Vector3.UnitY * AboveSlide : hit.Point, null);
    }
}

/// <summary>One spot, wherever the ray meets it.</summary>
[OpenToPacks]
public sealed class TeleportAnchor : TeleportTarget
{
    /// <summary>Left empty, it is the object itself.</summary>
    public Transform? Anchor { get => field.OrNone(); set; }

    /// <summary>The user arrives looking the way the anchor does.</summary>
    public bool TurnsUser { get; set; }

    internal override (Vector3, float?)? DestinationOf(RayHit hit)
    {
        var spot = Anchor ?? Transform;
        return (spot.Position, TurnsUser ? spot.Angles.Y : null);
    }
}
