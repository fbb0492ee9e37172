using Kovra.Engine;

public static class AvatarWalkAnimationUtility
{
    /// <summary>The walk of an avatar object, added if it had none, and ready to be told the speed.</summary>
    public static AvatarWalkAnimation? RefreshOnAvatar(SceneObject? avatarRoot)
    {
        var walk = avatarRoot.OrNone()?.FindOrAdd<AvatarWalkAnimation>();
        walk?.Refresh();
        return walk;
    }
}
