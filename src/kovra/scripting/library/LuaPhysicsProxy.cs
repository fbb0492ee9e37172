/*
 * Answers ray and overlap queries in 3D and 2D with proxies for the colliders' objects. A ray
 * gives its hit or null, an overlap a Lua table. OverlapSphere alone writes into the shared
 * buffer, which each call reuses.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Scripting;
using Lua;

/// <summary>Asks what lies on a ray or within a ball.</summary>
public sealed class LuaPhysicsProxy(Interpreter script) : GlobalLibrary(script)
{
    /// <summary>
    /// Colliders beyond the sixteenth do not fit the buffer and are missing from the answer.
    /// </summary>
    private const int MaxOverlapHits = 16;

    private readonly Collider[] OverlapBuffer = new Collider[MaxOverlapHits];

    public LuaSceneObjectProxy? Raycast(float ox, float oy, float oz, float dx, float dy, float dz, [AnyNumber] float maxDist) =>
        Physics.RayCast(new Ray(new(ox, oy, oz), new(dx, dy, dz)), out var hit, maxDist) ? ProxyOf(hit.Collider) : null;

    public LuaSceneObjectProxy? Raycast2D(float ox, float oy, float dx, float dy, [AnyNumber] float maxDist) =>
        Physics2D.RayCast(new Ray2D(new(ox, oy), new(dx, dy)), out var hit, maxDist) ? ProxyOf(hit.Collider) : null;

    /// <summary>
    /// The query fills the buffer first and its count limits Take; entries after that may be left
    /// over from an earlier call.
    /// </summary>
    public LuaTable OverlapSphere(float x, float y, float z, float radius) =>
        ProxiesOf(OverlapBuffer.Take(Physics.OverlapSphere(new Vector3(x, y, z), radius, OverlapBuffer, Layers.All)));

    public LuaTable OverlapCircle2D(float x, float y, float radius) => ProxiesOf(Physics2D.OverlapCircle(new Vector2(x, y), radius));

    private LuaSceneObjectProxy? ProxyOf(Collider collider) => LuaSceneObjectProxy.OfNearest(Script, collider.SceneObject);

    private LuaTable ProxiesOf(IEnumerable<Collider> colliders) => LuaTables.Sequence(colliders.Select(ProxyOf));
}
