using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// How far something is that goes round by the network's clock, and so stands alike for everybody without a message. At another speed
/// it goes on from where it is.
/// </summary>
internal struct ClockedMotion(double speed)
{
    public double Speed { get; private set; } = speed;

    /// <summary>Where it would have been when the clock began.</summary>
    public double Origin { get; set; }

    public readonly double Now => Origin + Speed * Seconds;

    private static double Seconds => NetworkServer.Active || NetworkClient.Active ? NetworkClock.Now : Time.Now;

    public void GoOnAt(double speed)
    {
        if (speed == Speed) return;
        Origin += (Speed - speed) * Seconds;
        Speed = speed;
    }
}
