using Kovra.Engine;

namespace Kovra.Netcode;

/// <summary>
/// Decides which clients see which objects. Add one to the manager's object: it takes effect at once, also while the
/// server runs. Without one, every ready client sees everything. The owner of an object sees it in any case.
/// </summary>
[OnlyOne]
public abstract class InterestManagement : Behaviour
{
    /// <summary>Asked for each object when a client gets ready, which is before it has a player.</summary>
    public abstract bool CanObserve(NetworkObject thing, NetworkConnection connection);

    /// <summary>Adds all connections that shall see the object.</summary>
    public abstract void FindObservers(NetworkObject thing, ICollection<NetworkConnection> observers);

    /// <summary>The object was spawned on the server; its observers are looked for next.</summary>
    public virtual void OnSpawned(NetworkObject thing) { }
    public virtual void OnGone(NetworkObject thing) { }

    /// <summary>
    /// In a host the server's own copy of an object is what the person at the screen sees, so it cannot go away when they
    /// should not see it. Its renderers are switched instead.
    /// </summary>
    public virtual void SetHostVisibility(NetworkObject thing, bool visible) => thing.ShowRenderers(visible);

    protected override void OnEnabled() => ServerSession.Of(SceneObject.World).Visibility.Use(this);
    protected override void OnDisabled() => ServerSession.Of(SceneObject.World).Visibility.StopUsing(this);
}
