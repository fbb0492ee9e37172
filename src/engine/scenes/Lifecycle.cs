/*
 * Moves components between their states by comparing their switches with what has already run.
 * Refresh is the centre: it runs created, enabled or disabled steps as needed and queues newly
 * live components, which StartWaiting later starts and hands to the ticks. Destruction is either
 * immediate or marked and left to DestroyMarked. Steps are foreign code that can call back in
 * here, so flags are set before a step runs and read again after it.
 */
namespace Kovra.Engine;

/// <summary>
/// Takes components through their life: created, enabled, started, disabled, destroyed. A step that fails is logged
/// with its component, and the next one still runs.
/// </summary>
internal sealed class Lifecycle(World world)
{
    private readonly List<Component> _toStart = [];
    /// <summary>
    /// The batch being started, kept apart from _toStart so that components which go live during a
    /// started step wait for the next call.
    /// </summary>
    private readonly List<Component> _starting = [];
    private readonly List<EngineObject> _doomed = [];
    private readonly List<(EngineObject Thing, double Due)> _delayed = [];
    /// <summary>
    /// Lists for reuse. Steps can re-enter this class while a list is being walked, so each nested
    /// call takes its own.
    /// </summary>
    private readonly Stack<List<Component>> _spareLists = new();
    /// <summary>
    /// Not null only while MakeTogether runs its action; Refresh then puts active, uncreated
    /// components here instead of creating them.
    /// </summary>
    private List<Component>? _held;

    /// <summary>Objects are being made and filled: what is set now is how they begin, and no change.</summary>
    public bool IsMaking => _held != null;

    /// <summary>
    /// Everything made inside exists as a whole before the first created step runs; then the steps run by order number.
    /// </summary>
    public void MakeTogether(Action make)
    {
        // A nested call joins the outer one, so its components are created only when the outermost
        // action ends.
        if (_held != null)
        {
            make();
            return;
        }
        var held = _held = TakeList();
        try { make(); }
        finally
        {
            // Cleared first, or Refresh would put each component back into the very list that is
            // being walked. This also happens when the action throws, so what was made until then
            // still gets its steps.
            _held = null;
            RefreshInOrder(held);
        }
    }

    public void ActivityChanged(SceneObject thing)
    {
        // Active means its own switch is on and its parent is active in the tree; a root has only
        // its own switch.
        var active = thing.ActiveSelf && !thing.IsDestroyed && (thing.Transform.Parent?.SceneObject.ActiveInTree ?? true);
        if (active == thing.ActiveInTree) return;
        var changed = TakeList();
        Switch(thing, active, changed);
        if (!active)
            foreach (var component in changed) world.Routines.StopAll(component);
        RefreshInOrder(changed);
    }

    /// <summary>Runs whatever steps the component's present switches call for.</summary>
    public void Refresh(Component component)
    {
        if (component.IsEnding) return;
        var active = component.SceneObject.ActiveInTree;
        if (active && !component.IsCreated)
        {
            if (_held != null)
            {
                _held.Add(component);
                return;
            }
            // Set before the step, so that a created step which toggles its own component does not
            // run a second time.
            component.IsCreated = true;
            Run(component, "created", static component => component.RunCreated());
        }
        if (!component.IsCreated || component.IsEnding) return;

        // Read again: the created step may have switched the component or its object off.
        var live = component.SceneObject.ActiveInTree && component.Enabled;
        if (live == component.IsLive) return;
        component.IsLive = live;
        if (live)
        {
            Run(component, "enabled", static component => component.RunEnabled());
            // The enabled step may have switched the component off again through a nested Refresh,
            // which already ran the disabled step.
            if (!component.IsLive || !component.Kind.HasSteps) return;
            if (component.IsStarted) world.Ticks.Join(component);
            else _toStart.Add(component);
        }
        else
        {
            world.Ticks.Leave(component);
            Run(component, "disabled", static component => component.RunDisabled());
        }
    }

    /// <summary>Starts what has become live since the last time. What they bring to life starts next time.</summary>
    public void StartWaiting()
    {
        if (_toStart.Count == 0) return;
        _starting.AddRange(_toStart);
        _toStart.Clear();
        SortByOrder(_starting);
        for (var i = 0; i < _starting.Count; i++)
        {
            var component = _starting[i];
            // A component switched on, off and on again before its start is listed twice; the
            // second entry is dropped here because IsStarted is set by then.
            if (!component.IsLive || component.IsStarted || component.IsMarked) continue;
            if (component.SceneObject.IsBeingDestroyed)
            {
                _toStart.Add(component); // It may yet be taken out of what ends.
                continue;
            }
            component.IsStarted = true;
            if (component.Kind.Starts) Run(component, "started", static component => component.RunStarted());
            // If the started step switched the component off, it joins no ticks now. Refresh adds
            // it when it is next enabled, since IsStarted is true.
            if (component.IsLive) world.Ticks.Join(component);
        }
        _starting.Clear();
    }

    public void DestroyLater(EngineObject thing, float delaySeconds)
    {
        if (thing.IsDestroyed) return;
        RefuseTransform(thing); // Here, since at the end of the frame it would be nobody's call.
        // With the clock at 12 and a delay of 3 it falls due at 15. Zero or a negative delay marks
        // it at once.
        if (delaySeconds > 0) _delayed.Add((thing, world.Clock.Now + delaySeconds));
        else Mark(thing);
    }

