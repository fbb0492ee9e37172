/*
 * Keeps the forms of colliders in a bounding-box tree and answers rays, ball casts and overlaps
 * from it. A question first gathers candidates by their bounds, then lets each form test its exact
 * shape; only the single ray leaves both to the tree. Candidate list, filter and query shapes are
 * shared between calls, so one question must end before the next begins. Nothing here follows
 * moved objects: callers refresh the physics world first.
 */
using System.Numerics;
using Jitter2.Collision;
using Jitter2.Collision.Shapes;
using Jitter2.DataStructures;
using Jitter2.LinearMath;

namespace Kovra.Engine;

/// <summary>Which colliders a query wants to hear of.</summary>
internal readonly record struct Filter(int Layers, bool AlsoTriggers)
{
    /// <summary>
    /// The shift binds tighter than the mask: layer 3 gives 1 &lt;&lt; 3 = 8, so a mask of 12
    /// accepts it and a mask of 4 does not.
    /// </summary>
    public bool Accepts(Collider collider) =>
        (Layers & 1 << collider.SceneObject.Layer) != 0 && (AlsoTriggers || !collider.IsTrigger);
}

/// <summary>All live colliders of a world, found by their place.</summary>
internal sealed class Space
{
    // Beyond this a cast has no exact answer any more.
    private const float LongestCast = 10_000;

    /// <summary>
    /// The tree's own pair filter refuses every pair, since the tree only serves queries here.
    /// </summary>
    private readonly DynamicTree _tree = new(static (_, _) => false);
    private readonly List<Form> _near = [];
    private readonly DynamicTree.RayCastFilterPre _accepts;
    private readonly SphereShape _ball = new(1);
    private readonly BoxShape _box = new(1);
    private Filter _filter;

    /// <summary>
    /// Built once and reading the field, so a ray needs no new delegate; the field must be set
    /// before each cast.
    /// </summary>
    public Space() => _accepts = proxy => _filter.Accepts(((Form)proxy).Owner);

    /// <summary>Takes the form in, or notes its new bounds.</summary>
    public void Put(Form form)
    {
        if (form.IsInTree) _tree.Update(form);
        else _tree.AddProxy(form, active: false);
    }

    public void Remove(Form? form)
    {
        // Null and forms that were never put in are passed over, so a collider can call this
        // without checking.
        if (form is { IsInTree: true }) _tree.RemoveProxy(form);
    }

    /// <summary>The forms whose bounds touch the box. The list is used again by the next question.</summary>
    public List<Form> Near(Bounds box)
    {
        _near.Clear();
        var sink = new FormSink(_near);
        _tree.Query(ref sink, new JBoundingBox(box.Min, box.Max));
        return _near;
    }

    public bool Ray(Ray ray, float length, Filter filter, out RayHit hit)
    {
        hit = default;
        _filter = filter;
        if (!IsUsable(ray) || !_tree.RayCast(ray.Origin, ray.Direction, length, _accepts, null,
            out var proxy, out var normal, out var distance))
            return false;
        hit = new RayHit(((Form)proxy!).Owner, ray.At(distance), normal, distance);
        return true;
    }

    public int RayAll(Ray ray, float length, Filter filter, RayHit[] hits)
    {
        if (!IsUsable(ray)) return 0;
        _near.Clear();
        var sink = new FormSink(_near);
        // This query knows no length, so what lies too far is dropped in the loop below.
        _tree.Query(ref sink, ray.Origin, ray.Direction);
        var count = 0;
        foreach (var form in _near)
        {
            if (!filter.Accepts(form.Owner) || !form.Ray(ray.Origin, ray.Direction, out var normal, out var distance) || distance > length)
                continue;
            // Insertion from the back keeps the hits sorted, equal distances in the order found.
            // With room for two, distances 5, 3, 4 give [5], [3, 5], [3, 4].
            var place = count;
            while (place > 0 && hits[place - 1].Distance > distance) place--;
            if (place == hits.Length) continue;
            // Counted before the copy, so that the shift covers just the later hits; in a full
            // array the farthest falls out.
            if (count < hits.Length) count++;
            Array.Copy(hits, place, hits, place + 1, count - place - 1);
            hits[place] = new RayHit(form.Owner, ray.At(distance), normal, distance);
        }
        return count;
    }

    public bool SphereCast(Ray ray, float radius, float length, Filter filter, out RayHit hit)
    {
        hit = default;
        if (!IsUsable(ray)) return false;
        var ball = Ball(ray.Origin, radius);
        // The clamp also makes an infinite length finite; infinity times a zero component would be
        // NaN.
        var way = ray.Direction * Math.Clamp(length, 0, LongestCast);
        var start = ball.Bounds;
        var first = new Impact { Share = 1 };
        Form? met = null;
        // Every sweep gets the same impact, so the last form to answer true must be the one it
        // describes.
        foreach (var form in Near(start.Including(start with { Center = start.Center + way })))
            if (filter.Accepts(form.Owner) && form.Sweep(ball, way, overlapStops: false, ref first)) met = form;
        if (met == null) return false;
        hit = new RayHit(met.Owner, first.Point, first.Normal, way.Length() * first.Share);
        return true;
    }

    public int Overlap(in Placed shape, Filter filter, Collider[] found)
    {
        var count = 0;
        if (!shape.Position.IsFinite()) return 0;
        foreach (var form in Near(shape.Bounds))
        {
            if (count == found.Length) break;
            if (filter.Accepts(form.Owner) && form.Overlaps(shape)) found[count++] = form.Owner;
        }
        return count;
    }

    /// <summary>A shape to ask with, good for one question.</summary>
    public Placed Ball(Vector3 center, float radius)
    {
        // The one ball is resized, which also changes any Placed made from it earlier.
        _ball.Radius = Shapes.Positive(radius);
        return new Placed(_ball, center, Quaternion.Identity);
    }

    public Placed Box(Vector3 center, Vector3 size, Quaternion rotation)
    {
        _box.Size = Shapes.Positive(size);
        return new Placed(_box, center, rotation);
    }

    private static bool IsUsable(Ray ray) => ray.Direction != default && ray.Origin.IsFinite() && ray.Direction.IsFinite();

    private readonly struct FormSink(List<Form> found) : ISink<IDynamicTreeProxy>
    {
        public void Add(in IDynamicTreeProxy proxy) => found.Add((Form)proxy);
    }
}
