using System.Numerics;
using Kovra.Engine;

/// <summary>
/// The skeleton and the slots of an avatar object while a model is put onto them. The model may hang below the avatar
/// object.
/// </summary>
internal sealed class BaseRig
{
    private readonly Transform _avatar, _source;
    private readonly Dictionary<string, Transform> _bones = new(StringComparer.OrdinalIgnoreCase);

    /// <summary>Each bone of the model that a part hangs on, with the bone of the rig that stands for it.</summary>
    private readonly Dictionary<Transform, Transform> _bound = [];

    public BaseRig(SceneObject avatar, SceneObject source)
    {
        (_avatar, _source) = (avatar.Transform, source.Transform);
        Collect(_avatar);
    }

    public List<SkinnedMeshRenderer> Slots { get; } = [];

    public bool CanCarrySource => _bones.ContainsKey(AvatarBones.Hips) && AvatarBones.FindBoneByName(_source, AvatarBones.Hips) != null;

    /// <summary>Hangs a renderer on the bones of the rig by their names, in the order that the mesh of the part counts them in.</summary>
    public void Bind(SkinnedMeshRenderer renderer, SkinnedMeshRenderer like)
    {
        renderer.Bones = Array.ConvertAll(like.Bones, Counterpart);
        renderer.RootBone = Counterpart(like.RootBone);
    }

    /// <summary>As it was before its first avatar. By its neck it is hung below the player's eyes.</summary>
    public void StandAtEase()
    {
        foreach (var standard in StandardSkeleton.Current.Bones)
            if (_bones.TryGetValue(standard.Name, out var bone))
                (bone.LocalPosition, bone.LocalRotation, bone.LocalScale) = (standard.Local.Position, standard.Local.Rotation, Vector3.One);
    }

    /// <summary>Gives the skeleton the proportions and the pose of the model's. The result is the number of bones that were set.</summary>
    public int FitRigFromSource()
    {
        var (from, to) = (AvatarBones.GetSkeletonRoot(_source), AvatarBones.GetSkeletonRoot(_avatar));
        return (from != null && to != null ? FitTransformTree(from, to) : 0) + FitRendererBoneTransforms();
    }

    private void Collect(Transform place)
    {
        if (place == _source) return;
        if (place.Find<SkinnedMeshRenderer>() is { } slot) Slots.Add(slot);
        else _bones.TryAdd(place.Name, place);
        foreach (var child in place.Children) Collect(child);
    }

    private Transform? Counterpart(Transform? bone) => bone.Exists() && bone != _source ? _bound[bone] = FindOrGrow(bone) : null;

    /// <summary>The rig grows the bones that it lacks, such as those of a braid: what hangs on them would tear off otherwise.</summary>
    private Transform FindOrGrow(Transform? bone)
    {
        if (bone == null || bone == _source) return _avatar;
        if (_bones.TryGetValue(bone.Name, out var known)) return known;
        var grown = new SceneObject(bone.Name, FindOrGrow(bone.Parent)).Transform;
        grown.TakeLocalPlacement(bone);
        return _bones[bone.Name] = grown;
    }

    /// <summary>This also reaches bones that the two skeletons keep in different branches.</summary>
    private int FitRendererBoneTransforms()
    {
        foreach (var (theirs, ours) in _bound) CopyBoneWorldTransforms(theirs, ours);
        return _bound.Count;
    }

    private static int FitTransformTree(Transform from, Transform to)
    {
        FitHeightAnchorBone(from, to);
        return 1 + FitLocalTransformTree(from, to);
    }

    private static int FitLocalTransformTree(Transform from, Transform to)
    {
        var fitted = 0;
        foreach (var theirs in from.Children)
        {
            if (theirs.HasSkin() || to.Children.FirstOrDefault(child => child.IsNamed(theirs.Name)) is not { } ours) continue;
            ours.TakeLocalPlacement(theirs);
            fitted += 1 + FitLocalTransformTree(theirs, ours);
        }
        return fitted;
    }

    private static void FitHeightAnchorBone(Transform from, Transform to)
    {
        if (IsHeightAnchorBone(to))
        {
            CopyBoneWorldTransforms(from, to);
            return;
        }
        to.SetPose(from.Position, from.WorldRotation);
        ApplyMatchingLocalScale(from, to);
    }

    private static void ApplyMatchingLocalScale(Transform from, Transform to)
    {
        var (wanted, above) = (from.WorldScale, to.Parent?.WorldScale ?? Vector3.One);
        to.LocalScale = wanted / new Vector3(Divisor(above.X), Divisor(above.Y), Divisor(above.Z));

        static float Divisor(float scale) => MathF.Abs(scale) <= 0.0001f ? 1 : scale;
    }

    private static void CopyBoneWorldTransforms(Transform from, Transform to)
    {
        (to.LocalRotation, to.LocalScale) = (from.LocalRotation, from.LocalScale);
        if (!IsHeightAnchorBone(to)) to.LocalPosition = from.LocalPosition;
    }

    private static bool IsHeightAnchorBone(Transform bone) => bone.IsNamed(AvatarBones.Hips) || bone.IsNamed(AvatarBones.Armature);
}
