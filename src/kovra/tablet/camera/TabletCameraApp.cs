using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;
using Kovra.Network;

namespace Kovra.UI;

/// <summary>
/// The camera app as far as the server knows it: it sets cameras up in the room and takes them away. It stands on the player,
/// because its page, <see cref="TabletCameraPage"/>, exists on the owner's client alone.
/// </summary>
public sealed partial class TabletCameraApp : BoundedComponent
{
    public Template? sceneCameraTemplate;
    public int maxCameras = 4;

    /// <summary>On the client that asked.</summary>
    [NotInScenes] public SceneEvent<NetworkObject> CameraPlaced { get; } = new();

    [Command(FromAnyone = true)] public partial void CmdSpawnCamera(Vector3 position, Quaternion rotation);
    [Command(FromAnyone = true)] public partial void CmdDestroyCamera(NetworkObject? camera);
    [TargetCall] private partial void TargetSetupCameraUI(NetworkConnection target, NetworkObject? camera);

    // Both limits are the sender's, through whoever's tablet the command comes.
    private void RunCmdSpawnCamera(Vector3 position, Quaternion rotation)
    {
        if (sceneCameraTemplate == null || !SpawnPlace.IsSound(Sender, position, rotation)) return;
        var isInTime = SceneObject.World.Service<SpawnRate>().OfGuests.TryTake(Sender);
        if (!isInTime || Search.All<PlacedCamera>().Count(IsOfSender) >= maxCameras)
        {
            Refuse(Sender, isFull: isInTime);
            return;
        }
        var camera = sceneCameraTemplate.Instantiate(position, rotation);
        NetworkServer.Spawn(camera, Sender);
        TargetSetupCameraUI(Sender!, camera.Find<NetworkObject>());
    }

    private void RunCmdDestroyCamera(NetworkObject? camera)
    {
        if (camera?.Find<PlacedCamera>() is { } placed && IsOfSender(placed)) NetworkServer.Destroy(camera);
    }

    private void RunTargetSetupCameraUI(NetworkConnection target, NetworkObject? camera)
    {
        if (camera != null) CameraPlaced.Invoke(camera);
    }

    private bool IsOfSender(PlacedCamera camera) => camera.Owner == Sender && !camera.SceneObject.IsBeingDestroyed;

    private sealed class SpawnRate
    {
        public readonly GuestAllowance OfGuests = new(atOnce: 8, perSecond: 1);
    }
}
