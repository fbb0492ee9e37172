using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// How far something is that goes round by the network's clock, and so stands alike for everybody without a message. At another speed
/// it goes on from where it is.
/// </summary>
internal struct ClockedMotion(double speed)
{
    private double _speed = speed;

    /// <summary>Where it would have been when the clock began.</summary>
    private double _origin;

    public readonly double Now => _origin + _speed * Seconds;

    private static double Seconds => NetworkServer.Active || NetworkClient.Active ? NetworkClock.Now : Time.Now;

    public void GoOnAt(double speed)
    {
        if (speed == _speed) return;
        _origin += (_speed - speed) * Seconds;
        _speed = speed;
    }
}
