using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.UI;

/// <summary>
/// Knows where every networked object was when the server started, and puts it back. A room's own buttons may ask for the whole
/// reset, which <see cref="NetworkAdminManager"/> does.
/// </summary>
public sealed partial class RoomResetManager : NetworkComponent
{
    /// <summary>Left empty, the active scene.</summary>
    public string resetSceneName = "";
    public bool reloadSceneInsteadOfMoveObjects;

    private readonly List<NetworkObjectStartData> _savedObjects = [];

    /// <summary>A server's change of scene cannot load such a room again.</summary>
    internal static bool IsRoomDownloaded => World.Current.Scenes.Active.IsFromBundles;

    [Command(FromAnyone = true), OpenToPacks] public partial void ResetRoom();

    public void SaveAllNetworkObjectStartPositions()
    {
        if (!NetworkServer.RunsFor(typeof(RoomResetManager))) return;
        _savedObjects.Clear();
        _savedObjects.AddRange(Search.All<NetworkObject>().Select(thing => new NetworkObjectStartData(thing)));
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
        if (NetworkAdminManager.Instance is { } admin) admin.ServerResetScene();
        else MoveObjectsBack();
    }

    internal void MoveObjectsBack()
    {
        foreach (var saved in _savedObjects) saved.ResetTransform();
        Log.Info("Room reset complete.");
    }

    /// <summary>The place is kept in the space of the parent: a seat in a gondola belongs where that is now.</summary>
    private sealed class NetworkObjectStartData(NetworkObject identity)
    {
        private readonly Transform? _parent = identity.Transform.Parent;
        private readonly Vector3 _startPosition = identity.Transform.LocalPosition;
        private readonly Quaternion _startRotation = identity.Transform.LocalRotation;
        private readonly Vector3 _startScale = identity.Transform.LocalScale;

        public void ResetTransform()
        {
            if (!identity.Exists()) return;
            var parent = _parent.OrNone();
            var position = parent?.ToWorldPoint(_startPosition) ?? _startPosition;
            var rotation = parent == null ? _startRotation : parent.WorldRotation * _startRotation;
            identity.Transform.LocalScale = _startScale;
            if (identity.Find<SharedBody>() is { } body)
            {
                body.PutAt(position, rotation);
                return;
            }
            identity.Transform.SetPose(position, rotation);
            identity.Find<PongPong>()?.BeginAnew();
            identity.Find<NetworkTransform>()?.Jump();
        }
    }
}
