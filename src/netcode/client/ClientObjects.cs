using Kovra.Engine;

namespace Kovra.Netcode;

/// <summary>
/// The networked objects that this client sees. What appears together exists as a whole before any of it gets its
/// values, and has all its values before anything is told that it started.
/// </summary>
internal sealed class ClientObjects(ClientSession session)
{
    private readonly Dictionary<uint, SpawnHandler> _handlers = [];
    private readonly Dictionary<uint, Template> _templates = [];
    private readonly Dictionary<ulong, NetworkObject> _inScene = [];
    private readonly List<Arrival> _arrivals = [];
    private bool _isGathering;

    /// <summary>By network id, the oldest first.</summary>
    public SortedList<uint, NetworkObject> Spawned { get; } = [];
    public NetworkObject? LocalPlayer { get => field.OrNone(); private set; }

    public void SetSpawnHandler(uint assetId, SpawnHandler handler) => _handlers[assetId] = handler;
    public void RemoveSpawnHandler(uint assetId) => _handlers.Remove(assetId);
    public void SetTemplate(Template template) => _templates[NetworkObject.AssetIdOf(template)] = template;

    public void SetHandlers(MessageHandlers handlers)
    {
        handlers.Set("Spawn", MessageKind.Spawn, Arrive);
        handlers.Set("Changes", MessageKind.Changes, Change);
        handlers.Set<SpawnsBegin>((_, _) => _isGathering = true);
        handlers.Set<SpawnsEnd>((_, _) => FinishArrivals());
        handlers.Set<GoneMessage>((_, gone) =>
        {
            if (Spawned.TryGetValue(gone.id, out var thing)) Remove(thing);
        });
        handlers.Set<OwnerMessage>((_, change) =>
        {
            if (Spawned.TryGetValue(change.id, out var thing)) SetOwned(thing, change.owner == session.ConnectionId);
        });
    }

    /// <summary>Removes all that belonged to the former session, the local player included.</summary>
    public void Clear()
    {
        _arrivals.Clear();
        _isGathering = false;
        _inScene.Clear();
        foreach (var thing in Spawned.Values.Reverse().ToArray()) Remove(thing);
    }

    /// <summary>The scene object is being destroyed by somebody else.</summary>
    public void Forget(NetworkObject thing)
    {
        if (!Spawned.Remove(thing.NetworkId)) return;
        if (!thing.IsServer) session.Poses.Remove(thing);
        if (thing.IsLocalPlayer) thing.Notify(LifecycleStep.StopLocalPlayer);
        SetOwned(thing, false);
        thing.Notify(LifecycleStep.StopClient);
        if (LocalPlayer == thing) LocalPlayer = null;
        thing.IsLocalPlayer = false;
        thing.IsClient = false;
        if (!thing.IsServer) thing.NetworkId = 0;
    }

    private void Arrive(NetworkConnection? _, ref MessageReader reader)
    {
        var message = SpawnMessage.Read(ref reader, session.ConnectionId);
        if (reader.Failed) return;
        if (Spawned.TryGetValue(message.NetworkId, out var known)) Remove(known);
        if (Make(message) is not { } thing) return;
        thing.NetworkId = message.NetworkId;
        thing.IsClient = true;
        thing.IsLocalPlayer = message.IsLocalPlayer;
        thing.IsOwned = message.IsOwned;
        thing.FindComponents();
        foreach (var component in thing.Components) component.StreamedAt = 0;
        Spawned[message.NetworkId] = thing;
        if (!thing.IsServer) session.Poses.Add(thing, message.FirstPoseId);
        if (message.IsLocalPlayer) LocalPlayer = thing;
        _arrivals.Add(new Arrival(thing, reader.ReadRaw(reader.Remaining).ToArray()));
        if (!_isGathering) FinishArrivals();
    }

    private void FinishArrivals()
    {
        _isGathering = false;
        var arrivals = _arrivals.ToArray();
        _arrivals.Clear();
        // What one of them does may remove another: it is no client's object then.
        foreach (var (thing, state) in arrivals)
            if (thing.IsClient) ReadState(thing, state);
        foreach (var (thing, _) in arrivals)
        {
            if (thing.IsClient) thing.Notify(LifecycleStep.StartClient);
            if (thing.IsOwned) thing.Notify(LifecycleStep.StartAuthority);
        }
        foreach (var (thing, _) in arrivals)
            if (thing.IsLocalPlayer) thing.Notify(LifecycleStep.StartLocalPlayer);
    }

