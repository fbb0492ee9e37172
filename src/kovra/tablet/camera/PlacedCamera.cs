using Kovra.Netcode;

namespace Kovra.UI;

/// <summary>A camera that somebody has set up from the tablet. It leaves the room with them.</summary>
public sealed class PlacedCamera : NetworkComponent
{
    protected override void OnOwnerChanged()
    {
        if (Owner == null) NetworkServer.Destroy(NetworkObject!);
    }
}
