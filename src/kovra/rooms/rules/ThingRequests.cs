using System.Diagnostics.CodeAnalysis;
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Network;

/// <summary>
/// The server's answer to a guest who wants something of a thing. Beside the room's rules it counts who holds the thing, whether an
/// admin has locked it, and how often the guest asks.
/// </summary>
internal sealed class ThingRequests
{
    /// <summary>A headset sends up to seven for one hold.</summary>
    private readonly GuestAllowance _ofGuests = new(atOnce: 60, perSecond: 20);

    /// <summary>To take it, also out of another's hands.</summary>
    public static bool MayGrab(NetworkObject? thing, NetworkConnection? sender) =>
        RoomPermissionHelper.ServerConnectionCanGrabItems(sender) && CanReach(thing, sender);

    /// <summary>To change or delete it: what the sender holds, and what nobody holds and the sender might grab.</summary>
    public static bool MayHandle([NotNullWhen(true)] NetworkObject? thing, NetworkConnection? sender) =>
        thing != null && (thing.Owner == null ? MayGrab(thing, sender) : thing.Owner == sender && CanReach(thing, sender));

    /// <summary>
    /// To do what everybody hears of, such as a hold, a throw or a change of seats: not a thousand times a second. The server itself
    /// may always.
    /// </summary>
    public static bool MayTell(NetworkConnection? sender) => World.Current.Service<ThingRequests>()._ofGuests.TryTake(sender);

    // A locked thing is out of reach for honest clients already, but a request may have been on its way when the admin locked it.
    private static bool CanReach(NetworkObject? thing, NetworkConnection? sender) =>
        sender?.Player != null && thing?.Find<SharedBody>() is not { IsLocked: true } && MayTell(sender);
}
