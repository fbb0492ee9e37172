namespace Kovra.Netcode;

internal enum Move
{
    None,
    /// <summary>It moves, but the next pose is not due yet.</summary>
    Waits,
    Moved,
    /// <summary>It came to rest: this pose must not get lost.</summary>
    Rests,
}

/// <summary>
/// Tells whoever moves a thing what the others have to hear: poses at the wished rate while it moves, one more when it
/// has come to rest, and nothing while it stands still.
/// </summary>
internal sealed class MoveDetector(SessionClock clock)
{
    // Without a change for so long, a movement has ended.
    private const double RestsAfter = 0.12;

    private Pose _told;
    private PackedPose _toldPacked;
    private double _movedAt;
    private double _dueAt;

    /// <summary>The others may not know exactly where the thing is.</summary>
    public bool IsUnsettled { get; set; }

    public Move Look(in Pose pose, float interval)
    {
        var isPackable = PackedPose.TryPack(pose, out var packed);
        if (packed != _toldPacked || pose.Scale != _told.Scale || !isPackable && pose != _told)
        {
            if (!clock.IsDue(_dueAt)) return Move.Waits;
            _dueAt = Math.Max(_dueAt, clock.Local - interval) + interval;
            _told = pose;
            _toldPacked = packed;
            _movedAt = clock.Local;
            IsUnsettled = true;
            return Move.Moved;
        }
        if (!IsUnsettled) return Move.None;
        if (clock.Local - _movedAt < RestsAfter) return Move.Waits;
        Settle(pose);
        return Move.Rests;
    }

    public bool IsNews(in Pose pose) => IsUnsettled || pose != _told;

    /// <summary>The others know this pose exactly.</summary>
    public void Settle(in Pose pose)
    {
        PackedPose.TryPack(pose, out _toldPacked);
        (_told, IsUnsettled) = (pose, false);
    }
}
