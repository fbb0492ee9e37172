using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Network;

/// <summary>
/// The player of somebody in a headset. On the owner's client it follows the <see cref="Headset_PlayerRig"/>; the synchronisers
/// on root, head and bones, and six numbers for the fingers, take that pose to everybody else.
/// </summary>
[Order(100)]
public sealed partial class Headset_NetworkPlayerRig : NetworkBasePlayer, IHeadsetBody
{
    private const string LogTag = "Headset_NetworkRig", ToolsName = "Tools";
    private const int FramesBetweenBoneLogs = 120;

    /// <summary>On the floor below the head.</summary>
    public Transform? PlayerRig;
    public Transform? head;
    public Transform? leftHand, rightHand;
    public Transform? tablet;
    public Canvas? tabletCanvas;

    /// <summary>Where the tablet appears.</summary>
    public Transform? tabletLocation;

    /// <summary>On the owner's client alone.</summary>
    [NotInScenes] public Headset_PlayerRig? localPlayer { get => field.OrNone(); set; }

    /// <summary>In the order of the local rig's. Left empty, they are the standard bones below <see cref="skeleton"/>.</summary>
    public List<Transform> bones = [];
    public Transform? skeleton;
    public Transform? laserSpawnPoint;
    public SceneObject? laserObject;
    public SceneObject? Avatar;
    public AvatarRegistry? avatarRegistry;

    /// <summary>How fast body and bones close up to the local rig, per second.</summary>
    public float lerpSpeed = 15;
    public bool debugBones;

    private readonly HeadsetAvatarLoader _avatarLoader;
    private HeadsetTablet? _tablet;
    private TrailingBones? _trailingBones;
    private TeleportProvider? _teleportationProvider;
    private Animator? networkAnimator;
    private bool _roomAllowsWalk = true;

    public Headset_NetworkPlayerRig() => _avatarLoader = new HeadsetAvatarLoader(LogTag, OnAvatarWorn);

    [Synced(Hook = nameof(OnLHandGripChanged))] private partial float sync_L_Hand_Grip { get; set; }
    [Synced(Hook = nameof(OnLHandTriggerChanged))] private partial float sync_L_Hand_Trigger { get; set; }
    [Synced(Hook = nameof(OnLHandPoseChanged))] private partial int sync_L_Hand_Pose { get; set; }
    [Synced(Hook = nameof(OnRHandGripChanged))] private partial float sync_R_Hand_Grip { get; set; }
    [Synced(Hook = nameof(OnRHandTriggerChanged))] private partial float sync_R_Hand_Trigger { get; set; }
    [Synced(Hook = nameof(OnRHandPoseChanged))] private partial int sync_R_Hand_Pose { get; set; }
    [Synced(Hook = nameof(OnTabletVisibilityChanged))] private partial bool isTabletVisible { get; set; }

    public Transform? avatar => Avatar?.Transform;
    public bool IsTabletVisible => isTabletVisible;

    /// <summary>The avatar that is worn; -1 for that of the template.</summary>
    public int LoadedAvatarId => _avatarLoader.LoadedId;

    public override SceneObject? AvatarRoot => Avatar;
    public override bool AllowsPlatformMotor => base.AllowsPlatformMotor && _roomAllowsWalk;

    Transform? IHeadsetBody.CameraAnchor => localPlayer?.cameraAnchor;
    Transform? IHeadsetBody.Head => head;
    Transform IHeadsetBody.RigRoot => PlayerRig ?? Transform;

    private HandValues SyncedHands =>
        new(sync_L_Hand_Grip, sync_L_Hand_Trigger, sync_L_Hand_Pose, sync_R_Hand_Grip, sync_R_Hand_Trigger, sync_R_Hand_Pose);

    [Command] public partial void CmdSetTabletVisible(bool visible);
    [Command] public partial void CmdUpdateHandAnimation(float lGrip, float lTrigger, int lPose, float rGrip, float rTrigger, int rPose);
    [Command] public partial void CmdSpawnConfetti(string templateName, Vector3 position, Quaternion rotation);
    [Command] public partial void CmdSetConfettiToolActive(bool active);

    public override void ApplyRoomGameplaySettings(RoomPlatformGameplaySettings settings) => _roomAllowsWalk = settings.canWalk;

    [ClosedToScripts]
    public void RequestAvatarLoad(int avatarId) => _avatarLoader.Request(avatarId, Avatar, avatarRegistry);

    public void ShowTabletNetworked()
    {
        if (!IsLocalPlayer) return;
        PlaceTablet();
        CmdSetTabletVisible(true);
    }

    // ---- moving ----

