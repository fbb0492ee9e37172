using System.Reflection;

namespace Kovra.Netcode;

/// <summary>The text that names an operation in the log and on the wire: "System.Void Door::Open(System.Int32)".</summary>
public static class SignatureText
{
    public static string Of(MethodInfo method) =>
        $"{method.ReturnType.FullName} {method.DeclaringType!.FullName}::{method.Name}"
        + $"({string.Join(",", method.GetParameters().Select(static parameter => parameter.ParameterType.FullName))})";
}
