using Kovra.Engine;
using Kovra.Netcode;

/// <summary>Applies the room's settings again whenever a scene or a room has loaded, for all that came with it.</summary>
public static class KovraRoomSettingsBootstrap
{
    [AfterFirstScene]
    public static void HookSceneLoad()
    {
        World.Current.Scenes.SceneLoaded += static (_, _) => ApplyAll();
        AddressableSceneLoader.Instance?.OnSceneLoadCompleted.AddListener(static _ => ApplyAll());
    }

    private static void ApplyAll()
    {
        KovraRoomSettings.ApplyServerSendRate();
        KovraRoomSettings.ApplyHeadsetLocomotion();
        KovraRoomSettings.ApplyToLocalPlayer(NetworkClient.LocalPlayer?.Find<NetworkBasePlayer>());
    }
}
