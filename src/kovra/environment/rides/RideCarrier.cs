using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>What carries somebody, as the others are told: a wheel's wagon, or a moving platform by its network id.</summary>
internal readonly record struct RideCarrier(int Id, int Part)
{
    /// <summary>Metres around it in which a rider is believed to be, and around its present place for where the server sees them.</summary>
    private const float Around = 1, AroundInPast = 5;

    private const int Platform = -2;

    public static readonly RideCarrier None = new(0, -1);

    public static RideCarrier Of(PlatformSurface? surface, NetworkBasePlayer player)
    {
        if (FerrisWheelRotator.TryResolveRide(surface, default, out var wheelId, out var wagon, out _)) return new(wheelId, wagon);
        var isOnPlatform = player is { IsRidingMovingPlatform: true, activeMovingPlatform: not null };
        var id = isOnPlatform ? player.activeMovingPlatform!.Find<NetworkObject>()?.NetworkId : null;
        return id > 0 ? new((int)id, Platform) : None;
    }

    public Transform? Find()
    {
        if (Id == 0) return null;
        if (Part == Platform) return NetworkObject.Find((uint)Id)?.Find<MovingPlatform>()?.Transform;
        return FerrisWheelRotator.TryGet(Id, out var wheel) && wheel.TryGetWagon(Part, out var wagon) ? wagon : null;
    }

    /// <summary>On the server, which believes no client that its user rides where they cannot be.</summary>
    public bool MayCarry(NetworkBasePlayer player, Vector3 localOffset) =>
        Find() is { } carrier
        && FerrisWheelRotator.TryGetWagonCaptureBounds(carrier, out var bounds)
        && bounds.Grown(new Vector3(Around)).Contains(carrier.ToWorldPoint(localOffset))
        && bounds.Grown(new Vector3(AroundInPast)).Contains(player.Transform.Position);
}
