/*
 * Provides the two networked objects that the tests spawn, a player and a lamp, with templates to
 * make them from. Calling a partial Cmd, Rpc or Target method sends a message, and the matching
 * Run method does the work where it arrives. Hooks, calls and start or stop callbacks write a line
 * into Told on the copy they run on, so a test can compare what happened on one peer, and in which
 * order.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests.Netcode;

public static class Templates
{
    public static Template Guest { get; } = Of<Guest>();
    public static Template Lamp { get; } = Of<Lamp>();

    private static Template Of<T>() where T : NetworkComponent
    {
        // The type's name becomes the name of the object, and tests read it back, as in "user
        // nobody>Guest".
        var plan = new ObjectPlan(typeof(T).Name);
        plan.Add<NetworkObject>();
        plan.Add<NetworkTransform>();
        plan.Add<T>();
        return new Template(plan);
    }
}

/// <summary>The player of the tests: commands for its owner, calls to one and to all.</summary>
public partial class Guest : NetworkComponent
{
    public List<string> Told { get; } = [];

    [Synced(Hook = nameof(OnNameChanged))] public partial string guestName { get; private set; } = "";
    [Synced] public partial float speed { get; set; }

    [Command] public partial void CmdSetName(string name);
    private void RunCmdSetName(string name) => guestName = name;

    [Command(Channel = Channel.Unreliable)] public partial void CmdSetSpeed(float value);
    private void RunCmdSetSpeed(float value) => speed = value;

    /// <summary>As a changed client can, as often as it likes in a frame.</summary>
    public void JumpTo(Vector3 place)
    {
        // Writes the pose message by hand instead of moving the Transform, so several jumps can
        // leave within one frame. It needs the clock of this object's own world, since the message
        // is stamped with that client's time.
        var client = ClientSession.Of(SceneObject.World);
        using var writer = MessageWriter.Rent();
        var pose = new Pose(place, Quaternion.Identity, Vector3.One);
        new ExactPose(Find<NetworkTransform>()!.PoseId, client.Clock.Now, IsJump: true, pose).Write(writer, client.Clock);
        client.Send(writer.Written, Channel.Reliable);
    }

    [ClientCall] public partial void RpcWave(int times);
    private void RunRpcWave(int times) => Told.Add($"wave {times}");

    [ClientCall(ExceptOwner = true)] public partial void RpcHear(byte[] voice);
    private void RunRpcHear(byte[] voice) => Told.Add($"voice {voice.Length}");

    /// <summary>The numbers of the voice frames that came.</summary>
    public List<int> Heard { get; } = [];

    /// <summary>
    /// Skippable lets frames be dropped on a crowded link, unlike those of RpcWave. The frame
    /// number shows a test which ones came and how late.
    /// </summary>
    [ClientCall(ExceptOwner = true, Skippable = true)] public partial void RpcSpeak(int frame, byte[] voice);
    private void RunRpcSpeak(int frame, byte[] voice) => Heard.Add(frame);

    /// <summary>
    /// Speech takes two steps: the owner's command reaches the server, which passes it on to
    /// everybody but the owner.
    /// </summary>
    [Command] public partial void CmdSpeak(int frame, byte[] voice);
    private void RunCmdSpeak(int frame, byte[] voice) => RpcSpeak(frame, voice);

    [Command] public partial void CmdShow(byte[] drawing);
    /// <summary>
    /// Goes out through RpcHear, so a drawing appears in Told as "voice" and its length.
    /// </summary>
    private void RunCmdShow(byte[] drawing) => RpcHear(drawing);

    [TargetCall] public partial void TargetTeleport(float x, float y, float z);
    private void RunTargetTeleport(float x, float y, float z) => Told.Add($"teleport {x} {y} {z}");

    private void OnNameChanged(string before, string now) => Told.Add($"name {before}>{now}");

    protected override void OnStartServer() => Told.Add("server");
    /// <summary>
    /// Includes the name to show whether the synchronised value was already there when the client
    /// started.
    /// </summary>
    protected override void OnStartClient() => Told.Add($"client {guestName}");
    protected override void OnStartLocalPlayer() => Told.Add("local");
    protected override void OnStopLocalPlayer() => Told.Add("not local");
    protected override void OnStopClient() => Told.Add("client ends");
}

/// <summary>A shared thing that anybody may use.</summary>
public partial class Lamp : NetworkComponent
{
    public List<string> Told { get; } = [];

    /// <summary>
    /// Declared before user, and its hook runs first. That order shows in Told and is compared by
    /// tests, so these two must not be swapped.
    /// </summary>
    [Synced(Hook = nameof(OnLitChanged))] public partial bool lit { get; private set; }
    [Synced(Hook = nameof(OnUserChanged))] public partial NetworkObject? user { get; private set; }
    [Synced] public partial Vector3[] cable { get; set; } = [];
    [Synced] public partial SyncedDictionary<string, bool> switches { get; }
    [Synced(IsStream = true)] public partial float glow { get; set; }
    /// <summary>
    /// Not synchronised: setting it changes the copy of one peer, so it must be set on the peer
    /// whose StreamsFar matters.
    /// </summary>
    public bool IsBeacon { get; set; }
    protected override bool StreamsFar => IsBeacon;

    [Command(FromAnyone = true)] public partial void CmdSwitch(bool on);
    /// <summary>
    /// Switching on makes the sender's player the user; switching off clears the user, whoever it
    /// was.
    /// </summary>
    private void RunCmdSwitch(bool on) => Use(on ? Sender!.Player : null);

    public void Use(NetworkObject? by)
    {
        // Both values are set together, so lit is true exactly when there is a user.
        lit = by != null;
        user = by;
    }

    [Command] public partial void CmdRelease();
    private void RunCmdRelease() => NetworkObject!.TakeBack();

    [TargetCall] public partial void TargetThank(NetworkConnection whom, string words);
    private void RunTargetThank(NetworkConnection whom, string words) => Told.Add($"thanks {words}");

    // The user is declared later, and here all the same.
    private void OnLitChanged(bool before, bool now) => Told.Add($"lit {now} by {user?.Name ?? "nobody"}");
    private void OnUserChanged(NetworkObject? before, NetworkObject? now) =>
        Told.Add($"user {before?.Name ?? "nobody"}>{now?.Name ?? "nobody"}");

    protected override void OnStartAuthority() => Told.Add("mine");
    protected override void OnStopAuthority() => Told.Add("not mine");
}
