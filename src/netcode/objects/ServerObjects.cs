using Kovra.Engine;

namespace Kovra.Netcode;

/// <summary>The networked objects that live on the server: how they come, change hands, change values and go.</summary>
internal sealed class ServerObjects(ServerSession session)
{
    private readonly MessageWriter _writer = new();
    private readonly List<NetworkObject> _changed = [];
    private uint _lastId;

    /// <summary>By network id; the oldest first.</summary>
    public SortedList<uint, NetworkObject> Spawned { get; } = [];

    public void Spawn(NetworkObject thing, NetworkConnection? owner, bool asPlayer = false)
    {
        if (thing.IsServer)
        {
            Log.Warning($"{thing} is spawned already.");
            return;
        }
        if (owner is { IsOpen: false }) owner = null;
        thing.FindComponents();
        thing.NetworkId = ++_lastId;
        thing.Owner = owner;
        owner?.OwnedObjects.Add(thing);
        if (asPlayer && owner != null) owner.Player = thing;
        thing.IsServer = true;
        thing.IsStarting = true;
        Spawned.Add(thing.NetworkId, thing);
        session.Poses.Add(thing);

        thing.Notify(LifecycleStep.StartServer);
        session.Visibility.Rules?.OnSpawned(thing);
        thing.IsStarting = false;
        if (thing.IsServer) session.Visibility.Rebuild(thing);
    }

    /// <summary>Takes the object away from everybody. The scene object itself is left to the caller.</summary>
    public void Destroy(NetworkObject thing)
    {
        if (!thing.IsServer) return;
        Hide(thing, thing.Observers);
        thing.Notify(LifecycleStep.StopServer);
        session.Visibility.Rules?.OnGone(thing);
        Spawned.Remove(thing.NetworkId);
        session.Poses.Remove(thing);
        thing.Owner?.OwnedObjects.Remove(thing);
        if (thing.Owner?.Player == thing) thing.Owner.Player = null;
        thing.Owner = null;
        thing.Observers = Audience.Nobody;
        thing.IsServer = false;
        // In a host the client part still has to say goodbye to it by this number.
        if (!thing.IsClient) thing.NetworkId = 0;
    }

    public void SetOwner(NetworkObject thing, NetworkConnection? owner)
    {
        if (!thing.IsServer || thing.Owner == owner || owner is { IsOpen: false }) return;
        if (thing.Owner?.Player == thing) thing.Owner.Player = null;
        thing.Owner?.OwnedObjects.Remove(thing);
        thing.Owner = owner;
        owner?.OwnedObjects.Add(thing);
        // The new owner may not have seen it so far, the former one may see it no longer.
        session.Visibility.Rebuild(thing);
        _writer.Clear();
        _writer.WriteUShort(OwnerMessage.WireId);
        new OwnerMessage { id = thing.NetworkId, owner = owner?.Id ?? -1 }.Write(_writer);
        session.Outbox.Send(thing.Observers, _writer.Written, Channel.Reliable);
        session.Poses.ChangeOwner(thing);
        thing.Notify(LifecycleStep.OwnerChanged);
    }

    /// <summary>What a leaving client held stays in the room.</summary>
    public void ReleaseAll(NetworkConnection connection)
    {
        foreach (var thing in connection.OwnedObjects.ToArray()) SetOwner(thing, null);
    }

    public void Show(NetworkObject thing, NetworkConnection to)
    {
        WriteSpawn(thing);
        session.Outbox.Send(to, _writer.Written, Channel.Reliable);
    }

    public void Show(NetworkObject thing, Audience to)
    {
        WriteSpawn(thing);
        session.Outbox.Send(to, _writer.Written, Channel.Reliable);
    }

    public void Hide(NetworkObject thing, Audience from)
    {
        _writer.Clear();
        _writer.WriteUShort(GoneMessage.WireId);
        new GoneMessage { id = thing.NetworkId }.Write(_writer);
        session.Outbox.Send(from, _writer.Written, Channel.Reliable);
    }

    public void NoteChange(NetworkObject thing) => _changed.Add(thing);

    public void SendChanges()
    {
        foreach (var thing in _changed) SendChanges(thing);
        _changed.Clear();
    }

    public void SendChanges(NetworkObject thing)
    {
        if (!thing.IsServer) return;
        _writer.Clear();
        _writer.WriteUShort(MessageKind.Changes);
        _writer.WriteUInt(thing.NetworkId);
        var any = false;
        for (var i = 0; i < thing.Components.Count; i++)
        {
            var component = thing.Components[i];
            if (!component.HasUnsent) continue;
            any = true;
            _writer.WriteUInt((uint)component.Number);
            var start = _writer.BeginBlock();
            component.WriteUnsent(_writer);
            _writer.EndBlock(start);
        }
        if (any) session.Outbox.Send(thing.Observers, _writer.Written, Channel.Reliable);
    }

    /// <summary>Ends all objects with the server: made ones go, those of the scene wait for the next server.</summary>
    public void Clear()
    {
        foreach (var thing in Spawned.Values.Reverse().ToArray())
        {
            Destroy(thing);
            if (thing.SceneId == 0) thing.SceneObject.Destroy();
            else SceneObjects.SetAside(thing);
        }
        _changed.Clear();
        _lastId = 0;
    }

    private void WriteSpawn(NetworkObject thing)
    {
        // Those who see it already get what is new first; after that, the newcomer's state and theirs are the same.
        SendChanges(thing);
        _writer.Clear();
        _writer.WriteUShort(MessageKind.Spawn);
        SpawnMessage.Write(_writer, thing);
        thing.WriteState(_writer);
    }
}
