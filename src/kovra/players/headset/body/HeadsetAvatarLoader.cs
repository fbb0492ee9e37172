/*
 * Applies an avatar to the given object and, once it is worn, poses its rig before the owner's
 * callback runs, so that the callback finds the rig already set up.
 */
using Kovra.Engine;

/// <summary>Dresses one of the two avatars of a headset's player.</summary>
internal sealed class HeadsetAvatarLoader(string logTag, Action onWorn) : AvatarLoader
{
    protected override string LogTag => logTag;

    protected override async Task Dress(int avatarId, SceneObject avatar, AvatarRegistry? registry, Func<bool> isWanted)
    {
        var result = await ServerAvatarApplicator.ApplyToAvatarAsync(avatarId, avatar, registry, logTag, isWanted);
        // An unsuccessful result ends here, without Wear.
        if (result.Success) Wear(avatarId, avatar);
    }

    protected override void OnWorn(int avatarId, SceneObject avatar)
    {
        HeadsetAvatarPostSetup.ApplyRigPose(avatar, logTag);
        HeadsetAvatarPostSetup.RefreshRigPoseOverride(avatar);
        onWorn();
    }
}