    /// <summary>The one that moves the user. That of the player object is only in the way of others.</summary>
    public CharacterController? ResolveLocalLocomotionController() =>
        FindLocalRig()?.SceneObject.FindInChildren<CharacterController>(alsoInactive: true);

    public void ApplyWorldTeleport(Vector3 position) => ApplyWorldTeleport(position, applyYaw: false, 0);

    public void ApplyWorldTeleport(Vector3 position, bool applyYaw, float yaw)
    {
        LeaveSeatByTeleport();
        // The user, and not the middle of the play area, from which they may have stepped into a wall or off a platform.
        FindLocalRig()?.StandAt(position, applyYaw ? yaw : null);
        MoveBodyAtOnce(position, applyYaw ? Rotation.FromAngles(0, yaw, 0) : Transform.WorldRotation);
    }

    public override CharacterController? GetLocomotionCharacterController() =>
        ResolveLocalLocomotionController() ?? base.GetLocomotionCharacterController();

    public override void ApplyPlatformMotion(Vector3 pivot, Vector3 deltaPosition, Quaternion deltaRotation)
    {
        if (ResolveLocalLocomotionController()?.Transform is not { } moved) return;
        if (!Carried(moved).IsFinite()) return;
        var yaw = Rotation.Difference(0, deltaRotation.ToAngles().Y);
        Quaternion? turn = Math.Abs(yaw) > 0.01f ? Rotation.FromAngles(0, yaw, 0) : null;
        Carry(moved);
        localPlayer!.CarryFeet(pivot, deltaPosition, deltaRotation);
        // These would trail behind, and the others would see the head leave the body, and the feet the floor.
        if (PlayerRig != null) Carry(PlayerRig);
        _trailingBones?.Carry(pivot, deltaPosition, deltaRotation);

        void Carry(Transform part)
        {
            part.Position = Carried(part);
            if (turn is { } turned) part.WorldRotation = turned * part.WorldRotation;
        }

        Vector3 Carried(Transform part) => pivot + deltaPosition + Vector3.Transform(part.Position - pivot, deltaRotation);
    }

    public override void MoveOntoSeat(Transform sitPoint)
    {
        if (FindLocalRig() is not { } rig) return;
        ResolveLocalLocomotionController()?.Enabled = false;
        rig.SitAt(sitPoint);
        Find<CharacterPlatformMotor>()?.ClearKnockback();
        MoveBodyAtOnce(rig.Feet, rig.Transform.WorldRotation);
    }

    public override void MoveOffSeat(Transform? standPoint)
    {
        // After a teleport the body stands already, and somewhere else.
        if (localPlayer is { IsSeated: true } rig)
        {
            View360?.Disable();
            rig.StandAt(standPoint?.Position ?? rig.Feet, rig.cameraAnchor?.Angles.Y ?? 0);
            if (!_roomAllowsWalk) MoveBodyAtOnce(rig.Feet, Transform.WorldRotation);
        }
        ResolveLocalLocomotionController()?.Enabled = true;
    }

    protected override void PlaceAt(Vector3 position, float? yaw) => ApplyWorldTeleport(position, yaw != null, yaw ?? 0);

    // ---- from the first frame to the last ----

    protected override void OnCreated()
    {
        networkAnimator = Avatar?.FindInChildren<Animator>(alsoInactive: true);
        if (tablet != null) _tablet = new HeadsetTablet(this, tablet);
        if (bones.Count > 0 || skeleton == null) return;
        bones.AddRange(PersonRig.Find(skeleton)?.Bones ?? []);
        // Others may see the player before its owner has sent a pose.
        CopyBonesFromAvatar(which: _ => true);
    }

    protected override void OnStartClient()
    {
        base.OnStartClient();
        _tablet?.Bind(isTabletVisible);
        if (!IsLocalPlayer) _avatarLoader.BeginPerson(syncedAvatarIndex, Avatar, avatarRegistry);
    }

    protected override void OnStartLocalPlayer()
    {
        base.OnStartLocalPlayer();
        // It would stand in the way of the local rig's own capsule, and of its rays.
        Find<CharacterController>()?.Enabled = false;
        FindLocalRig()?.StandAt(Transform.Position, Transform.Angles.Y);
        UnbindTeleports();
        _teleportationProvider = Search.First<TeleportProvider>(alsoInactive: true);
        _teleportationProvider?.LocomotionEnded.AddListener(OnTeleported);
        SitDownIfRoomSeatsEverybody();
    }

