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
            LobbyNetworkManagerCleanup.DestroyAllNetworkManagers();
            SceneObject.World.Scenes.BeginLoad(lobbySceneName);
        }
    }

    protected override void OnStarted() => exitButton?.Clicked.AddListener(LoadLobbyMenu);
}
