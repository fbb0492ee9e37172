using Kovra.Engine;

namespace Kovra.Netcode;

/// <summary>Who sees what, and what has to be said when that changes.</summary>
internal sealed class Visibility(ServerSession session)
{
    private readonly List<NetworkConnection> _found = [];
    private InterestManagement? _rules;

    /// <summary>Null while everybody sees everything.</summary>
    public InterestManagement? Rules => _rules.OrNone();

    /// <summary>All ready connections.</summary>
    public Audience Everyone { get; private set; } = Audience.Nobody;

    public void Use(InterestManagement rules)
    {
        _rules = rules;
        RebuildAll();
    }

    public void StopUsing(InterestManagement rules)
    {
        if (_rules != rules) return;
        _rules = null;
        RebuildAll();
    }

    /// <summary>The connection sees from now on what it may, all of it at one moment.</summary>
    public void Begin(NetworkConnection connection)
    {
        if (connection.IsReady || !connection.IsOpen) return;
        connection.IsReady = true;
        // Many objects share one audience: each is worked out once.
        var (former, next) = (Everyone, Everyone.With(connection));
        Everyone = next;
        connection.Send(default(SpawnsBegin));
        foreach (var thing in session.Objects.Spawned.Values)
        {
            if (Rules is { } rules && thing.Owner != connection && !rules.CanObserve(thing, connection)) continue;
            session.Objects.Show(thing, connection);
            if (thing.Observers != former) (former, next) = (thing.Observers, thing.Observers.With(connection));
            thing.Observers = next;
        }
        connection.Send(default(SpawnsEnd));
    }

    /// <summary>The connection sees nothing from now on. Its client clears away by itself.</summary>
    public void End(NetworkConnection connection)
    {
        if (!connection.IsReady) return;
        connection.IsReady = false;
        var (former, next) = (Everyone, Everyone.Without(connection));
        Everyone = next;
        foreach (var thing in session.Objects.Spawned.Values)
        {
            if (thing.Observers != former) (former, next) = (thing.Observers, thing.Observers.Without(connection));
            thing.Observers = next;
        }
    }

    /// <summary>Looks again for everybody who shall see the object, and tells those for whom it appears or goes.</summary>
    public void Rebuild(NetworkObject thing)
    {
        if (!thing.IsServer || thing.IsStarting) return;
        var before = thing.Observers;
        var now = FindObservers(thing);
        if (now.SameAs(before)) return;

        var newcomers = now.Without(before);
        if (!newcomers.IsEmpty) session.Objects.Show(thing, newcomers);
        thing.Observers = now;
        var leavers = before.Without(now);
        if (!leavers.IsEmpty) session.Objects.Hide(thing, leavers);
    }

    public void ShowToHost(NetworkObject thing, bool visible)
    {
        if (Rules is { } rules) rules.SetHostVisibility(thing, visible);
        else thing.ShowRenderers(visible);
    }

    private void RebuildAll()
    {
        if (!session.IsActive) return;
        foreach (var thing in session.Objects.Spawned.Values) Rebuild(thing);
    }

    private Audience FindObservers(NetworkObject thing)
    {
        if (Rules is not { } rules) return Everyone;
        _found.Clear();
        rules.FindObservers(thing, _found);
        if (thing.Owner is { } owner) _found.Add(owner);
        _found.RemoveAll(static connection => !connection.IsReady);
        var found = Audience.Of(_found);
        return found.SameAs(Everyone) ? Everyone : found;
    }
}
