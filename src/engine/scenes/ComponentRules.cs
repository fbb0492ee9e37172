namespace Kovra.Engine;

/// <summary>
/// Where the steps of this component class stand among others, lower first: creation within one scene load,
/// fixed ticks, ticks and late ticks. Without it the number is 0.
/// </summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class OrderAttribute(int number) : Attribute
{
    public int Number { get; } = number;
}

/// <summary>At most one of this component may sit on an object; adding a second one returns the first.</summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class OnlyOneAttribute : Attribute;

/// <summary>Adding this component first adds the named one where it is missing.</summary>
[AttributeUsage(AttributeTargets.Class, AllowMultiple = true)]
public sealed class RequiresAttribute(Type component) : Attribute
{
    public Type Component { get; } = component;
}

/// <summary>A public member that scene documents neither set nor copy, because it follows from others.</summary>
[AttributeUsage(AttributeTargets.Property | AttributeTargets.Field)]
public sealed class NotInScenesAttribute : Attribute;

/// <summary>A non-public field that scene documents set and copies keep, as if it were public.</summary>
[AttributeUsage(AttributeTargets.Property | AttributeTargets.Field)]
public sealed class InScenesAttribute : Attribute;

/// <summary>Holds a password, token or key: neither room scripts nor the pilot may read it.</summary>
[AttributeUsage(AttributeTargets.Property | AttributeTargets.Field | AttributeTargets.Method | AttributeTargets.Class)]
public sealed class SecretAttribute : Attribute;
