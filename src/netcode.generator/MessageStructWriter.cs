/*
 * Writes the missing half of a message type: its number, a Write method and a static Read. One
 * pass over the members appends to both texts at once, so values are read back in the order in
 * which they were written; that order is the declared one, and moving a member changes the wire
 * format.
 */
using System.Text;
using Microsoft.CodeAnalysis;

namespace Kovra.Netcode.Generator;

/// <summary>Writes how a message is written and read.</summary>
static class MessageStructWriter
{
    public static GeneratedFile Complete(INamedTypeSymbol type)
    {
        var problems = new List<Problem>();
        var name = type.ToDisplayString(SymbolDisplayFormat.FullyQualifiedFormat);
        var writes = new StringBuilder();
        var reads = new StringBuilder();
        foreach (var member in type.GetMembers())
        {
            // Backing fields of automatic properties are left out, or their values would travel
            // twice. A property needs a setter because Read fills it in an object initializer.
            var valueType = member switch
            {
                IFieldSymbol { IsStatic: false, IsConst: false, IsImplicitlyDeclared: false } field => field.Type,
                IPropertySymbol { IsStatic: false, SetMethod: not null } property => property.Type,
                _ => null,
            };
            if (valueType == null) continue;
            if (WireType.Of(valueType) is not { } wire)
            {
                problems.Add(Problem.At(member, Problems.UnknownType, member.Name, valueType.ToDisplayString()));
                continue;
            }
            writes.Append($"        {wire.Write("writer", "this." + member.Name)};\n");
            reads.Append($"        {member.Name} = {wire.Read},\n");
        }
        return TypeShell.Around(type, $" : ~INetworkMessage<{name}>", $$"""
                public static ushort WireId => 0x{{Signature.IdOfMessage(type):X4}};

                public void Write(~MessageWriter writer)
                {
            {{writes}}    }

                public static {{name}} Read(ref ~MessageReader reader) => new()
                {
            {{reads}}    };

            """, problems);
    }
}