    public void DestroyNow(EngineObject thing)
    {
        if (thing.IsDestroyed) return;
        RefuseTransform(thing);
        if (thing is SceneObject sceneObject) DestroyObject(sceneObject);
        else if (thing is Component component) DestroyComponent(component);
    }

    public void DestroyMarked()
    {
        // Backwards, so that RemoveAt shifts only entries that were already looked at.
        for (var i = _delayed.Count - 1; i >= 0; i--)
        {
            if (_delayed[i].Due > world.Clock.Now) continue;
            Mark(_delayed[i].Thing);
            _delayed.RemoveAt(i);
        }
        // The list may grow while it is worked off: a destroyed step can destroy others.
        for (var i = 0; i < _doomed.Count; i++) DestroyNow(_doomed[i]);
        _doomed.Clear();
    }

    private void Mark(EngineObject thing)
    {
        // The mark keeps a thing from entering the list twice, however often its destruction is
        // asked for.
        if (thing is SceneObject { IsMarked: false } sceneObject) sceneObject.IsMarked = true;
        else if (thing is Component { IsMarked: false } component) component.IsMarked = true;
        else return;
        _doomed.Add(thing);
    }

    private static void RefuseTransform(EngineObject thing)
    {
        if (thing is Transform { SceneObject.Path: var path })
            throw new InvalidOperationException($"{path} needs its transform. Destroy the object instead.");
    }

    private void DestroyComponent(Component component)
    {
        End(component);
        component.SceneObject.ComponentList.Remove(component);
    }

    private void DestroyObject(SceneObject thing)
    {
        thing.IsMarked = true;
        var components = TakeList();
        // Last steps may add parts, which go too, and take others out of the tree, which live on.
        for (Collect(thing, components); components.Count > 0; Collect(thing, components))
        {
            // Two passes: the whole tree is disabled before the first destroyed step runs.
            // Position is checked each time because an earlier step may have moved a component's
            // object out.
            foreach (var component in components)
                if (component.Transform.IsBelow(thing.Transform)) Disable(component);
            foreach (var component in components)
            {
                if (component.Transform.IsBelow(thing.Transform)) End(component);
                else Refresh(component);
            }
            components.Clear();
        }
        ReturnList(components);
        thing.Transform.LeaveParent();
        if (thing.Transform.Parent == null) thing.Scene.RemoveRoot(thing);
        // Only now do the objects count as destroyed; during the last steps references to them
        // still passed the existence test.
        MarkTree(thing);

        static void Collect(SceneObject thing, List<Component> found)
        {
            foreach (var component in thing.ComponentList)
                if (!component.IsEnding) found.Add(component);
            foreach (var child in thing.Transform.Children) Collect(child.SceneObject, found);
        }

        static void MarkTree(SceneObject thing)
        {
            thing.ActiveInTree = false;
            thing.MarkDestroyed();
            foreach (var child in thing.Transform.Children) MarkTree(child.SceneObject);
        }
    }

    private void Disable(Component component)
    {
        world.Routines.StopAll(component);
        if (!component.IsLive) return;
        component.IsLive = false;
        world.Ticks.Leave(component);
        Run(component, "disabled", static component => component.RunDisabled());
    }

    private void End(Component component)
    {
        if (component.IsEnding) return;
        // Set before the disabled step, so that Refresh ignores attempts to switch the component
        // back on and a nested End returns at once.
        component.IsEnding = true;
        Disable(component);
        // A component whose object was never active had no created step, so it gets no destroyed
        // step either.
        if (component.IsCreated) Run(component, "destroyed", static component => component.RunDestroyed());
        component.MarkDestroyed();
        world.Index.Remove(component);
    }

    private static void Switch(SceneObject thing, bool active, List<Component> changed)
    {
        thing.ActiveInTree = active;
        changed.AddRange(thing.ComponentList);
        // A child that is switched off itself stays as it is, and so does everything below it.
        foreach (var child in thing.Transform.Children)
            if (child.SceneObject.ActiveSelf && child.SceneObject.ActiveInTree != active) Switch(child.SceneObject, active, changed);
    }

    private void RefreshInOrder(List<Component> components)
    {
        SortByOrder(components);
        for (var i = 0; i < components.Count; i++) Refresh(components[i]);
        ReturnList(components);
    }

    private static void SortByOrder(List<Component> components)
    {
        // Equal orders fall back to the instance id, so older components go first: orders 5, 0, 0
        // with ids 1, 3, 2 run as ids 2, 3, 1. List.Sort alone does not keep equal items in place.
        if (components.Count > 1) components.Sort(static (one, other) => one.Kind.Order != other.Kind.Order
            ? one.Kind.Order.CompareTo(other.Kind.Order)
            : one.InstanceId.CompareTo(other.InstanceId));
    }

    private List<Component> TakeList() => _spareLists.TryPop(out var list) ? list : [];

    private void ReturnList(List<Component> list)
    {
        list.Clear();
        _spareLists.Push(list);
    }

    private static void Run(Component component, string step, Action<Component> call)
    {
        try { call(component); }
        catch (Exception failure) { Log.Error($"{component}: the {step} step failed. {failure}"); }
    }
}
