using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Network;

/// <summary>A client's way to put a video on every TV of its realm.</summary>
public sealed class NetworkVideoSpawner : NetworkComponent
{
    /// <summary>Without one, the first of the scene.</summary>
    public NetworkVideoController? sceneVideoController;

    public static NetworkVideoSpawner? Instance => SceneSingleton.Get<NetworkVideoSpawner>() ?? Search.First<NetworkVideoSpawner>();

    public NetworkVideoController? SceneVideoController =>
        RoomTvCastHelper.GetPrimaryVideoControllerForLocalPlayer() ?? sceneVideoController;

    /// <param name="title">Not used.</param>
    /// <param name="spawnPoint">Not used.</param>
    /// <param name="duration">Seconds; with 0 the server never finds an end.</param>
    public void SpawnVideo(string? url, string? title, Transform? spawnPoint, double duration)
    {
        if (!NetworkClient.Active)
        {
            Log.Error("❌ Not connected to network!");
            return;
        }
        if (!RoomTvCastHelper.LocalUserCanCastVideo())
        {
            Log.Warning("[NetworkVideoSpawner] Cast unavailable (admin only, or no TV for this realm/open room).");
            return;
        }
        foreach (var tv in RoomTvCastHelper.GetVideoControllersForLocalPlayer())
        {
            tv.IsControllingUser = true;
            tv.Initialize(url, duration);
        }
    }

    protected override void OnCreated()
    {
        if (SceneSingleton.Register(this)) sceneVideoController ??= Search.First<NetworkVideoController>(alsoInactive: true);
    }
}
