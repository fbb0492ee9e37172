using Kovra.Engine;
using Kovra.Scripting;
using Lua;

/// <summary>
/// Reads, writes and calls the members of one component by name, in any letter case. Scripts have it inside a component
/// table, whose fields are the members. A destroyed component gives nil and takes nothing.
/// </summary>
public sealed class LuaComponentProxy(Component? component, Interpreter luaScript) : HostObject(luaScript)
{
    internal const string Prefix = "[LuaComponentProxy] ";

    private const string NestedWrapper = "nested component table";

    // The parentheses keep the script's line in an error, which a tail call would lose.
    private const string Wrappers = """
        local setmetatable = setmetatable

        function WrapComponent(comp)
          local function call(_, method, ...) return (comp:Call(method, ...)) end
          return setmetatable({}, {
            __index = function(_, key)
              if key == "Call" then return call end
              return (comp:Get(key))
            end,
            __newindex = function(_, key, value) comp:Set(key, value) end,
            __tostring = function() return comp:ToString() end,
          })
        end

        return function(comp)
          return setmetatable({}, {
            __index = function(_, key) return (comp:Get(key)) end,
            __newindex = function(_, key, value) comp:Set(key, value) end,
            __call = function(_, method, ...) return (comp:Call(method, ...)) end,
          })
        end
        """;

    private ValueConversion Conversion { get; } = new(luaScript);

    /// <summary>For host code; scripts get an error.</summary>
    public Component? GetComponent() => component;

    public LuaValue Get(string name)
    {
        if (!component.Exists()) return LuaValue.Nil;
        if (ScriptAccess.Of(component).FindReadable(name) is { } member) return Conversion.HostToLua(member.Get(component));
        Script.Log.Warning($"{Prefix}Member '{name}' not found on {component.GetType().Name}");
        return LuaValue.Nil;
    }

    /// <summary>What converts to nothing, nil above all, changes nothing.</summary>
    public void Set(string name, LuaValue value)
    {
        if (!component.Exists()) return;
        if (ScriptAccess.Of(component).FindWritable(name) is not { } member)
            Script.Log.Warning($"{Prefix}Cannot set '{name}' on {component.GetType().Name}");
        else if (Conversion.LuaToHost(value, member.Type) is { } converted) member.Set(component, converted);
    }

    /// <summary>Tries each method of this name and number of parameters in turn, until one does not fail.</summary>
    public LuaValue Call(string name, LuaValue[] args)
    {
        if (!component.Exists()) return LuaValue.Nil;
        foreach (var method in ScriptAccess.Of(component).FindOperations(name).Where(method => method.Parameters.Count == args.Length))
        {
            try
            {
                var arguments = args.Select((arg, i) => Conversion.LuaToHost(arg, method.Parameters[i].ParameterType));
                return Conversion.HostToLua(method.Call(component, [.. arguments]));
            }
            catch (Exception failure) when (failure is not OperationCanceledException)
            {
                Script.Log.Warning($"{Prefix}Call '{name}' failed: {failure.Message}");
            }
        }
        Script.Log.Warning($"{Prefix}Method '{name}' not found on {component.GetType().Name}");
        return LuaValue.Nil;
    }

    public override string ToString() => nameof(LuaComponentProxy);

    internal static void DefineWrappers(Interpreter script) => script.Registry[NestedWrapper] = script.RunBuiltIn(Wrappers);

    /// <summary>The table for a component that was reached through another one. It is called itself: t("Method", ...).</summary>
    internal static LuaValue WrapProxy(LuaComponentProxy proxy) => proxy.Script.CallNested(proxy.Script.Registry[NestedWrapper], proxy);
}
