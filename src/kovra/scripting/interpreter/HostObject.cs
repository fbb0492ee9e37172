using Lua;

namespace Kovra.Scripting;

/// <summary>Something of ours that a script can hold. It sees the public members that the derived class declares.</summary>
public abstract class HostObject(Interpreter script) : ILuaUserData
{
    private HostType? _type;

    internal Interpreter Script { get; } = script;

    internal HostType Type => _type ??= HostType.Of(GetType());

    LuaTable? ILuaUserData.Metatable
    {
        get => HostType.Metatable;
        set => throw new NotSupportedException("The metatable of a host object cannot be changed.");
    }

    public static implicit operator LuaValue(HostObject? host) => LuaValue.FromUserData(host);
}
