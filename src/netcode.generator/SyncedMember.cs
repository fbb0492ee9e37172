/*
 * Turns a synchronised property into generated statements. Of checks the property and picks one of
 * three forms: a plain value, a link to a networked object or a dictionary. ClassWriter puts Body
 * into the class and sets the other strings into its overrides for full state, changes, streams
 * and hooks. Each write string has a read string that must take back exactly what it wrote, in the
 * same order.
 */
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp.Syntax;

namespace Kovra.Netcode.Generator;

/// <summary>One synchronised property of a class: the code that keeps, writes and reads it.</summary>
abstract class SyncedMember(IPropertySymbol property, string bit)
{
    protected string Name { get; } = property.Name;
    protected string Type { get; } = WireType.NameOf(property.Type);

    /// <summary>The property's own bit in the change mask, as a constant of the class.</summary>
    public string Bit { get; } = $"__bit_{property.Name}";

    /// <summary>The implementing half of the property, with what it needs beside it.</summary>
    public string Body => $"    private const ulong {Bit} = {bit};\n{Implementation}";

    protected abstract string Implementation { get; }
    public abstract string WriteAll { get; }
    public abstract string ReadAll { get; }
    /// <summary>
    /// Unless a form overrides these two, a change sends the whole value again.
    /// </summary>
    public virtual string WriteChange => WriteAll;
    public virtual string ReadChange => ReadAll;
    public virtual string? TellHook => null;

    /// <summary>Null for a value that is not streamed.</summary>
    public virtual string? WriteStream => null;
    public virtual string? ReadStream => null;

    /// <param name="problems">Takes what is wrong with the property; null comes back when nothing can be made of it.</param>
    public static SyncedMember? Of(IPropertySymbol property, string bit, List<Problem> problems)
    {
        var type = WireType.NameOf(property.Type);
        var isDictionary = Signature.FullName(property.Type).StartsWith(Names.SyncedDictionary, StringComparison.Ordinal);
        // The last test refuses a dictionary with a setter, where true meets false, and any other
        // property without one, where false meets true.
        if (!property.IsPartialDefinition || property.IsStatic || property.GetMethod == null
            || isDictionary != (property.SetMethod == null))
        {
            problems.Add(Problem.At(property, Problems.NotPartial, property.Name, isDictionary
                ? $"public partial {type} {property.Name} {{ get; }}"
                : $"public partial {type} {property.Name} {{ get; private set; }}"));
            return null;
        }
        var hook = Hook(property, problems);
        var isStream = MarkOf(property).NamedArguments.Any(static argument => argument is { Key: "IsStream", Value.Value: true });
        // Reported without returning, so the property still gets its other half.
        if (isStream && property.Type.SpecialType != SpecialType.System_Single)
            problems.Add(Problem.At(property, Problems.NoStream, property.Name, type));
        if (isDictionary)
        {
            var arguments = ((INamedTypeSymbol)property.Type).TypeArguments;
            var (key, value) = (WireType.Of(arguments[0]), WireType.Of(arguments[1]));
            if (key != null && value != null) return new SyncedDictionaryMember(property, bit, key, value);
        }
        else if (WireType.IsObject(property.Type)) return new SyncedObject(property, bit, hook);
        else if (WireType.Of(property.Type) is { } wire) return new SyncedValue(property, bit, wire, hook, isStream);
        // Reached by a type without a wire form, and by a dictionary whose key or value has none.
        problems.Add(Problem.At(property, Problems.UnknownType, property.Name, type));
        return null;
    }

    /// <summary>The words before the property or accessor, as its first half has them.</summary>
    protected static string ModifiersOf(ISymbol symbol) => string.Concat(
        (symbol.DeclaringSyntaxReferences[0].GetSyntax() switch
        {
            PropertyDeclarationSyntax declaration => declaration.Modifiers,
            AccessorDeclarationSyntax declaration => declaration.Modifiers,
            _ => default,
        }).Select(static word => word.Text + " "));

    private static AttributeData MarkOf(IPropertySymbol property) =>
        property.GetAttributes().First(static mark => mark.AttributeClass?.ToDisplayString() == Names.Synced);

    private static string? Hook(IPropertySymbol property, List<Problem> problems)
    {
        var named = MarkOf(property).NamedArguments;
        if (named.FirstOrDefault(static argument => argument.Key == "Hook").Value.Value is not string hook) return null;
        // Searches upwards from the property's own class and accepts exactly two parameters of the
        // property's type. A hook that is not found comes back as null, so the property is then
        // written as if it named none.
        for (var type = property.ContainingType; type != null; type = type.BaseType)
            if (type.GetMembers(hook).OfType<IMethodSymbol>().Any(method => method.Parameters.Length == 2
                && method.Parameters.All(parameter => SymbolEqualityComparer.Default.Equals(parameter.Type, property.Type)))) return hook;
        problems.Add(Problem.At(property, Problems.NoHook, property.Name, hook,
            property.Type.ToDisplayString(SymbolDisplayFormat.MinimallyQualifiedFormat)));
        return null;
    }
}

