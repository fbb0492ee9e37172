/*
 * When the server starts, makes a NetworkAdminManager from the template and spawns it over the
 * network, unless one is registered already or no template is set.
 */
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.UI;

/// <summary>Gives a room its one <see cref="NetworkAdminManager"/>.</summary>
public sealed partial class AdminManagerSpawner : NetworkComponent
{
    public Template? adminManagerTemplate;

    protected override void OnStartServer()
    {
        if (NetworkAdminManager.Instance != null || adminManagerTemplate == null) return;
        NetworkServer.Spawn(adminManagerTemplate.Instantiate());
        Log.Info("[AdminManagerSpawner] NetworkAdminManager spawned on server.");
    }
}
