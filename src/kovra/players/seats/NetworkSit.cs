using Kovra.Engine;
using Kovra.Netcode;

/// <summary>A place to sit. So far only what players know of it: the server seats nobody yet.</summary>
public sealed partial class NetworkSit : NetworkComponent
{
    /// <summary>On the floor below the hips of the sitter.</summary>
    public Transform? sitPoint;
    public bool is360Seat;
    public Cinema360Zone? cinemaZone;

    [Synced] public partial NetworkObject? ownerIdentity { get; private set; }

    public bool HasOwner => ownerIdentity != null;
    public bool Is360Seat => is360Seat;
    public Cinema360Zone? CinemaZone => cinemaZone;

    public void Sit() { }

    public void CmdRelease() { }
}
