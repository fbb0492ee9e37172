/*
 * Steps the physics library and links it to the engine's bodies and colliders. Follow sorts each
 * solid collider into a part of a simulated body or an obstacle of its own. Step lets the bodies
 * write their state into the library, runs it, then has them read the result back. During that run
 * the library calls the two filters here, which fill Met; contacts with mesh surfaces are
 * registered from the first filter.
 */
using System.Numerics;
using Jitter2.Collision;
using Jitter2.Collision.Shapes;
using Jitter2.LinearMath;

namespace Kovra.Engine;

/// <summary>The bodies of a world and what they bump into.</summary>
internal sealed class Simulation : IBroadPhaseFilter, INarrowPhaseFilter, IDisposable
{
    public const float Friction = 0.5f;
    public const float Gravity = -9.81f;

    private readonly List<SimulatedBody> _bodies = [];
    /// <summary>
    /// Kept for the broad phase filter, which isn't handed the step's length but needs it to
    /// foresee contacts.
    /// </summary>
    private float _seconds;

    public Simulation()
    {
        Library = new Jitter2.World { Gravity = new JVector(0, Gravity, 0), BroadPhaseFilter = this, NarrowPhaseFilter = this };
    }

    public Jitter2.World Library { get; }

    /// <summary>Which colliders met in the last step; the normal points away from the second one.</summary>
    public List<(Collider One, Collider Other, Vector3 Point, Vector3 Normal)> Met { get; } = [];

    public SimulatedBody Add(RigidBody owner)
    {
        var body = new SimulatedBody(owner, this);
        _bodies.Add(body);
        return body;
    }

    /// <summary>
    /// Leaves the body's colliders without a part; they collide again only once Follow is called
    /// for them.
    /// </summary>
    public void Remove(SimulatedBody body)
    {
        _bodies.Remove(body);
        body.Remove();
    }

    /// <summary>Takes over the collider's shape, its pose, and to which body it belongs.</summary>
    public void Follow(Collider collider)
    {
        var isSolid = !collider.IsTrigger && collider.CurrentForm != null;
        var body = isSolid && collider is not CharacterController ? collider.Body?.Simulated : null;
        // Must come before body.Follow, which lists a collider only when its Part is null;
        // otherwise it would stay in the old body's list. A collider turned trigger has a null
        // body here, so it is dropped too.
        if (collider.Part is { } part && part.Body != body) part.Body.Drop(collider);
        if (body != null || !isSolid) RemoveObstacle(collider);
        if (body != null) body.Follow(collider);
        else if (isSolid) (collider.Obstacle ??= new Obstacle(collider, this)).Follow();
    }

    public void Forget(Collider collider)
    {
        collider.Part?.Body.Drop(collider);
        RemoveObstacle(collider);
    }

    public void Step(float seconds)
    {
        Met.Clear();
        _seconds = seconds;
        foreach (var body in _bodies) body.BeforeStep(seconds);
        // One thread only, as the filters add to Met without a lock.
        Library.Step(seconds, multiThread: false);
        foreach (var body in _bodies) body.AfterStep();
    }

    public void ShowBetweenSteps(float share)
    {
        foreach (var body in _bodies) body.ShowBetweenSteps(share);
    }

    public MeshSurface AddSurface(MeshForm mesh, Jitter2.Dynamics.RigidBody body)
    {
        var surface = new MeshSurface(mesh, body);
        Library.DynamicTree.AddProxy(surface, active: false);
        return surface;
    }

    public void Remove(MeshSurface? surface)
    {
        if (surface != null) Library.DynamicTree.RemoveProxy(surface);
    }

    public void Dispose() => Library.Dispose();

    bool IBroadPhaseFilter.Filter(IDynamicTreeProxy one, IDynamicTreeProxy other)
    {
        if (one is RigidBodyShape && other is RigidBodyShape) return true;
        // Puts the mesh second, so one test serves both orders.
        if (one is MeshSurface) (one, other) = (other, one);
        // Two meshes pass through each other; a mesh and a shape are worked out here.
        if (one is RigidBodyShape shape && other is MeshSurface surface && surface.Meet(shape, _seconds, out var point, out var normal))
            Met.Add((OwnerOf(shape), surface.Owner, point, normal));
        return false;
    }

    bool INarrowPhaseFilter.Filter(RigidBodyShape one, RigidBodyShape other, ref JVector pointOnOne,
        ref JVector pointOnOther, ref JVector normal, ref float penetration)
    {
        // Negated to point away from the second collider, as Met promises; Meet's normal already
        // does.
        Met.Add((OwnerOf(one), OwnerOf(other), pointOnOne, -normal));
        return true;
    }

    /// <summary>
    /// Obstacles add their hull without a PartShape, so their collider is found in the body's Tag.
    /// </summary>
    private static Collider OwnerOf(RigidBodyShape shape) => shape is PartShape part ? part.Owner : (Collider)shape.RigidBody!.Tag!;

    private static void RemoveObstacle(Collider collider)
    {
        collider.Obstacle?.Remove();
        collider.Obstacle = null;
    }
}
