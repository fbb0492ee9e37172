using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Network;
using Kovra.Scripting;

/// <summary>Carries the calls of room scripts between the server and its clients. Any guest may name any global function.</summary>
public sealed partial class LuaNetworkBridge : NetworkComponent
{
    /// <summary>About a hundred calls a second. More from one guest would use up the time that the server's scripts have.</summary>
    internal const int GuestCostAtOnce = 80_000, GuestCostPerSecond = 20_000;

    private readonly GuestAllowance _guests = new(GuestCostAtOnce, GuestCostPerSecond);
    private LuaEngine? _engine;

    private LuaEngine? Engine => _engine = _engine.OrNone() ?? Search.First<LuaEngine>();

    [Command(FromAnyone = true)] public partial void CmdSend(string? funcName, string?[]? args);
    private void RunCmdSend(string? funcName, string?[]? args)
    {
        // No script sends more, so whoever does is not told.
        if (args?.Length > TaggedArguments.Most || !_guests.TryTake(Sender, TaggedArguments.CostOf(funcName, args))) return;
        Deliver(funcName, args, "[Bridge] CmdSend: engine is NULL!");
    }

    [ClientCall] public partial void RpcSend(string? funcName, string?[]? args);
    private void RunRpcSend(string? funcName, string?[]? args) => Deliver(funcName, args, "[Bridge] RpcSend: engine is NULL!");

    [ClientCall(ExceptOwner = true)] public partial void RpcSendExceptThis(string? funcName, string?[]? args);
    private void RunRpcSendExceptThis(string? funcName, string?[]? args) =>
        Deliver(funcName, args, "[Bridge] RpcSendExceptThis: engine is NULL!");

    private void Deliver(string? funcName, string?[]? args, string withoutEngine)
    {
        if (Engine is { } engine) engine.CallFunction(PeerText.OneLine(funcName), LuaEngine.DecodeArgs(args));
        else Log.Warning(withoutEngine);
    }
}
