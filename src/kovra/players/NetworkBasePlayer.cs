using System.Numerics;
using Kovra.API;
using Kovra.API.Models;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// One person in a room, whatever the device. The server holds the truth, the person's own client asks for changes by
/// commands, and every other client shows what it is told.
/// </summary>
[OpenToScripts]
public abstract partial class NetworkBasePlayer : NetworkComponent, INetworkPlayer, IPoolable
{
    private SceneEvent<User?>? _userChanges;
    private NetworkTransform? _movement;

    // The order is that on the wire, so all of them stand in this one file.
    [Synced(Hook = nameof(OnUsernameChanged))] public partial string playerUsername { get; private set; } = "";
    [Synced(Hook = nameof(OnAvatarIndexChanged))] public partial int syncedAvatarIndex { get; private set; } = -1;
    [Synced(Hook = nameof(OnVoiceZoneIdChanged))] private partial int voiceZoneId { get; set; }
    [Synced] private partial bool voiceZoneLocked { get; set; }
    [Synced(Hook = nameof(OnRealmIdChanged))] private partial int realmId { get; set; }
    [Synced] private partial bool syncIsRoomAdmin { get; set; }
    [Synced] private partial bool realmLocked { get; set; }
    [Synced(Hook = nameof(OnGrabPoseChanged))] private partial bool syncIsGrabbing { get; set; }
    [Synced(IsStream = true)] private partial float syncLocomotionSpeed { get; set; }
    [Synced] private partial int syncRideWheelId { get; set; }
    [Synced] private partial int syncRideWagonIndex { get; set; } = -1;
    [Synced] private partial Vector3 syncRideLocalOffset { get; set; }

    [NotInScenes] public virtual NetworkSit? networkSit { get => field.OrNone(); set; }
    [NotInScenes] public virtual NetworkVoiceChat? networkVoiceChat { get => field.OrNone(); set; }

    /// <summary>Decided by the server from the roles of the account.</summary>
    public bool IsRoomAdmin => syncIsRoomAdmin;

    /// <summary>Somebody so far away that they move in some frames only, and this is none of them.</summary>
    internal bool AwaitsTurn => (_movement ??= Find<NetworkTransform>()) is { AwaitsTurn: true };

    /// <summary>This is the person at this client, and the server can be told things.</summary>
    protected bool CanReport => IsLocalPlayer && NetworkClient.Active;

    /// <summary>The keys belong to a text that is being edited.</summary>
    protected static bool IsTyping => Input.State.TextEntry != null;

    /// <summary>What the client says does not count: people are called as their accounts are.</summary>
    [Command] public partial void CmdSetUsername(string username);
    [Command] public partial void CmdSetAvatarIndex(int index);

    /// <summary>What the client claims does not count: the server only applies its own decision again.</summary>
    [Command] public partial void CmdSetRoomAdmin(bool isAdmin);

    public void RefreshLocalRoomAdmin()
    {
        if (!CanReport) return;
        var isAdmin = RoomPermissionHelper.LocalUserHasAdminRole();
        CmdSetRoomAdmin(isAdmin);
        Log.Info($"[NetworkBasePlayer] Room admin set to {isAdmin}");
    }

    /// <summary>What the room allows on this kind of device.</summary>
    public abstract void ApplyRoomGameplaySettings(RoomPlatformGameplaySettings settings);

    public void CacheNetworkVoiceChat() => networkVoiceChat = ResolveNetworkVoiceChat();

    public NetworkVoiceChat? ResolveNetworkVoiceChat() =>
        networkVoiceChat ?? SceneObject.FindInChildren<NetworkVoiceChat>(alsoInactive: true);

    [ClosedToScripts]
    public virtual void OnReturnedToPool()
    {
        networkSit = null;
        ClearMovingPlatform();
    }

