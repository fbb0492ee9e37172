using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// Puts a player who has fallen out of the room, through a hole or over its edge, back to the entrance. On the server, so that it
/// is the same for every device.
/// </summary>
public sealed class FallRescue : Behaviour
{
    private const float SecondsBetweenLooks = 0.5f;

    /// <summary>Metres between two looks. Whoever has only been put down there does not fall, and may stay.</summary>
    private const float LeastFall = 1;

    /// <summary>Metres below all there is. Soles may sink a little into a thin floor.</summary>
    private const float Depth = 2;

    protected override void OnEnabled() => StartRoutine(Watch());

    private IEnumerator<Wait> Watch()
    {
        while (true)
        {
            var before = Transform.Position.Y;
            yield return Wait.Seconds(SecondsBetweenLooks);
            var height = Transform.Position.Y;
            if (height < before - LeastFall && height < FindBottomOfRoom() - Depth) BringBack();
        }
    }

    private void BringBack()
    {
        var entrance = NetworkManager.singleton?.NextStartPosition();
        var place = entrance?.Position ?? default;
        Log.Info($"[FallRescue] {Name} fell out of the room at {Transform.Position} and is back at the entrance.");
        Find<NetworkBasePlayer>()?.ServerTeleportTo(place.X, place.Y, place.Z, applyYaw: true, entrance?.Angles.Y ?? 0);
    }

    /// <summary>Triggers count: a portal may wait down there. Loose things and what somebody holds may be falling, too.</summary>
    private static float FindBottomOfRoom()
    {
        var bottom = float.PositiveInfinity;
        foreach (var part in Search.All<Collider>())
            if (part.Body is not { IsKinematic: false } && part.SceneObject.FindInParents<NetworkObject>() is not { Owner: not null })
                bottom = MathF.Min(bottom, part.Bounds.Min.Y);
        return bottom;
    }
}
