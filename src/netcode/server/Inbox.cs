using Kovra.Engine;

namespace Kovra.Netcode;

/// <summary>
/// What comes from one connection: a queue for all that is faster than its guest's budget. A client that catches up after a
/// stall and one that floods look alike at first. So both are read at the budget's rate, which the server and the others' links
/// can bear, and only one whose queue keeps growing is a flood.
/// </summary>
internal sealed class Inbox(NetworkConnection connection, SessionClock clock)
{
    /// <summary>What a message costs besides its bytes: handling a short one is as much work as handling a long one.</summary>
    private const int CostOfMessage = 32;

    /// <summary>
    /// Some 5,000 short messages, or 195 KB in long ones. A headset that moves 60 bones, speaks and scales what it holds
    /// uses a fifth of it, and half if every bone travels reliably.
    /// </summary>
    private const int CostPerSecond = 200_000;

    // Room for a long pen stroke on top of a busy frame; passed on at once, it holds up a link of 8 Mbit/s for 30 ms.
    private const int MostAtOnce = 32_000;
    private const int MostQueued = 10 * CostPerSecond;

    private readonly Queue<byte[]> _queue = new();
    private int _queuedCost;

    public static GuestBudget NewBudget() => new(MostAtOnce, CostPerSecond);

    public bool IsEmpty => _queue.Count == 0;
    public bool IsFlooded { get; private set; }

    /// <summary>True when the message may be handled now. Otherwise it is kept for <see cref="TryTake"/>.</summary>
    public bool TryPass(ReadOnlySpan<byte> message)
    {
        var cost = CostOfMessage + message.Length;
        IsFlooded |= message.Length > MessageLimits.LongestFromClient || _queuedCost + cost > MostQueued;
        if (IsFlooded) return false;
        if (IsEmpty && TrySpend(cost)) return true;
        _queuedCost += cost;
        _queue.Enqueue(message.ToArray());
        return false;
    }

    public bool TryTake(out ReadOnlySpan<byte> message)
    {
        message = default;
        if (!_queue.TryPeek(out var next) || !TrySpend(CostOfMessage + next.Length)) return false;
        message = _queue.Dequeue();
        _queuedCost -= CostOfMessage + next.Length;
        return true;
    }

    private bool TrySpend(int cost)
    {
        // A server with long frames must not take its own slowness for a flood.
        var atOnce = Math.Max(MostAtOnce, clock.FrameSeconds * CostPerSecond);
        // On credit, or a long message could never pass.
        return connection.Guest.Budget.TryTakeOnCredit(connection, clock.Local, cost, atOnce);
    }
}
