using System.Numerics;

namespace Kovra.Engine;

/// <summary>
/// Tracks contacts, and tells both sides when one begins, goes on and ends. Two colliders that neither a body nor a
/// character moves do not report each other, or every zone would report the floor for ever.
/// </summary>
internal sealed class Touches
{
    private readonly Dictionary<(Collider, Collider, bool IsTrigger), Touch> _known = [];
    private readonly List<Touch> _all = [];
    private readonly List<(TouchStep Step, Touch Touch)> _news = [];

    // What tumbles begins and ends touches in every step.
    private readonly Stack<Touch> _spare = [];
    private long _now;

    /// <summary>Looks for what overlaps a trigger now, wherever something changed.</summary>
    public void Search(List<Collider> changed, Space space)
    {
        _now++;
        foreach (var collider in changed)
        {
            if (collider.Physics == null || collider.CurrentForm is not { } form) continue;
            foreach (var near in space.Near(form.Bounds))
            {
                var other = near.Owner;
                if (!(collider.IsTrigger || other.IsTrigger) || collider == other || !CanMeet(collider, other)) continue;
                if (Overlap(form, near)) Note(collider, other, isTrigger: true, default, default);
            }
        }
    }

    /// <summary>Takes over who went through which trigger since the last step.</summary>
    public void Take(List<(Collider Walker, Collider Trigger)> crossings)
    {
        foreach (var (walker, trigger) in crossings)
            if (walker.Physics != null && trigger.Physics != null && CanMeet(walker, trigger))
                Note(walker, trigger, isTrigger: true, default, default);
    }

    /// <summary>Takes over which solid colliders met in the simulation of bodies.</summary>
    public void Take(List<(Collider One, Collider Other, Vector3 Point, Vector3 Normal)> met)
    {
        foreach (var (one, other, point, normal) in met) Note(one, other, isTrigger: false, point, normal);
    }

    /// <summary>Decides for each touch whether it begins, goes on or has ended.</summary>
    public void Sort()
    {
        var kept = 0;
        for (var i = 0; i < _all.Count; i++)
        {
            var touch = _all[i];
            // What neither side had reason to look at again is as it was.
            var lasts = touch.LastSeen == _now || !touch.One.HasChanged && !touch.Other.HasChanged;
            var step = !lasts ? TouchStep.TriggerLeft : touch.IsNew ? TouchStep.TriggerEntered : TouchStep.TriggerStayed;
            if (!touch.IsTrigger) step += TouchStep.CollisionStarted - TouchStep.TriggerEntered;
            _news.Add((step, touch));
            touch.IsNew = false;
            if (lasts) _all[kept++] = touch;
            else _known.Remove((touch.One, touch.Other, touch.IsTrigger));
        }
        _all.RemoveRange(kept, _all.Count - kept);
    }

    public void Tell()
    {
        foreach (var (step, touch) in _news)
        {
            Tell(touch.One, touch.OneBody, step, new Collision(touch.Other, touch.Point, touch.Normal));
            Tell(touch.Other, touch.OtherBody, step, new Collision(touch.One, touch.Point, -touch.Normal));
            if (step is TouchStep.TriggerLeft or TouchStep.CollisionEnded) _spare.Push(touch.Forgotten());
        }
        _news.Clear();
    }

    public static void Tell(SceneObject thing, TouchStep step, in Collision collision)
    {
        var components = thing.ComponentList;
        for (var i = 0; i < components.Count; i++)
        {
            var component = components[i];
            if (!component.IsLive || (component.Kind.Touches & 1 << (int)step) == 0) continue;
            try { component.RunTouch(step, collision); }
            catch (Exception failure) { Log.Error($"{component}: the step On{step} failed. {failure}"); }
        }
    }

    private void Note(Collider one, Collider other, bool isTrigger, Vector3 point, Vector3 normal)
    {
        if (one.InstanceId > other.InstanceId) (one, other, normal) = (other, one, -normal);
        if (!_known.TryGetValue((one, other, isTrigger), out var touch))
        {
            touch = _known[(one, other, isTrigger)] = _spare.TryPop(out var spare) ? spare : new Touch();
            touch.Begin(one, other, isTrigger);
            _all.Add(touch);
        }
        touch.LastSeen = _now;
        touch.Point = point;
        touch.Normal = normal;
    }

    private static bool CanMeet(Collider one, Collider other)
    {
        var (bodyOfOne, bodyOfOther) = (one.Body, other.Body);
        if (bodyOfOne != null && bodyOfOne == bodyOfOther) return false;
        // Hundreds of triggers in one place would be tracked pair by pair in every step, with nobody to tell.
        if (one.IsTrigger && other.IsTrigger && !Listens(one) && !Listens(other)) return false;
        if (one is CharacterController && other.Transform.IsBelow(one.Transform)) return false;
        if (other is CharacterController && one.Transform.IsBelow(other.Transform)) return false;
        return bodyOfOne != null || bodyOfOther != null || one is CharacterController || other is CharacterController;
    }

    private static bool Listens(Collider collider) =>
        Listens(collider.SceneObject) || collider.Body is { } body && Listens(body.SceneObject);

    private static bool Listens(SceneObject thing)
    {
        var components = thing.ComponentList;
        for (var i = 0; i < components.Count; i++)
            if (components[i].Kind.Touches != 0) return true;
        return false;
    }

    private static bool Overlap(Form one, Form other) => one is ConvexForm convex
        ? other.Overlaps(convex.Placed)
        : other is ConvexForm otherConvex && one.Overlaps(otherConvex.Placed);

    private static void Tell(Collider collider, SceneObject? body, TouchStep step, in Collision collision)
    {
        Tell(collider.SceneObject, step, collision);
        if (body != null && body != collider.SceneObject) Tell(body, step, collision);
    }

    private sealed class Touch
    {
        public Collider One = null!, Other = null!;
        public bool IsTrigger;

        // Kept from the start: a destroyed collider cannot name its body any more.
        public SceneObject? OneBody, OtherBody;

        public bool IsNew;
        public long LastSeen;
        public Vector3 Point;

        /// <summary>Away from the surface of the other.</summary>
        public Vector3 Normal;

        public void Begin(Collider one, Collider other, bool isTrigger)
        {
            One = one;
            Other = other;
            OneBody = one.Body?.SceneObject;
            OtherBody = other.Body?.SceneObject;
            IsTrigger = isTrigger;
            IsNew = true;
        }

        /// <summary>A spare one must not keep a room that is gone in memory.</summary>
        public Touch Forgotten()
        {
            One = null!;
            Other = null!;
            OneBody = null;
            OtherBody = null;
            return this;
        }
    }
}
