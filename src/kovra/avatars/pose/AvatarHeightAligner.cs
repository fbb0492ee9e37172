using System.Numerics;
using Kovra.Engine;

/// <summary>Raises or lowers an avatar within its player until its eyes are where the player looks from.</summary>
public static class AvatarHeightAligner
{
    /// <summary>Of a body's height, counted from its feet.</summary>
    private const float EyeShare = 0.88f;

    /// <summary>Metres, in the space of the player.</summary>
    public record struct Settings(
        float EyeHeightLocal, Vector3 SpawnOffset, float Scale, float NeckBelowEye, float HipsBelowEye, float HeadBelowEye);

    public static Settings DefaultSettings(float cameraHeight, Vector3 spawnOffset, float scale, float neckBelowEye) =>
        new(cameraHeight, spawnOffset, scale, neckBelowEye, HipsBelowEye: 0.95f, HeadBelowEye: 0.08f);

    /// <summary>Goes by the neck, else by the hips, else by the head. Bones that are not given are looked for.</summary>
    public static void Align(Transform? playerRoot, Transform? avatarRoot, Transform? neck, Transform? head, Settings settings)
    {
        if (!playerRoot.Exists() || !avatarRoot.Exists()) return;
        avatarRoot.SetParent(playerRoot);
        // Placed and sized before it is measured, so that nothing of an earlier avatar counts.
        (avatarRoot.LocalPosition, avatarRoot.LocalScale) = (settings.SpawnOffset, new Vector3(settings.Scale));
        if (FindAnchor(avatarRoot, neck, head, settings) is not var (anchor, belowEye)) return;

        var aboveRoot = playerRoot.ToLocalPoint(anchor.Position).Y - settings.SpawnOffset.Y;
        avatarRoot.LocalPosition += Vector3.UnitY * (ResolveEyeHeightLocal(playerRoot, settings) - belowEye - aboveRoot);
    }

    private static (Transform Bone, float BelowEye)? FindAnchor(Transform avatarRoot, Transform? neck, Transform? head, Settings settings)
    {
        if ((neck.OrNone() ?? AvatarBones.FindBoneByName(avatarRoot, AvatarBones.Neck)) is { } neckBone)
            return (neckBone, settings.NeckBelowEye);
        if (AvatarBones.FindBoneByName(avatarRoot, AvatarBones.Hips) is { } hips) return (hips, settings.HipsBelowEye);
        if ((head.OrNone() ?? AvatarBones.FindBoneByName(avatarRoot, AvatarBones.Head)) is { } headBone)
            return (headBone, settings.HeadBelowEye);
        return null;
    }

    private static float ResolveEyeHeightLocal(Transform playerRoot, Settings settings)
    {
        if (playerRoot.Find<CharacterController>() is not { Height: > 0 } body) return settings.EyeHeightLocal;
        var feet = body.Center.Y - body.Height / 2;
        return MathF.Max(settings.EyeHeightLocal, feet + EyeShare * body.Height);
    }
}
