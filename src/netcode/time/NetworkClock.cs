using Kovra.Engine;

namespace Kovra.Netcode;

/// <summary>The server's time, in seconds, as well as this side knows it.</summary>
public static class NetworkClock
{
    /// <summary>Exact where the server runs; elsewhere a running estimate. The world's own time without any connection.</summary>
    public static double Now => Clock.Now;

    /// <summary>How long a message takes to the server and back, in seconds, with the wait for the next frame on both sides.</summary>
    public static float RoundTrip => (float)Clock.RoundTrip;
    public static float RoundTripVariance => (float)Clock.Variance;

    private static SessionClock Clock => SessionClock.Of(World.Current);
}

/// <summary>The network time of one world.</summary>
internal sealed class SessionClock
{
    /// <summary>Seconds: more than the frames of both sides can make of an answer.</summary>
    private const double SmallestStandstill = 0.1;

    private readonly World _world;
    private double _ahead;
    private bool _isSet;

    private SessionClock(World world) => _world = world;

    public static SessionClock Of(World world) => world.Service(static world => new SessionClock(world));

    public double Now => Local + _ahead;
    public double Local => _world.Clock.UnscaledNow;
    public double FrameSeconds => _world.Clock.UnscaledDelta;
    public double RoundTrip { get; private set; }
    public double Variance { get; private set; }

    /// <summary>
    /// Whether this frame is nearer to the moment than the next one will be. Waiting until it has passed would turn a rate
    /// of 20 into one of 15 wherever frames and rate do not quite match.
    /// </summary>
    public bool IsDue(double time) => Local >= time - _world.Clock.UnscaledDelta / 2;

    /// <summary>A new session begins; the own clock counts until the server has told its time.</summary>
    public void Reset()
    {
        (_ahead, RoundTrip, Variance) = (0, 0, 0);
        _isSet = false;
    }

    /// <summary>The server's time on the way, and nothing known about the way yet.</summary>
    public void Set(double serverTime)
    {
        if (!_isSet) _ahead = serverTime - Local;
        _isSet = true;
    }

    public void TakeAnswer(double askedAt, double serverTime)
    {
        var trip = Math.Max(0, Local - askedAt);
        var isFirst = RoundTrip == 0;
        Variance += (Math.Abs(trip - RoundTrip) - Variance) * (isFirst ? 0 : 0.1);
        RoundTrip += (trip - RoundTrip) * (isFirst ? 1 : 0.1);
        // An answer that took long says little about the time.
        var error = serverTime + trip / 2 - Now;
        // But it is not off by more than half its way, unless a clock stood still meanwhile, as that of a computer that slept.
        if (isFirst || Math.Abs(error) > trip / 2 + SmallestStandstill) _ahead += error;
        else if (trip < RoundTrip + Variance) _ahead += error * 0.1;
    }

    /// <summary>In milliseconds, without the high part, which both sides agree on.</summary>
    public uint ToWire(double time) => (uint)(long)(time * 1000);

    public double FromWire(uint time)
    {
        // From whole milliseconds, so that one time gives one answer whenever it is read.
        var now = Math.Floor(Now * 1000);
        return (now + (int)(time - (uint)(long)now)) / 1000;
    }
}
