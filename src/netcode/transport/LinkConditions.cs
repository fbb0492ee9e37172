using Kovra.Engine;

namespace Kovra.Netcode;

/// <summary>How bad the network is that a transport pretends to have, for everything that it sends.</summary>
/// <param name="LossShare">0 to 1.</param>
/// <param name="Jitter">Up to so much is added to the delay, so that packets overtake each other.</param>
readonly record struct LinkConditions(double LossShare, TimeSpan Delay = default, TimeSpan Jitter = default)
{
    public static LinkConditions Of(LaunchSettings? settings) => settings == null ? default : new LinkConditions(
        Math.Clamp(settings.NetLoss / 100, 0, 1), Milliseconds(settings.NetDelay), Milliseconds(settings.NetJitter));

    private static TimeSpan Milliseconds(float count) => TimeSpan.FromMilliseconds(Math.Clamp(count, 0, 60_000));
}
