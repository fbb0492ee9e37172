using Kovra.Engine;
using Kovra.Netcode;

/// <summary>Ends the session of a room for good, so that the next room's own network manager takes charge.</summary>
public static class LobbyNetworkManagerCleanup
{
    private const string Prefix = "[LobbyNetworkManagerCleanup] ";

    public static void DestroyAllNetworkManagers()
    {
        var managers = Search.All<SimpleNetworkManager>(alsoInactive: true);
        if (managers.Count == 0) Log.Info($"{Prefix}No SimpleNetworkManager found.");
        for (var i = managers.Count - 1; i >= 0; i--)
            if (managers[i].Exists()) ShutdownManager(managers[i]);
    }

    private static void ShutdownManager(SimpleNetworkManager manager)
    {
        Log.Info($"{Prefix}Shutting down '{manager.Name}' "
            + $"(scene: {manager.SceneObject.Scene.Name}, clientActive: {NetworkClient.Active}).");
        // First, so that whoever hears of the disconnect can tell that it is for good.
        manager.SceneObject.Destroy();
        try
        {
            if (NetworkClient.Started) manager.StopClient();
            if (NetworkServer.Active) manager.StopServer();
        }
        catch (Exception failure) { Log.Warning($"{Prefix}StopClient/StopServer: {failure.Message}"); }
    }
}

/// <summary>Stands in the lobby, for the ways back into it that do not lead through the room loader.</summary>
public sealed class LobbyNetworkManagerCleanupRunner : Behaviour
{
    public bool destroyOnStart = true;

    protected override void OnStarted()
    {
        if (destroyOnStart) LobbyNetworkManagerCleanup.DestroyAllNetworkManagers();
    }
}
