using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Stickers;

// Who sees the avatar, and whether it reaches out its arm.
public abstract partial class NetworkBasePlayer
{
    /// <summary>Parts of the own avatar that the own camera shows all the same, such as hands.</summary>
    public Transform[] localVisibleOnSelf = [];

    /// <summary>The layer of avatars that cameras show.</summary>
    public int visibleAvatarLayer;

    private AvatarGrabArmPose? _grabArmPose;
    private bool _localObjectGrabbing;
    private bool _localLaserArmPose;

    public virtual SceneObject? AvatarRoot => null;
    public SceneObject RealmVisibilityRoot => AvatarRoot ?? SceneObject;
    public bool HasLocalVisibleParts => IsLocalPlayer && localVisibleOnSelf.Length > 0;
    public AvatarGrabArmPose GrabArmPose => _grabArmPose ??= SceneObject.FindOrAdd<AvatarGrabArmPose>();
    public bool IsGrabbing => ReachesOut || IsLocalPlayer && GrabArmPose.IsGrabbing;

    private bool ReachesOut => IsLocalPlayer ? _localObjectGrabbing || _localLaserArmPose : syncIsGrabbing;

    [Command] public partial void CmdSetGrabPose(bool grabbing);

    /// <summary>The own body goes where the own camera does not look; the bodies of others rest while nobody sees them.</summary>
    public void ApplyAvatarVisibilityLayers(SceneObject? avatarRoot)
    {
        if (!avatarRoot.Exists()) return;
        if (IsLocalPlayer)
        {
            avatarRoot.Transform.SetLayerRecursively(Config.localPlayerLayer, localVisibleOnSelf);
            ApplyLocalVisibleOnSelfLayers();
        }
        else
        {
            avatarRoot.Transform.SetLayerRecursively(visibleAvatarLayer);
            foreach (var skin in avatarRoot.FindAllInChildren<SkinnedMeshRenderer>(alsoInactive: true)) skin.UpdateWhenOffScreen = false;
        }
        foreach (var animator in avatarRoot.FindAllInChildren<AnimatedBehaviour>(alsoInactive: true))
            animator.WhenOffScreen = IsLocalPlayer ? OffScreen.Animate : OffScreen.OnlyTime;
    }

    public virtual void ApplyLocalVisibleOnSelfLayers()
    {
        if (!IsLocalPlayer) return;
        foreach (var part in localVisibleOnSelf) part.OrNone().SetLayerRecursively(visibleAvatarLayer);
    }

    public void EnsureRemoteAvatarVisible()
    {
        if (!IsLocalPlayer) ApplyAvatarVisibilityLayers(AvatarRoot);
    }

    public void BindAvatarGrabPose(Transform? avatarRoot)
    {
        if (!avatarRoot.Exists()) return;
        GrabArmPose.BindAvatar(avatarRoot);
        // Binding lowers the arm, and a latecomer dresses the others after hearing that they point.
        RefreshArmPose();
    }

    public void NotifyAvatarVisualReady(Transform? avatarHeadBone) =>
        SceneObject.FindInChildren<PlayerStickerHandler>(alsoInactive: true)?.OnAvatarReady(avatarHeadBone);

    public void SetGrabPose(bool grabbing)
    {
        _localObjectGrabbing = grabbing;
        ReportArmPose();
    }

    public void SetLaserArmPose(bool laserActive)
    {
        _localLaserArmPose = laserActive;
        ReportArmPose();
    }

    public void RefreshArmPose() => GrabArmPose.SetGrabbing(ReachesOut);

    private void ReportArmPose()
    {
        RefreshArmPose();
        if (CanReport) CmdSetGrabPose(ReachesOut);
    }

    private void RunCmdSetGrabPose(bool grabbing) => syncIsGrabbing = grabbing;

    private void OnGrabPoseChanged(bool before, bool now)
    {
        if (!IsLocalPlayer) GrabArmPose.SetGrabbing(now);
    }
}
