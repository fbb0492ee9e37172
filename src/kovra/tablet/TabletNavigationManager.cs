using Kovra.Engine;

/// <summary>Leads through the tablet. It has no apps yet, only the way out of the room.</summary>
public sealed class TabletNavigationManager : Behaviour
{
    public Button? exitButton;
    public string lobbySceneName = "Lobby_Windows";

    public void LoadLobbyMenu()
    {
        if (AddressableSceneLoader.Instance is { } loader) loader.ReturnToLobbyScene(lobbySceneName);
        else
        {
            // The player goes with the connection, and this component with the player: the world has to do the rest.
            var (world, lobby) = (SceneObject.World, lobbySceneName);
            LobbyNetworkManagerCleanup.DestroyAllNetworkManagers();
            world.MainLoop.Post(() => world.Scenes.Load(lobby));
        }
    }

    protected override void OnStarted() => exitButton?.Clicked.AddListener(LoadLobbyMenu);
}
