/*
 * Carries an admin's wish from client to server and the outcome back. A Request method checks the
 * connection and sends a Cmd; its RunCmd counterpart runs on the server, checks the sender, acts,
 * and answers through Rpc or Target calls, whose RunRpc and RunTarget counterparts update the
 * tablet panel and show notices. The things concerned are found anew each time by their layer. The
 * lock also lives in synced values, so that those who join later can apply it. Resetting relies on
 * the start poses that the spawn registry captured earlier.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.UI;

/// <summary>
/// What a room's admins may do to it: lock or delete all loose things, gather the people, and reset it. Anybody can send the
/// commands, so each asks who did. It belongs to no realm, or an admin in another one could not reach it.
/// </summary>
public sealed partial class NetworkAdminManager : NetworkComponent
{
    internal const string ThingsAreLocked = "The things in this room are locked.";

    private const float SecondsUntilResetIsComplete = 0.2f;

    /// <summary>
    /// Parts of type names, compared without regard to case: NetworkGrabbableObject matches by
    /// "grab". A grabbing component whose type name has none of these words stays enabled when its
    /// thing is locked.
    /// </summary>
    private static readonly string[] GrabbingNames = ["grab", "draggable", "pickable"];

    public string grabbableLayerName = ProjectLayers.Grabbable;

    /// <summary>Not in rooms that were downloaded.</summary>
    public bool reloadSceneWithServerOnReset;

    /// <summary>
    /// Filled a frame after the server starts and again after a reset; ServerResetScene takes from
    /// it the poses to go back to.
    /// </summary>
    private readonly SpawnRegistry _spawnRegistry = new();
    /// <summary>
    /// Kept after it has ended; HasEnded, not null, tells whether another gathering may begin.
    /// </summary>
    private Routine? _gatherRoutine;

    public readonly record struct ObjectResetData(uint netId, Vector3 position, Quaternion rotation);

    public static NetworkAdminManager? Instance => SceneSingleton.Get<NetworkAdminManager>();

    [Synced(Hook = nameof(OnLockStateChanged))] private partial bool objectsAreLocked { get; set; }

    /// <summary>The newest thing at the last lock. What has come since is free, and has to be so for latecomers, too.</summary>
    [Synced] private partial uint lastLockedId { get; set; }

    /// <summary>So many people fit into the room. Only its server has been told.</summary>
    [Synced] public partial int MostPeople { get; private set; }

    public bool ObjectsAreLocked => objectsAreLocked;

    /// <summary>
    /// Looked up by name at each use, so a changed grabbableLayerName counts at once. A value below
    /// zero means that there is no such layer.
    /// </summary>
    private int GrabbableLayer => Layers.Find(grabbableLayerName);
    /// <summary>
    /// Judges whoever sent the current command, so it belongs in the RunCmd methods.
    /// </summary>
    private bool IsSenderAdmin => RoomPermissionHelper.ConnectionIsRoomAdmin(Sender);
    private static TabletSettingsApp? Panel => TabletSettingsApp.Instance;

    [Command(FromAnyone = true)] public partial void CmdToggleLock();
    [Command(FromAnyone = true)] public partial void CmdDeleteAllGrabbables();
    [Command(FromAnyone = true)] public partial void CmdGatherPlayersToAdmin();
    [Command(FromAnyone = true)] public partial void CmdResetScene();
    [ClientCall] public partial void RpcApplyLockState(bool locked);
    [ClientCall] public partial void RpcNotifyDeleteResult(int count);
    [ClientCall] public partial void RpcResetObject(uint netId, Vector3 position, Quaternion rotation);
    [ClientCall] public partial void RpcResetLuaState();
    [ClientCall] public partial void RpcResetRoomInteractables();
    [ClientCall] public partial void RpcNotifyResetComplete(int objectCount);

    [TargetCall]
    public partial void TargetNotifyGatherResult(NetworkConnection admin, int teleported, int total, bool finished, string message);

    /// <param name="host">The name of whoever called.</param>
    [TargetCall] public partial void TargetNotifyGathered(NetworkConnection guest, string host);

    // ---- what an admin's client asks ----

    public void RequestToggleLock()
    {
        if (RequireConnection()) CmdToggleLock();
    }

    public void RequestDeleteAll()
    {
        if (RequireConnection()) CmdDeleteAllGrabbables();
    }

    public void RequestGatherPlayersToAdmin()
    {
        if (!RequireConnection()) return;
        // Spares a useless call; the server checks the same setting again, since a command can
        // arrive without passing through here.
        if (KovraRoomSettings.AdminGatherTeleportEnabled) CmdGatherPlayersToAdmin();
        else Log.Warning("[NetworkAdminManager] Admin gather teleport is disabled for this room.");
    }

    public void RequestResetScene()
    {
        if (RequireConnection()) CmdResetScene();
    }

    protected override void OnCreated()
    {
        if (!SceneSingleton.Register(this)) Log.Info("[NetworkAdminManager] Duplicate instance found, destroying this one.");
    }

    protected override void OnStartServer()
    {
        MostPeople = NetworkManager.singleton?.MaxConnections ?? 0;
        StartRoutine(CaptureNextFrame());
    }

    protected override void OnStartClient()
    {
        Log.Info($"[NetworkAdminManager] OnStartClient — lock state: {objectsAreLocked}");
        // Who comes back may have missed the unlocking, and the things of the scene are still those that were locked here.
        ApplyLockStateToAllObjects(objectsAreLocked);
    }

    private static bool RequireConnection()
    {
        if (!NetworkClient.Connected) Log.Error("[NetworkAdminManager] Not connected!");
        return NetworkClient.Connected;
    }

    /// <summary>
    /// The result is a new list, so callers may destroy or release its things while they go through
    /// it.
    /// </summary>
    private static List<NetworkObject> ThingsOn(int layer, bool alsoInactive = false) =>
        Search.All<NetworkObject>(alsoInactive).FindAll(thing => thing.SceneObject.Layer == layer);

    // ---- lock ----

    /// <summary>Also to those that wait, switched off, in a realm that this client does not see yet.</summary>
    public void ApplyLockStateToAllObjects(bool locked)
    {
        foreach (var thing in ThingsOn(GrabbableLayer, alsoInactive: !IsServer))
        {
            // With lastLockedId at 40, thing 38 is locked and thing 41 stays free. When unlocking,
            // a thing whose SharedBody is already unlocked is passed over; otherwise one that came
            // after the lock, and may be in use, would be made kinematic and marked as placed.
            // Things without a SharedBody are unlocked regardless.
            var isMeant = locked ? thing.NetworkId <= lastLockedId : thing.Find<SharedBody>() is not { IsLocked: false };
            if (isMeant) SetObjectLocked(thing.SceneObject, locked);
        }
    }

    /// <summary>Once unlocked, a thing stands still until somebody takes it.</summary>
    public static void SetObjectLocked(SceneObject thing, bool locked)
    {
        thing.Find<Collider>()?.Enabled = !locked;
        foreach (var component in thing.Components.Where(IsForGrabbing).ToList()) component.Enabled = !locked;
        if (thing.Find<RigidBody>() is { } body)
        {
            if (locked) body.Velocity = body.AngularVelocity = default;
            // Set for unlocking too, which is why an unlocked thing hangs where it is instead of
            // falling.
            body.IsKinematic = true;
        }
        if (thing.Find<SharedBody>() is not { } shared) return;
        shared.IsPlaced = true;
        shared.IsLocked = locked;
    }

    private static bool IsForGrabbing(Component component) =>
        GrabbingNames.Any(word => component.GetType().Name.Contains(word, StringComparison.OrdinalIgnoreCase));

    private void RunCmdToggleLock()
    {
        if (!IsSenderAdmin) return;
        var things = ThingsOn(GrabbableLayer);
        // Has to be set before the lock is applied below, which compares ids with it. Ids 12, 40
        // and 31 give 40; DefaultIfEmpty gives 0 in a room without things, where Max alone would
        // throw.
        lastLockedId = things.Select(thing => thing.NetworkId).DefaultIfEmpty().Max();
        objectsAreLocked = !objectsAreLocked;
        // Its holder could neither move a locked thing nor let go of it.
        if (objectsAreLocked) things.FindAll(thing => thing.Owner != null).ForEach(Release);
        // The server applies the lock to its own things here; clients do so from the synced
        // value's hook and from the call that follows.
        ApplyLockStateToAllObjects(objectsAreLocked);
        RpcApplyLockState(objectsAreLocked);
    }

    /// <summary>
    /// The panel and the notice are served only here and not in RunRpcApplyLockState, so that one
    /// change is not announced twice.
    /// </summary>
    private void OnLockStateChanged(bool before, bool now)
    {
        ApplyLockStateToAllObjects(now);
        Panel?.OnServerLockChanged(now);
        RoomNotice.Show(now ? ThingsAreLocked : "The things in this room can be taken again.");
    }

    /// <summary>
    /// May repeat what the hook has done. That does no harm: locking sets the same values again,
    /// and shared bodies that are already unlocked are skipped.
    /// </summary>
    private void RunRpcApplyLockState(bool locked) => ApplyLockStateToAllObjects(locked);

    // ---- delete ----

    /// <summary>All that deleting would take along, as far as this client sees.</summary>
    public int CountGrabbables() => ThingsOn(GrabbableLayer).Count;

    private void RunCmdDeleteAllGrabbables()
    {
        if (!IsSenderAdmin || GrabbableLayer < 0) return;
        // Gathered before anything is destroyed, so the count reported below is the number of
        // things there were.
        var things = ThingsOn(GrabbableLayer);
        things.ForEach(NetworkServer.Destroy);
        Log.Info($"[NetworkAdminManager] Destroyed {things.Count} grabbable objects.");
        RpcNotifyDeleteResult(things.Count);
    }

    private void RunRpcNotifyDeleteResult(int count)
    {
        Panel?.OnServerDeleteComplete(count);
        // A count of zero still reaches the panel, but the people in the room are not told of a
        // deletion that removed nothing.
        if (count > 0) RoomNotice.Show("All things in this room have been deleted.");
    }

    // ---- gather ----

    private void RunCmdGatherPlayersToAdmin()
    {
        // Without a player there is no place to gather at, and Gathering reads the admin's
        // position as soon as it is constructed.
        if (Sender is not { Player: not null } admin) return;
        if (!KovraRoomSettings.AdminGatherTeleportEnabled) Refuse("Gather teleport is disabled in this room.");
        else if (!IsSenderAdmin) Refuse("Permission denied.");
        else if (_gatherRoutine is { HasEnded: false }) Refuse("Gather teleport already in progress.");
        else if (new Gathering(this, admin, KovraRoomSettings.Instance!) is { Total: > 0 } gathering)
            _gatherRoutine = StartRoutine(gathering.Run());
        else Refuse("All players are already nearby.");

        // Uses the same call as the progress reports, as a gathering of 0 out of 0 that has
        // finished. Only the admin who asked receives it.
        void Refuse(string reason) => TargetNotifyGatherResult(admin, 0, 0, finished: true, reason);
    }

    private void RunTargetNotifyGatherResult(NetworkConnection admin, int teleported, int total, bool finished, string message) =>
        Panel?.OnServerGatherTeleportUpdate(teleported, total, finished, message);

    private void RunTargetNotifyGathered(NetworkConnection guest, string host) => RoomNotice.Show("You have been brought to {0}.", host);

    // ---- reset ----

    public void CaptureSpawnTransforms(bool replaceAll)
    {
        if (RequireLayer()) _spawnRegistry.Capture(ThingsOn(GrabbableLayer), replaceAll);
    }

    public static void ReleaseAllGrabbableAuthority(int layer)
    {
        if (NetworkServer.RunsFor(typeof(NetworkAdminManager))) ThingsOn(layer).ForEach(Release);
    }

    public static void ApplyServerResetPose(NetworkObject identity, Vector3 position, Quaternion rotation)
    {
        if (NetworkServer.RunsFor(typeof(NetworkAdminManager))) ApplyResetPose(identity, position, rotation);
    }

    public static void ResetPresentationOnServer()
    {
        if (NetworkServer.RunsFor(typeof(NetworkAdminManager))) RoomTvCastHelper.ResetAllPresentationOnServer();
    }

    /// <summary>
    /// Things with a grabbing component of their own are let go through it, owned or not, as a
    /// reset passes in all things and not just held ones. Only a thing with neither component has
    /// its ownership taken back directly.
    /// </summary>
    private static void Release(NetworkObject thing)
    {
        if (thing.Find<NetworkGrabbableObject>() is { } grabbable) grabbable.ServerForceRelease();
        else if (thing.Find<Android_GrabbableObject>() is { } ofPhones) ofPhones.ServerForceRelease();
        else if (thing.Owner != null) thing.TakeBack();
    }

    private static void ApplyResetPose(NetworkObject thing, Vector3 position, Quaternion rotation)
    {
        // A SharedBody does its whole reset itself; the steps below are for things without one.
        if (thing.Find<SharedBody>() is { } shared)
        {
            shared.ResetTo(position, rotation);
            return;
        }
        thing.Transform.SetPose(position, rotation);
        thing.Find<NetworkTransform>()?.Jump();
        if (thing.Find<RigidBody>() is not { } body) return;
        // Unlike unlocking, a reset hands the body back to physics. Its speed is cleared as well,
        // or it would leave its start place with the motion it had before.
        body.IsKinematic = false;
        body.UsesGravity = true;
        body.Velocity = body.AngularVelocity = default;
    }

    private bool RequireLayer()
    {
        if (GrabbableLayer < 0) Log.Error($"[NetworkAdminManager] Layer '{grabbableLayerName}' not found.");
        return GrabbableLayer >= 0;
    }

    private IEnumerator<Wait> CaptureNextFrame()
    {
        yield return Wait.Frame;
        CaptureSpawnTransforms(replaceAll: true);
    }

    private void RunCmdResetScene()
    {
        // The only check of the sender on this way. ServerResetScene has none, so other callers
        // must decide for themselves who may reset.
        if (IsSenderAdmin) ServerResetScene();
    }

    /// <summary>The one reset of a room, whoever asks for it.</summary>
    internal void ServerResetScene()
    {
        if (!RequireLayer()) return;
        // Comes before any pose is set, so that things are out of their holders' hands when they
        // are moved.
        ReleaseAllGrabbableAuthority(GrabbableLayer);
        // First what else is networked, and the size of all; what can be grabbed has a better memory of its place.
        Search.First<RoomResetManager>()?.MoveObjectsBack();
        // Only things that exist now are passed in. The lookup in Spawned below throws for an
        // unknown id, so nothing may destroy them between these two lines.
        var poses = _spawnRegistry.StartPosesOf(ThingsOn(GrabbableLayer));
        foreach (var (netId, position, rotation) in poses) ApplyServerResetPose(NetworkServer.Spawned[netId], position, rotation);
        Log.Info($"[NetworkAdminManager] Reset {poses.Count} objects on server — syncing to clients.");
        XRSnapPlaceable.ResetAllForRoom();
        // Clients set the poses themselves, one call for each thing, by the same ApplyResetPose
        // that the server used.
        foreach (var (netId, position, rotation) in poses) RpcResetObject(netId, position, rotation);

        // A room without a LuaEngine skips this. The scripts on the server run first; the clients'
        // scripts are then told to reset by the call that follows.
        Search.First<LuaEngine>()?.CallFunction("CmdServerRandomizeRoom");
        RpcResetLuaState();
        ResetPresentationOnServer();
        RpcResetRoomInteractables();
        StartRoutine(CompleteReset(poses.Count));
    }

    private IEnumerator<Wait> CompleteReset(int objectCount)
    {
        // A fixed wait, not an answer from the clients: nothing here knows whether they have
        // finished.
        yield return Wait.Seconds(SecondsUntilResetIsComplete);
        if (reloadSceneWithServerOnReset && !RoomResetManager.IsRoomDownloaded)
        {
            Log.Warning("[NetworkAdminManager] Reloading active scene via the server scene change.");
            NetworkManager.singleton?.ServerChangeScene(SceneObject.World.Scenes.Active.Name);
            // After a scene change neither the new capture nor the completion notice below is
            // carried out.
            yield break;
        }
        if (reloadSceneWithServerOnReset)
            Log.Warning("[NetworkAdminManager] reloadSceneWithServerOnReset is enabled but the room was loaded from downloaded content"
                + " — skipping the server scene reload.");
        // The things have just been put back, so this capture passes false, where the one at the
        // server's start replaces all.
        CaptureSpawnTransforms(replaceAll: false);
        RpcNotifyResetComplete(objectCount);
    }

    private void RunRpcResetObject(uint netId, Vector3 position, Quaternion rotation)
    {
        if (!NetworkClient.Spawned.TryGetValue(netId, out var thing))
        {
            // Only this thing is left out; the others come in calls of their own.
            Log.Warning($"[NetworkAdminManager] Client: netId {netId} not found in spawned objects.");
            return;
        }
        ApplyResetPose(thing, position, rotation);
        Log.Info($"[NetworkAdminManager] Client: reset '{thing.Name}' to {position}.");
    }

    private void RunRpcResetLuaState()
    {
        if (Search.First<LuaEngine>() is not { } scripts)
        {
            Log.Warning("[NetworkAdminManager] RpcResetLuaState: no LuaEngine found.");
            return;
        }
        scripts.CallFunction("CmdResetRoom");
        Log.Info("[NetworkAdminManager] Lua room state reset triggered.");
    }

    private void RunRpcResetRoomInteractables() => RoomInteractableReset.ResetAllInLoadedScenes();

    private void RunRpcNotifyResetComplete(int objectCount)
    {
        Log.Info($"[NetworkAdminManager] Room reset complete ({objectCount} object(s)).");
        // The count covers things with a start pose in the registry, not what RoomResetManager
        // moved back.
        Panel?.OnServerResetComplete(objectCount);
        RoomNotice.Show("This room has been reset.");
    }
}
