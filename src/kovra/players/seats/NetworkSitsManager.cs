using Kovra.Engine;

/// <summary>The switches for all seats of a room, and the order in which newcomers get them.</summary>
[OpenToScripts, OpenToPacks]
public sealed class NetworkSitsManager : Behaviour
{
    public List<NetworkSit> sits = [];

    /// <summary>Everybody who comes is seated at once, and gets up only with the key.</summary>
    public bool autoSitPlayers;

    /// <summary>Nobody sits down or stands up. Each process has its own flag; the server's decides.</summary>
    public bool seatsLocked;

    /// <summary>Null in a room without seats.</summary>
    public static NetworkSitsManager? Instance => SceneSingleton.Get<NetworkSitsManager>();

    public bool AreSeatsLocked => seatsLocked;

    public void SetSeatsLocked(bool locked) => seatsLocked = locked;

    public bool IsAutoSitPlayers() => autoSitPlayers;

    public bool CanPlayerSit(INetworkPlayer? player) => player != null && !seatsLocked;

    /// <summary>By a click, a button or a ray.</summary>
    public bool CanPlayerStandUp(INetworkPlayer? player) => !autoSitPlayers && CanLeaveSeatWithKey(player);

    public bool CanLeaveSeatWithKey(INetworkPlayer? player) => player?.networkSit != null && !seatsLocked;

    /// <summary>-1 when all are taken.</summary>
    public int GetEmptySit() => sits.FindIndex(static seat => seat.Exists() && !seat.HasOwner);

    protected override void OnCreated() => SceneSingleton.Replace(this);
}
