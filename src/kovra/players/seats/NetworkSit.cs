using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// A place to sit. A client asks, the server decides who sits here, and the sitter's own client moves its player onto the
/// seat and off it.
/// </summary>
[OpenToScripts, OpenToPacks]
public sealed partial class NetworkSit : Windows_InteractableObject
{
    /// <summary>Metres. Whoever is farther from the sit point has been teleported away meanwhile.</summary>
    private const float StillOnSeat = 0.5f;

    private static readonly NetworkPlatformCheck IsAndroid = CustomRuntimePlatform.Android;
    private static readonly NetworkPlatformCheck IsHeadset = CustomRuntimePlatform.Headset;

    /// <summary>On the floor below the hips, facing as the sitter does. Without one, the child "SitPoint" serves.</summary>
    public Transform? sitPoint;

    /// <summary>Free floor to stand up onto. Without one, or a child "StandPoint", people stand up where they sat.</summary>
    public Transform? standPoint;

    /// <summary>Its sitter can watch the films of a 360 cinema: of the zone that is named, else of the one above the seat.</summary>
    public bool is360Seat;
    public Cinema360Zone? cinemaZone;

    private Interactable? grabInteractable;

    public NetworkSit() => interactionPrompt = "Click to sit down";

    /// <summary>The sitter's player. Null as soon as that has left the room.</summary>
    [Synced] public partial NetworkObject? ownerIdentity { get; private set; }

    public bool HasOwner => ownerIdentity != null;
    public bool Is360Seat => is360Seat;
    public Cinema360Zone? CinemaZone => cinemaZone;

    private static bool AreSeatsLocked => NetworkSitsManager.Instance is { AreSeatsLocked: true };
    private static NetworkBasePlayer? LocalPlayer => NetworkClient.LocalPlayer?.Find<NetworkBasePlayer>();

    [Command(FromAnyone = true)] public partial void CmdSit();
    [Command(FromAnyone = true)] public partial void CmdRelease();
    [TargetCall] private partial void TargetRpcSit(NetworkConnection sitter);
    [TargetCall] private partial void TargetRpcRelease(NetworkConnection sitter);

    public static INetworkPlayer? ResolveNetworkPlayer(NetworkObject? identity) => identity?.Find<NetworkBasePlayer>();

    /// <summary>Where somebody sits, on whatever screen they are seen. Null while they stand.</summary>
    internal static NetworkSit? Of(NetworkBasePlayer player) =>
        player.IsLocalPlayer ? player.networkSit : World.Current.Service<SeatsByOccupant>().Find(player);

    public static void DisableLocal360View() => LocalPlayer?.View360?.Disable();

    public void SetSeatsLocked(bool locked) => NetworkSitsManager.Instance?.SetSeatsLocked(locked);

    // ---- on the client of whoever wants to sit ----

    public void Sit()
    {
        if (!AreSeatsLocked && !HasOwner) CmdSit();
    }

    public bool TryStandUp(NetworkBasePlayer? player)
    {
        if (!MayStandUp(player) || player!.IsHeldByView360) return false;
        CmdRelease();
        return true;
    }

    /// <summary>Asks without any test of its own.</summary>
    public void Release() => CmdRelease();

    public override bool CanInteract(SceneObject? player) =>
        !AreSeatsLocked && (!HasOwner || MayStandUp(player?.Find<NetworkBasePlayer>()));

    public override string GetInteractionPrompt() =>
        LocalPlayer is { } player && MayStandUp(player) ? GetSeatedPrompt(player) : base.GetInteractionPrompt();

    /// <summary>The keys that the sitter has.</summary>
    public string GetSeatedPrompt(NetworkBasePlayer sitter)
    {
        if (!is360Seat) return Texts.Of("Press Space to stand up");
        var viewKey = Config.cinema360Key;
        if (sitter.View360 is not { isActive: true }) return Texts.Of("Press {0} for 360 view / Press Space to stand up", viewKey);
        if (cinemaZone?.videoController is not { VideoCount: > 1 } videos) return Texts.Of("Press {0} to exit 360, then stand up", viewKey);
        return Texts.Of("Press {0}/{1} switch video ", SignOn(Config.cinema360PrevVideoKey), SignOn(Config.cinema360NextVideoKey))
            + Texts.Of("({0}/{1}) · {2} exit 360", videos.CurrentVideoIndex + 1, videos.VideoCount, viewKey);
    }

    private static string SignOn(Key key) => key switch
    {
        Key.LeftBracket => "[",
        Key.RightBracket => "]",
        _ => $"{key}",
    };