sealed class SyncedValue(IPropertySymbol property, string bit, WireType wire, string? hook, bool isStream)
    : SyncedMember(property, bit)
{
    /// <summary>
    /// Accessor modifiers are repeated, such as the private of a private set, since both halves
    /// must agree.
    /// </summary>
    private readonly string _getter = ModifiersOf(property.GetMethod!);
    private readonly string _setter = ModifiersOf(property.SetMethod!);
    private readonly string _modifiers = ModifiersOf(property);

    /// <summary>
    /// An equal value returns before anything is noted. The former value has to be saved before the
    /// field is overwritten, and the extra field for it is written just for a property with a hook.
    /// </summary>
    protected override string Implementation => $$"""
            {{_modifiers}}{{Type}} {{Name}}
            {
                {{_getter}}get => field;
                {{_setter}}set
                {
                    if (Same(field, value)) return;
                    {{(hook == null ? "" : $"if (KeepsFormer({Bit})) __former_{Name} = field;\n            ")}}field = value;
                    NoteChange({{Bit}});
                }
            }
        {{(hook == null ? "" : $"    private {Type} __former_{Name};\n")}}
        """;

    public override string WriteAll => wire.Write("writer", $"this.{Name}") + ";";
    /// <summary>
    /// Reads into a local first, so a failed read leaves this property as it was and ends the whole
    /// generated method. The braces let several members use the name value. Setting goes through
    /// the property, so a received value passes NoteChange too.
    /// </summary>
    public override string ReadAll => $"{{ var value = {wire.Read}; if (reader.Failed) return; this.{Name} = value; }}";
    /// <summary>
    /// Compares once more when hooks run: with a former value of 3 and 3 again now, the hook stays
    /// silent although the bit is set.
    /// </summary>
    public override string? TellHook => hook == null ? null
        : $"if (!Same(__former_{Name}, this.{Name})) {hook}(__former_{Name}, this.{Name});";
    /// <summary>
    /// Full state and changes carry the ordinary wire form, while the stream uses the short float,
    /// so both stream strings must change together.
    /// </summary>
    public override string? WriteStream => isStream ? $"writer.WriteShortFloat(this.{Name});" : null;
    public override string? ReadStream => isStream
        ? $"{{ var value = reader.ReadShortFloat(); if (reader.Failed) return; this.{Name} = value; }}"
        : null;
}

/// <summary>A reference to another networked object, kept as its number: it may not exist here yet, or no longer.</summary>
sealed class SyncedObject(IPropertySymbol property, string bit, string? hook) : SyncedMember(property, bit)
{
    private readonly string _getter = ModifiersOf(property.GetMethod!);
    private readonly string _setter = ModifiersOf(property.SetMethod!);
    private readonly string _modifiers = ModifiersOf(property);

    /// <summary>
    /// Setting from code and setting from the wire meet in __Link_, which compares, saves the
    /// former link and notes the change. The getter goes through the link at each access.
    /// </summary>
    protected override string Implementation => $$"""
            {{_modifiers}}{{Type}} {{Name}}
            {
                {{_getter}}get => __link_{{Name}}.Object!;
                {{_setter}}set => __Link_{{Name}}(new ~ObjectLink(value));
            }
            private ~ObjectLink __link_{{Name}};
            private ~ObjectLink __former_{{Name}};
            private void __Link_{{Name}}(~ObjectLink value)
            {
                if (__link_{{Name}}.Equals(value)) return;
                if (KeepsFormer({{Bit}})) __former_{{Name}} = __link_{{Name}};
                __link_{{Name}} = value;
                NoteChange({{Bit}});
            }

        """;

    public override string WriteAll => $"__link_{Name}.Write(writer);";
    /// <summary>
    /// Sets the link and not the property: going through the object would lose the number of one
    /// that does not exist here yet.
    /// </summary>
    public override string ReadAll => $"{{ var value = ~ObjectLink.Read(ref reader); if (reader.Failed) return; __Link_{Name}(value); }}";
    /// <summary>
    /// The comparison is between links, so it does not depend on whether the objects exist here.
    /// </summary>
    public override string? TellHook => hook == null ? null
        : $"if (!__former_{Name}.Equals(__link_{Name})) {hook}(__former_{Name}.Object!, this.{Name});";
}

/// <summary>
/// Leaves the split between full state and changes to the dictionary itself, which is given its
/// owner and bit. Hook and stream strings stay null.
/// </summary>
sealed class SyncedDictionaryMember(IPropertySymbol property, string bit, WireType key, WireType value) : SyncedMember(property, bit)
{
    private readonly string _modifiers = ModifiersOf(property);

    /// <summary>
    /// Created at first use and kept. The writer puts the key before the value, and the reader's
    /// arguments are evaluated from left to right, so they come back in that order.
    /// </summary>
    protected override string Implementation => $$"""
            {{_modifiers}}{{Type}} {{Name}} => __entries_{{Name}} ??= new {{Type}}(this, {{Bit}},
                static (writer, key, value) => { {{key.Write("writer", "key")}}; {{value.Write("writer", "value")}}; },
                static (ref ~MessageReader reader) => new({{key.Read}}, {{value.Read}}));
            private {{Type}}? __entries_{{Name}};

        """;

    public override string WriteAll => $"this.{Name}.WriteAll(writer);";
    public override string ReadAll => $"this.{Name}.ReadAll(ref reader);";
    public override string WriteChange => $"this.{Name}.WriteChanges(writer);";
    public override string ReadChange => $"this.{Name}.ReadChanges(ref reader);";
}
