/*
 * Turns a script's calls into network messages and tells it which side it is on. Send encodes the
 * arguments, charges the call to a token bucket, then passes it to Dispatch if a bridge exists or
 * queues it if none does. Flush, a routine on an object of its own, looks for the bridge every
 * half second and gives up after ten seconds. Dispatch checks side and readiness at the moment of
 * sending, so a call that waited in the queue can still be skipped there.
 */
using System.Globalization;
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Network;
using Kovra.Scripting;
using Lua;

/// <summary>The global "Network": tells a script where it runs, and calls functions on the other side.</summary>
public sealed class LuaNetworkProxy(Interpreter script, LuaNetworkBridge? bridge = null) : HostObject(script)
{
    private const string Cmd = "cmd", Rpc = "rpc", RpcExcept = "rpcExcept";
    private const float FlushInterval = 0.5f, FlushLimit = 10;

    /// <summary>The server answers everybody.</summary>
    private const int ServerShare = 10;

    /// <summary>
    /// Calls that are already encoded and paid for; flushing them costs no allowance a second time.
    /// </summary>
    private readonly Queue<PendingCall> _pending = [];

    // Half of what the server takes at once, so that calls which the network bunches up still get through.
    private readonly TokenBucket _commands = new(LuaNetworkBridge.GuestCostAtOnce / 2, LuaNetworkBridge.GuestCostPerSecond);
    /// <summary>
    /// Rpc and rpcExcept share this one: 800,000 at once and 200,000 a second.
    /// </summary>
    private readonly TokenBucket _clientCalls =
        new(LuaNetworkBridge.GuestCostAtOnce * ServerShare, LuaNetworkBridge.GuestCostPerSecond * ServerShare);
    /// <summary>
    /// True from ScheduleFlush until Flush ends, so that many queued calls share one runner.
    /// </summary>
    private bool _flushScheduled;

    public bool isAvailable => GetBridge() != null;
    public bool isServer => GetBridge() is { IsServer: true };
    public bool isClient => GetBridge() is { IsClient: true };
    public bool isLocalPlayer => GetBridge() is { IsLocalPlayer: true };
    public bool isOwned => GetBridge() is { IsOwned: true };
    public bool serverActive => NetworkServer.Active;
    public bool clientActive => NetworkClient.Active;
    public bool isHost => serverActive && clientActive;
    public LuaSceneObjectProxy? localPlayer => clientActive ? LuaSceneObjectProxy.Of(Script, NetworkClient.LocalPlayer?.SceneObject) : null;

    public void SendCmd(string function, LuaValue[] args) => Send(Cmd, function, args);
    public void SendCommand(string function, LuaValue[] args) => Send(Cmd, function, args);
    public void SendRpc(string function, LuaValue[] args) => Send(Rpc, function, args);
    public void SendRpcExcept(string function, LuaValue[] args) => Send(RpcExcept, function, args);

    public override string ToString() => "Network";

    /// <summary>
    /// The constructor's parameter serves as the cache. A bridge that no longer exists is searched
    /// for again, so callers should ask here each time and not hold on to the result.
    /// </summary>
    private LuaNetworkBridge? GetBridge()
    {
        if (bridge.Exists()) return bridge;
        bridge = Search.First<LuaNetworkBridge>();
        if (bridge != null) Log.Info("[LuaNet] Bridge (re)acquired.");
        return bridge;
    }

    private void Send(string kind, string function, LuaValue[] args)
    {
        if (args.Length > TaggedArguments.Most)
            throw new ArgumentException($"a network call takes at most {TaggedArguments.Most} arguments");
        // Encoded before it is charged, because the cost counts the encoded text. SendCmd("hit",
        // 5) sends "f|5" and costs 200 + 3 + (3 + 1) = 207, the same sum that the bridge takes
        // from the guest's allowance.
        var call = new PendingCall(kind, function, [.. args.Select(TaggedArguments.Encode)]);
        var limit = kind == Cmd ? _commands : _clientCalls;
        if (!limit.TryTake(Time.UnscaledNow, TaggedArguments.CostOf(function, call.Args)))
        {
            Script.Log.Warning($"[LuaNet] {kind}/{function} was dropped: scripts send too much.");
        }
        else if (GetBridge() is { } found)
        {
            Dispatch(found, call);
        }
        else
        {
            Script.Log.Warning($"[LuaNet] {kind}/{function}: no bridge yet — queuing.");
            _pending.Enqueue(call);
            ScheduleFlush();
        }
    }

    /// <summary>
    /// Kinds are tested in order, so the last two branches can only be rpcExcept. An exception is
    /// logged and goes no further, which lets Flush carry on with the next call.
    /// </summary>
    private void Dispatch(LuaNetworkBridge through, PendingCall call)
    {
        var (kind, function, args) = call;
        try
        {
            if (kind == Cmd && NetworkClient.Connected && NetworkClient.Ready) through.CmdSend(function, args);
            else if (kind == Cmd) Script.Log.Warning($"[LuaNet] Skipping cmd/{function} — network client not ready yet.");
            else if (kind == Rpc && through.IsServer) through.RpcSend(function, args);
            else if (kind == Rpc) Script.Log.Warning($"[LuaNet] SendRpc '{function}': not server!");
            else if (through.IsServer) through.RpcSendExceptThis(function, args);
            else Script.Log.Warning($"[LuaNet] SendRpcExcept '{function}': not server!");
        }
        catch (Exception failure) { Script.Log.Error($"[LuaNet] Dispatch '{kind}/{function}' exception: {failure.Message}"); }
    }

    private void ScheduleFlush()
    {
        if (_flushScheduled) return;
        _flushScheduled = true;
        var runner = new SceneObject("[LuaNet] FlushRunner").Add<FlushRunner>();
        runner.StartRoutine(Flush(runner));
    }

    private IEnumerator<Wait> Flush(FlushRunner runner)
    {
        for (var elapsed = FlushInterval; _pending.Count > 0 && elapsed <= FlushLimit; elapsed += FlushInterval)
        {
            yield return Wait.RealSeconds(FlushInterval);
            // Once the script has stopped, its calls are discarded; the empty queue then ends the
            // loop without the timeout error below.
            if (!Script.IsRunning) _pending.Clear();
            if (_pending.Count == 0 || GetBridge() is not { } found) continue;
            Log.Info(string.Create(CultureInfo.InvariantCulture,
                $"[LuaNet] Bridge found after {elapsed:F1}s — flushing {_pending.Count} pending call(s)."));
            while (_pending.TryDequeue(out var call)) Dispatch(found, call);
        }
        if (_pending.Count > 0)
            Log.Error($"[LuaNet] Flush timed out — {_pending.Count} call(s) dropped. Is LuaNetworkBridge present in the scene?");
        // The queue is emptied before the flag is reset, so the next call without a bridge starts
        // a new runner with a full ten seconds.
        _pending.Clear();
        _flushScheduled = false;
        runner.SceneObject.Destroy();
    }

    private readonly record struct PendingCall(string Kind, string Function, string[] Args);

    /// <summary>A routine needs a component to run on.</summary>
    private sealed class FlushRunner : Behaviour;
}
