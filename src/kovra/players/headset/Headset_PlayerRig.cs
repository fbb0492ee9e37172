using System.Numerics;
using Kovra.Engine;

/// <summary>
/// The half of a headset's player that stays on the device: the play area with eyes and hands, and an avatar that is solved from
/// them. It belongs to the room's scene. <see cref="Headset_NetworkPlayerRig"/> copies its pose for everybody else.
/// </summary>
[Requires(typeof(PlayArea))]
public sealed class Headset_PlayerRig : Behaviour
{
    public Transform? cameraAnchor;

    /// <summary>What teleports move. Its height is the floor.</summary>
    public Transform? playerRig;
    public Transform? leftHand, rightHand;

    /// <summary>The root of the skeleton, for the operations of a scene's author.</summary>
    public Transform? targetBone;

    /// <summary>In the order of the networked rig's. Left empty, they are the bones that the solver turns.</summary>
    public List<Transform> bones = [];
    [NotInScenes] public Headset_NetworkPlayerRig? headset_NetworkPlayerRig { get => field.OrNone(); set; }
    public Transform? tabletlocation;

    /// <summary>Holds the six numbers of the fingers.</summary>
    public Animator? animator;
    public SceneObject? Avatar;
    public AvatarRegistry? avatarRegistry;

    private readonly HeadsetAvatarLoader _avatarLoader;
    private PlayArea _area = null!;
    private BodySolver? _solver;

    /// <summary>Metres that the play area was raised for a sitter, mostly less than none. Null while the user stands.</summary>
    private float? _raisedForSeat;

    public Headset_PlayerRig() => _avatarLoader = new HeadsetAvatarLoader(nameof(Headset_PlayerRig), OnAvatarWorn);

    /// <summary>The avatar that is worn; -1 for that of the template.</summary>
    public int LoadedAvatarId => _avatarLoader.LoadedId;

    /// <summary>Where the body sits; null while it stands.</summary>
    public Transform? SitPoint => _solver?.SitPoint.OrNone();

    /// <summary>Still true when the seat itself is gone.</summary>
    public bool IsSeated => _raisedForSeat != null;

    /// <summary>The floor below the head. A sitter's play area lies below it.</summary>
    public Vector3 Feet => _area.Feet with { Y = (playerRig ?? Transform).Position.Y - (_raisedForSeat ?? 0) };

    public static Transform? FindBoneByName(Transform? root, string boneName) => AvatarBones.FindBoneByName(root, boneName);

    public void SetActiveTablet()
    {
        headset_NetworkPlayerRig ??=
            Search.All<Headset_NetworkPlayerRig>().Find(player => player.IsLocalPlayer) ?? Search.First<Headset_NetworkPlayerRig>();
        if (headset_NetworkPlayerRig == null) Log.Error("SetActiveTablet: headset_NetworkPlayerRig is null");
        else if (!headset_NetworkPlayerRig.IsLocalPlayer) Log.Warning("SetActiveTablet: not local player network rig");
        else
        {
            headset_NetworkPlayerRig.ShowTabletNetworked();
            Log.Info("SetActiveTablet: ShowTabletNetworked requested");
        }
    }

    public void LoadAvatar(int avatarId) => RequestAvatarLoad(avatarId);

    public void RequestAvatarLoad(int avatarId) => _avatarLoader.Request(avatarId, Avatar, avatarRegistry);

    /// <summary>Puts the user there, facing that way if one is given, wherever in the play area they are and look.</summary>
    public void StandAt(Vector3 feet, float? heading)
    {
        _solver?.SitPoint = null;
        if (heading is { } degrees) _area.Turn(Rotation.Difference(_area.Heading, degrees));
        _area.PlaceFeet(feet);
        _raisedForSeat = null;
    }

    /// <summary>The wearer may well stand on, so the play area sinks until the eyes are those of a sitter.</summary>
    public void SitAt(Transform sitPoint)
    {
        StandAt(sitPoint.Position, sitPoint.Angles.Y);
        var eyes = sitPoint.Position.Y + SittingPose.EyeHeight;
        _raisedForSeat = eyes - (cameraAnchor?.Position.Y ?? eyes);
        Transform.Position += Vector3.UnitY * _raisedForSeat.Value;
        _solver?.SitPoint = sitPoint;
    }

    /// <summary>After something else has put the play area on a floor: the body follows it again.</summary>
    public void ForgetSeat()
    {
        _raisedForSeat = null;
        _solver?.SitPoint = null;
    }

    /// <summary>The feet ride along with a platform, instead of walking after it.</summary>
    public void CarryFeet(Vector3 pivot, Vector3 deltaPosition, Quaternion deltaRotation) =>
        _solver?.Carry(pivot, deltaPosition, deltaRotation);

    /// <summary>For a scene's author: gives the networked rig the target bone and all below it.</summary>
    public void HCollectTransforms() => headset_NetworkPlayerRig?.bones = BelowTargetBone<Transform>();

    /// <summary>For a scene's author: takes the bones from the networked rig, and their synchronisers from the bones.</summary>
    public void StartAddNetworkTransform()
    {
        headset_NetworkPlayerRig?.bones.Clear();
        foreach (var sync in BelowTargetBone<Kovra.Netcode.NetworkTransform>()) sync.DestroyNow();
    }

    protected override void OnCreated()
    {
        _area = Find<PlayArea>()!;
        _solver = Avatar?.Find<BodySolver>();
        if (bones.Count == 0) bones.AddRange(_solver?.Rig?.Bones ?? []);
    }

    protected override void OnStarted()
    {
        cameraAnchor?.Find<Camera>()?.LayerMask &= ~Config.LocalPlayerLayerMask;
        HideHead();
        // Until the server has given the user a player and a place.
        if (headset_NetworkPlayerRig == null && ArrivalView.FindEntrance() is { } entrance) StandAt(entrance.Position, entrance.Angles.Y);
    }

    protected override void Tick() => _avatarLoader.LoadWhatWaits(Avatar, avatarRegistry);

    private void OnAvatarWorn()
    {
        animator = Avatar!.FindInChildren<Animator>(alsoInactive: true) ?? animator;
        foreach (var driver in Avatar.FindAllInChildren<AvatarHandDriver>()) driver.KeepUntrackedPoses();
        HideHead();
    }

    /// <summary>The wearer sees their own arms and legs. What reaches the face would cover the eyes.</summary>
    private void HideHead()
    {
        foreach (var skin in Avatar?.FindAllInChildren<SkinnedMeshRenderer>(alsoInactive: true) ?? [])
        {
            var isBelowFace = skin.HangsOnStandardBones() && !skin.ReachesFace();
            skin.SceneObject.Layer = isBelowFace ? Layers.Default : Config.localPlayerLayer;
        }
    }

    private List<T> BelowTargetBone<T>() where T : class => targetBone?.SceneObject.FindAllInChildren<T>(alsoInactive: true) ?? [];
}
