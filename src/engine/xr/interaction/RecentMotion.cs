using System.Numerics;

namespace Kovra.Engine;

/// <summary>The last poses of a carried thing. A hand slows down as it opens, so the last frame alone would make a lame throw.</summary>
internal sealed class RecentMotion
{
    private readonly (double When, TrackedPose Pose)[] _ring = new (double, TrackedPose)[128];
    private int _count;

    public void Clear() => _count = 0;

    public void Note(double when, TrackedPose pose) => _ring[_count++ % _ring.Length] = (when, pose);

    /// <summary>Added up frame by frame, so that a spin of more than half a turn keeps its direction.</summary>
    public (Vector3 Linear, Vector3 Angular) MeanSpeeds(float seconds)
    {
        var way = Vector3.Zero;
        var turn = Vector3.Zero;
        var passed = 0f;
        for (var i = _count - 1; i > Math.Max(0, _count - _ring.Length) && (passed < seconds || passed == 0); i--)
        {
            var (later, earlier) = (_ring[i % _ring.Length], _ring[(i - 1) % _ring.Length]);
            var (moved, turned) = later.Pose.SpeedsSince(earlier.Pose, 1);
            way = way + moved;
            turn = turn + turned;
            passed = passed + (float)(later.When - earlier.When);
        }
        return passed > 0 ? (way / passed, turn / passed) : default;
    }
}
