using System.Numerics;
using Kovra.Engine;
using Kovra.Stickers;

/// <summary>
/// Copies the networked bones of a headset's player onto the avatar that is seen, after its clips have played. A weight of 0
/// leaves a bone to the clips, and 1 gives it to the tracking.
/// </summary>
[OnlyOne, Order(120)]
public sealed class IkBoneOverride : Behaviour
{
    /// <summary>Metres from its parent. The places come from a client, whose limbs could else be stretched across the room.</summary>
    private const float LongestBone = 1, FarthestHips = 4;

    public sealed class BoneBlendOverride
    {
        public int boneIndex;
        public float weight;
    }

    public sealed class BoneGroupBlend
    {
        public bool enabled;
        public float weight = 1;
        public List<int> boneIndices = [];
    }

    /// <summary>Left empty, it is the player above this object, or else the first there is.</summary>
    public Headset_NetworkPlayerRig? NetworkPlayerRig;

    /// <summary>In the order of the rig's. Left empty, they are those of the standard skeleton in the rig's avatar.</summary>
    public List<Transform> targetBones = [];
    public bool copyPosition = true, copyRotation = true, copyScale;
    public float globalBlendWeight = 1;

    /// <summary>The weight in effect follows the global one at <see cref="blendSpeed"/> per second.</summary>
    public bool useSmoothBlend;
    public float blendSpeed = 5;
    [NotInScenes] public float currentBlendWeight = 1;

    /// <summary>Factors of the weight. A bone's own counts before that of a group, and a later group before an earlier one.</summary>
    public List<BoneBlendOverride> perBoneOverrides = [];
    public BoneGroupBlend upperBodyBlend = new(), lowerBodyBlend = new(), handsBlend = new(), headBlend = new();

    private readonly Dictionary<int, float> boneWeightLookup = [];
    private Animator? animator;
    private PlayerStickerHandler? _stickers;
    private bool[] _isArm = [];

    /// <summary>An emote takes the arms. Head, trunk and legs go on following their person, who may be sitting.</summary>
    private float _armWeight = 1;
    private bool isInitialized;
    private bool _toldMismatch;

    public void SetBlendWeight(float weight) => globalBlendWeight = Math.Clamp(weight, 0, 1);

    public void SetBlendWeightImmediate(float weight) => currentBlendWeight = globalBlendWeight = Math.Clamp(weight, 0, 1);

    /// <summary>Lasts until the weight of a group is set.</summary>
    public void SetBoneBlendWeight(int boneIndex, float weight) => boneWeightLookup[boneIndex] = Math.Clamp(weight, 0, 1);

    public void SetGroupBlendWeight(BoneGroupBlend group, float weight)
    {
        group.weight = Math.Clamp(weight, 0, 1);
        group.enabled = true;
        RebuildLookup();
    }

    public void SetAnimatorActive(bool active) => animator?.Enabled = active;

    public void TransitionToVR()
    {
        SetAnimatorActive(false);
        globalBlendWeight = 1;
    }

    public void TransitionToAnimation()
    {
        SetAnimatorActive(true);
        globalBlendWeight = 0;
    }

    protected override void OnStarted()
    {
        animator = SceneObject.FindInChildren<Animator>();
        SetAnimatorActive(false);
        if (animator != null) Log.Info("[IkBoneOverride] The animator is disabled; IK has full control.");
        currentBlendWeight = globalBlendWeight;
        Initialize();
    }

    protected override void LateTick()
    {
        if (!isInitialized) Initialize();
        if (!isInitialized) return;
        currentBlendWeight = useSmoothBlend
            ? Scalars.Towards(currentBlendWeight, globalBlendWeight, blendSpeed * Time.Delta)
            : globalBlendWeight;
        _armWeight = Scalars.Towards(_armWeight, _stickers is { IsLocomotionBlocked: true } ? 0 : 1, blendSpeed * Time.Delta);
        var sources = NetworkPlayerRig!.bones;
        for (var i = 0; i < Math.Min(sources.Count, targetBones.Count); i++)
        {
            var weight = Math.Min(boneWeightLookup.GetValueOrDefault(i, 1) * currentBlendWeight, 1);
            if (i < _isArm.Length && _isArm[i]) weight *= _armWeight;
            if (weight > 0 && sources[i].Exists() && targetBones[i].Exists())
                Blend(sources[i], targetBones[i], weight, i == 0 ? FarthestHips : LongestBone);
        }
    }

    private void Initialize()
    {
        NetworkPlayerRig ??= SceneObject.FindInParents<Headset_NetworkPlayerRig>() ?? Search.First<Headset_NetworkPlayerRig>();
        if (NetworkPlayerRig is not { bones.Count: > 0 } rig) return;
        if (targetBones.Count == 0 && rig.Avatar != null) targetBones.AddRange(PersonRig.Find(rig.Avatar.Transform)?.Bones ?? []);
        if (targetBones.Count == 0) return;
        if (targetBones.Count != rig.bones.Count)
        {
            if (!_toldMismatch) Log.Error($"[IkBoneOverride] Bone count mismatch! Source: {rig.bones.Count}, Target: {targetBones.Count}");
            _toldMismatch = true;
            return;
        }
        RebuildLookup();
        _stickers = rig.Find<PlayerStickerHandler>();
        _isArm = [.. targetBones.Select(bone => bone.Exists() && (bone.Name.EndsWith("Arm") || bone.Name.EndsWith("Hand")))];
        isInitialized = true;
        Log.Info($"[IkBoneOverride] Initialized. Bones: {targetBones.Count}");
    }

    private void RebuildLookup()
    {
        boneWeightLookup.Clear();
        foreach (var group in (BoneGroupBlend[])[upperBodyBlend, lowerBodyBlend, handsBlend, headBlend])
        {
            if (!group.enabled) continue;
            foreach (var index in group.boneIndices) boneWeightLookup[index] = group.weight;
        }
        foreach (var bone in perBoneOverrides) boneWeightLookup[bone.boneIndex] = bone.weight;
    }

    private void Blend(Transform source, Transform target, float weight, float mostMetres)
    {
        if (copyRotation) target.LocalRotation = Quaternion.Slerp(target.LocalRotation, source.LocalRotation, weight);
        if (copyPosition)
            target.LocalPosition = Vector3.Lerp(target.LocalPosition, Vectors.Towards(default, source.LocalPosition, mostMetres), weight);
        if (copyScale) target.LocalScale = Vector3.Lerp(target.LocalScale, source.LocalScale, weight);
    }
}
