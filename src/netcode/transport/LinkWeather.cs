namespace Kovra.Netcode;

/// <summary>How bad the network is that a transport pretends to have, for everything that it sends.</summary>
/// <param name="LossShare">0 to 1.</param>
/// <param name="Jitter">Up to so much is added to the delay, so that packets overtake each other.</param>
public readonly record struct LinkWeather(double LossShare, TimeSpan Delay = default, TimeSpan Jitter = default)
{
    /// <summary>
    /// From KOVRA_NET_LOSS (percent), KOVRA_NET_DELAY and KOVRA_NET_JITTER (milliseconds), so that everyone can try a bad
    /// network without touching code.
    /// </summary>
    public static readonly LinkWeather OfEnvironment = new(
        Number("LOSS") / 100, TimeSpan.FromMilliseconds(Number("DELAY")), TimeSpan.FromMilliseconds(Number("JITTER")));

    private static double Number(string name) =>
        double.TryParse(Environment.GetEnvironmentVariable("KOVRA_NET_" + name), out var value) && value is > 0 and < 100_000 ? value : 0;
}
