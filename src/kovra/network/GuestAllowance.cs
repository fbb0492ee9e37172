using System.Runtime.CompilerServices;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Network;

/// <summary>On the server: a limit for each guest, for a command that makes everybody else work.</summary>
internal sealed class GuestAllowance(double atOnce, double perSecond)
{
    private readonly ConditionalWeakTable<NetworkGuest, GuestBudget> _guests = [];

    /// <summary>Without a connection it is the server itself, which may always.</summary>
    public bool TryTake(NetworkConnection? sender, double amount = 1) => sender == null
        || _guests.GetValue(sender.Guest, _ => new GuestBudget(atOnce, perSecond)).TryTake(sender, Time.UnscaledNow, amount);
}
