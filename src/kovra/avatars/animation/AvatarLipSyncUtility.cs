using Kovra.Engine;

/// <summary>Brings a newly dressed avatar to life: mouth, eyes and legs.</summary>
public static class AvatarLipSyncUtility
{
    public static void RefreshOnAvatar(SceneObject? avatarRoot)
    {
        if (!avatarRoot.Exists()) return;
        foreach (var lips in avatarRoot.FindAllInChildren<SimpleLipSync>(alsoInactive: true)) lips.RefreshBlendshapes();
        RefreshEyeBlink(avatarRoot);
        AvatarWalkAnimationUtility.RefreshOnAvatar(avatarRoot);
    }

    /// <summary>An avatar that cannot blink yet learns it, on the object that moves its mouth.</summary>
    public static void RefreshEyeBlink(SceneObject? avatarRoot)
    {
        if (!avatarRoot.Exists()) return;
        var blink = avatarRoot.FindInChildren<SimpleLipSync>(alsoInactive: true)?.SceneObject.FindOrAdd<AvatarEyeBlink>()
            ?? avatarRoot.FindInChildren<AvatarEyeBlink>(alsoInactive: true)
            ?? avatarRoot.Add<AvatarEyeBlink>();
        blink.Refresh();
    }
}
