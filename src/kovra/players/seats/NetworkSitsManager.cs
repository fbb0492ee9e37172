using Kovra.Engine;

/// <summary>The seats of a room, in the order in which newcomers get them.</summary>
public sealed class NetworkSitsManager : Behaviour
{
    public List<NetworkSit> sits = [];

    /// <summary>Everybody who comes is seated at once.</summary>
    public bool autoSitPlayers;
    public bool seatsLocked;

    /// <summary>None in a room without seats.</summary>
    public static NetworkSitsManager? Instance => Search.First<NetworkSitsManager>();

    public bool CanLeaveSeatWithKey(INetworkPlayer player) => player.networkSit != null && !seatsLocked;

    /// <summary>-1 when all are taken.</summary>
    public int GetEmptySit() => sits.FindIndex(static seat => !seat.HasOwner);
}
