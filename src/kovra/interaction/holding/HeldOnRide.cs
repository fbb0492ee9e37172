using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// Keeps a thing in the hand of somebody else who rides on a wheel or a platform. The others see the rider where the ride is now,
/// but things where they were a moment ago.
/// </summary>
[OnlyOne, Order(AfterRiders)]
public sealed class HeldOnRide : Behaviour
{
    private const int AfterRiders = 1010;

    protected override void LateTick()
    {
        if (Find<HandGrip>() is not { IsServer: false } grip) return;
        var holder = grip is { HasHolder: true, IsOwned: false } ? NetworkObject.Find(grip.HolderId) : null;
        Find<NetworkTransform>()?.RideWith(holder?.Find<NetworkTransform>());
    }
}
