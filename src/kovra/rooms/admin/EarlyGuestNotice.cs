using Kovra.Engine;
using Kovra.UI;

/// <summary>Tells whoever comes to a meeting long before its time when it begins. They would wait alone, and wonder.</summary>
public sealed class EarlyGuestNotice : Behaviour
{
    /// <summary>Whoever comes this early knows that it begins soon.</summary>
    private static readonly TimeSpan SoonEnough = TimeSpan.FromMinutes(15);

    private const float SecondsToLookAround = 2;

    protected override void OnStarted()
    {
        if (WayBackWatch.Meeting is { StartsAt: { } start } meeting && start - DateTimeOffset.UtcNow > SoonEnough)
            StartRoutine(Tell(meeting.name, start));
    }

    private static IEnumerator<Wait> Tell(string? meeting, DateTimeOffset start)
    {
        // Who else is there is told first.
        yield return Wait.Until(() => HostNotice.IsFree);
        yield return Wait.Seconds(SecondsToLookAround);
        yield return Wait.Until(() => HostNotice.IsFree);
        HostNotice.Show("Begins {0}: {1}", DayAndHour.Of(start), meeting);
    }
}
