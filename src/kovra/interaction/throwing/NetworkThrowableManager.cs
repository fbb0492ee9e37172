/*
 * Keeps a list of throwables for each removal mode, and when the server starts it writes each
 * list's mode onto the things in it. Later changes go from a Mark method through a command to the
 * server, which checks the sender, moves the thing between the lists, sets its mode and tells the
 * clients. That client call sets the mode alone and leaves the client's lists as they were. The
 * destroy effect goes another way: a throwable on the server finds the manager through Instance,
 * and the clients then play the effect.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;
using RemovalMode = NetworkThrowableObject.RemovalMode;

/// <summary>
/// Says for a whole room what becomes of thrown things, and lets admins change that. It also carries the destroy effect, since it
/// outlives the thing. A room can do without it.
/// </summary>
[OpenToScripts, OpenToPacks]
public sealed partial class NetworkThrowableManager : NetworkComponent
{
    public List<NetworkThrowableObject?> destroyList = [];
    public List<NetworkThrowableObject?> keepList = [];
    public List<NetworkThrowableObject?> deactivateList = [];
    public List<NetworkThrowableObject?> returnList = [];
    public Template? destroyEffectTemplate;

    public static NetworkThrowableManager? Instance => SceneSingleton.Get<NetworkThrowableManager>();

    /// <summary>A thing that stands in two lists gets the mode of the later one.</summary>
    private (RemovalMode Mode, List<NetworkThrowableObject?> Things)[] Lists =>
    [
        (RemovalMode.Destroy, destroyList),
        (RemovalMode.Nothing, keepList),
        (RemovalMode.Deactivate, deactivateList),
        (RemovalMode.ReturnToStart, returnList),
    ];

    /// <summary>
    /// The mode travels as its enum number, so Deactivate goes out as 2. The sender need not own
    /// the manager, so RunCmdSetObjectMode checks for an admin itself.
    /// </summary>
    [Command(FromAnyone = true)] public partial void CmdSetObjectMode(NetworkObject? target, int modeInt);
    [Command(FromAnyone = true)] public partial void CmdReactivateAll();
    [ClientCall] public partial void RpcModeChanged(NetworkObject? target, int modeInt);
    [ClientCall] public partial void RpcPlayDestroyEffect(Vector3 position, Quaternion rotation);

    public void MarkAsDestroy(NetworkThrowableObject obj) => CmdSetObjectMode(obj.NetworkObject, (int)RemovalMode.Destroy);
    public void MarkAsKeep(NetworkThrowableObject obj) => CmdSetObjectMode(obj.NetworkObject, (int)RemovalMode.Nothing);
    public void MarkAsDeactivate(NetworkThrowableObject obj) => CmdSetObjectMode(obj.NetworkObject, (int)RemovalMode.Deactivate);
    public void MarkAsReturn(NetworkThrowableObject obj) => CmdSetObjectMode(obj.NetworkObject, (int)RemovalMode.ReturnToStart);

    public void ServerPlayDestroyEffect(Vector3 position, Quaternion rotation)
    {
        if (!NetworkServer.RunsFor(typeof(NetworkThrowableManager))) return;
        ObjectDestroyVfx.Register(destroyEffectTemplate);
        RpcPlayDestroyEffect(position, rotation);
    }

    protected override void OnCreated()
    {
        SceneSingleton.Replace(this);
        ObjectDestroyVfx.Register(destroyEffectTemplate);
    }

    protected override void OnStartServer()
    {
        ObjectDestroyVfx.Register(destroyEffectTemplate);
        // A listed thing loses the mode set on itself, and one in no list keeps its own. Empty
        // slots are skipped.
        foreach (var (mode, things) in Lists)
            foreach (var thing in things) thing.OrNone()?.SetRemovalMode(mode);
        Log.Info($"[Manager] Configured: {destroyList.Count} destroy, {keepList.Count} keep, "
            + $"{deactivateList.Count} deactivate, {returnList.Count} return");
    }

    protected override void OnStartClient() => ObjectDestroyVfx.Register(destroyEffectTemplate);

    private void RunCmdSetObjectMode(NetworkObject? target, int modeInt)
    {
        if (!RoomPermissionHelper.ConnectionIsRoomAdmin(Sender) || target?.Find<NetworkThrowableObject>() is not { } thing) return;
        foreach (var (mode, things) in Lists)
        {
            // Removal comes before the add, so a thing ends up in no more than one list, and
            // setting the same mode again makes no second entry.
            things.RemoveAll(listed => listed == thing);
            if (mode == (RemovalMode)modeInt) things.Add(thing);
        }
        // ServerPostThrow reads the mode only after its waits, so a change made while the thing
        // still flies decides that throw too.
        thing.SetRemovalMode((RemovalMode)modeInt);
        RpcModeChanged(target, modeInt);
        Log.Info($"[Manager] {thing.Name} → {thing.CurrentMode}");
    }

    private void RunCmdReactivateAll()
    {
        if (!RoomPermissionHelper.ConnectionIsRoomAdmin(Sender)) return;
        // Goes by the lists and not by what happened to the things, so one that was never thrown
        // is put at its start as well.
        foreach (var thing in deactivateList.Concat(returnList)) thing.OrNone()?.ServerReactivate();
        Log.Info("[Manager] All deactivated/returned objects reactivated");
    }

    private void RunRpcModeChanged(NetworkObject? target, int modeInt) =>
        target?.Find<NetworkThrowableObject>()?.SetRemovalMode((RemovalMode)modeInt);

    private void RunRpcPlayDestroyEffect(Vector3 position, Quaternion rotation)
    {
        // The call carries only the pose, so the template comes from this client's own copy of the
        // manager.
        ObjectDestroyVfx.Register(destroyEffectTemplate);
        ObjectDestroyVfx.Play(position, rotation);
    }
}