    protected override void OnCreated()
    {
        sitPoint ??= Transform.FindChild("SitPoint");
        standPoint ??= Transform.FindChild("StandPoint");
        if (is360Seat) cinemaZone ??= SceneObject.FindInParents<Cinema360Zone>(alsoInactive: true);
    }

    protected override void OnStarted()
    {
        // Standing up asks the manager, so in a room whose author left it out people would sit for ever.
        SceneSingleton.GetOrCreate<NetworkSitsManager>();
        if (!IsHeadset) return;
        grabInteractable = Find<Interactable>();
        grabInteractable?.SelectEntered.AddListener(OnSelected);
    }

    protected override void OnDestroyed() => grabInteractable?.SelectEntered.RemoveListener(OnSelected);

    protected override void OnInteract(NetworkObject? player)
    {
        if (!IsAndroid && !IsHeadset) SitOrStandUp(player?.Find<NetworkBasePlayer>());
    }

    private void OnSelected(InteractionEvent selection) => SitOrStandUp(LocalPlayer);

    private void SitOrStandUp(NetworkBasePlayer? player)
    {
        if (!TryStandUp(player)) Sit();
    }

    private bool MayStandUp(NetworkBasePlayer? player) =>
        player?.networkSit == this && NetworkSitsManager.Instance?.CanPlayerStandUp(player) == true;

    private void RunTargetRpcSit(NetworkConnection sitter)
    {
        if (!sitPoint.Exists())
        {
            Log.Error("Sit point is not assigned!");
            return;
        }
        if (LocalPlayer is not { } player) return;
        player.networkSit = this;
        player.MoveOntoSeat(sitPoint);
    }

    private void RunTargetRpcRelease(NetworkConnection sitter)
    {
        DisableLocal360View();
        // Whoever asked twice stands already, and would be lifted or put back once more.
        if (LocalPlayer is not { } player || player.networkSit != this) return;
        player.networkSit = null;
        var isStillHere = sitPoint.Exists() && Vector3.Distance(player.Transform.Position, sitPoint.Position) < StillOnSeat;
        player.MoveOffSeat(isStillHere ? standPoint.OrNone() : null);
    }

    // ---- on the server ----

    public void ReleaseSit(NetworkConnection? sender)
    {
        if (NetworkServer.RunsFor(typeof(NetworkSit))) PerformRelease(sender);
    }

    public void ServerAssignIdentity(NetworkObject? playerIdentity)
    {
        if (!NetworkServer.RunsFor(typeof(NetworkSit)) || AreSeatsLocked || HasOwner) return;
        if (playerIdentity?.Owner is not { } connection || ResolveNetworkPlayer(playerIdentity) is not { } player) return;
        player.networkSit?.PerformRelease(connection);
        player.networkSit = this;
        ownerIdentity = playerIdentity;
        NetworkObject!.GiveTo(connection);
        TargetRpcSit(connection);
    }

    /// <summary>For room scripts, which run everywhere and know only one kind of number.</summary>
    public void ServerAssignPlayerByNetId(double netId)
    {
        if (NetworkServer.Active) ServerAssignPlayerByNetId(double.ConvertToInteger<uint>(netId));
    }

    public void ServerAssignPlayerByNetId(uint netId)
    {
        if (NetworkServer.RunsFor(typeof(NetworkSit))) ServerAssignIdentity(NetworkServer.Spawned.GetValueOrDefault(netId));
    }

    // The next server counts its objects anew, and the sitter's number would be somebody else's.
    protected override void OnStopServer() => ownerIdentity = null;

    // Everybody hears of it, as when somebody takes a thing.
    private void RunCmdSit()
    {
        if (ThingRequests.MayTell(Sender)) ServerAssignIdentity(Sender?.Player);
    }

    private void RunCmdRelease() => PerformRelease(Sender);

    private void PerformRelease(NetworkConnection? sender)
    {
        if (sender != null && !AreSeatsLocked && (!HasOwner || ownerIdentity == sender.Player)) LetGo(sender);
    }

    /// <summary>For a sitter who is put elsewhere. It works also while the seats are locked.</summary>
    internal void LetGo(NetworkConnection sitter)
    {
        Vacate();
        TargetRpcRelease(sitter);
    }

    private void Vacate()
    {
        if (ResolveNetworkPlayer(ownerIdentity) is { } sitter && sitter.networkSit == this) sitter.networkSit = null;
        NetworkObject!.TakeBack();
        ownerIdentity = null;
    }
}
