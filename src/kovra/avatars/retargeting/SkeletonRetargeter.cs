using System.Numerics;
using Kovra.Engine;

/// <summary>
/// Rebuilds the skeleton of a model as a standard one with the model's own proportions: the same bones below the same parents,
/// with the same axes, at the same height. The meshes are bound anew and look as before. From then on a rotation means the same
/// on every avatar, so that no clip, pose or solver has to know where a model came from.
/// </summary>
internal sealed class SkeletonRetargeter
{
    private const float SameAxesDegrees = 2, SameSizeShare = 0.005f;

    private readonly StandardSkeleton _standard = StandardSkeleton.Current;
    private readonly Dictionary<StandardBone, Transform> _bones = [];
    private readonly Transform _hips;

    private SkeletonRetargeter(Transform hips)
    {
        _hips = hips;
        foreach (var bone in _standard.Bones)
            if (AvatarBones.FindBoneByName(hips, bone.Name) is { } found) _bones[bone] = found;
    }

    public static void Retarget(Transform armature, Transform hips, List<SkinnedMeshRenderer> skins)
    {
        BindPose.Restore(skins);
        var binding = new SkinBinding(skins);
        SkeletonUnits.Straighten(armature);
        binding.Rebind(new SkeletonRetargeter(hips).Rebuild(binding));
    }

    /// <summary>The result is how the person as a whole was turned, resized and moved.</summary>
    private Matrix4x4 Rebuild(SkinBinding skin)
    {
        var across = Way("LeftUpLeg", "RightUpLeg") ?? Way(AvatarBones.LeftArm, AvatarBones.RightArm);
        if (Way(AvatarBones.Hips, AvatarBones.Head) is not { } back || across == null) return Matrix4x4.Identity;

        var up = NearestAxis(back);
        var upright = Quaternion.Inverse(Rotation.Looking(Vector3.Cross(NearestAxis(across.Value), up), up));
        _hips.SetPose(Vector3.Transform(_hips.Position, upright), upright * _hips.WorldRotation);

        var hasStandardAxes = _bones.All(bone => HasStandardAxes(bone.Key, bone.Value));
        LinkAsStandard();
        var size = FindSize(soles: -skin.ExtentAlong(-up));
        // Clips say where the hips are, so they begin there. The avatar as a whole is set on the floor later.
        var shift = _standard.Hips.InPerson.Position - _hips.Position * size;
        _hips.Parent!.Position = Vector3.Zero;
        _hips.Position = _standard.Hips.InPerson.Position;
        foreach (var bone in _hips.SceneObject.FindAllInChildren<Transform>(alsoInactive: true).Skip(1)) bone.LocalPosition *= size;
        if (!hasStandardAxes) TurnAxes();
        AddMissingEnds();
        return Matrix4x4.CreateFromQuaternion(upright) * Matrix4x4.CreateScale(size) * Matrix4x4.CreateTranslation(shift);
    }

    private bool HasStandardAxes(StandardBone standard, Transform bone)
    {
        if (!standard.IsInArm) return Rotation.Angle(bone.WorldRotation, standard.InPerson.Rotation) < SameAxesDegrees;
        if (standard.Next is not { } next || !_bones.TryGetValue(next, out var joint)) return true;
        return Vectors.Angle(bone.ToLocalPoint(joint.Position), standard.WayTo(next)) < SameAxesDegrees;
    }

    /// <summary>Fills the gaps, such as a missing neck. Bones of the model's own, such as twist bones, become side branches.</summary>
    private void LinkAsStandard()
    {
        foreach (var standard in _standard.Bones)
        {
            if (standard.Parent == null) continue;
            var above = standard.Parent;
            while (!_bones.ContainsKey(above)) above = above.Parent!;
            var parent = _bones[above];
            if (_bones.TryGetValue(standard, out var bone))
            {
                bone.SetParent(parent);
                continue;
            }
            var below = standard.Next;
            while (below != null && !_bones.ContainsKey(below)) below = below.Next;
            if (below == null) continue;
            var (before, after) = (standard.WayTo(above).Length(), standard.WayTo(below).Length());
            Add(standard, parent).Position = Vector3.Lerp(parent.Position, _bones[below].Position, before / (before + after));
        }
    }

    /// <summary>Players hang the neck below their eyes. Only a person of the standard height then has the feet on the floor.</summary>
    private float FindSize(float soles)
    {
        if (Way("LeftUpLeg", "LeftLeg") is not { } thigh || Way("LeftLeg", "LeftFoot") is not { } shin) return 1;
        var gainWhenStraight = thigh.Length() + shin.Length() + (thigh + shin).Y;
        var size = PersonRig.NeckHeight / (_bones[_standard[AvatarBones.Neck]].Position.Y - soles + gainWhenStraight);
        return float.IsFinite(size) && size > 0 && MathF.Abs(size - 1) > SameSizeShare ? size : 1;
    }

    private void TurnAxes()
    {
        foreach (var standard in _standard.Bones)
        {
            if (!_bones.TryGetValue(standard, out var bone)) continue;
            var children = bone.Children.Select(TrackedPose.Of).ToArray();
            bone.WorldRotation = FindAxes(standard, bone);
            foreach (var (child, pose) in bone.Children.Zip(children)) child.SetPose(pose.Position, pose.Rotation);
        }
    }

    /// <summary>How the standard bone would be turned if its person stood as the model does.</summary>
    private Quaternion FindAxes(StandardBone standard, Transform bone)
    {
        if (!standard.IsInArm && !standard.IsLimb) return standard.InPerson.Rotation;
        // Without rotations of their own the arms make a T, palms down. From there a limb takes the shortest way.
        var axes = bone.Parent!.WorldRotation * (standard.Name.EndsWith("Thumb1") ? standard.Local.Rotation : Quaternion.Identity);
        if (!standard.IsLimb || standard.Next is not { } next || Way(standard.Name, next.Name) is not { } along) return axes;
        axes = Rotation.Between(Vector3.Transform(standard.WayTo(next), axes), along) * axes;

        // Only the knuckles tell where a palm faces.
        var (index, pinky) = ($"{standard.Name}Index1", $"{standard.Name}Pinky1");
        if (!standard.Name.EndsWith("Hand") || Way(index, pinky) is not { } knuckles) return axes;
        var standardKnuckles = Vector3.Transform(standard.WayTo(_standard[pinky]) - standard.WayTo(_standard[index]), axes);
        return Rotation.Between(standardKnuckles.Across(along), knuckles.Across(along)) * axes;
    }

    /// <summary>They carry nothing, but the base rig would otherwise keep those of the avatar before.</summary>
    private void AddMissingEnds()
    {
        foreach (var standard in _standard.Bones)
            if (!_bones.ContainsKey(standard)) Add(standard, _bones[standard.Parent!]);
    }

    private Transform Add(StandardBone standard, Transform parent)
    {
        var bone = new SceneObject(standard.Name, parent).Transform;
        bone.LocalPosition = standard.Local.Position;
        bone.LocalRotation = standard.Local.Rotation;
        return _bones[standard] = bone;
    }

    private Vector3? Way(string from, string to) =>
        _bones.TryGetValue(_standard[from], out var start) && _bones.TryGetValue(_standard[to], out var end)
            ? end.Position - start.Position
            : null;

    private static Vector3 NearestAxis(Vector3 way)
    {
        var size = Vector3.Abs(way);
        var axis = size.Y >= size.X && size.Y >= size.Z ? Vector3.UnitY : size.X >= size.Z ? Vector3.UnitX : Vector3.UnitZ;
        return Vector3.Dot(axis, way) < 0 ? -axis : axis;
    }
}
