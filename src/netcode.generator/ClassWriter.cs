/*
 * Builds the generated half of a class from its marked members. Complete first checks that the
 * class derives from the network component, then joins the text of Synced, for properties, and of
 * Calls, for methods. Both emit overrides that also call the base class, so a chain of classes
 * works together level by level. Problems gather in one list along the way and leave with the
 * file, and writing goes on after a problem where it can.
 */
using System.Text;
using Microsoft.CodeAnalysis;

namespace Kovra.Netcode.Generator;

/// <summary>Writes the other half of a networked class.</summary>
static class ClassWriter
{
    /// <summary>
    /// One bit of a ulong for each property, counted over the whole chain of classes.
    /// </summary>
    private const int MostSynced = 64;

    public static GeneratedFile Complete(INamedTypeSymbol type)
    {
        var problems = new List<Problem>();
        if (!IsNetworked(type))
        {
            // First throws when nothing matches, so Complete must be given a class that has a
            // marked property or method.
            var marked = type.GetMembers()
                .First(static member => IsSynced(member) || member is IMethodSymbol method && CallMember.KindOf(method) != null);
            problems.Add(Problem.At(marked, Problems.NotNetworked, marked.Name, type.Name));
            return TypeShell.Around(type, "", "", problems);
        }
        var members = Synced(type, problems) + Calls(type, problems);
        return TypeShell.Around(type, "", members, problems);
    }

    private static string Synced(INamedTypeSymbol type, List<Problem> problems)
    {
        var properties = type.GetMembers().OfType<IPropertySymbol>().Where(IsSynced).ToList();
        if (properties.Count == 0) return "";
        var before = Bases(type).Sum(static level => level.GetMembers().Count(IsSynced));
        // With 60 in the base classes and 6 here, index 4 is the 65th and gets the report. When
        // the bases alone exceed 64, Math.Max keeps the index at 0.
        if (before + properties.Count > MostSynced)
            problems.Add(Problem.At(properties[Math.Max(0, MostSynced - before)], Problems.TooMany,
                properties[Math.Max(0, MostSynced - before)].Name));

        // The compiler adds up the bits of the classes below, also where it sees only their outside.
        var firstBit = $"{type.BaseType!.ToDisplayString(SymbolDisplayFormat.FullyQualifiedFormat)}.SyncedCount";
        // The index is given before refused properties drop out, so the others keep their bits: if
        // the second of three is refused, the third still has base + 2, in step with the count
        // below.
        var synced = properties.Select((property, i) => SyncedMember.Of(property, $"1UL << ({firstBit} + {i})", problems))
            .OfType<SyncedMember>().ToList();
        var text = new StringBuilder($"    protected new const int SyncedCount = {firstBit} + {properties.Count};\n\n");
        foreach (var member in synced) text.Append(member.Body).Append('\n');

        Override("WriteAll(~MessageWriter writer)", "base.WriteAll(writer);", member => member.WriteAll);
        Override("ReadAll(ref ~MessageReader reader)", "base.ReadAll(ref reader);", member => member.ReadAll);
        // A level with synchronised properties writes its own copy of the mask after the data of
        // its base, and ReadChanges takes them in the same order.
        Override("WriteChanges(~MessageWriter writer, ulong changed)",
            "base.WriteChanges(writer, changed);\n        writer.WriteULong(changed);",
            member => $"if ((changed & {member.Bit}) != 0) {member.WriteChange}");
        Override("ReadChanges(ref ~MessageReader reader)", "base.ReadChanges(ref reader);\n        var changed = reader.ReadULong();",
            member => $"if ((changed & {member.Bit}) != 0) {member.ReadChange}");
        var streamed = synced.FindAll(static member => member.WriteStream != null);
        if (streamed.Count > 0)
        {
            var bits = string.Join(" | ", streamed.Select(static member => member.Bit));
            text.Append($"    protected override ulong StreamedBits => base.StreamedBits | {bits};\n\n");
            Override("WriteStream(~MessageWriter writer)", "base.WriteStream(writer);", static member => member.WriteStream ?? "");
            Override("ReadStream(ref ~MessageReader reader)", "base.ReadStream(ref reader);", static member => member.ReadStream ?? "");
        }
        // Each hook has its own try, so one that throws is noted and the next still runs.
        if (synced.Exists(static member => member.TellHook != null))
            Override("RunHooks(ulong changed)", "base.RunHooks(changed);", member => member.TellHook == null ? "" : $$"""
                if ((changed & {{member.Bit}}) != 0)
                            try { {{member.TellHook}} } catch (global::System.Exception failure) { NoteFailure(failure); }
                """);
        return text.ToString();

        // Puts the base call first in writers and readers alike, and drops empty lines, which is
        // how members without a hook stay out.
        void Override(string method, string first, Func<SyncedMember, string> each)
        {
            text.Append($"    protected override void {method}\n    {{\n        {first}\n");
            foreach (var line in synced.Select(each).Where(static line => line.Length > 0)) text.Append($"        {line}\n");
            text.Append("    }\n\n");
        }
    }

