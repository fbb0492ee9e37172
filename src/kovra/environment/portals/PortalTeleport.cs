using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// Takes whoever steps into it to another place of the room; the wearer of a headset points at it instead. The client that
/// notices its own user first asks, and the server decides.
/// </summary>
[Requires(typeof(NetworkObject)), OpenToScripts, OpenToPacks]
public sealed partial class PortalTeleport : NetworkComponent
{
    /// <summary>Seconds between two journeys on request, whatever the cooldown.</summary>
    private const double LeastPause = 0.2;

    /// <summary>Without one, nothing happens.</summary>
    public Transform? destination;

    /// <summary>From there, along the axes of the room.</summary>
    public Vector3 worldOffset;

    /// <summary>Travellers look the way that the destination does.</summary>
    public bool matchDestinationYaw = true;

    /// <summary>Until the same person can use any portal again, so that nobody is thrown to and fro. 0 for at once.</summary>
    public float cooldownSeconds = 1.5f;

    /// <summary>Changes nothing, but rooms may set it: a client asks for its own user alone in any case.</summary>
    public bool onlyLocalPlayerTrigger;

    /// <summary>A headset selects it by ray or touch.</summary>
    public bool teleportOnXrSelect = true;

    /// <summary>A headset that can select it does not travel by walking through.</summary>
    public bool skipTriggerTeleportForHeadset = true;

    /// <summary>What a headset selects; left empty, the one on this object.</summary>
    public Interactable? xrInteractable;

    /// <summary>
    /// Metres around the portal in which the server believes a request: its own picture of people comes late, and on a slow machine
    /// somebody runs on for two long frames before the request is on its way.
    /// </summary>
    public float requestTolerance = 8;

    /// <summary>The same for a headset, whose ray reaches 10 m from an outstretched hand.</summary>
    public float selectReach = 11;

    private static readonly NetworkPlatformCheck _isHeadset = CustomRuntimePlatform.Headset;

    private Collider? _collider;
    private bool _xrBound;

    public bool PortalReadyOnServer => NetworkServer.Active;
    public bool PortalCanSendCommands => NetworkClient.Active && NetworkObject is { NetworkId: not 0 };

    private static Dictionary<uint, Journey> Journeys => World.Current.Service<State>().Journeys;

    [Command(FromAnyone = true)] public partial void CmdRequestTeleport();

    public static bool IsOnCooldown(uint netId) => Journeys.TryGetValue(netId, out var last) && Time.Now < last.CooldownUntil;

    public void SetCooldown(uint netId) => Journeys[netId] = new Journey(Time.Now, Time.Now + Math.Max(0, cooldownSeconds));

    /// <summary>On the server.</summary>
    public void ExecuteTeleport(NetworkBasePlayer? player, uint netId, bool ignoreCooldown)
    {
        if (!PortalReadyOnServer || !player.Exists() || !destination.Exists() || !ignoreCooldown && IsOnCooldown(netId)) return;
        var target = destination.Position + worldOffset;
        player.ServerTeleportTo(target.X, target.Y, target.Z, matchDestinationYaw, destination.Angles.Y);
        SetCooldown(netId);
    }

    protected override void OnCreated()
    {
        _collider = Find<Collider>();
        if (xrInteractable == null) _collider?.IsTrigger = true;
    }

    protected override void OnEnabled() => BindXrSelect();

    protected override void OnStarted() => BindXrSelect();

    protected override void OnDisabled()
    {
        if (_xrBound) xrInteractable.OrNone()?.SelectEntered.RemoveListener(OnXrSelectEntered);
        _xrBound = false;
    }

    protected override void OnTriggerEntered(Collider other) => TryHandleTrigger(other);

    protected override void OnTriggerStayed(Collider other) => TryHandleTrigger(other);

    private void TryHandleTrigger(Collider other)
    {
        if (!destination.Exists() || !NetworkServer.Active && !NetworkClient.Active) return;
        if (NetworkBasePlayer.Behind(other) is not { NetworkObject.NetworkId: not 0 and var netId } player) return;
        if (IsOnCooldown(netId) || IsLeftToSelection(player)) return;
        if (PortalReadyOnServer) ExecuteTeleport(player, netId, ignoreCooldown: false);
        else if (player.IsLocalPlayer) Ask(netId);
    }

    private void OnXrSelectEntered(InteractionEvent selection) => RequestTeleportForLocalPlayer();

    private void RequestTeleportForLocalPlayer()
    {
        if (!destination.Exists() || NetworkClient.LocalPlayer is not { NetworkId: not 0 and var netId } identity) return;
        if (identity.Find<NetworkBasePlayer>() is not { } player || IsOnCooldown(netId)) return;
        if (PortalReadyOnServer) ExecuteTeleport(player, netId, ignoreCooldown: false);
        else Ask(netId);
    }

    private void Ask(uint netId)
    {
        if (!PortalCanSendCommands) return;
        SetCooldown(netId);
        CmdRequestTeleport();
    }

    /// <summary>
    /// The request names nobody: it counts for the sender, and only at the portal. The client has kept the cooldown, whose end the
    /// server sees a little later; half of it is enough to stop who does not keep it.
    /// </summary>
    private void RunCmdRequestTeleport()
    {
        if (!destination.Exists() || Sender?.Player is not { } identity || identity.Find<NetworkBasePlayer>() is not { } player) return;
        if (Journeys.TryGetValue(identity.NetworkId, out var last) && Time.Now < last.NextRequest) return;
        if (IsAtPortal(player)) ExecuteTeleport(player, identity.NetworkId, ignoreCooldown: true);
    }

    private bool IsAtPortal(NetworkBasePlayer player)
    {
        var reach = teleportOnXrSelect && _isHeadset[Sender] ? selectReach : requestTolerance;
        var bounds = _collider.OrNone()?.Bounds ?? new Bounds(Transform.Position, default);
        var place = player.Transform.Position;
        return Vector3.Distance(bounds.ClosestPoint(place), place) <= reach;
    }

    /// <summary>The server, too, leaves the wearer of a headset alone who walks through.</summary>
    private bool IsLeftToSelection(NetworkBasePlayer player) =>
        skipTriggerTeleportForHeadset && teleportOnXrSelect
        && (player.IsLocalPlayer ? _isHeadset : _isHeadset[player.Owner])
        && FindInteractable() != null;

    private Interactable? FindInteractable() => xrInteractable ??= Find<Interactable>();

    private void BindXrSelect()
    {
        if (_xrBound || !teleportOnXrSelect || !_isHeadset || FindInteractable() is not { } selectable) return;
        selectable.SelectEntered.AddListener(OnXrSelectEntered);
        _xrBound = true;
    }

    private readonly record struct Journey(double At, double CooldownUntil)
    {
        public double NextRequest => At + Math.Max(LeastPause, (CooldownUntil - At) / 2);
    }

    private sealed class State
    {
        public readonly Dictionary<uint, Journey> Journeys = [];
    }
}
