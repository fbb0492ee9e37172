/*
 * Builds the reference page for room scripts as one Markdown text, by pairing reflection over the
 * scripting types with regular expressions over their sources. Make is the way in: it adds the
 * globals, the members of objects, the table of components and the keys to one shared builder, in
 * the order of the page. Section takes names, order and remarks from the source text, but
 * signatures from the compiled types, so both must come from the same state of the code.
 * Components relies on ScriptAccess and Members for what scripts may touch.
 */
using System.Reflection;
using System.Text;
using System.Text.RegularExpressions;
using Kovra.Engine;
using Kovra.Scripting;
using Lua;

namespace Kovra.ContentTool;

/// <summary>Writes docs/script-reference.md from the code, with the remarks that stand in its sources.</summary>
internal sealed partial class ScriptReference(Places places)
{
    public const string ComponentsHeading = "## Components";

    /// <summary>
    /// Before is what a script writes in front of a member. Where it is empty, the methods are
    /// shown as plain global functions. The source of each type must be in a file named after it,
    /// as Make passes that name to Section.
    /// </summary>
    private static readonly (string Heading, string Before, Type Type)[] Globals =
    [
        ("Finding and making objects", "", typeof(LuaObjectProxy)),
        ("Physics queries", "", typeof(LuaPhysicsProxy)),
        ("Scene", "", typeof(LuaSceneProxy)),
        ("Time", "", typeof(LuaTimeProxy)),
        ("Mathematics", "", typeof(LuaMathProxy)),
        ("Log", "", typeof(LuaLoggingProxy)),
        ("Debug lines", "", typeof(LuaDebugProxy)),
        ("Network", "Network", typeof(LuaNetworkProxy)),
        ("Input", "Input", typeof(LuaInputProxy)),
        ("Voice-over", "TutorialVoices", typeof(LuaTutorialVoicesGlobal)),
    ];

    /// <summary>
    /// The files that share the members of LuaSceneObjectProxy, one heading for each. Make visits
    /// just the files in this list, so members in a new file stay off the page until it is added
    /// here.
    /// </summary>
    private static readonly (string Heading, string File)[] Families =
    [
        ("Name and activity", "LuaSceneObjectProxy.cs"),
        ("Place and tree", "LuaSceneObjectProxy.Transform.cs"),
        ("Physics and contacts", "LuaSceneObjectProxy.Physics.cs"),
        ("Looks", "LuaSceneObjectProxy.Looks.cs"),
        ("Animation and sound", "LuaSceneObjectProxy.Playback.cs"),
        ("Widgets", "LuaSceneObjectProxy.Controls.cs"),
        ("Any component", "LuaSceneObjectProxy.Components.cs"),
        ("Events of components", "LuaSceneObjectProxy.Listeners.cs"),
    ];

    /// <summary>
    /// Filled by each step of Make and not cleared, so an instance is good for one call.
    /// </summary>
    private readonly StringBuilder _page = new();

    /// <summary>
    /// Inside this class the name hides System.IO.File, which is why the calls below write that one
    /// out in full.
    /// </summary>
    public string File => Path.Combine(places.Root, "docs", "script-reference.md");

    public string Make()
    {
        Paragraph("# Script reference");
        Paragraph("All that a [room's script](script-a-room.md) can use. `./run content --reference` makes this page from the code.");
        Paragraph("## Globals");
        Paragraph("Values: `self`, `PI`, `Rad2Deg`, `Deg2Rad`, `Infinity`, `BUILD.isServer`, `BUILD.isHeadless`, and in `Time`: "
            + "`deltaTime`, `fixedDelta`, `time`, `unscaledTime`, `unscaledDelta`, `frameCount`, `timeScale`.");
        foreach (var (heading, before, type) in Globals) Section(heading, before, type, $"{type.Name}.cs");
        Paragraph("## Objects");
        foreach (var (heading, file) in Families) Section(heading, "thing", typeof(LuaSceneObjectProxy), file);
        Components();
        Paragraph("\n## Keys");
        // GetNames sorts by value, so Skip(1) leaves out the key with the lowest one.
        Paragraph($"For `Input`, in any letter case: {string.Join(' ', Enum.GetNames<Key>().Skip(1).Select(Code))}");
        // The parts end in blank lines. This leaves the page with exactly one line break at its
        // end.
        return _page.ToString().TrimEnd() + "\n";
    }

