using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>Puts every networked object back where it was when the server started. A room's own buttons may ask for it.</summary>
public sealed partial class RoomResetManager : NetworkComponent
{
    /// <summary>Left empty, the active scene.</summary>
    public string resetSceneName = "";
    public bool reloadSceneInsteadOfMoveObjects;

    private readonly List<NetworkObjectStartData> _savedObjects = [];

    /// <summary>A server's change of scene cannot load such a room again.</summary>
    internal static bool IsRoomDownloaded => AddressableSceneLoader.Instance is { HasLoadedAddressableScene: true };

    [Command(FromAnyone = true), OpenToPacks] public partial void ResetRoom();

    public void SaveAllNetworkObjectStartPositions()
    {
        if (!NetworkServer.RunsFor(typeof(RoomResetManager))) return;
        _savedObjects.Clear();
        foreach (var thing in Search.All<NetworkObject>())
            _savedObjects.Add(new(thing, thing.Transform.Position, thing.Transform.WorldRotation, thing.Transform.LocalScale));
        Log.Info($"Saved start data for {_savedObjects.Count} NetworkIdentity objects.");
    }

    public void ResetRoomAndChangeScene(string sceneName)
    {
        if (!NetworkServer.RunsFor(typeof(RoomResetManager))) return;
        MoveObjectsBack();
        NetworkManager.singleton?.ServerChangeScene(sceneName);
    }

    protected override void OnStartServer() => SaveAllNetworkObjectStartPositions();

    private void RunResetRoom()
    {
        if (!RoomPermissionHelper.ConnectionIsRoomAdmin(Sender)) return;
        if (reloadSceneInsteadOfMoveObjects && !IsRoomDownloaded)
        {
            var scene = string.IsNullOrWhiteSpace(resetSceneName) ? SceneObject.World.Scenes.Active.Name : resetSceneName;
            NetworkManager.singleton?.ServerChangeScene(scene);
            return;
        }
        if (reloadSceneInsteadOfMoveObjects)
            Log.Warning("[RoomResetManager] reloadSceneInsteadOfMoveObjects ignored — room uses downloaded content. "
                + "Resetting object positions instead.");
        MoveObjectsBack();
    }

    private void MoveObjectsBack()
    {
        foreach (var saved in _savedObjects) saved.ResetTransform();
        Log.Info("Room reset complete.");
    }

    private sealed record NetworkObjectStartData(
        NetworkObject identity, Vector3 startPosition, Quaternion startRotation, Vector3 startScale)
    {
        public void ResetTransform()
        {
            if (!identity.Exists()) return;
            identity.Transform.LocalScale = startScale;
            if (identity.Find<SharedBody>() is { } body)
            {
                body.PutAt(startPosition, startRotation);
                return;
            }
            identity.Transform.SetPose(startPosition, startRotation);
            identity.Find<PongPong>()?.StartLoop();
            identity.Find<NetworkTransform>()?.Jump();
        }
    }
}
