using System.Numerics;
using Kovra.Engine;

/// <summary>Lets the networked bones trail those of the local rig, which smooths the tracking before anybody else sees it.</summary>
internal sealed class TrailingBones
{
    private readonly Transform[] _bones;
    private readonly TrackedPose[] _targets, _smoothed;
    private bool _catchesUp = true;

    /// <param name="bones">Parents first.</param>
    public TrailingBones(List<Transform> bones)
    {
        _bones = [.. bones];
        _targets = Array.ConvertAll(_bones, bone => bone.Exists() ? TrackedPose.Of(bone) : default);
        _smoothed = [.. _targets];
    }

    /// <summary>After a jump of the root: the next step goes the whole way, or the body would fly in after it.</summary>
    public void CatchUp() => _catchesUp = true;

    /// <summary>A ride takes them along. Trailing behind a lift, the feet would sink into its floor.</summary>
    public void Carry(Vector3 pivot, Vector3 deltaPosition, Quaternion deltaRotation)
    {
        var ride = TrackedPose.OfRide(pivot, deltaPosition, deltaRotation);
        foreach (ref var pose in _smoothed.AsSpan()) pose = ride.ToOuter(pose);
    }

    /// <param name="share">Of the way that is left.</param>
    public void Follow(List<Transform> leaders, float share)
    {
        if (_catchesUp) share = 1;
        _catchesUp = false;
        for (var i = 0; i < _bones.Length; i++)
        {
            if (!_bones[i].Exists()) continue;
            if (i < leaders.Count && leaders[i].Exists()) _targets[i] = TrackedPose.Of(leaders[i]);
            _smoothed[i] = new TrackedPose(
                Vectors.Lerp(_smoothed[i].Position, _targets[i].Position, share),
                Rotation.Slerp(_smoothed[i].Rotation, _targets[i].Rotation, share));
            _bones[i].SetPose(_smoothed[i].Position, _smoothed[i].Rotation);
        }
    }

    public void LogDeltas()
    {
        foreach (var (i, bone) in _bones.Index().Where(entry => entry.Item.Exists()))
        {
            var metres = Vector3.Distance(bone.Position, _targets[i].Position);
            var degrees = Rotation.Angle(bone.WorldRotation, _targets[i].Rotation);
            Log.Info(FormattableString.Invariant($"[NetworkRig] Bone[{i}] {bone.Name} — posDelta: {metres:F4}, rotDelta: {degrees:F2}°"));
        }
    }
}
