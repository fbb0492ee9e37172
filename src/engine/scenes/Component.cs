namespace Kovra.Engine;

/// <summary>
/// A piece of behaviour or data on a scene object. The world calls the protected steps, in this order: created,
/// enabled, started (before the first tick of any kind), ticks, disabled, destroyed. Override only what is needed;
/// a step that is not overridden costs nothing.
/// </summary>
public abstract class Component : EngineObject
{
    private bool _enabled = true;

    /// <summary>Stays readable after the component was destroyed.</summary>
    [NotInScenes] public SceneObject SceneObject { get; internal set; } = null!;

    [NotInScenes] public Transform Transform => SceneObject.Transform;

    [NotInScenes]
    public override string Name
    {
        get => SceneObject?.Name ?? "";
        set => SceneObject.Name = value;
    }

    /// <summary>The component's own switch. It acts only while the object is active in the hierarchy.</summary>
    public bool Enabled
    {
        get => _enabled;
        set
        {
            if (_enabled == value) return;
            _enabled = value;
            if (!IsDestroyed) SceneObject?.World.Lifecycle.Refresh(this);
        }
    }

    /// <summary>Enabled, on an active object, and not destroyed.</summary>
    [NotInScenes] public bool IsActive => IsLive;

    /// <summary>Runs once, inside the call that adds the component or first activates its object.</summary>
    protected virtual void OnCreated() { }
    protected virtual void OnEnabled() { }

    /// <summary>Runs once, before the first tick. Everything that was loaded together exists and was created.</summary>
    protected virtual void OnStarted() { }

    /// <summary>Once a frame.</summary>
    protected virtual void Tick() { }

    /// <summary>Once a frame, after all ticks, routines and animations.</summary>
    protected virtual void LateTick() { }

    /// <summary>Before each physics step.</summary>
    protected virtual void FixedTick() { }

    /// <summary>This object came into another's trigger, or another collider into a trigger of this object.</summary>
    protected virtual void OnTriggerEntered(Collider other) { }

    /// <summary>After each further physics step while it lasts.</summary>
    protected virtual void OnTriggerStayed(Collider other) { }

    /// <summary>Also when the other collider was switched off or destroyed.</summary>
    protected virtual void OnTriggerLeft(Collider other) { }

    /// <summary>Two solid colliders touch, and at least one of them belongs to a body that forces move.</summary>
    protected virtual void OnCollisionStarted(Collision collision) { }

    /// <summary>After each further physics step while it lasts.</summary>
    protected virtual void OnCollisionStayed(Collision collision) { }
    protected virtual void OnCollisionEnded(Collision collision) { }

    /// <summary>The character controller of this object met a collider in its own move.</summary>
    protected virtual void OnControllerTouched(Collision collision) { }
    protected virtual void OnDisabled() { }
    protected virtual void OnDestroyed() { }

    /// <summary>Runs the routine at once up to its first wait. The handle is valid even when it ended there.</summary>
    public Routine StartRoutine(IEnumerator<Wait> steps) => SceneObject.World.Routines.Start(this, steps);

    public void StopRoutine(Routine? routine) => routine?.Stop();

    public void StopAllRoutines() => SceneObject.World.Routines.StopAll(this);

    /// <summary>Removes the component at the end of the frame, or some game seconds later.</summary>
    public void Destroy(float delaySeconds = 0) => SceneObject.World.Lifecycle.DestroyLater(this, delaySeconds);

    public void DestroyNow() => SceneObject.World.Lifecycle.DestroyNow(this);

    public T? Find<T>() where T : class => SceneObject.Find<T>();

    // ---- kept by the lifecycle ----

    internal ComponentType Kind { get; private set; } = null!;
    internal bool IsCreated;
    internal bool IsLive;
    internal bool IsStarted;
    internal bool IsMarked;

    /// <summary>From its last steps on: nothing that they do brings it back, or ends it a second time.</summary>
    internal bool IsEnding;
    internal int IndexSlot = -1;
    internal int TickSlot = -1;
    internal int LateTickSlot = -1;
    internal int FixedTickSlot = -1;
    internal List<Routine>? Running;

    protected Component() => Kind = ComponentType.Of(GetType());

    internal void RunCreated() => OnCreated();
    internal void RunEnabled() => OnEnabled();
    internal void RunStarted() => OnStarted();
    internal void RunTick() => Tick();
    internal void RunLateTick() => LateTick();
    internal void RunFixedTick() => FixedTick();
    internal void RunTouch(TouchStep step, in Collision collision)
    {
        switch (step)
        {
            case TouchStep.TriggerEntered: OnTriggerEntered(collision.Other); break;
            case TouchStep.TriggerStayed: OnTriggerStayed(collision.Other); break;
            case TouchStep.TriggerLeft: OnTriggerLeft(collision.Other); break;
            case TouchStep.CollisionStarted: OnCollisionStarted(collision); break;
            case TouchStep.CollisionStayed: OnCollisionStayed(collision); break;
            case TouchStep.CollisionEnded: OnCollisionEnded(collision); break;
            case TouchStep.ControllerTouched: OnControllerTouched(collision); break;
        }
    }
    internal void RunDisabled() => OnDisabled();
    internal void RunDestroyed() => OnDestroyed();
    internal void MarkDestroyed() => IsEnding = IsDestroyed = true;

    public override string ToString() => SceneObject is null ? GetType().Name : $"{SceneObject.Path} ({GetType().Name})";
}

/// <summary>
/// A component that acts by itself: the program's own classes, lights, cameras, sound sources, animators, widgets.
/// Room scripts can switch these on and off; colliders, renderers and bodies they cannot.
/// </summary>
public abstract class Behaviour : Component;
