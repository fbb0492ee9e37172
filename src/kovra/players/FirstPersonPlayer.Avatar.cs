using System.Numerics;
using Kovra.Engine;

// From an avatar's id to a dressed body.
public abstract partial class FirstPersonPlayer
{
    /// <summary>Holds the skeleton onto which every avatar is fitted.</summary>
    public SceneObject? Avatar;

    /// <summary>The shipped people, for when an avatar cannot be had.</summary>
    public AvatarRegistry? avatarRegistry;
    public Vector3 avatarSpawnOffset;
    public float avatarScale = 1;
    public float neckBelowEye = 0.2f;

    private readonly FirstPersonAvatarLoader _avatarLoader;

    protected FirstPersonPlayer() => _avatarLoader = new FirstPersonAvatarLoader(this);

    public override SceneObject? AvatarRoot => Avatar;

    /// <summary>The avatar that is worn; -1 for that of the template.</summary>
    public int LoadedAvatarId => _avatarLoader.LoadedId;

    public bool IsLoadingAvatar => _avatarLoader.IsLoading;

    /// <summary>Stands in brackets before each line of the log.</summary>
    protected internal abstract string LogTag { get; }

    /// <summary>A request that comes while another avatar loads is dropped.</summary>
    [ClosedToScripts]
    public void RequestAvatarLoad(int avatarId) => _avatarLoader.Request(avatarId, Avatar, avatarRegistry);

    public Task LoadAvatarFromServerAsync(int avatarId) => _avatarLoader.LoadAsync(avatarId, Avatar, avatarRegistry);

    [ClosedToScripts]
    public bool TryLoadAvatarFromRegistryFallback(int avatarId) =>
        Avatar != null && _avatarLoader.TryWearStandIn(avatarId, Avatar, avatarRegistry);

    public void ApplyAvatarPostTransfer(int avatarId)
    {
        if (Avatar == null) return;
        Avatar.ActiveSelf = true;
        var root = Avatar.Transform;
        neckTransform = AvatarBones.FindBoneByName(root, AvatarBones.Neck);
        if (AvatarBones.FindBoneByName(root, AvatarBones.Head) is { } head) headTransform = head;
        else Log.Warning($"[{LogTag}] Head bone NOT found!");
        HeadsetAvatarPostSetup.ApplyArmRestPose(Avatar);

        ApplyAvatarVisibilityLayers(Avatar);
        modelTransform = root;
        AlignAvatarHeightToCamera();
        AvatarLipSyncUtility.RefreshOnAvatar(Avatar);
        RefreshWalkAnimation();
        BindAvatarGrabPose(root);
        NotifyAvatarVisualReady(headTransform);
        ApplyLaserPointerVisibility(isLaserVisible);
        OnAvatarWorn(avatarId);
    }

    public void AlignAvatarHeightToCamera()
    {
        if (Avatar == null) return;
        var settings = AvatarHeightAligner.DefaultSettings(cameraHeight, avatarSpawnOffset, avatarScale, neckBelowEye);
        AvatarHeightAligner.Align(Transform, Avatar.Transform, neckTransform, headTransform, settings);
    }

    protected override void OnStartClient()
    {
        base.OnStartClient();
        if (IsLocalPlayer) return;
        // A copy from the pool would begin with the look of its former person.
        OwnLook = (syncLookPitch, syncLookYaw);
        _avatarLoader.BeginPerson(syncedAvatarIndex, Avatar, avatarRegistry);
    }

    protected override void OnAvatarIndexChanged(int oldIndex, int newIndex)
    {
        base.OnAvatarIndexChanged(oldIndex, newIndex);
        if (newIndex > 0) RequestAvatarLoad(newIndex);
    }

    /// <summary>The last step after every change of clothes.</summary>
    protected abstract void OnAvatarWorn(int avatarId);
}