    protected override void OnStartServer()
    {
        CacheNetworkVoiceChat();
        SceneObject.FindOrAdd<FallRescue>();
        DecideRoomAdmin();
        playerUsername = Search.First<TokenAuthenticator>()?.NameOf(Owner) ?? "";
        if (RealmRoomSettings.IsActive) ServerSetRealm(RealmZoneManager.ResolveRealmForPlayer(NetworkObject), false);
    }

    protected override void OnStartClient()
    {
        CacheNetworkVoiceChat();
        SceneObject.FindOrAdd<CharacterPlatformMotor>();
        if (IsLocalPlayer) return;
        EnsureRemoteAvatarVisible();
        RealmVisibility.ApplyHostRealmVisibility(this);
    }

    protected override void OnStartLocalPlayer()
    {
        ApplyLocalVisibleOnSelfLayers();
        if (RealmRoomSettings.IsActive) SceneObject.FindOrAdd<RealmPlayerReporter>();
        SceneObject.FindOrAdd<CharacterPlatformMotor>();
        _userChanges = KovraApiManager.Instance.OnUserChanged;
        _userChanges.AddListener(OnApiUserChanged);
        ApplyRightsOfUser();
        ReturnToPlace.BringBack(this);
        RealmPlayerReporter.ForceReport(this);
    }

    protected override void OnStopLocalPlayer()
    {
        _userChanges?.RemoveListener(OnApiUserChanged);
        ReturnToPlace.Remember(this);
    }

    protected override void OnDestroyed() => _userChanges?.RemoveListener(OnApiUserChanged);

    protected override void OnStarted()
    {
        SceneObject.FindOrAdd<Player360ViewMode>();
        Log.Info($"[NetworkBasePlayer] Initial syncedAvatarIndex value = {syncedAvatarIndex}");
        CacheNetworkVoiceChat();
        if (!IsLocalPlayer) return;

        SceneObject.FindOrAdd<CharacterMoverCarry>();
        var user = ClientSessionManager.CurrentUser;
        CmdSetUsername(user?.FullName ?? "Debug User");
        RefreshLocalRoomAdmin();
        var ofAccount = user?.customer?.selected_avatar ?? 0;
        AnnounceAvatar(ClientSessionManager.HasSelectedAvatar ? ClientSessionManager.SelectedAvatarId : ofAccount);
    }

    /// <summary>Where the avatar is loaded. On the owner it runs twice for the first id: ahead of the echo, and with it.</summary>
    protected virtual void OnAvatarIndexChanged(int oldIndex, int newIndex) =>
        Log.Info($"[NetworkBasePlayer] Avatar index changed: {oldIndex} -> {newIndex}");

    private void AnnounceAvatar(int id)
    {
        Log.Info($"[NetworkBasePlayer] Local player avatar id: {id}");
        if (id <= 0)
        {
            Log.Warning("[NetworkBasePlayer] No server avatar selected yet!");
            return;
        }
        CmdSetAvatarIndex(id);
        OnAvatarIndexChanged(-1, id);
    }

    private void OnApiUserChanged(User? user) => ApplyRightsOfUser();

    private void ApplyRightsOfUser()
    {
        RefreshLocalRoomAdmin();
        KovraRoomSettings.ApplyToLocalPlayer(this);
    }

    private void OnUsernameChanged(string oldUsername, string newUsername)
    {
        if (SceneObject.FindInChildren<CameraFollow>(alsoInactive: true)?.NameText is { } label) label.Text = newUsername;
        Log.Info($"[OnUsernameChanged] Updated name display to: {newUsername}");
    }

    private void RunCmdSetUsername(string username) => Log.Info($"[Server] Set username for player: {playerUsername}");

    private void RunCmdSetAvatarIndex(int index)
    {
        syncedAvatarIndex = index;
        Log.Info($"[Server] Set avatar index for player: {index}");
    }

    private void RunCmdSetRoomAdmin(bool isAdmin) => DecideRoomAdmin();

    private void DecideRoomAdmin() => syncIsRoomAdmin = Search.First<TokenAuthenticator>()?.IsRoomAdmin(Owner) == true;
}
