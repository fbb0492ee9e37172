using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// Somebody else's ride on a ferris wheel. Poses from the network come late, and would drag the rider through the wagon's
/// walls. So the copy stands in this client's own wagon, at the place that the rider's client tells.
/// </summary>
internal sealed class SyncedWagonRide(NetworkBasePlayer player)
{
    /// <summary>Seconds to close up to a new place, which comes twenty times a second at most.</summary>
    private const float EaseSeconds = 0.08f;

    /// <summary>Metres. Whoever is farther away has not just stepped in.</summary>
    private const float LongestStep = 3;

    private Transform? _wagon;
    private Vector3 _offset;

    public void Show()
    {
        var wagon = FindWagon();
        if (wagon != _wagon) Change(wagon);
        if (wagon == null) return;
        _offset = Vector3.Lerp(_offset, player.SyncedRideLocalOffset, Scalars.SmoothingShare(Time.Delta, EaseSeconds));
        Body.Position = wagon.ToWorldPoint(_offset);
    }

    /// <summary>From now on the network says again where the player is.</summary>
    public void End() => Change(null);

    private Transform Body => (player as Headset_NetworkPlayerRig)?.PlayerRig.OrNone() ?? player.Transform;

    private Transform? FindWagon() =>
        player.IsNetworkRidingFerrisWagon
        && FerrisWheelRotator.TryGet(player.SyncedRideWheelId, out var wheel)
        && wheel.TryGetWagon(player.SyncedRideWagonIndex, out var wagon) ? wagon : null;

    private void Change(Transform? wagon)
    {
        _wagon = wagon;
        // A host needs the true pose, to pass it on.
        if (!player.IsServer) Body.Find<NetworkTransform>()?.IsCarried = wagon != null;
        if (wagon == null) return;
        var target = player.SyncedRideLocalOffset;
        var isNear = Vector3.Distance(Body.Position, wagon.ToWorldPoint(target)) < LongestStep;
        _offset = isNear ? wagon.ToLocalPoint(Body.Position) : target;
    }
}
