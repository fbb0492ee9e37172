using System.Reflection;

namespace Kovra.Engine;

/// <summary>A property or field of a class, read and written by name.</summary>
public sealed class Member
{
    private readonly MemberInfo _info;
    private readonly FieldInfo? _field;
    private readonly MethodInvoker? _getter;
    private readonly MethodInvoker? _setter;

    internal Member(FieldInfo field)
    {
        _info = field;
        _field = field;
        Type = field.FieldType;
        CanRead = true;
        CanWrite = !field.IsInitOnly;
    }

    /// <summary>With hidden accessors only where the whole member was asked for although it is not public.</summary>
    internal Member(PropertyInfo property, bool alsoHidden)
    {
        (_info, Type) = (property, property.PropertyType);
        if (property.GetGetMethod(alsoHidden) is { } getter) _getter = MethodInvoker.Create(getter);
        if (property.GetSetMethod(alsoHidden) is { } setter) _setter = MethodInvoker.Create(setter);
        CanRead = _getter != null;
        CanWrite = _setter != null;
    }

    /// <summary>As declared.</summary>
    public string Name => _info.Name;

    /// <summary>As declared; the value itself may be of a class derived from it.</summary>
    public Type Type { get; }

    public bool IsField => _field != null;
    public bool CanRead { get; }
    public bool CanWrite { get; }

    /// <summary>Keeps what it gives, rather than working it out each time.</summary>
    internal bool IsStored =>
        IsField || _info.DeclaringType!.GetField($"<{Name}>k__BackingField", BindingFlags.Instance | BindingFlags.NonPublic) != null;

    /// <summary>What the member's own code throws comes through unchanged.</summary>
    public object? Get(object owner) => _field != null ? _field.GetValue(owner) : _getter!.Invoke(owner);

    /// <summary>The value has to be of the member's type; null stands for the empty value of a number or struct.</summary>
    public void Set(object owner, object? value)
    {
        if (_field != null) _field.SetValue(owner, value);
        else _setter!.Invoke(owner, value);
    }

    /// <summary>For frequent use on one owner. A property needs no memory for it.</summary>
    internal (Func<T> Get, Action<T> Set) Of<T>(object owner) => _info is PropertyInfo property
        ? (property.GetMethod!.CreateDelegate<Func<T>>(owner), property.SetMethod!.CreateDelegate<Action<T>>(owner))
        : (() => (T)Get(owner)!, value => Set(owner, value));

    public bool IsMarked<TAttribute>() where TAttribute : Attribute => Attribute.IsDefined(_info, typeof(TAttribute), inherit: true);

    public override string ToString() => $"{_info.DeclaringType!.Name}.{Name}";
}