    private NetworkObject? Make(SpawnMessage message)
    {
        // In a host the server has made it already.
        if (ServerOfHost?.Objects is { } server) return server.Spawned.GetValueOrDefault(message.NetworkId);
        if (message.SceneId != 0) return TakeFromScene(message);
        var made = _handlers.TryGetValue(message.AssetId, out var handler) ? handler.Spawn(message) : MakeFromTemplate(message);
        var thing = made?.Find<NetworkObject>();
        if (thing == null) Log.Error($"An object of the template {message.AssetId:X8} cannot appear: {(made == null
            ? "register its template, or a spawn handler, on the client" : $"{made} has no NetworkObject")}.");
        return thing;
    }

    private SceneObject? MakeFromTemplate(SpawnMessage message)
    {
        if (!_templates.TryGetValue(message.AssetId, out var template))
        {
            // The manager's lists may have grown since the client started.
            foreach (var known in session.Manager!.AllTemplates) SetTemplate(known);
            if (!_templates.TryGetValue(message.AssetId, out template)) return null;
        }
        var thing = template.Instantiate(message.Position, message.Rotation);
        thing.Transform.LocalScale = message.Scale;
        return thing;
    }

    private NetworkObject? TakeFromScene(SpawnMessage message)
    {
        if (!_inScene.TryGetValue(message.SceneId, out var thing) || thing.IsDestroyed)
        {
            foreach (var candidate in Search.All<NetworkObject>(alsoInactive: true))
                if (candidate.SceneId != 0) _inScene[candidate.SceneId] = candidate;
            if (!_inScene.TryGetValue(message.SceneId, out thing))
            {
                Log.Error($"The server spawned the scene object {message.SceneId:X16}, which this client's scene lacks. "
                    + "They may have loaded different scenes.");
                return null;
            }
            // By a script of the room, which may do so on this client alone.
            if (thing.IsDestroyed) return null;
        }
        thing.Transform.SetPose(message.Position, message.Rotation);
        thing.WaitsForServer = false;
        thing.SceneObject.ActiveSelf = true;
        // Last, as for what is made from a template: its components are created in the size that the author gave it.
        thing.Transform.LocalScale = message.Scale;
        return thing;
    }

    private void ReadState(NetworkObject thing, ReadOnlySpan<byte> state)
    {
        if (thing.IsServer)
        {
            // The host has the values; what a client would be told on arrival is told now.
            ServerOfHost!.Visibility.ShowToHost(thing, true);
            foreach (var component in thing.Components) component.TellHooks();
            return;
        }
        thing.RestoreValues(state);
    }

    private void Change(NetworkConnection? _, ref MessageReader reader)
    {
        var id = reader.ReadUInt();
        if (!Spawned.TryGetValue(id, out var thing) || thing.IsServer)
        {
            reader.ReadRaw(reader.Remaining);
            return;
        }
        while (reader.Remaining > 0)
        {
            var number = reader.ReadUInt();
            var values = reader.ReadBlock();
            if (number < thing.Components.Count) ReadState(thing.Components[(int)number], values, StateForm.Changes);
        }
    }

    public static void ReadState(NetworkComponent component, MessageReader values, StateForm form)
    {
        try { component.ReadState(ref values, form); }
        catch (Exception failure) { Log.Error($"{component}: taking over the server's values failed. {failure}"); }
        if (values.Failed) Log.Warning($"{component}: the server sent values of another make.");
    }

    private void SetOwned(NetworkObject thing, bool owned)
    {
        if (thing.IsOwned == owned) return;
        thing.IsOwned = owned;
        if (!thing.IsServer) session.Poses.ChangeOwner(thing);
        thing.Notify(owned ? LifecycleStep.StartAuthority : LifecycleStep.StopAuthority);
    }

    private void Remove(NetworkObject thing)
    {
        Forget(thing);
        if (thing.IsServer) ServerOfHost?.Visibility.ShowToHost(thing, false);
        else if (thing.SceneId != 0) SceneObjects.SetAside(thing);
        else if (_handlers.TryGetValue(thing.AssetId, out var handler)) handler.Unspawn(thing.SceneObject);
        else thing.SceneObject.Destroy();
    }

    private ServerSession? ServerOfHost => ServerSession.Of(World.Current) is { IsActive: true } server ? server : null;

    private readonly record struct Arrival(NetworkObject Thing, byte[] State);
}

/// <summary>How a client makes objects of one template, and what it does with them when they leave its view.</summary>
internal sealed record SpawnHandler(Func<SpawnMessage, SceneObject?> Spawn, Action<SceneObject> Unspawn);