    protected override void OnStarted()
    {
        base.OnStarted();
        _tablet?.PrepareSync();
        if (!IsLocalPlayer) return;
        var forOwnEyes = SceneObject.FindAllInChildren<OwnerOnly>(alsoInactive: true).Select(part => part.Transform);
        Transform?[] keepTheirLayers = [tablet, FindToolsRoot(), .. forOwnEyes];
        Transform.Root.SetLayerRecursively(Config.localPlayerLayer, [.. keepTheirLayers.OfType<Transform>()]);
        ApplyLocalVisibleOnSelfLayers();
        if (FindLocalRig() is { } rig)
        {
            rig.headset_NetworkPlayerRig = this;
            QuestControllerOrientationFix.ApplyAfterRoomLoad();
            tabletCanvas?.Camera = rig.cameraAnchor?.Find<Camera>();
        }
        InitBlendData();
    }

    protected override void Tick()
    {
        _avatarLoader.LoadWhatWaits(Avatar, avatarRegistry);
        if (!IsLocalPlayer || localPlayer is not { } rig) return;
        ForgetLostSeat();
        if (networkSit == null) MoveOffSeat(null);
        TryStandUpFromSeatKey(IsTyping);
        if (_roomAllowsWalk && PlayerRig != null)
        {
            var share = lerpSpeed * Time.Delta;
            var facing = (rig.playerRig ?? rig.Transform).WorldRotation;
            PlayerRig.SetPose(Vectors.Lerp(PlayerRig.Position, rig.Feet, share), Rotation.Lerp(PlayerRig.WorldRotation, facing, share));
        }
        if (rig.cameraAnchor is { } eyes) head?.SetPose(eyes.Position, eyes.WorldRotation);
        if (rig.animator is { } fingers) ReportHands(HandValues.Of(fingers));
    }

    // After the hands and the solver, so that the pose is that of this frame.
    protected override void LateTick()
    {
        if (head != null) _tablet?.GrowInHand(head.Position);
        if (_trailingBones == null || localPlayer is not { } rig) return;
        _trailingBones.Follow(rig.bones, lerpSpeed * Time.Delta);
        if (debugBones && SceneObject.World.Clock.Frame % FramesBetweenBoneLogs == 0) _trailingBones.LogDeltas();
    }

    protected override void OnStopClient() => Unbind();

    protected override void OnDestroyed()
    {
        Unbind();
        _tablet?.DestroyIfDetached();
        base.OnDestroyed();
    }

    protected override void OnAvatarIndexChanged(int oldIndex, int newIndex)
    {
        base.OnAvatarIndexChanged(oldIndex, newIndex);
        if (newIndex <= 0) return;
        RequestAvatarLoad(newIndex);
        localPlayer?.RequestAvatarLoad(newIndex);
    }

    // A host has the rig of its own user in the scene, which the players of its guests must not move.
    private Headset_PlayerRig? FindLocalRig() => IsLocalPlayer ? localPlayer ??= Search.First<Headset_PlayerRig>() : null;

    private Transform? FindToolsRoot() =>
        Transform.FindChild(ToolsName)
        ?? laserObject?.Transform.Parent
        ?? (SceneObject.FindInChildren<Headset_PenHandler>(alsoInactive: true) is { Name: ToolsName } pen ? pen.Transform : null);

    private void InitBlendData()
    {
        _trailingBones = new TrailingBones(bones);
        Log.Info($"[{LogTag}] InitBlendData — bones: {bones.Count}");
    }

    private void MoveBodyAtOnce(Vector3 position, Quaternion rotation)
    {
        PlayerRig?.Position = position;
        Transform.SetPose(position, rotation);
        Find<NetworkTransform>()?.Jump();
        _trailingBones?.CatchUp();
    }

    private void OnTeleported(LocomotionProvider provider)
    {
        LeaveRides();
        LeaveSeatByTeleport();
    }

    private void LeaveSeatByTeleport()
    {
        if (!IsLocalPlayer) return;
        localPlayer?.ForgetSeat();
        networkSit?.Release();
    }

    private void UnbindTeleports()
    {
        _teleportationProvider?.LocomotionEnded.RemoveListener(OnTeleported);
        _teleportationProvider = null;
    }

    // The local rig outlives a lost connection, and must not stay on a seat that the server has given away.
    private void Unbind()
    {
        UnbindTeleports();
        _tablet?.Unbind();
        if (localPlayer is { IsSeated: true }) MoveOffSeat(null);
        if (!IsCarried || ArrivalView.FindEntrance() is not { } entrance) return;
        // Nothing carries the wearer any more, and from a wheel they would fall. They will come back at the entrance anyway.
        LeaveRides();
        localPlayer?.StandAt(entrance.Position, entrance.Angles.Y);
    }

