/*
 * Takes over the making and removing of players from the network client, through a spawn and an
 * unspawn handler for each player template. EnsureRegistered ties this to the start and stop of
 * the client; Register then sets up one pool for each asset id. SpawnFromPool hands out a parked
 * copy or makes a new one, and ReturnToPool wipes a copy and parks it under a root that outlives
 * scenes. All of them share the State of the current world.
 */
using Kovra.Engine;
using Kovra.Netcode;

/// <summary>
/// On a client in a room with realms: keeps the copies of players who go out of view for those who come into it, since people
/// cross borders all the time and making a player is costly. The own player is always made anew.
/// </summary>
public static class RealmPlayerObjectPool
{
    private static State OfWorld => World.Current.Service<State>();

    public static void EnsureRegistered()
    {
        if (!RealmRoomSettings.IsActive || MultiPlatformNetworkManager.singleton is not { } manager) return;
        // Every room brings a manager of its own.
        if (OfWorld.Hooked != manager)
        {
            // Remembered so that further calls with the same manager do not subscribe twice.
            OfWorld.Hooked = manager;
            manager.OnStartClientAction += RegisterPlayerTemplates;
            manager.OnStopClientAction += UnregisterAll;
            RealmDebug.Log("RealmPlayerObjectPool hooked NetworkManager client start/stop.");
        }
        // A client that is already running has had its start action, so the templates are
        // registered here at once. Register skips those it has already done.
        if (NetworkClient.Active) RegisterPlayerTemplates();
    }

    public static SceneObject? SpawnFromPool(SpawnMessage message)
    {
        if (!OfWorld.Pools.TryGetValue(message.AssetId, out var pool))
        {
            Log.Error($"[RealmPlayerObjectPool] No template for assetId={message.AssetId}");
            return null;
        }
        var player = message.IsLocalPlayer ? null : Take(pool, message.NetworkId);
        if (player == null)
        {
            player = pool.Template.Instantiate(message.Position, message.Rotation);
            // Saved before the copy leaves this method, so that they are the template's values and
            // not a person's. The own player gets no Pooled, and ReturnToPool therefore destroys
            // it.
            if (!message.IsLocalPlayer) player.Add<Pooled>().TemplateValues = player.Find<NetworkObject>()?.SaveValues();
        }
        player.Find<Pooled>()?.LastNetworkId = message.NetworkId;
        // A reused copy still has its old pose and scale. It is switched on only after these are
        // set, so that nothing wakes up in the old place.
        player.Transform.SetPose(message.Position, message.Rotation);
        player.Transform.LocalScale = message.Scale;
        player.ActiveSelf = true;
        return player;
    }

    public static void ReturnToPool(SceneObject player)
    {
        if (player.IsBeingDestroyed || player.World.IsQuitting || player.Find<Pooled>() is not { TemplateValues: { } values } copy
            || player.Find<NetworkObject>() is not { } identity || !OfWorld.Pools.TryGetValue(identity.AssetId, out var pool))
        {
            player.Destroy();
            return;
        }
        // The order matters: each IPoolable may count on restored values and finished hooks, and
        // must still be active when it forgets its person.
        identity.RestoreValues(values);
        foreach (var part in player.FindAllInChildren<IPoolable>(alsoInactive: true)) part.OnReturnedToPool();
        player.ActiveSelf = false;
        player.Transform.SetParent(FindOrMakeRoot().Transform, keepWorldPose: false);
        pool.Copies.Add(copy);
    }

    public static void DestroyPooledInstances()
    {
        // This also empties Registered; otherwise Register would return early later and never make
        // the pools that are cleared next.
        UnregisterAll();
        OfWorld.Pools.Clear();
        OfWorld.Root.OrNone()?.Destroy();
        OfWorld.Root = null;
    }

    private static void RegisterPlayerTemplates()
    {
        if (!RealmRoomSettings.IsActive || MultiPlatformNetworkManager.singleton is not { } manager) return;
        Register(manager.PlayerTemplate);
        foreach (var row in manager.runtimePlatforms) Register(row.playerTemplate);
        foreach (var template in manager.SpawnableTemplates.Where(one => one.Find<NetworkBasePlayer>() != null)) Register(template);
    }

    private static void Register(Template? template)
    {
        if (template == null) return;
        var assetId = NetworkObject.AssetIdOf(template);
        // One template may be both the manager's PlayerTemplate and that of a platform row; only
        // the first registers.
        if (!OfWorld.Registered.Add(assetId)) return;
        // Two rooms may each have a template of this name.
        if (OfWorld.Pools.GetValueOrDefault(assetId) is var former && former?.Template != template)
        {
            // With no former pool this loop does nothing. With the same template the whole block
            // is skipped, so parked copies survive a client's stop and restart.
            foreach (var copy in former?.Copies ?? []) copy.OrNone()?.SceneObject.Destroy();
            OfWorld.Pools[assetId] = new Pool(template, []);
        }
        NetworkClient.RegisterSpawnHandler(assetId, SpawnFromPool, ReturnToPool);
        RealmDebug.Log($"Pooled spawn handlers for player template '{template.Name}' assetId={assetId}");
    }

    private static void UnregisterAll()
    {
        foreach (var assetId in OfWorld.Registered) NetworkClient.UnregisterSpawnHandler(assetId);
        OfWorld.Registered.Clear();
    }

    /// <summary>The copy that this person had before, if it is free: it still wears the right avatar.</summary>
    private static SceneObject? Take(Pool pool, uint networkId)
    {
        pool.Copies.RemoveAll(static copy => copy.IsDestroyed || copy.SceneObject.IsBeingDestroyed);
        // With parked copies last used by 7, 9 and 12, id 9 gets its own back, while id 20 gets
        // that of 12, the latest parked. An empty pool gives null, and the caller makes a new
        // player.
        if ((pool.Copies.Find(copy => copy.LastNetworkId == networkId) ?? pool.Copies.LastOrDefault()) is not { } taken) return null;
        pool.Copies.Remove(taken);
        // Brings the copy out of the lasting root into the room's scene.
        taken.SceneObject.MoveTo(World.Current.Scenes.Active);
        return taken.SceneObject;
    }

    private static SceneObject FindOrMakeRoot()
    {
        if (OfWorld.Root.OrNone() is { } root) return root;
        OfWorld.Root = new SceneObject(nameof(RealmPlayerObjectPool));
        OfWorld.Root.KeepAcrossScenes();
        return OfWorld.Root;
    }

    /// <summary>Marks a copy that may go into the pool.</summary>
    private sealed class Pooled : Component
    {
        public byte[]? TemplateValues;
        public uint LastNetworkId;
    }

    private sealed record Pool(Template Template, List<Pooled> Copies);

    private sealed class State
    {
        public readonly Dictionary<uint, Pool> Pools = [];
        public readonly HashSet<uint> Registered = [];
        public SceneObject? Root;
        public MultiPlatformNetworkManager? Hooked;
    }
}
