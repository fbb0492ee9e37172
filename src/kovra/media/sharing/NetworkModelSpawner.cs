using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Network;

/// <summary>Puts 3D models into the room. Each guest has one: it gives way to the next, and leaves with its guest.</summary>
public sealed partial class NetworkModelSpawner : SharedFileSpawner
{
    /// <summary>Metres. No honest client reports more.</summary>
    private const float Tallest = 20;

    /// <summary>Metres below a new model in which it finds a floor.</summary>
    private const float DeepestFloor = 10;

    /// <summary>
    /// For whoever has left of their own will: the tablet's Rejoin does that, too, and on a busy server takes as long as any return.
    /// </summary>
    private const int SecondsToRejoin = 17;

    /// <summary>For whoever has lost the line, has read why in the lobby, and enters again once the network is back.</summary>
    private const int SecondsToReturn = 300;

    public Template? grabbableModelTemplate;

    /// <summary>A model can have a million triangles, and every client draws all of them.</summary>
    private readonly SpawnQuota playerModels = new(perGuest: 1, perRoom: 12);
    private MultiPlatformNetworkManager? _manager;

    /// <summary>On a client: the last one that it has put up. The next one takes its place.</summary>
    public SceneObject? OwnModel => Own.ServerRun == NetworkClient.ServerRun ? NetworkObject.Find(Own.NetworkId)?.SceneObject : null;

    public int maxModelsInRoom { get => (int)playerModels.PerRoom; set => playerModels.PerRoom = value; }

    public static NetworkModelSpawner? Instance => SceneSingleton.Get<NetworkModelSpawner>() ?? Search.First<NetworkModelSpawner>();

    // Whoever comes back after an outage finds another copy of it, with the same number, in a room that may have been loaded anew.
    private static ref (ulong ServerRun, uint NetworkId) Own => ref World.Current.Service<State>().Own;

    [Command(FromAnyone = true)]
    public partial void CmdSpawnModel(string? url, string? name, string? extension, Vector3 position, Quaternion rotation);

    /// <summary>Lets the sender's new model stand on what is below it. Only clients know how high it is.</summary>
    [Command(FromAnyone = true)] public partial void CmdSetDownModel(float height);

    /// <param name="extension">Says which kind of file it is, such as ".glb".</param>
    public void SpawnModel(string? modelUrl, string? modelName, string? extension, Transform? spawnPoint = null)
    {
        if (!RoomPermissionHelper.LocalUserCanSpawnContent())
        {
            Log.Warning("[NetworkModelSpawner] Spawning is restricted to admins in this room.");
            return;
        }
        if (string.IsNullOrEmpty(modelUrl))
        {
            Log.Error("❌ Model URL is empty!");
            return;
        }
        var (position, rotation) = FindPlace(spawnPoint);
        if (spawnPoint.Exists()) Log.Info($"📍 [Client] Using assigned SpawnPoint '{spawnPoint.Name}' at {position}");
        else Log.Warning($"⚠️ [Client] SpawnPoint is NULL! Falling back to player forward position: {position}");
        Log.Info($"🎨 Requesting to spawn model: {modelName} ({extension}) at {position}");
        Await(modelUrl);
        CmdSpawnModel(modelUrl, modelName, extension, position, rotation);
    }

    protected override void OnArrived(SceneObject container)
    {
        Own = (NetworkClient.ServerRun, container.Find<NetworkObject>()!.NetworkId);
        // Where the room says how high things appear, they stay there.
        if (spawnOffset == null && container.Find<NetworkModelLoader>() is { Model: not null } loader) CmdSetDownModel(loader.Height);
    }

    protected override void OnCreated() => SceneSingleton.Register(this);

    protected override void OnStartServer()
    {
        _manager = MultiPlatformNetworkManager.singleton;
        _manager?.OnServerDisconnectAction += OnServerDisconnect;
    }

    protected override void OnStopServer() => _manager?.OnServerDisconnectAction -= OnServerDisconnect;

    private void RunCmdSpawnModel(string? url, string? name, string? extension, Vector3 position, Quaternion rotation)
    {
        if (Sender is not { } sender || !RoomPermissionHelper.ServerConnectionCanSpawnContent(sender)) return;
        var old = playerModels.NewestOf(sender.Guest);
        if (!Admits(url, position, rotation, isFull: old == null && !playerModels.HasRoomFor(sender))) return;
        if (grabbableModelTemplate == null)
        {
            Log.Error("[NetworkModelSpawner] The model template is not assigned.");
            return;
        }
        if (old != null)
        {
            Log.Info($"🔄 [Server] Player (Connection {sender.Id}) already has a model. Destroying old model: {old.Name}");
            NetworkServer.Destroy(old.Find<NetworkObject>()!);
        }

        name = PeerText.OneLine(name);
        Log.Info($"🎨 [Server] Spawning new model container for player (Connection {sender.Id}): {name}");
        var container = grabbableModelTemplate.Instantiate(position, rotation);
        container.Name = $"Model_{name}_Player{sender.Id}";
        container.FindOrAdd<NetworkModelLoader>().ServerInitialize(url, name, PeerText.OneLine(extension));
        NetworkServer.Spawn(container);
        playerModels.Add(container, sender);
        Log.Info($"✅ [Server] Model spawned and tracked for player (Connection {sender.Id}). Total tracked models: {playerModels.Count}");
    }

    private void RunCmdSetDownModel(float height)
    {
        if (Sender is not { } sender || height is < 0 or > Tallest || playerModels.NewestOf(sender.Guest) is not { } model) return;
        // Whoever has taken it meanwhile has put it elsewhere.
        var (place, start) = (model.Transform, model.Find<GrabbableSpawnSnapshot>());
        if (start?.TryGetSpawnTransform(out var position, out _) != true || position != place.Position) return;
        var depth = Sight.DistanceToWall(new Ray(position, -Vector3.UnitY), DeepestFloor, new RayHit[8]);
        if (depth == DeepestFloor) return;
        model.Find<SharedBody>()?.PutAt(position + Vector3.UnitY * (height / 2 - depth), place.WorldRotation);
        start.RecordSnapshot();
    }

    private void OnServerDisconnect(NetworkConnection connection) => StartRoutine(RemoveModelUnlessBack(connection));

    private IEnumerator<Wait> RemoveModelUnlessBack(NetworkConnection connection)
    {
        for (var left = NetworkServer.Awaits(connection.Guest) ? SecondsToReturn : SecondsToRejoin; left > 0; left--)
        {
            yield return Wait.RealSeconds(1); // A room's script may change how fast its time passes.
            // They are back, or their other device is still here.
            if (NetworkServer.Connections.Any(other => other.IsAuthenticated && other.Guest == connection.Guest)) yield break;
        }
        if (playerModels.NewestOf(connection.Guest) is not { } model) yield break;
        Log.Info($"🗑️ [Server] Destroying model for disconnected player (Connection {connection.Id})");
        NetworkServer.Destroy(model.Find<NetworkObject>()!);
    }

    private sealed class State
    {
        public (ulong ServerRun, uint NetworkId) Own;
    }
}
