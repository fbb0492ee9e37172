using Kovra.Engine;
using Kovra.Netcode;

/// <summary>The copy of somebody else does not know its seat; only the seats know who sits on them. Asked once a frame for all.</summary>
internal sealed class SeatsByOccupant
{
    private readonly List<NetworkSit> _seats = [];
    private readonly Dictionary<NetworkObject, NetworkSit> _taken = [];
    private long _frame = -1;

    public NetworkSit? Find(NetworkBasePlayer player)
    {
        if (_frame != World.Current.Clock.Frame) Collect();
        return _taken.GetValueOrDefault(player.NetworkObject!);
    }

    private void Collect()
    {
        _frame = World.Current.Clock.Frame;
        _seats.Clear();
        _taken.Clear();
        Search.All(_seats);
        foreach (var seat in _seats)
            if (seat.ownerIdentity is { } occupant) _taken[occupant] = seat;
    }
}
