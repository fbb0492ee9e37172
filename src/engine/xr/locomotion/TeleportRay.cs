using System.Numerics;

namespace Kovra.Engine;

/// <summary>An arc that shows while the stick is pushed forward. When the stick comes back, it selects what it ended on.</summary>
[Order(HeadsetOrder.Teleporting)]
public sealed class TeleportRay : RayInteractor
{
    private const float AimsAt = 0.6f, RestsAt = 0.3f;
    private const int Pieces = 32;

    /// <summary>How far the arc has sunk at its full length, by that length.</summary>
    private const float Sag = 0.35f;

    public TeleportRay()
    {
        (Layers, WorksInterface) = (InteractionLayers.MaskOf(InteractionLayers.Teleport), false);
        // Also what other rays ignore: a fence that is not shown would else keep in only those who walk.
        RaycastMask = Engine.Layers.All;
    }

    [NotInScenes] public bool IsAiming { get; private set; }

    private protected override bool NeedsHand => IsAiming;

    private protected override void Work(InteractionManager manager, Controller device)
    {
        var mode = Hand!.Find<StickMode>();
        var stick = mode?.ForTurningAndAiming ?? default;
        var wasAiming = IsAiming;
        IsAiming = wasAiming ? stick.Length() > RestsAt : stick.Y > AimsAt;
        if (IsAiming)
        {
            manager.Hover(this, FindTarget());
            return;
        }
        if (!wasAiming) return;
        // A stick that was taken away is not one that was let go.
        if (Hovered is { } target && mode is { IsActive: true, SmoothMotion: false }) manager.Select(this, target);
        manager.EndSelection(this, isCancelled: false);
        manager.Hover(this, null);
        ForgetPath();
    }

    private protected override Interactable? FindTarget()
    {
        var ray = Ray;
        BeginPath();
        for (var piece = 1; piece <= Pieces; piece++)
        {
            var share = piece / (float)Pieces;
            if (!Extend(ray.At(share * Length) - Vector3.UnitY * (share * share * Sag * Length))) break;
        }
        return Target is TeleportTarget place && place.DestinationOf(Hit!.Value) == null ? null : Target;
    }

    /// <summary>What the user carries comes along, so it is in nobody's way, however large it is.</summary>
    private protected override bool PassesThrough(Collider collider)
    {
        // A seat or a lever can be selected as well, but stays where it is.
        var thing = collider.SceneObject.FindInParents<GrabInteractable>();
        if (thing == null) return false;
        foreach (var holder in thing.Selectors)
            if (holder.PlayArea == PlayArea) return true;
        return false;
    }

    private protected override void LetGo(InteractionManager manager)
    {
        IsAiming = false;
        base.LetGo(manager);
    }
}
