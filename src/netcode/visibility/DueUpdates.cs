using System.Numerics;

namespace Kovra.Netcode;

/// <summary>
/// Finds which updates of moving things a client gets in a tick: all of what is near it, and the fewer the farther away. In
/// a full room every pair of people is asked for, so several are looked at with one instruction.
/// </summary>
internal sealed class DueUpdates
{
    /// <summary>After so many ticks everybody has had an update or the next one.</summary>
    public const int RarestStep = 8;

    private float[] _x = [], _y = [], _z = [];

    // For the few clients whose line is full, as they were set.
    private (uint Id, int TicksAgo, bool IsNearForAll)[] _updates = [];

    // All bits or none: whether the update is due at that distance.
    private int[] _near = [], _middle = [], _far = [];
    private int _count;
    private long _tick;
    private bool _isCrowd;

    /// <param name="count">How many things have an update to send at this moment. Each has to be set.</param>
    public void Begin(int count, long tick)
    {
        (_count, _tick, _isCrowd) = (count, tick, Viewpoint.IsCrowdOf(count));
        var whole = (count + Vector<float>.Count - 1) / Vector<float>.Count * Vector<float>.Count;
        if (_near.Length < whole)
        {
            (_x, _y, _z) = (new float[whole * 2], new float[whole * 2], new float[whole * 2]);
            (_near, _middle, _far) = (new int[whole * 2], new int[whole * 2], new int[whole * 2]);
            _updates = new (uint, int, bool)[whole * 2];
        }
        for (var i = count; i < whole; i++) _near[i] = _middle[i] = _far[i] = 0;
    }

    /// <param name="ticksAgo">Since the update came.</param>
    /// <param name="place">Null for what everybody sees as from near by.</param>
    public void Set(int index, uint id, int ticksAgo, Vector3? place)
    {
        _updates[index] = (id, ticksAgo, place == null);
        (_x[index], _y[index], _z[index]) = place is { } there ? (there.X, there.Y, there.Z) : (0, 0, 0);
        _near[index] = IsDue(id, ticksAgo, 1);
        _middle[index] = place == null ? _near[index] : IsDue(id, ticksAgo, StepInMiddle(_isCrowd));
        _far[index] = place == null ? _near[index] : IsDue(id, ticksAgo, StepFar(_isCrowd));
    }

    /// <summary>Several threads may ask at once, each with a list of its own.</summary>
    /// <returns>The indices of the updates, in order.</returns>
    public ReadOnlySpan<int> For(Viewpoint view, ref int[] list)
    {
        if (list.Length < _count) list = new int[_count * 2];
        if (view.IsCrowd || view.TicksMissed > 0) return ForFullLine(view, list);
        var found = 0;
        var (here, near) = (view.Place ?? default, view.Place == null ? float.PositiveInfinity : view.NearDistance * view.NearDistance);
        var (x, y, z) = (new Vector<float>(here.X), new Vector<float>(here.Y), new Vector<float>(here.Z));
        var (nearSquared, middleSquared) = (new Vector<float>(near), new Vector<float>(4 * near));
        for (var i = 0; i < _count; i += Vector<float>.Count)
        {
            var (toX, toY, toZ) = (new Vector<float>(_x, i) - x, new Vector<float>(_y, i) - y, new Vector<float>(_z, i) - z);
            var squared = toX * toX + toY * toY + toZ * toZ;
            var farther = Vector.ConditionalSelect(Vector.LessThanOrEqual(squared, middleSquared),
                new Vector<int>(_middle, i), new Vector<int>(_far, i));
            var due = Vector.ConditionalSelect(Vector.LessThanOrEqual(squared, nearSquared), new Vector<int>(_near, i), farther);
            if (due == Vector<int>.Zero) continue;
            for (var lane = 0; lane < Vector<int>.Count; lane++)
                if (due[lane] != 0) list[found++] = i + lane;
        }
        return list.AsSpan(0, found);
    }

    /// <summary>What was due in a tick that the client did not get is due now, or some would never have their turn.</summary>
    private ReadOnlySpan<int> ForFullLine(Viewpoint view, int[] list)
    {
        var found = 0;
        for (var i = 0; i < _count; i++)
        {
            var (id, ticksAgo, isNearForAll) = _updates[i];
            var place = new Vector3(_x[i], _y[i], _z[i]);
            var step = isNearForAll || view.IsNear(place) ? 1 : view.IsFar(place) ? StepFar(true) : StepInMiddle(true);
            var dueAgo = (int)((_tick + id) % step);
            // An update takes the first turn after it came; one that came since the last turn may take that one, if it was missed.
            if (ticksAgo > dueAgo) dueAgo = ticksAgo - (ticksAgo - dueAgo) % step;
            if (dueAgo <= view.TicksMissed) list[found++] = i;
        }
        return list.AsSpan(0, found);
    }

    private static int StepInMiddle(bool isCrowd) => isCrowd ? 3 : 2;
    private static int StepFar(bool isCrowd) => isCrowd ? RarestStep : 4;

    /// <param name="step">With 1 a client gets all updates, with 4 every fourth.</param>
    private int IsDue(uint id, int ticksAgo, int step) => ticksAgo < step && (_tick + id) % step == 0 ? -1 : 0;
}
