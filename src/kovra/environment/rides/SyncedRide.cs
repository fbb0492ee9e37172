using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// Somebody else's ride on a wheel or a platform. Poses from the network come late, and would drag the rider through its walls
/// and floor. So the copy stands in this client's own wagon, at the place that the rider's client tells.
/// </summary>
internal sealed class SyncedRide(NetworkBasePlayer player)
{
    /// <summary>Seconds to close up to a new place, which comes twenty times a second at most.</summary>
    private const float EaseSeconds = 0.08f;

    /// <summary>Metres. Whoever is farther away has not just stepped in.</summary>
    private const float LongestStep = 3;

    private Transform? _carrier;
    private Vector3 _offset;

    public void Show()
    {
        var carrier = player.SyncedRide.Find();
        if (carrier != _carrier) Change(carrier);
        if (carrier == null) return;
        _offset = Vector3.Lerp(_offset, player.SyncedRideLocalOffset, Scalars.SmoothingShare(Time.Delta, EaseSeconds));
        Body.Position = carrier.ToWorldPoint(_offset);
        CarryTools();
    }

    /// <summary>From now on the network says again where the player is.</summary>
    public void End() => Change(null);

    private Transform Body => (player as Headset_NetworkPlayerRig)?.PlayerRig.OrNone() ?? player.Transform;

    private void Change(Transform? carrier)
    {
        _carrier = carrier;
        // A host needs the true pose, to pass it on.
        if (!player.IsServer) Body.Find<NetworkTransform>()?.IsCarried = carrier != null;
        if (carrier == null)
        {
            CarryTools();
            return;
        }
        var target = player.SyncedRideLocalOffset;
        var isNear = Vector3.Distance(Body.Position, carrier.ToWorldPoint(target)) < LongestStep;
        _offset = isNear ? carrier.ToLocalPoint(Body.Position) : target;
    }

    /// <summary>The tablet and the tools of a headset: a hand takes them out of the player, so their poses are those in the room.</summary>
    private void CarryTools()
    {
        if (player.NetworkObject?.Components is not { } parts) return;
        // By index: an enumerator would be garbage in every frame.
        for (var i = 0; i < parts.Count; i++)
            if (parts[i] is NetworkTransform { Space: PoseSpace.World } tool && tool.Exists()) tool.RideWith(Body.Find<NetworkTransform>());
    }
}
