using Kovra.Engine;

namespace Kovra.Netcode;

/// <summary>
/// Gives a scene object one identity on the server and on all clients. The networked components on it and below it
/// belong to it.
/// </summary>
[OnlyOne, Order(CreatedFirst), OpenToPacks]
public sealed class NetworkObject : Behaviour
{
    // In a loading scene, networked objects have to step aside before anything on them is created.
    private const int CreatedFirst = -20000;

    private readonly List<NetworkComponent> _components = [];
    private List<Renderer>? _hidden;

    /// <summary>Says which template a client has to make the object from; 0 for none. It follows from the template's name.</summary>
    [NotInScenes]
    public uint AssetId
    {
        get => field != 0 ? field : SceneObject.Template is { } template ? AssetIdOf(template) : 0;
        set;
    }

    /// <summary>Says which object of the scene this is, the same for all who load the scene; 0 for objects made later.</summary>
    [NotInScenes] public ulong SceneId { get; internal set; }

    /// <summary>0 while the object is not spawned.</summary>
    [NotInScenes] public uint NetworkId { get; internal set; }

    [NotInScenes] public bool IsServer { get; internal set; }
    [NotInScenes] public bool IsClient { get; internal set; }
    [NotInScenes] public bool IsLocalPlayer { get; internal set; }
    [NotInScenes] public bool IsOwned { get; internal set; }

    /// <summary>On the server: the connection that may command and move the object.</summary>
    [NotInScenes] public NetworkConnection? Owner { get; internal set; }

    /// <summary>In an order that is the same on all copies.</summary>
    [NotInScenes] public IReadOnlyList<NetworkComponent> Components => _components;

    public bool IsObservedBy(NetworkConnection connection) => Observers.Contains(connection);

    /// <summary>On the server: puts the object into a client's hands. It moves the object from then on.</summary>
    public void GiveTo(NetworkConnection owner) => SetOwner(owner);

    /// <summary>On the server: takes the object back into the server's own hands.</summary>
    public void TakeBack() => SetOwner(null);

    /// <summary>The synced values of all components as they are now, for <see cref="RestoreValues"/>.</summary>
    public byte[] SaveValues()
    {
        FindComponents();
        var writer = new MessageWriter();
        WriteState(writer);
        return writer.Written.ToArray();
    }

    /// <summary>For a copy that a client keeps for later use: takes saved values as if the server had sent them, hooks included.</summary>
    public void RestoreValues(ReadOnlySpan<byte> saved)
    {
        var reader = new MessageReader(saved);
        // Components that only one side has added come last and are passed over.
        for (var i = 0; i < _components.Count && reader.Remaining > 0; i++)
            ClientObjects.ReadState(_components[i], reader.ReadBlock(), StateForm.Whole);
    }

    /// <summary>A spawned object of the current world; on a host the server's and the client's are the same.</summary>
    public static NetworkObject? Find(uint networkId)
    {
        var world = World.Current;
        return ServerSession.Of(world).Objects.Spawned.GetValueOrDefault(networkId)
            ?? ClientSession.Of(world).Objects.Spawned.GetValueOrDefault(networkId);
    }

    public static uint AssetIdOf(Template template) => WireId.Hash(template.Name);

    public static void Write(MessageWriter writer, NetworkObject? thing) => new ObjectLink(thing).Write(writer);
    public static NetworkObject? Read(ref MessageReader reader) => ObjectLink.Read(ref reader).Object;

    protected override void OnCreated()
    {
        if (!SceneObject.Scene.IsLoaded) SceneObjects.SetAside(SceneObject.Scene);
        FindComponents();
    }

    protected override void OnDestroyed()
    {
        if (IsServer) ServerSession.Of(SceneObject.World).Objects.Destroy(this);
        if (IsClient) ClientSession.Of(SceneObject.World).Objects.Forget(this);
    }

    // ---- kept by the layer ----

    internal Audience Observers { get; set; } = Audience.Nobody;

    internal uint FirstPoseId { get; set; }

    /// <summary>The object stands in the scene and becomes active when the server starts.</summary>
    internal bool WaitsForServer { get; set; }

    /// <summary>Inside the server-start notices: nobody is shown the object before its values are complete.</summary>
    internal bool IsStarting { get; set; }

    /// <summary>
    /// Numbers the networked components. Those of the template come first and keep their numbers; what only one side adds
    /// before the spawn comes after them and disturbs nobody.
    /// </summary>
    internal void FindComponents()
    {
        AddFrom(SceneObject);

        void AddFrom(SceneObject thing)
        {
            foreach (var component in thing.Components)
            {
                if (component is not NetworkComponent { Number: < 0 } networked) continue;
                networked.NetworkObject = this;
                networked.Number = _components.Count;
                _components.Add(networked);
            }
            foreach (var child in thing.Transform.Children)
                if (child.SceneObject.Find<NetworkObject>() == null) AddFrom(child.SceneObject);
        }
    }

    /// <summary>Where several worlds share a process, code that runs in one of them finds the session and singletons of that one.</summary>
    internal void RequireOwnWorld()
    {
        if (SceneObject.World != World.Current)
            throw new InvalidOperationException($"{this} was acted on from another world. Enter its own first; in a test, use peer.Do.");
    }

    internal void WriteState(MessageWriter writer)
    {
        foreach (var component in _components)
        {
            var start = writer.BeginBlock();
            component.WriteState(writer);
            writer.EndBlock(start);
        }
    }

    internal void NoteChange() => ServerSession.Of(SceneObject.World).Objects.NoteChange(this);

    internal void Notify(LifecycleStep step)
    {
        foreach (var component in _components)
            if (!component.IsDestroyed) component.Notify(step);
    }

    /// <summary>Switches back on only what was on before.</summary>
    internal void ShowRenderers(bool visible)
    {
        if (visible == (_hidden == null)) return;
        if (visible)
        {
            foreach (var renderer in _hidden!) renderer.Enabled = true;
            _hidden = null;
            return;
        }
        _hidden = SceneObject.FindAllInChildren<Renderer>(alsoInactive: true);
        _hidden.RemoveAll(static renderer => !renderer.Enabled);
        foreach (var renderer in _hidden) renderer.Enabled = false;
    }

    private void SetOwner(NetworkConnection? owner)
    {
        RequireOwnWorld();
        ServerSession.Of(SceneObject.World).Objects.SetOwner(this, owner);
    }
}
