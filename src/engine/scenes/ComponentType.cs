/*
 * Works out from a component class's attributes and overridden methods which steps it needs, so
 * that the lifecycle can leave out the others. The component constructor asks Of, which builds the
 * entry under a lock on the first request and returns that same entry afterwards.
 */
using System.Reflection;

namespace Kovra.Engine;

/// <summary>What the loop needs to know about a component class; read once by reflection, then kept.</summary>
internal sealed class ComponentType
{
    private static readonly Dictionary<Type, ComponentType> Known = [];

    public Type Type { get; }
    public int Order { get; }
    public bool OnlyOne { get; }
    public Type[] Required { get; }
    public bool Ticks { get; }
    public bool LateTicks { get; }
    public bool FixedTicks { get; }
    public bool Starts { get; }

    /// <summary>One bit for each <see cref="TouchStep"/> that the class overrides.</summary>
    public int Touches { get; }

    public bool HasSteps => Starts || Ticks || LateTicks || FixedTicks;

    private ComponentType(Type type)
    {
        Type = type;
        Order = type.GetCustomAttribute<OrderAttribute>()?.Number ?? 0;
        OnlyOne = type.GetCustomAttribute<OnlyOneAttribute>() != null;
        Required = type.GetCustomAttributes<RequiresAttribute>().Select(rule => rule.Component).ToArray();
        Ticks = Overrides("Tick");
        LateTicks = Overrides("LateTick");
        FixedTicks = Overrides("FixedTick");
        Starts = Overrides("OnStarted");
        // The enum name leads to the method: TriggerLeft gives OnTriggerLeft. Steps up to
        // TriggerLeft take a Collider and later ones a Collision, so a new step must keep that
        // order.
        foreach (var step in Enum.GetValues<TouchStep>())
            if (Overrides("On" + step, step <= TouchStep.TriggerLeft ? typeof(Collider) : typeof(Collision))) Touches |= 1 << (int)step;
    }

    public static ComponentType Of(Type type)
    {
        lock (Known)
        {
            if (!Known.TryGetValue(type, out var known)) Known[type] = known = new ComponentType(type);
            return known;
        }
    }

    /// <summary>
    /// GetMethod returns the most derived version, so an override inherited from a class in between
    /// counts too.
    /// </summary>
    private bool Overrides(string step, params Type[] arguments) =>
        Type.GetMethod(step, BindingFlags.Instance | BindingFlags.NonPublic, arguments)!.DeclaringType != typeof(Component);
}
