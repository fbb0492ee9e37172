namespace Kovra.Engine;

/// <summary>
/// The physics of one world. Colliders that were moved are noted and brought to their new place when somebody asks or
/// the next step comes, so that what stands still costs nothing.
/// </summary>
internal sealed class PhysicsWorld : IDisposable
{
    private readonly World _world;
    private readonly Touches _touches = new();
    private readonly List<Collider> _noted = [];
    private readonly List<Collider> _changed = [];
    private readonly List<(Collider Walker, Collider Trigger)> _crossings = [];

    private PhysicsWorld(World world)
    {
        _world = world;
        world.On(FrameStep.Physics, Step);
        world.On(FrameStep.Settle, () => Simulation.ShowBetweenSteps(world.Clock.FixedFraction));
    }

    public static PhysicsWorld Of(World world) => world.Service(static world => new PhysicsWorld(world));

    /// <summary>The 2D colliders and bodies have physics of their own, so that they meet only each other.</summary>
    public static PhysicsWorld Of(World world, bool is2D) =>
        is2D ? world.Service(static world => new Flat(new PhysicsWorld(world))).Physics : Of(world);

    public Space Space { get; } = new();
    public Simulation Simulation { get; } = new();

    /// <summary>Called by the collider itself, once until it was brought to its place.</summary>
    public void Note(Collider collider) => _noted.Add(collider);

    /// <summary>Its touches have to be looked for anew.</summary>
    public void Changed(Collider collider)
    {
        if (collider.HasChanged) return;
        collider.HasChanged = true;
        _changed.Add(collider);
    }

    /// <summary>On a slow machine people run right through a trigger within one frame. It shall hear of them all the same.</summary>
    public void NoteCrossing(Collider walker, Collider trigger) => _crossings.Add((walker, trigger));

    /// <summary>Brings every collider to where its object is now.</summary>
    public void Refresh()
    {
        // The list may grow meanwhile: reading a pose can move what is laid out only then.
        for (var i = 0; i < _noted.Count; i++)
        {
            var collider = _noted[i];
            collider.IsNoted = false;
            if (collider.Physics == null) continue;
            Try(collider, static collider => collider.Follow());
            Changed(collider);
        }
        _noted.Clear();
    }

    public void Dispose() => Simulation.Dispose();

    private void Step()
    {
        Refresh();
        foreach (var collider in _changed)
            if (collider.Physics != null) Try(collider, static collider => collider.Physics!.Simulation.Follow(collider));
        Simulation.Step(_world.Clock.FixedDelta);
        Refresh();
        _touches.Search(_changed, Space);
        _touches.Take(_crossings);
        _touches.Take(Simulation.Met);
        _touches.Sort();
        foreach (var collider in _changed) collider.HasChanged = false;
        _changed.Clear();
        // The next step finds out whether they are still there.
        foreach (var (walker, _) in _crossings) Changed(walker);
        _crossings.Clear();

        // Whoever is told of a touch was started before.
        _world.Lifecycle.StartWaiting();
        _touches.Tell();
    }

    /// <summary>A collider that cannot be used, because its mesh is broken, is no reason to stop all others.</summary>
    private static void Try(Collider collider, Action<Collider> call)
    {
        try { call(collider); }
        catch (Exception failure) { Log.Error($"{collider}: its shape cannot be used. {failure}"); }
    }

    private sealed record Flat(PhysicsWorld Physics) : IDisposable
    {
        public void Dispose() => Physics.Dispose();
    }
}