    private static string Calls(INamedTypeSymbol type, List<Problem> problems)
    {
        var calls = type.GetMembers().OfType<IMethodSymbol>()
            .Select(method => CallMember.Of(method, problems)).OfType<CallMember>().ToList();
        if (calls.Count == 0) return "";
        var clashes = FindClashes(type, problems);
        var text = new StringBuilder();
        foreach (var call in calls) text.Append(call.Body).Append('\n');
        // Equal numbers would give a switch with two equal labels, or hide a call of a base class.
        // The bodies are still returned, as the partial methods need them.
        if (clashes) return text.ToString();

        text.Append("    protected override ~CallRule? FindCall(ushort id) => id switch\n    {\n");
        foreach (var call in calls) text.Append($"        {call.Id} => {call.Rule},\n");
        text.Append("        _ => base.FindCall(id),\n    };\n\n");
        text.Append("    protected override bool RunCall(ushort id, ref ~MessageReader reader)\n    {\n        switch (id)\n        {\n");
        foreach (var call in calls) text.Append(call.Case);
        text.Append("            default: return base.RunCall(id, ref reader);\n        }\n    }\n");
        return text.ToString();
    }

    private static bool FindClashes(INamedTypeSymbol type, List<Problem> problems)
    {
        var known = new Dictionary<ushort, string>();
        var found = false;
        // Goes from the furthest base to the class itself, so a clash is reported at the class's
        // own method and names the earlier one. Clashes among the bases alone are passed over
        // here.
        foreach (var level in Bases(type).Reverse().Append(type))
            foreach (var method in level.GetMembers().OfType<IMethodSymbol>().Where(static method => CallMember.KindOf(method) != null))
            {
                var id = Signature.IdOfCall(method);
                if (!known.TryGetValue(id, out var other)) known.Add(id, method.Name);
                else if (SymbolEqualityComparer.Default.Equals(level, type))
                {
                    problems.Add(Problem.At(method, Problems.SameId, other, method.Name));
                    found = true;
                }
            }
        return found;
    }

    private static bool IsSynced(ISymbol member) =>
        member is IPropertySymbol && member.GetAttributes().Any(static mark => mark.AttributeClass?.ToDisplayString() == Names.Synced);

    private static bool IsNetworked(INamedTypeSymbol type) =>
        Bases(type).Any(static level => level.ToDisplayString() == Names.NetworkComponent);

    /// <summary>
    /// Starts above the class itself, nearest base first; the component class therefore does not
    /// count as networked.
    /// </summary>
    private static IEnumerable<INamedTypeSymbol> Bases(INamedTypeSymbol type)
    {
        for (var level = type.BaseType; level != null; level = level.BaseType) yield return level;
    }
}
