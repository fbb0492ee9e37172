/*
 * Gives the bot up to 64 further parts, each with a NetworkTransform of its own, and swings them
 * around their resting places. PrepareBoneNetworkTransforms fills _bones with the parts and those
 * places. Tick then calls SwingBones while _boneStressActive is set, which ApplyHardStressProfile
 * does only if there are parts.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

// Further moving parts. The server alone has them: clients get their poses and have nothing to move by them.
public sealed partial class NetworkLoadTestBot
{
    public const int MaxBoneNetworkTransforms = 64;

    private const float SwingsPerSecond = 2.4f;

    private readonly List<(Transform Bone, Vector3 Home)> _bones = [];
    private bool _boneStressActive;
    private float _boneAnimPhase;

    [NotInScenes] public int BoneNetworkTransformCount => _bones.Count;

    /// <summary>Before the bot is spawned, since its parts get their numbers then. The result is how many it has.</summary>
    public int PrepareBoneNetworkTransforms(int boneCount, float syncInterval)
    {
        ClearPreparedBones();
        for (var i = 0; i < Math.Min(boneCount, MaxBoneNetworkTransforms); i++)
        {
            var angle = float.DegreesToRadians(47 * i);
            var radius = i < 3 ? 0.35f : 0.55f;
            // Part 3 rests at 141 degrees, 0.55 out and 0.76 up; the heights repeat after five
            // parts.
            var home = new Vector3(radius * MathF.Cos(angle), 0.4f + 0.12f * (i % 5), radius * MathF.Sin(angle));
            var bone = new SceneObject($"BoneNT_{i}", SyncTransform);
            bone.Transform.LocalPosition = home;
            bone.Add<NetworkTransform>();
            _bones.Add((bone.Transform, home));
        }
        ConfigureBoneNetworkTransforms(syncInterval);
        return _bones.Count;
    }

    public void ClearPreparedBones()
    {
        foreach (var (bone, _) in _bones)
            if (bone.Exists()) bone.SceneObject.Destroy();
        _bones.Clear();
        _boneStressActive = false;
    }

    public void ConfigureBoneNetworkTransforms(float syncInterval)
    {
        foreach (var (bone, _) in _bones)
            if (bone.Exists()) Configure(bone.Find<NetworkTransform>(), syncInterval);
    }

    private void SwingBones()
    {
        // Wraps after 20π, where the sine below has made 10 turns and the cosine, at 1.3 times the
        // pace, 13. Both are whole, so no part jumps.
        _boneAnimPhase = (_boneAnimPhase + SwingsPerSecond * Time.Delta) % (20 * MathF.PI);
        for (var i = 0; i < _bones.Count; i++)
        {
            var (bone, home) = _bones[i];
            if (!bone.Exists()) continue;
            var (across, along) = (MathF.Sin(0.7f * i + _boneAnimPhase), MathF.Cos(0.4f * i + 1.3f * _boneAnimPhase));
            // Counted from home and not from the last place, so the swing cannot drift.
            bone.LocalPosition = home + boneJitterRadius * new Vector3(across, 0.5f * along, along);
            bone.LocalRotation = Rotation.FromAngles(boneJitterDegrees * new Vector3(across, along, 0.35f * across));
        }
    }
}
