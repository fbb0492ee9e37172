using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Network;

/// <summary>Makes everybody else work at the word of a guest, and tells one who has met its limits.</summary>
public abstract partial class BoundedComponent : NetworkComponent
{
    public const string TooFast = "That was a lot at once. Try again in a few seconds.";
    public const string TooMany = "There is no room for more of these. Delete one first.";

    private readonly GuestAllowance _answers = new(atOnce: 3, perSecond: 1);

    /// <summary>On the client that asked: <see cref="TooFast"/> or <see cref="TooMany"/>, which the languages translate.</summary>
    [NotInScenes, ClosedToScripts] public SceneEvent<string> Refused { get; } = new();

    [TargetCall] private partial void TargetRefuse(NetworkConnection target, bool isFull);

    protected void Refuse(NetworkConnection? guest, bool isFull)
    {
        if (guest != null && _answers.TryTake(guest)) TargetRefuse(guest, isFull);
    }

    /// <summary>The rate comes first: counting what is in the room is the dearer test.</summary>
    private protected bool Admits(NetworkConnection? guest, GuestAllowance rate, SpawnQuota? quota = null, float cost = 1)
    {
        var isInTime = rate.TryTake(guest, cost);
        if (isInTime && quota?.HasRoomFor(guest, cost) != false) return true;
        Refuse(guest, isFull: isInTime);
        return false;
    }

    private void RunTargetRefuse(NetworkConnection target, bool isFull)
    {
        var reason = isFull ? TooMany : TooFast;
        Log.Warning($"[{GetType().Name}] {reason}");
        Refused.Invoke(reason);
    }
}
