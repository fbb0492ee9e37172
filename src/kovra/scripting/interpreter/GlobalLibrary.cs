using System.Collections.Concurrent;
using System.Reflection;

namespace Kovra.Scripting;

/// <summary>A class whose public methods are global functions of scripts.</summary>
public abstract class GlobalLibrary(Interpreter script)
{
    private static readonly ConcurrentDictionary<MethodInfo, HostMember> Members = [];

    private protected Interpreter Script { get; } = script;

    public void RegisterAll()
    {
        RegisterValues();
        foreach (var method in HostType.MethodsOf(GetType()))
        {
            var member = Members.GetOrAdd(method, static method => new HostMember(method, firstArgument: 0));
            Script[method.Name] = HostFunction.Make(method.Name, call => member.Call(this, call));
        }
    }

    /// <summary>For globals that are no functions.</summary>
    private protected virtual void RegisterValues() { }
}
