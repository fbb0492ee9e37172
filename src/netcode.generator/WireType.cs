/*
 * Turns a type symbol into two pieces of source text: a statement that writes a value and an
 * expression that reads it back. Of picks the pair, trying enums, networked objects and byte spans
 * before a table of full type names, and gives null when nothing matches. Write then fills in the
 * names of writer and value, while Read is used unchanged. Both texts of a pair must agree on the
 * format, or the values read after this one are garbled.
 */
using Microsoft.CodeAnalysis;

namespace Kovra.Netcode.Generator;

/// <summary>How values of one type are written and read, as code.</summary>
sealed class WireType
{
    private static readonly SymbolDisplayFormat WithNullability = SymbolDisplayFormat.FullyQualifiedFormat
        .AddMiscellaneousOptions(SymbolDisplayMiscellaneousOptions.IncludeNullableReferenceTypeModifier);

    /// <summary>
    /// A pattern for string.Format, with {0} for the writer and {1} for the value; a literal brace
    /// in it must be doubled. _read is not formatted.
    /// </summary>
    private readonly string _write;
    private readonly string _read;

    private WireType(string write, string read) => (_write, _read) = (write, read);

    /// <summary>A statement without its end.</summary>
    public string Write(string writer, string value) => string.Format(_write, writer, value);

    /// <summary>An expression that uses a variable "reader".</summary>
    public string Read => _read;

    public static string NameOf(ITypeSymbol type) => type.ToDisplayString(WithNullability);

    public static bool IsObject(ITypeSymbol type) => Signature.FullName(type) == Names.NetworkObject;

    /// <summary>Null when values of this type cannot travel.</summary>
    public static WireType? Of(ITypeSymbol type)
    {
        var mayBeMissing = type.NullableAnnotation == NullableAnnotation.Annotated;
        // Enums over byte, sbyte, short, ushort or int fit into an int without loss. Those over
        // uint, long or ulong may not, and go on to the checks below.
        if (type is INamedTypeSymbol { TypeKind: TypeKind.Enum, EnumUnderlyingType.SpecialType: var number }
            && number is not (SpecialType.System_Int64 or SpecialType.System_UInt64 or SpecialType.System_UInt32))
            return new WireType("{0}.WriteInt((int){1})", $"({NameOf(type)})reader.ReadInt()");
        if (IsObject(type))
            return new WireType($"global::{Names.NetworkObject}.Write({{0}}, {{1}})", $"global::{Names.NetworkObject}.Read(ref reader)");
        // Must stay ahead of the table, where the same full name would lead to ReadByteArray
        // instead of ReadByteSpan.
        if (type is INamedTypeSymbol { Name: "ReadOnlySpan" } && Signature.FullName(type) == "System.Byte[]")
            return new WireType("{0}.WriteByteArray({1})", "reader.ReadByteSpan()");
        return Signature.FullName(type) switch
        {
            "System.Boolean" => Plain("Bool"),
            "System.Byte" => Plain("Byte"),
            "System.UInt16" => Plain("UShort"),
            "System.Int32" => Plain("Int"),
            "System.UInt32" => Plain("UInt"),
            "System.Int64" => Plain("Long"),
            "System.UInt64" => Plain("ULong"),
            "System.Single" => Plain("Float"),
            "System.Double" => Plain("Double"),
            "System.Numerics.Vector3" => Plain("Vector3"),
            "System.Numerics.Quaternion" => Plain("Quaternion"),
            "Kovra.Engine.Color" => Plain("Color"),
            // What is declared to be there is there, also when the sender left it out.
            "System.String" => mayBeMissing ? Plain("String") : new WireType("{0}.WriteString({1})", "(reader.ReadString() ?? \"\")"),
            "System.Byte[]" => Array("Byte"),
            "System.Boolean[]" => Array("Bool"),
            "System.Single[]" => Array("Float"),
            "System.Numerics.Vector3[]" => Array("Vector3"),
            "System.String[]" => Array("String"),
            _ => null,
        };

        // Plain("Int") gives "{0}.WriteInt({1})" and "reader.ReadInt()".
        static WireType Plain(string name) => new($"{{0}}.Write{name}({{1}})", $"reader.Read{name}()");

        // Needs mayBeMissing, so it cannot be static like Plain: an array declared non-null turns
        // a missing one into an empty one, a nullable one stays null.
        WireType Array(string name) => new($"{{0}}.Write{name}Array({{1}})",
            mayBeMissing ? $"reader.Read{name}Array()!" : $"(reader.Read{name}Array() ?? [])!");
    }
}