    private void OnAvatarWorn()
    {
        ApplyAvatarVisibilityLayers(Avatar);
        networkAnimator = Avatar!.FindInChildren<Animator>(alsoInactive: true);
        AvatarLipSyncUtility.RefreshOnAvatar(Avatar);
        // That has switched all animators off for the sake of a walk, which a headset does not play.
        networkAnimator?.Enabled = true;
        CopyBonesFromAvatar(which: bone => bone.Find<NetworkTransform>() == null);
        if (IsLocalPlayer) InitBlendData();
    }

    private void CopyBonesFromAvatar(Predicate<Transform> which)
    {
        foreach (var (bone, ofAvatar) in bones.Zip(Avatar == null ? [] : PersonRig.Find(Avatar.Transform)?.Bones ?? []))
            if (which(bone)) bone.TakeLocalPlacement(ofAvatar);
    }

    // ---- fingers ----

    private void ReportHands(HandValues hands)
    {
        hands.ShowOn(networkAnimator);
        if (CanReport && hands.DiffersFrom(SyncedHands))
            CmdUpdateHandAnimation(hands.LeftGrip, hands.LeftTrigger, hands.LeftPose, hands.RightGrip, hands.RightTrigger, hands.RightPose);
    }

    private void RunCmdUpdateHandAnimation(float lGrip, float lTrigger, int lPose, float rGrip, float rTrigger, int rPose)
    {
        sync_L_Hand_Grip = lGrip;
        sync_L_Hand_Trigger = lTrigger;
        sync_L_Hand_Pose = lPose;
        sync_R_Hand_Grip = rGrip;
        sync_R_Hand_Trigger = rTrigger;
        sync_R_Hand_Pose = rPose;
    }

    private void OnLHandGripChanged(float before, float now) => ShowSyncedHands();
    private void OnLHandTriggerChanged(float before, float now) => ShowSyncedHands();
    private void OnLHandPoseChanged(int before, int now) => ShowSyncedHands();
    private void OnRHandGripChanged(float before, float now) => ShowSyncedHands();
    private void OnRHandTriggerChanged(float before, float now) => ShowSyncedHands();
    private void OnRHandPoseChanged(int before, int now) => ShowSyncedHands();

    private void ShowSyncedHands() => SyncedHands.ShowOn(networkAnimator);

    // ---- tablet and confetti ----

    private void RunCmdSetTabletVisible(bool visible) => isTabletVisible = visible;

    private void OnTabletVisibilityChanged(bool before, bool visible)
    {
        // Its user has it before the server's answer comes, and may be reaching for it by then.
        var wasShown = tablet is { SceneObject.ActiveSelf: true };
        tablet?.SceneObject.ActiveSelf = visible;
        if (visible && !wasShown && IsLocalPlayer) PlaceTablet();
    }

    private void PlaceTablet()
    {
        if (tabletLocation == null) return;
        var eyes = FindLocalRig()?.cameraAnchor ?? head;
        var place = tabletLocation.Position;
        _tablet?.Place(eyes == null ? place : BeyondHands(place, eyes.Position), eyes);
    }

    /// <summary>A hand in or behind the tablet points away from its buttons, so it comes before one that is stretched out.</summary>
    private Vector3 BeyondHands(Vector3 place, Vector3 eyes)
    {
        const float RoomToPoint = 0.2f, LongestArm = 0.8f;
        var way = (place - eyes).Normalized();
        var distance = Vector3.Distance(eyes, place);
        foreach (var hand in (Transform?[])[localPlayer?.leftHand, localPlayer?.rightHand])
            if (hand != null && Vector3.Dot(hand.Position - eyes, way) is < LongestArm and var reach)
                distance = Math.Max(distance, reach + RoomToPoint);
        return eyes + way * distance;
    }

    private void RunCmdSpawnConfetti(string templateName, Vector3 position, Quaternion rotation)
    {
        if (!RoomPermissionHelper.ServerConnectionCanUseConfetti(Sender) || !RoomPermissionHelper.IsConfettiTemplate(templateName)) return;
        if (NetworkObjectSpawner.Instance is { } spawner) spawner.ServerSpawnObject(Sender, templateName, position, rotation);
        else Log.Error("CmdSpawnConfetti: NetworkObjectSpawner instance not found!");
    }

    private void RunCmdSetConfettiToolActive(bool active)
    {
        if (!active || RoomPermissionHelper.ServerConnectionCanUseConfetti(Sender))
            SceneObject.FindInChildren<Headset_ConfettiHandler>(alsoInactive: true)?.UpdateToolActiveState(active);
    }
}
