namespace Kovra.Engine;

/// <summary>
/// All components by class, so that looking for a type costs the same in a small and a large scene. A component is
/// listed from the moment it exists, before its created step.
/// </summary>
internal sealed class ComponentIndex
{
    private readonly Dictionary<Type, List<Component>> _byClass = [];
    private readonly Dictionary<Type, List<List<Component>>> _bySoughtType = [];

    public void Add(Component component)
    {
        var type = component.GetType();
        if (!_byClass.TryGetValue(type, out var list))
        {
            _byClass[type] = list = [];
            foreach (var (sought, lists) in _bySoughtType)
                if (sought.IsAssignableFrom(type)) lists.Add(list);
        }
        component.IndexSlot = list.Count;
        list.Add(component);
    }

    public void Remove(Component component)
    {
        if (component.IndexSlot < 0) return;
        var list = _byClass[component.GetType()];
        var last = list[^1];
        list[component.IndexSlot] = last;
        last.IndexSlot = component.IndexSlot;
        list.RemoveAt(list.Count - 1);
        component.IndexSlot = -1;
    }

    public List<List<Component>> Of(Type sought)
    {
        if (_bySoughtType.TryGetValue(sought, out var lists)) return lists;
        lists = [];
        foreach (var (type, list) in _byClass)
            if (sought.IsAssignableFrom(type)) lists.Add(list);
        return _bySoughtType[sought] = lists;
    }
}
