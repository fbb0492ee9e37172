using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Network;

/// <summary>Puts 3D models into the room. Each connection has one: it gives way to the next, and leaves with its sender.</summary>
public sealed partial class NetworkModelSpawner() : SharedFileSpawner(SecondsPerModel)
{
    /// <summary>Metres. No honest client reports more.</summary>
    private const float Tallest = 20;

    /// <summary>Metres below a new model in which it finds a floor.</summary>
    private const float DeepestFloor = 10;

    public Template? grabbableModelTemplate;

    /// <summary>A model can have a million triangles, and every client draws all of them.</summary>
    [OpenToPacks] public int maxModelsInRoom = 12;

    /// <summary>On the server.</summary>
    private readonly Dictionary<NetworkConnection, SceneObject> playerModels = [];
    private MultiPlatformNetworkManager? _manager;

    /// <summary>On a client: the last one that it has put up. The next one takes its place.</summary>
    [NotInScenes] public SceneObject? OwnModel { get => field.OrNone(); private set; }

    public static NetworkModelSpawner? Instance => SceneSingleton.Get<NetworkModelSpawner>() ?? Search.First<NetworkModelSpawner>();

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
        OwnModel = container;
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
        var old = ModelOf(sender);
        var isFull = old == null && playerModels.Values.Count(static model => model.Exists()) >= maxModelsInRoom;
        if (!Admits(url, position, rotation, isFull)) return;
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
        playerModels[sender] = container;
        Log.Info($"✅ [Server] Model spawned and tracked for player (Connection {sender.Id}). Total tracked models: {playerModels.Count}");
    }

    private void RunCmdSetDownModel(float height)
    {
        if (Sender is not { } sender || height is < 0 or > Tallest || ModelOf(sender) is not { } model) return;
        // Whoever has taken it meanwhile has put it elsewhere.
        var (place, start) = (model.Transform, model.Find<GrabbableSpawnSnapshot>());
        if (start?.TryGetSpawnTransform(out var position, out _) != true || position != place.Position) return;
        var depth = LineOfSight.DistanceToWall(new Ray(position, -Vector3.UnitY), DeepestFloor, new RayHit[8]);
        if (depth == DeepestFloor) return;
        model.Find<SharedBody>()?.PutAt(position + Vector3.UnitY * (height / 2 - depth), place.WorldRotation);
        start.RecordSnapshot();
    }

    private void OnServerDisconnect(NetworkConnection connection)
    {
        if (ModelOf(connection) is { } model)
        {
            Log.Info($"🗑️ [Server] Destroying model for disconnected player (Connection {connection.Id})");
            NetworkServer.Destroy(model.Find<NetworkObject>()!);
        }
        playerModels.Remove(connection);
    }

    /// <summary>Null once somebody has deleted it.</summary>
    private SceneObject? ModelOf(NetworkConnection sender) => playerModels.GetValueOrDefault(sender).OrNone();
}
