/*
 * Keeps three lists of components, one for each kind of tick, and runs each list when its Run
 * method is called. Join only queues a component; the next run of that list sorts it in, so it is
 * not called in a run already under way. Leave takes effect at once by emptying the component's
 * place. The component itself stores its index for each list, which spares a search and must stay
 * in step with the array.
 */
namespace Kovra.Engine;

/// <summary>Calls the ticks of all live components by order number. Who overrides no tick is in no list.</summary>
internal sealed class Ticks
{
    private readonly TickList<OrdinaryTick> _ordinary = new();
    private readonly TickList<LateTick> _late = new();
    private readonly TickList<FixedTick> _fixed = new();

    public void Join(Component component)
    {
        if (component.Kind.Ticks) _ordinary.Join(component);
        if (component.Kind.LateTicks) _late.Join(component);
        if (component.Kind.FixedTicks) _fixed.Join(component);
    }

    public void Leave(Component component)
    {
        // No need to ask the kind here: a list that the component never joined finds its slot at
        // Out and changes nothing.
        _ordinary.Leave(component);
        _late.Leave(component);
        _fixed.Leave(component);
    }

    public void Run() => _ordinary.Run();
    public void RunLate() => _late.Run();
    public void RunFixed() => _fixed.Run();

    /// <summary>
    /// As a struct type argument it gives TickList code of its own for each kind, so the call for
    /// each component needs no delegate.
    /// </summary>
    private struct OrdinaryTick : ITickKind
    {
        public static string Name => "tick";
        public static ref int Slot(Component component) => ref component.TickSlot;
        public static void Call(Component component) => component.RunTick();
    }

    private struct LateTick : ITickKind
    {
        public static string Name => "late tick";
        public static ref int Slot(Component component) => ref component.LateTickSlot;
        public static void Call(Component component) => component.RunLateTick();
    }

    private struct FixedTick : ITickKind
    {
        public static string Name => "fixed tick";
        public static ref int Slot(Component component) => ref component.FixedTickSlot;
        public static void Call(Component component) => component.RunFixedTick();
    }
}

internal interface ITickKind
{
    static abstract string Name { get; }
    static abstract ref int Slot(Component component);
    static abstract void Call(Component component);
}

internal sealed class TickList<TKind> where TKind : struct, ITickKind
{
    // Slot values outside the array: not in the list, or joining with the next run.
    private const int Out = -1, Joining = -2;

    private readonly List<Component> _joining = [];
    private Component?[] _items = new Component?[64];
    private int _count;
    private int _gaps;

    public void Join(Component component)
    {
        // A slot must hold Out before the first Join. At 0, the default of an int, the component
        // would pass for listed and never tick.
        if (TKind.Slot(component) != Out) return;
        TKind.Slot(component) = Joining;
        _joining.Add(component);
    }

    public void Leave(Component component)
    {
        ref var slot = ref TKind.Slot(component);
        if (slot == Joining) _joining.Remove(component);
        else if (slot >= 0)
        {
            // Emptied, not removed: a run may be walking the array, and moving later items would
            // make it skip one and falsify their slots.
            _items[slot] = null;
            _gaps++;
        }
        slot = Out;
    }

    public void Run()
    {
        // Gaps alone cause a rebuild only when over 64 and over half: with 200 places, 101 gaps
        // do, 100 do not.
        if (_joining.Count > 0 || _gaps > 64 && _gaps > _count / 2) Rebuild();
        // The guard stands outside the loop: entering it for each of 10,000 calls would cost as much as the calls.
        for (var i = 0; i < _count; i++)
        {
            // Declared outside the try so that the catch can name the component. After a failure
            // the outer loop's i++ steps past it, and the inner loop goes on with the next one.
            Component? component = null;
            try
            {
                for (; i < _count; i++)
                    if ((component = _items[i]) != null) TKind.Call(component);
            }
            catch (Exception failure) { Log.Error($"{component}: the {TKind.Name} failed. {failure}"); }
        }
    }

    private void Rebuild()
    {
        var kept = 0;
        for (var i = 0; i < _count; i++)
            if (_items[i] is { } component) _items[kept++] = component;
        if (kept + _joining.Count > _items.Length) Array.Resize(ref _items, Math.Max(_items.Length * 2, kept + _joining.Count));
        _joining.CopyTo(_items!, kept);
        var total = kept + _joining.Count;
        // Closing gaps keeps the order, so only newcomers call for a sort.
        if (_joining.Count > 0) _items.AsSpan(0, total).Sort(ByOrder);
        // Drops leftover references behind the end, which would keep departed components in
        // memory.
        Array.Clear(_items, total, _items.Length - total);
        for (var i = 0; i < total; i++) TKind.Slot(_items[i]!) = i;
        _count = total;
        _gaps = 0;
        _joining.Clear();
    }

    /// <summary>
    /// Equal orders fall back to the instance id, because this sort is not stable and could
    /// otherwise shuffle them at each rebuild.
    /// </summary>
    private static int ByOrder(Component? one, Component? other) => one!.Kind.Order != other!.Kind.Order
        ? one.Kind.Order.CompareTo(other.Kind.Order)
        : one.InstanceId.CompareTo(other.InstanceId);
}
