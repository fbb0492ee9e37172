using Kovra.Engine;

namespace Kovra.Netcode;

/// <summary>
/// Whoever is behind a connection. Limits count for them, so that nobody may do more by connecting twice, or again. Whom the
/// authenticator does not know is somebody new with each connection.
/// </summary>
public sealed class NetworkGuest
{
    /// <summary>Who has lost the line tries to come back for 15 s, and waits up to 5 s for the last answer.</summary>
    public const double SecondsToReturn = 20;

    internal NetworkGuest(string name, bool isKnown = false)
    {
        IsKnown = isKnown;
        LogQuota = new LogQuota(name, linesAtOnce: 200, linesPerSecond: 2);
    }

    internal bool IsKnown { get; }

    /// <summary>For what they send.</summary>
    internal GuestBudget Budget { get; } = Inbox.NewBudget();

    /// <summary>Holds once a connection is authenticated; until then it shares one with all other strangers.</summary>
    internal LogQuota LogQuota { get; }
}
