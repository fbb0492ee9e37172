using System.Reflection;

namespace Kovra.Engine;

/// <summary>A public method of a class, called by name.</summary>
public sealed class Operation
{
    private readonly MethodInfo _method;
    private readonly MethodInvoker _invoker;
    private readonly int _neededArguments;

    internal Operation(MethodInfo method)
    {
        _method = method;
        _invoker = MethodInvoker.Create(method);
        (Name, ResultType) = (method.Name, method.ReturnType);
        var parameters = method.GetParameters();
        Parameters = parameters;
        _neededArguments = Array.FindLastIndex(parameters, parameter => !parameter.IsOptional) + 1;
    }

    public string Name { get; }
    public IReadOnlyList<ParameterInfo> Parameters { get; }

    /// <summary><c>typeof(void)</c> when it gives nothing back.</summary>
    public Type ResultType { get; }

    /// <summary>Whether this many arguments are enough and not too many; the others have default values.</summary>
    public bool Takes(int count) => count >= _neededArguments && count <= Parameters.Count;

    /// <summary>
    /// The arguments have to be of the parameters' types; those left out take their default values. What the method
    /// throws comes through unchanged.
    /// </summary>
    public object? Call(object owner, params ReadOnlySpan<object?> arguments)
    {
        if (!Takes(arguments.Length)) throw new ArgumentException($"{Name} takes {Parameters.Count} arguments, not {arguments.Length}.");
        var all = new object?[Parameters.Count];
        arguments.CopyTo(all);
        for (var i = arguments.Length; i < all.Length; i++)
            all[i] = Parameters[i].HasDefaultValue ? Parameters[i].DefaultValue : null;
        return _invoker.Invoke(owner, all.AsSpan());
    }

    public bool IsMarked<TAttribute>() where TAttribute : Attribute => Attribute.IsDefined(_method, typeof(TAttribute), inherit: true);

    public override string ToString() => Name;
}
