namespace Kovra.Netcode;

/// <summary>
/// Which ticks of poses and looks a client gets: all, unless its line is full. Then whole ticks are left out, above all while
/// words would come late; and for a while those far away have their turn less often, so that those near by hardly miss theirs.
/// </summary>
internal sealed class TickTurns
{
    private const float SecondsBeforeWordsAreLate = 0.15f;

    // Fewer, and people would no longer walk but hop.
    private const int MostMissedForWords = 3;

    private const double SecondsToRecover = 2;

    private double _fullAt = double.NegativeInfinity;
    private int _missed;

    /// <summary>Null when this tick is left out.</summary>
    public Viewpoint? Next(NetworkConnection connection, float nearDistance, double now)
    {
        var line = connection.Quality;
        if (line.IsFull || line.SecondsQueued > SecondsBeforeWordsAreLate && _missed < MostMissedForWords)
        {
            _missed++;
            _fullAt = now;
            return null;
        }
        var view = Viewpoint.Of(connection.Player, nearDistance) with
        {
            IsCrowd = now - _fullAt < SecondsToRecover,
            TicksMissed = _missed,
        };
        _missed = 0;
        return view;
    }
}
