/*
 * Puts a .NET method or property accessor within reach of script calls. Call hands over to a
 * delegate that Compile builds from an expression tree: readers turn script arguments into
 * parameters, the method runs, and its result goes back as a Lua value. Argument and Result choose
 * the conversions, and Step finds the private static methods that do them. GlobalLibrary and
 * HostType keep these objects in static dictionaries, across interpreters, so the owner and the
 * call are passed in each time and must not be stored here.
 */
using System.Linq.Expressions;
using System.Reflection;
using Lua;

namespace Kovra.Scripting;

/// <summary>Lets a parameter take NaN and infinity. Elsewhere they are refused: in a pose they would spread to everybody.</summary>
[AttributeUsage(AttributeTargets.Parameter | AttributeTargets.Class)]
internal sealed class AnyNumberAttribute : Attribute;

/// <summary>
/// Calls one method or accessor with a script's arguments. The code for it is compiled at its first use, so that later calls
/// neither reflect nor allocate.
/// </summary>
/// <param name="firstArgument">Where the method's own arguments begin among those of the call.</param>
internal sealed class HostMember(MethodInfo method, int firstArgument)
{
    private Body? _compiled;

    public delegate int Body(object owner, ScriptCall call);

    /// <summary>
    /// Should two threads come here first together, both compile and either delegate will do, since
    /// they are built from the same method.
    /// </summary>
    public int Call(object owner, ScriptCall call) => (_compiled ??= Compile())(owner, call);

    /// <summary>
    /// The arguments are read from left to right before the method runs, so a bad third argument
    /// raises its error while the method has done nothing yet. A type without a conversion shows up
    /// here, at the first call, and not at registration.
    /// </summary>
    private Body Compile()
    {
        var owner = Expression.Parameter(typeof(object));
        var call = Expression.Parameter(typeof(ScriptCall));
        var arguments = method.GetParameters().Select(parameter => Argument(call, parameter));
        var result = Expression.Call(Expression.Convert(owner, method.DeclaringType!), method, arguments);
        Expression body = method.ReturnType == typeof(void)
            ? Expression.Block(result, Step(nameof(ReturnNothing), call))
            : Step(nameof(Return), call, Result(result));
        return Expression.Lambda<Body>(body, owner, call).Compile();
    }

    private Expression Argument(Expression call, ParameterInfo parameter)
    {
        // For a method behind a colon firstArgument is 1, because argument 0 is the object: its
        // second parameter, at position 1, reads argument 2.
        var index = Expression.Constant(firstArgument + parameter.Position);
        var type = parameter.ParameterType;
        var takesAny = parameter.IsDefined(typeof(AnyNumberAttribute)) || method.DeclaringType!.IsDefined(typeof(AnyNumberAttribute));
        var reader = type == typeof(float) ? takesAny ? nameof(ReadAnyFloat) : nameof(ReadFloat)
            : type == typeof(int) ? nameof(ReadInteger)
            : type == typeof(bool) ? nameof(ReadBoolean)
            : type == typeof(string) ? nameof(ReadText)
            : type == typeof(LuaSceneObjectProxy) ? nameof(ReadProxy)
            : type == typeof(LuaFunction) ? nameof(ReadFunction)
            : type == typeof(LuaValue) ? nameof(ReadValue)
            : type == typeof(LuaValue[]) ? nameof(ReadRest)
            : throw new NotSupportedException($"{method.Name} takes a {type.Name}, which scripts do not have.");
        var read = Step(reader, call, index);
        // Only the chosen branch is evaluated, so the reader, which may throw for a missing value,
        // does not run when the default is taken.
        return parameter.HasDefaultValue
            ? Expression.Condition(Step(nameof(IsGiven), call, index), read, Expression.Constant(parameter.DefaultValue, type))
            : read;
    }

    private Expression Result(Expression value)
    {
        var type = value.Type;
        if (type == typeof(LuaValue)) return value;
        if (type == typeof(string)) return Expression.Call(typeof(LuaText), nameof(LuaText.ToLua), null, value);
        if (type.IsAssignableTo(typeof(HostObject))) return Step(nameof(FromHost), value);
        // Script numbers are doubles, so both kinds are widened first; the conversion below then
        // finds the operator from double to LuaValue.
        if (type == typeof(float) || type == typeof(int)) value = Expression.Convert(value, typeof(double));
        else if (type != typeof(bool) && type != typeof(LuaTable))
            throw new NotSupportedException($"a {type.Name} has no form in scripts");
        return Expression.Convert(value, typeof(LuaValue));
    }

    /// <summary>
    /// The lookup is by name alone: what it finds must stay static, not public and without
    /// overloads, and its parameters must match the expressions given.
    /// </summary>
    private static MethodCallExpression Step(string name, params Expression[] arguments) =>
        Expression.Call(typeof(HostMember).GetMethod(name, BindingFlags.Static | BindingFlags.NonPublic)!, arguments);

    private static bool IsGiven(ScriptCall call, int index) => call.HasArgument(index);

    private static float ReadAnyFloat(ScriptCall call, int index) => (float)call.Number(index);

    /// <summary>
    /// Checked after the cast, because a finite double can be too large for a float: 1e39 becomes
    /// infinity and is refused.
    /// </summary>
    private static float ReadFloat(ScriptCall call, int index) =>
        (float)call.Number(index) is var number && float.IsFinite(number) ? number : throw call.Bad(index, "finite number");

    private static int ReadInteger(ScriptCall call, int index) => call.Integer(index);

    private static bool ReadBoolean(ScriptCall call, int index) => call.Value(index).ToBoolean();

    /// <summary>
    /// Numbers pass as their text, and nil is refused. Above LuaText.Longest bytes ForRoom throws,
    /// which HostFunction turns into an error at the script's line.
    /// </summary>
    private static string ReadText(ScriptCall call, int index) => LuaText.ForRoom(call.Bytes(index));

    /// <summary>
    /// A missing object becomes null, so the methods that take one have to expect it; only a value
    /// of another kind is an error.
    /// </summary>
    private static LuaSceneObjectProxy? ReadProxy(ScriptCall call, int index) =>
        !call.HasArgument(index) ? null
        : call.Value(index).TryRead<LuaSceneObjectProxy>(out var proxy) ? proxy
        : throw call.Bad(index, "scene object");

    private static LuaFunction? ReadFunction(ScriptCall call, int index) => call.HasArgument(index) ? call.Function(index) : null;

    private static LuaValue ReadValue(ScriptCall call, int index) => call.Value(index);

    /// <summary>
    /// Copied, since the arguments are a view that an array parameter cannot hold. The test keeps
    /// the range valid when the call ends before index.
    /// </summary>
    private static LuaValue[] ReadRest(ScriptCall call, int index) => index < call.ArgumentCount ? [.. call.Arguments[index..]] : [];

    private static LuaValue FromHost(HostObject? host) => host;

    private static int Return(ScriptCall call, LuaValue value) => call.Return(value);

    private static int ReturnNothing(ScriptCall call) => call.Return();
}
