using Kovra.Engine;
using Kovra.Netcode;

// What the script of a party game calls, by name and on any seat. Where no server runs, each does nothing and answers 0.
public sealed partial class NetworkSit
{
    public const int MafiaDayVoiceZoneId = 1;

    private const int NamedPlayerSeats = 10;

    /// <summary>The seat of the game master.</summary>
    public static bool IsGodSit(NetworkSit? seat) => seat.Exists() && seat.Name == "Mafia_GodSit";

    public static bool IsSeatAvailable(NetworkSit? seat)
    {
        if (!seat.Exists() || IsGodSit(seat)) return false;
        ClearStaleSeatOwnership(seat);
        return !seat.HasOwner;
    }

    /// <summary>Frees a seat whose owner no longer sits on it.</summary>
    public static void ClearStaleSeatOwnership(NetworkSit? seat)
    {
        if (!seat.Exists() || IsGodSit(seat) || !seat.HasOwner || !NetworkServer.RunsFor(typeof(NetworkSit))) return;
        if (ResolveNetworkPlayer(seat.ownerIdentity)?.networkSit != seat) seat.Vacate();
    }

    public static NetworkSit? FindNextAvailableMafiaPlayerSit() => PlayerSeats().Find(IsSeatAvailable);

    public static void ForEachMafiaPlayerSit(Action<NetworkSit> action) => PlayerSeats().ForEach(action);

    /// <summary>Seats all but the game master for as long as there are seats, and answers how many of them sit.</summary>
    public int MafiaAutoSitPlayers(double excludeGodNetId)
    {
        if (!NetworkServer.Active || AreSeatsLocked) return 0;
        var seats = PlayerSeats();
        seats.ForEach(ClearStaleSeatOwnership);
        var count = 0;
        foreach (var player in SpawnedPlayers())
        {
            var identity = player.NetworkObject!;
            if (identity.NetworkId == double.ConvertToInteger<uint>(excludeGodNetId) || player.Owner is not { } connection) continue;
            if (player.networkSit is { } own && seats.Contains(own) && own.ownerIdentity == identity) own.TargetRpcSit(connection);
            else
            {
                player.networkSit?.PerformRelease(connection);
                if (seats.Find(IsSeatAvailable) is not { } free) break;
                free.ServerAssignIdentity(identity);
            }
            count++;
        }
        return count;
    }

    /// <summary>Answers how many stood up: nobody, while the seats are locked.</summary>
    public int MafiaReleaseAllPlayerSeats()
    {
        if (!NetworkServer.Active) return 0;
        var count = 0;
        foreach (var seat in PlayerSeats())
        {
            if (seat.ownerIdentity is not { } sitter) continue;
            if (sitter.Owner != null) seat.PerformRelease(sitter.Owner);
            else seat.Vacate();
            if (!seat.HasOwner) count++;
        }
        return count;
    }

    /// <summary>Locks everybody into one voice zone, and answers how many that are.</summary>
    public int MafiaForceDayVoiceForAll()
    {
        if (!NetworkServer.Active) return 0;
        var players = SpawnedPlayers();
        foreach (var player in players) player.ServerSetVoiceZone(MafiaDayVoiceZoneId, true);
        return players.Count;
    }

    private static List<NetworkBasePlayer> SpawnedPlayers() =>
        [.. NetworkServer.Spawned.Values.Select(thing => thing.Find<NetworkBasePlayer>()).OfType<NetworkBasePlayer>()];

    /// <summary>Those that the manager lists, then those that are numbered by name.</summary>
    private static List<NetworkSit> PlayerSeats()
    {
        var named = Enumerable.Range(0, NamedPlayerSeats).Select(number => Search.ByName($"Mafia_Sit{number}")?.Find<NetworkSit>());
        var all = (NetworkSitsManager.Instance?.sits ?? []).Concat(named.OfType<NetworkSit>());
        return [.. all.Where(seat => seat.Exists() && !IsGodSit(seat)).Distinct()];
    }
}
