using Microsoft.CodeAnalysis;

namespace Kovra.Netcode.Generator;

/// <summary>
/// The texts that commands, calls and messages have as their identity, and the numbers made of them. The layer's
/// WireId computes the same at run time.
/// </summary>
static class Signature
{
    /// <summary>"System.Void Door::CmdOpen(System.Int32)"</summary>
    public static string Of(IMethodSymbol method) =>
        $"System.Void {FullName(method.ContainingType)}::{method.Name}"
        + $"({string.Join(",", method.Parameters.Select(parameter => FullName(parameter.Type)))})";

    public static ushort IdOfCall(IMethodSymbol method) => (ushort)Hash(Of(method));

    public static ushort IdOfMessage(INamedTypeSymbol type)
    {
        var hash = Hash(FullName(type));
        return (ushort)(hash ^ hash >> 16);
    }

    public static string FullName(ITypeSymbol type) => type switch
    {
        IArrayTypeSymbol array => FullName(array.ElementType) + "[]",
        // A view of bytes is the same on the wire as an array of them.
        INamedTypeSymbol { Name: "ReadOnlySpan", TypeArguments.Length: 1 } view => FullName(view.TypeArguments[0]) + "[]",
        { ContainingType: { } outer } => $"{FullName(outer)}+{type.MetadataName}",
        { ContainingNamespace: { IsGlobalNamespace: false } space } => $"{space.ToDisplayString()}.{type.MetadataName}",
        _ => type.MetadataName,
    };

    private static uint Hash(string text)
    {
        var hash = 0x811C9DC5;
        foreach (var letter in text) hash = (hash ^ (byte)letter) * 0x01000193;
        return hash;
    }
}