    /// <summary>A public member in a source file, with the one-line summary above it if it has one.</summary>
    [GeneratedRegex(@"(?:/// <summary>(?<remark>.*)</summary>\r?\n)?    public (?!static)(?:override )?\S+ (?<name>\w+)")]
    private static partial Regex PublicMember();

    /// <summary>A public class in a source file, with the summary above it.</summary>
    [GeneratedRegex(@"/// <summary>(?<remark>(?:(?!</summary>).)*)</summary>\s*(?:(?:///|\[)[^\n]*\s*)*public (?:\w+ )*class (?<name>\w+)",
        RegexOptions.Singleline)]
    private static partial Regex PublicClass();

    /// <summary>
    /// Keeps just the last part of a reference: one to LuaEngine.Raw becomes Raw.
    /// </summary>
    [GeneratedRegex(@"<see cref=""(?:\w+\.)*(\w+)""/>")]
    private static partial Regex Link();

    /// <summary>
    /// The longer alternative has to stand first. It takes a line break together with the comment
    /// slashes of the next line; the plain white space alternative would stop before the slashes
    /// and leave them in the remark.
    /// </summary>
    [GeneratedRegex(@"\s*\n\s*/// ?|\s+")]
    private static partial Regex Break();

    private static string Code(string text) => $"`{text}`";

    private static string Lower(string name) => char.ToLowerInvariant(name[0]) + name[1..];

    /// <summary>
    /// The kind of value as a Lua author knows it. Boolean is tested before IsPrimitive, which
    /// holds for it too and would call it a number. Enums are not primitive and end up as "value".
    /// </summary>
    private static string TypeName(Type type) =>
        type == typeof(bool) ? "boolean"
        : type.IsPrimitive ? "number"
        : type == typeof(string) ? "string"
        : type == typeof(LuaSceneObjectProxy) ? "object"
        : type == typeof(LuaTable) ? "list of objects"
        : "value";

    /// <summary>
    /// An array of LuaValue stands for any number of arguments. Defaults are written in the
    /// invariant culture, so that 0.5 keeps its point on every machine, and True becomes the true
    /// of Lua.
    /// </summary>
    private static string Parameters(IEnumerable<ParameterInfo> parameters) => string.Join(", ", parameters.Select(parameter =>
        parameter.ParameterType == typeof(LuaValue[]) ? "..."
        : parameter.HasDefaultValue ? FormattableString.Invariant($"{parameter.Name} = {parameter.DefaultValue}").Replace("True", "true")
        : parameter.Name));

    private void Paragraph(string text) => _page.Append(text).Append("\n\n");

    /// <summary>
    /// Adds a heading and a table with one row for each public member that the pattern finds in the
    /// file, in the order of the source.
    /// </summary>
    private void Section(string heading, string before, Type type, string file)
    {
        // Single stops the run when the file was renamed, or when two files below the folder have
        // its name.
        var source = Directory.GetFiles(Path.Combine(places.Root, "src", "kovra", "scripting"), file, SearchOption.AllDirectories).Single();
        Paragraph($"### {heading}");
        _page.Append("| | gives | |\n|---|---|---|\n");
        foreach (var match in PublicMember().Matches(System.IO.File.ReadAllText(source)).AsEnumerable())
        {
            // Single also throws for overloads, so a member shown here needs a name of its own.
            // ToString and Raw get an empty use, which keeps them off the page. With "thing"
            // before it, Find(name) reads thing:Find(name); with nothing before it, the leading
            // colon is trimmed away.
            var (use, gives) = type.GetMember(match.Groups["name"].Value).Single() switch
            {
                { Name: nameof(ToString) or nameof(LuaSceneObjectProxy.Raw) } => ("", ""),
                PropertyInfo value => ($"{before}.{value.Name}", TypeName(value.PropertyType) + (value.CanWrite ? "" : ", read-only")),
                MethodInfo method => ($"{before}:{method.Name}({Parameters(method.GetParameters())})".TrimStart(':'),
                    method.ReturnType == typeof(void) ? "" : TypeName(method.ReturnType)),
                var other => throw new InvalidOperationException($"Scripts cannot use {other}."),
            };
            if (use != "") _page.Append($"| {Code(use)} | {gives} | {match.Groups["remark"].Value} |\n");
        }
        _page.Append('\n');
    }

