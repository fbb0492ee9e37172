/*
 * Takes a client's wish for a picture to the server, which spawns a container for it. SpawnImage
 * checks the local user, finds a place and sends the command; RunCmdSpawnImage checks the sender
 * again, spawns the template and gives the address to its NetworkImageLoader. The loader on each
 * client reports through Tell, which raises Arrived only where that address is awaited.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Network;

/// <summary>Puts pictures into the room. They stay until somebody deletes them.</summary>
public sealed partial class NetworkImageSpawner : SharedFileSpawner
{
    public Template? grabbableImageTemplate;

    /// <summary>Each picture costs every client up to 22 MB.</summary>
    private readonly SpawnQuota _images = new(perGuest: 12, perRoom: 32);

    [OpenToPacks] public int maxImagesInRoom { get => (int)_images.PerRoom; set => _images.PerRoom = value; }
    [OpenToPacks] public int maxImagesPerGuest { get => (int)_images.PerGuest; set => _images.PerGuest = value; }

    public static NetworkImageSpawner? Instance => SceneSingleton.Get<NetworkImageSpawner>() ?? Search.First<NetworkImageSpawner>();

    [Command(FromAnyone = true)]
    public partial void CmdSpawnImage(string? imageUrl, string? imageName, Vector3 position, Quaternion rotation);

    public void SpawnImage(string? imageUrl, string? imageName, Transform? spawnPoint = null)
    {
        if (!NetworkClient.Active) Log.Error("❌ Not connected to network!");
        else if (!RoomPermissionHelper.LocalUserCanSpawnContent())
            Log.Warning("[NetworkImageSpawner] Spawning is restricted to admins in this room.");
        else if (string.IsNullOrEmpty(imageUrl)) Log.Error("❌ Image URL is empty!");
        else
        {
            var (position, rotation) = FindPlace(spawnPoint);
            Log.Info($"🖼️ Requesting to spawn image: {imageName} at {position}");
            // Noted before the command goes out, so that the address is known by the time an
            // answer or a refusal comes.
            Await(imageUrl);
            CmdSpawnImage(imageUrl, imageName, position, rotation);
        }
    }

    protected override void OnCreated() => SceneSingleton.Register(this);

    private void RunCmdSpawnImage(string? imageUrl, string? imageName, Vector3 position, Quaternion rotation)
    {
        if (!RoomPermissionHelper.ServerConnectionCanSpawnContent(Sender)) return;
        // A full quota is refused before the sender's allowance is touched, so that attempt uses
        // up none of it.
        if (!Admits(imageUrl, position, rotation, isFull: !_images.HasRoomFor(Sender))) return;
        if (grabbableImageTemplate == null)
        {
            Log.Error("[NetworkImageSpawner] The image template is not assigned.");
            return;
        }
        var name = PeerText.OneLine(imageName);
        Log.Info($"🖼️ [Server] Spawning image: {name}");
        var image = grabbableImageTemplate.Instantiate(position, rotation);
        image.Name = $"Image_{name}";
        // Before Spawn, so that the container already has its name and address when it reaches the
        // clients.
        image.FindOrAdd<NetworkImageLoader>().ServerInitialize(imageUrl, name);
        NetworkServer.Spawn(image);
        // Counted only once it is spawned, so a request turned away above takes no place in the
        // quota.
        _images.Add(image, Sender);
    }
}
