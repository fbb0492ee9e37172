using System.Numerics;

namespace Kovra.Netcode;

/// <summary>
/// Turns poses that arrive now and then into smooth movement. It shows the past: as far back as the next pose usually is
/// away, so that there are two to move between.
/// </summary>
internal sealed class PoseBuffer
{
    private const int Room = 16;
    private const double UsualDelay = 0.1;
    private const double LongestDelay = 1;

    private readonly (double At, Pose Pose)[] _poses = new (double, Pose)[Room];
    private int _first;
    private double _delay = UsualDelay;

    public int Count { get; private set; }

    /// <summary>The moment that was played last, on the clock of <see cref="Add"/>.</summary>
    public double Shown { get; private set; } = double.NegativeInfinity;

    /// <param name="at">When the pose was taken, on the same clock as <paramref name="now"/>.</param>
    /// <param name="current">Where the object is while nothing is buffered.</param>
    public void Add(double at, in Pose pose, double now, in Pose current)
    {
        if (Count > 0)
        {
            var last = this[Count - 1].At;
            if (at <= last) return; // Overtaken on the way.
            // Quick to wait longer when a pose came late, slow to trust that they come sooner.
            var wait = Math.Min(now - last, LongestDelay);
            _delay += (wait - _delay) * (wait > _delay ? 0.3 : 0.02);
        }
        else if (at <= Shown) return;
        else Append(Math.Max(at - 0.05, Shown), current); // It stood still until a moment ago.
        Append(at, pose);
    }

    /// <summary>The pose to show now; false when there is nothing new to show any more.</summary>
    public bool TryPlay(double now, out Pose pose)
    {
        pose = default;
        if (Count == 0) return false;
        var time = now - _delay;
        while (Count > 1 && this[1].At <= time) Drop();
        Shown = Math.Max(Shown, Math.Min(time, this[Count - 1].At));
        if (Count == 1)
        {
            pose = this[0].Pose;
            // The last pose stays a while: what follows it soon belongs to the same movement.
            if (time - this[0].At > LongestDelay) Drop();
            return true;
        }
        var (from, to) = (this[0], this[1]);
        pose = time <= from.At ? from.Pose : Pose.Between(from.Pose, to.Pose, (float)((time - from.At) / (to.At - from.At)));
        return true;
    }

    /// <summary>
    /// Where the object was at a moment, such as the one that another object shows. Before the oldest pose that is left, it is
    /// taken to have moved as it did after it.
    /// </summary>
    public Vector3? PositionAt(double time)
    {
        const float FarthestBack = -3;
        if (Count < 2) return Count == 1 ? this[0].Pose.Position : null;
        var next = 1;
        while (next < Count - 1 && this[next].At < time) next++;
        var (from, to) = (this[next - 1], this[next]);
        var share = (float)Math.Clamp((time - from.At) / (to.At - from.At), FarthestBack, 1);
        return Vector3.Lerp(from.Pose.Position, to.Pose.Position, share);
    }

    /// <summary>Forgets the poses that have arrived. Older ones that are still under way do not count either.</summary>
    public void Clear()
    {
        if (Count > 0) Clear(this[Count - 1].At);
    }

    /// <summary>The same, for all that was taken up to this moment.</summary>
    public void Clear(double upTo)
    {
        Count = 0;
        Shown = Math.Max(Shown, upTo);
    }

    /// <summary>For another object, or another server with a time of its own.</summary>
    public void Reset()
    {
        Count = 0;
        _delay = UsualDelay;
        Shown = double.NegativeInfinity;
    }

    private ref (double At, Pose Pose) this[int index] => ref _poses[(_first + index) % Room];

    private void Append(double at, in Pose pose)
    {
        if (Count == Room) Drop();
        Count++;
        this[Count - 1] = (at, pose);
    }

    private void Drop()
    {
        _first = (_first + 1) % Room;
        Count--;
    }
}