    private void Components()
    {
        Paragraph(ComponentsHeading);
        Paragraph("The kinds that `GetComp` finds. Each has its own members and those of the kind that it builds on; "
            + "*slanted* ones are read-only. A [scene document](scene-documents.md) sets them by the same names.");
        _page.Append("| kind | | builds on | members | events |\n|---|---|---|---|---|\n");
        // Looked up by the bare class name. If several classes share one, the first that is found
        // gives the remark.
        var remarks = ReadRemarks();
        var open = new[] { typeof(Component), typeof(Netcode.NetworkObject), typeof(LuaEngine) }
            .SelectMany(type => type.Assembly.GetExportedTypes())
            .Where(type => type.IsAssignableTo(typeof(Component)) && ScriptAccess.Of(type).IsOpen).ToArray();
        // LineOf brings in the base kinds as well, even those that are not open themselves, so
        // that each name under "builds on" has its own row. The ordinal order keeps the page the
        // same from run to run.
        foreach (var kind in open.SelectMany(LineOf).Distinct().OrderBy(kind => kind.Name, StringComparer.Ordinal))
        {
            // Access is decided for whole components, so a base kind is seen through one that builds on it.
            var access = ScriptAccess.Of(open.Contains(kind) ? kind : open.First(kind.IsAssignableFrom));
            // What the base kind has already is left out, so a value stands only in the row of the
            // kind that introduces it.
            var own = Members.Of(kind).Values.Select(value => value.Name).Except(NamesOf(kind.BaseType!)).ToHashSet();
            // Splits the values in two: true holds the events, false the rest. A lookup gives an
            // empty sequence for a missing key, so a kind without events needs no special case.
            var values = access.Values.Where(value => own.Contains(value.Name))
                .ToLookup(value => value.Type.IsAssignableTo(typeof(ISceneEvent)));
            var ownMethods = NamesOf(kind).Except(NamesOf(kind.BaseType!)).Except([nameof(ToString)]).ToHashSet();
            var methods = access.Operations.Where(method => ownMethods.Contains(method.Name))
                .Select(method => $"{method.Name}({string.Join(", ", method.Parameters.Select(parameter => parameter.Name))})");
            // Names are lowered before Distinct, so two that differ only in the case of their
            // first letter become one entry. A name without a writable value is slanted.
            var members = values[false].Select(value => Lower(value.Name)).Distinct()
                .Select(name => access.FindWritable(name) != null ? name : $"*{name}*").Concat(methods);
            var events = values[true].Select(value => value.Name);
            // The second in the line is the base kind. Component has none, and its cell stays
            // empty.
            _page.Append($"| {Code(kind.Name)} | {remarks.GetValueOrDefault(kind.Name)} | {LineOf(kind).Skip(1).FirstOrDefault()?.Name} ");
            _page.Append($"| {string.Join(", ", members)} ");
            _page.Append($"| {string.Join(", ", events)} |\n");
        }
    }

    /// <summary>What each kind is for, by its name.</summary>
    private Dictionary<string, string> ReadRemarks() =>
        (from folder in (string[])["engine", "netcode", "kovra"]
         from file in Directory.GetFiles(Path.Combine(places.Root, "src", folder), "*.cs", SearchOption.AllDirectories)
         from match in PublicClass().Matches(System.IO.File.ReadAllText(file))
         select (Name: match.Groups["name"].Value, Remark: match.Groups["remark"].Value))
        .DistinctBy(kind => kind.Name)
        .ToDictionary(kind => kind.Name, kind => Break().Replace(Link().Replace(kind.Remark, "`$1`"), " ").Trim());

    /// <summary>
    /// The kind itself, then its base kinds up to and including Component. The first type that is
    /// no Component ends the recursion, so BaseType is not null where it is read.
    /// </summary>
    private static IEnumerable<Type> LineOf(Type kind) => kind.IsAssignableTo(typeof(Component)) ? [kind, .. LineOf(kind.BaseType!)] : [];

    /// <summary>
    /// Empty for a type that is no Component. So when Component itself is compared with its base,
    /// nothing is taken away.
    /// </summary>
    private static IEnumerable<string> NamesOf(Type kind) => kind.IsAssignableTo(typeof(Component))
        ? Members.Of(kind).Values.Select(value => value.Name).Concat(Members.Of(kind).Operations.Select(method => method.Name))
        : [];
}
