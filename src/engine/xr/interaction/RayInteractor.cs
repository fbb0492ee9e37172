using System.Numerics;
using System.Runtime.InteropServices;

namespace Kovra.Engine;

public enum SnapVolumeInteraction { Ignore, Collide }

/// <summary>Reaches what the hand points at: the first thing on its way, be it solid or a widget.</summary>
[Order(HeadsetOrder.Pointing)]
public class RayInteractor : Interactor
{
    /// <summary>A screen usually lies on a solid body; this much of it may stand before the widgets.</summary>
    private const float ScreenDepth = 0.05f;

    private readonly RayHit[] _hits = new RayHit[16];
    private readonly List<Vector3> _path = [];
    private int _hitCount;

    /// <summary>Metres.</summary>
    public float Length { get; set; } = 10;

    /// <summary>The layers of physics that stop it.</summary>
    public LayerMask RaycastMask { get; set; } = Engine.Layers.DefaultMask;

    public SnapVolumeInteraction SnapVolumes { get; set; }

    /// <summary>Its trigger presses widgets, where the event system has <see cref="RayPointers"/>.</summary>
    public bool WorksInterface { get; set; } = true;

    [NotInScenes] public Ray Ray => new(Transform.Position, Transform.Forward);

    /// <summary>The collider that it ends on.</summary>
    [NotInScenes] public RayHit? Hit { get; private set; }

    /// <summary>What it points at now, also while it holds something else.</summary>
    [NotInScenes] public Interactable? Target { get; private set; }

    [NotInScenes] public bool IsOverInterface { get; private set; }

    /// <summary>From the hand to its end, in the world; empty while it rests.</summary>
    internal ReadOnlySpan<Vector3> Path => CollectionsMarshal.AsSpan(_path);

    /// <summary>Its trigger is for widgets now.</summary>
    internal bool IsFreeToPress => WorksInterface && (PressesPastThing || IsAtWork && Selected == null);

    /// <summary>A thing that the hand only touches is taken with the grip. So the trigger is free for widgets behind it.</summary>
    private bool PressesPastThing => WorksInterface && IsActive && Hand is { IsTracked: true } hand
        && (hand.PointsPastHeld || hand.BusyWith is DirectInteractor { Selected: null });

    /// <summary>How far widgets can be and still be pointed at.</summary>
    internal float InterfaceReach { get; private set; }

    protected override void Tick()
    {
        base.Tick();
        if (!PressesPastThing) return;
        // While the hand itself is busy with a thing, the base class does not look for a target.
        if (!IsAtWork) FindTarget();
        Target = null;
    }

    private protected override Interactable? FindTarget()
    {
        var ray = Ray;
        BeginPath();
        Extend(ray.At(Length));
        var keys = HeadsetKeyboard.DistanceAlong(ray);
        InterfaceReach = keys + ScreenDepth ?? FindWall() + ScreenDepth ?? Length;
        if (IsFreeToPress && Canvas.NearestInWorld(SceneObject.World, default, ray, InterfaceReach, out var distance) is { } widget)
        {
            // What hangs before the widget can still be taken.
            if (keys != null || distance <= Hit?.Distance + ScreenDepth) Target = null;
            (Hit, _path[^1]) = (null, ray.At(distance));
            IsOverInterface = true;
            Hand!.IsScrolling = widget.SceneObject.FindInParents<IScrollable>() != null;
        }
        return Target;
    }

    /// <summary>A stroke of a pen is found by a box around it, which is mostly air and may be as large as the tablet behind.</summary>
    private float? FindWall()
    {
        foreach (var hit in _hits.AsSpan(0, _hitCount))
            if (!hit.Collider.IsTrigger && !IsOwnBody(hit) && !IsAtHand(hit)) return hit.Distance;
        return null;
    }

    private protected void BeginPath()
    {
        ForgetPath();
        _path.Add(Transform.Position);
    }

    private protected void ForgetPath()
    {
        if (IsOverInterface) Hand!.IsScrolling = IsOverInterface = false;
        (Hit, Target) = (null, null);
        _path.Clear();
    }

    /// <summary>Goes on straight to a point. False when something stops it before.</summary>
    private protected bool Extend(Vector3 to)
    {
        var way = to - _path[^1];
        _hitCount = Physics.RayCastAll(new Ray(_path[^1], way), _hits, way.Length(), RaycastMask, alsoTriggers: true);
        foreach (var hit in _hits.AsSpan(0, _hitCount))
        {
            if (!StopsAt(hit, out var end)) continue;
            Hit = hit;
            _path.Add(end);
            return false;
        }
        _path.Add(to);
        return true;
    }

    private protected virtual bool PassesThrough(Collider collider) => false;

    private protected override void LetGo(InteractionManager manager)
    {
        base.LetGo(manager);
        ForgetPath();
    }

    private bool StopsAt(in RayHit hit, out Vector3 end)
    {
        end = hit.Point;
        if (IsOwnBody(hit) || PassesThrough(hit.Collider)) return false;
        if (hit.SceneObject.Find<SnapVolume>() is { } volume && hit.Collider.IsTrigger)
        {
            if (SnapVolumes == SnapVolumeInteraction.Ignore || !volume.IsActive || volume.FindManager() != Manager) return false;
            (Target, end) = (Allowed(volume.Interactable), volume.Point);
            return Target != null;
        }
        Target = OwnerOf(hit.Collider);
        // A zone stops no ray, unless it is how a thing wants to be found.
        return !hit.Collider.IsTrigger || Target != null;
    }

    /// <summary>What the hand touches or holds must not stop the ray, which begins in it.</summary>
    private bool IsAtHand(in RayHit hit) => Hand?.BusyWith?.Hovered is { } thing && hit.Transform.IsBelow(thing.Transform);

    private bool IsOwnBody(in RayHit hit) => hit.Collider is CharacterController && hit.SceneObject == PlayArea?.SceneObject;
}
