/*
 * Runs NetcodeGenerator in memory over small pieces of source and looks at the errors that result.
 * Compile puts the usings in front, lets the generator add its code, and returns the errors of
 * generator and compiler as one list of text. Tests of wrong code look for a piece of advice in
 * that list; tests of right code want it empty, which also proves that the generated code
 * compiles.
 */
using Kovra.Netcode.Generator;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;

namespace Kovra.Tests.Netcode.Generator;

public sealed class WrongUseTest
{
    /// <summary>
    /// The runtime's own list of the assemblies this test process was started with. It includes the
    /// engine and the netcode, which the compiled pieces need, so no paths have to be kept here.
    /// </summary>
    private static readonly MetadataReference[] References =
        [.. ((string)AppContext.GetData("TRUSTED_PLATFORM_ASSEMBLIES")!).Split(Path.PathSeparator)
            .Select(static path => MetadataReference.CreateFromFile(path))];

    /// <summary>
    /// Each row pairs a faulty member with part of the message it must cause. Exactly one KOVRA
    /// error may appear, so a mistake must not set off a second report; errors of the compiler
    /// itself, such as for a partial method without a body, are filtered out first. CmdOnDZM and
    /// CmdOnHBA are picked because their names yield the same number, so renaming either would
    /// spoil that row.
    /// </summary>
    [Theory]
    [InlineData("[Synced] public int seat { get; set; }", "public partial int seat { get; private set; }")]
    [InlineData("[Synced] public partial System.DateTime since { get; set; }",
        "since is of the type global::System.DateTime, which cannot travel. Use bool,")]
    [InlineData("[Synced(Hook = \"OnSeat\")] public partial int seat { get; set; }", "Write: private void OnSeat(int before, int now) { }")]
    [InlineData("[Synced(IsStream = true)] public partial int seat { get; set; }", "Use float, or leave out IsStream.")]
    [InlineData("[Command] public partial void CmdSit(int seat, string why);", "Write: private void RunCmdSit(int seat, string why) { }")]
    [InlineData("[Command] public partial void CmdSit(int seat); void RunCmdSit(string seat) { }",
        "Write: private void RunCmdSit(int seat) { }")]
    [InlineData("[ClientCall] public void RpcRing() { }", "public partial void RpcRing();")]
    [InlineData("[Command] public partial void CmdSit(System.IO.Stream seat); void RunCmdSit(System.IO.Stream seat) { }",
        "seat is of the type System.IO.Stream, which cannot travel.")]
    [InlineData("[Command] public partial void CmdOnDZM(); void RunCmdOnDZM() { } [Command] public partial void CmdOnHBA(); "
        + "void RunCmdOnHBA() { }",
        "CmdOnDZM and CmdOnHBA have the same number on the wire. Give one of them another name.")]
    public void A_wrong_member_is_an_error_that_says_what_to_do(string member, string advice) =>
        Assert.Contains(advice, Assert.Single(Compile($"partial class Chair : NetworkComponent {{ {member} }}"),
            static error => error.StartsWith("KOVRA", StringComparison.Ordinal)));

    [Fact]
    public void A_class_has_to_be_networked_and_to_keep_to_64_values()
    {
        Assert.Contains(Compile("partial class Chair { [Synced] public partial int seat { get; set; } }"),
            static error => error.Contains("Derive Chair from NetworkComponent."));
        // The limit counts inherited values too: 40 in Chair and 25 in Armchair make 65. Numbering
        // starts at 0, so the one too many is value24.
        Assert.Contains(Compile(Values("Chair : NetworkComponent", 40) + Values("Armchair : Chair", 25)),
            static error => error.Contains("value24 is the 65th synchronised member"));
        // 40 and 24 make exactly 64, which is still allowed.
        Assert.Empty(Compile(Values("Chair : NetworkComponent", 40) + Values("Armchair : Chair", 24)));

        // Armchair repeats the names value0 and up from Chair, so its properties are declared new.
        // Although they share a name, both count towards the limit.
        static string Values(string type, int count) => $"partial class {type} {{ "
            + string.Concat(Enumerable.Range(0, count).Select(i =>
                $"[Synced] public {(type.StartsWith('A') ? "new " : "")}partial int value{i} {{ get; set; }} ")) + "}";
    }

    [Fact]
    public void Whatever_can_travel_compiles()
    {
        // Rooms declares its own Channel and MessageReader, so generated code that used these
        // short names would bind to the wrong types; the command below spells out
        // Kovra.Netcode.Channel for the same reason. The piece also nests classes in a generic
        // one, mixes access levels, and uses a keyword as a parameter name, all of which the
        // generated half must repeat exactly.
        Assert.Empty(Compile("""
            namespace Rooms
            {
                // Names like those of the layer must not get in its way.
                class Channel; class MessageReader; enum Mood { Calm, Merry }
                partial class Outer<T>
                {
                    [NetworkMessage]
                    public partial struct Hello { public string name; public int? Ignored => null; public Mood Mood { get; set; } }
                    [NetworkMessage] public readonly partial record struct Bye(string? Words, byte[] Data);
                    partial class Chair : NetworkComponent
                    {
                        [Synced(Hook = nameof(OnMood))] protected virtual partial Mood mood { get; private set; } = Mood.Merry;
                        [Synced(Hook = nameof(OnSitter))] public partial NetworkObject? sitter { get; private protected set; }
                        [Synced] public partial SyncedDictionary<string, Vector3> places { get; }
                        [Synced] internal partial string?[]? names { get; set; }
                        protected virtual void OnMood(Mood before, Mood now) { }
                        private void OnSitter(NetworkObject? before, NetworkObject? now) { }

                        [Command(FromAnyone = true, Channel = Kovra.Netcode.Channel.Unreliable)]
                        public partial void CmdAll(
                            bool a, byte b, int c, uint d, float e, double f, string? @class, Vector3 h, Quaternion i,
                            Color j, Mood k, NetworkObject l, NetworkObject? m, float[] n, string[] o, ReadOnlySpan<byte> p,
                            NetworkConnection? q = null);
                        private void RunCmdAll(
                            bool a, byte b, int c, uint d, float e, double f, string? @class, Vector3 h, Quaternion i,
                            Color j, Mood k, NetworkObject l, NetworkObject? m, float[] n, string[] o, ReadOnlySpan<byte> p,
                            NetworkConnection? q) { }
                    }
                }
            }
            """));
    }

    [Fact]
    public void The_example_for_newcomers_compiles()
    {
        // Climbs from the output folder to the one that holds Kovra.slnx, so the test has to run
        // from somewhere inside the repository.
        var root = new DirectoryInfo(AppContext.BaseDirectory);
        while (!File.Exists(Path.Combine(root.FullName, "Kovra.slnx"))) root = root.Parent!;
        var page = File.ReadAllText(Path.Combine(root.FullName, "docs", "networked-classes.md"));
        // Takes the first C# block of the page and nothing after it. The fence must be followed by
        // a bare line feed, or there is no second part to index.
        var code = page.Split("```csharp\n")[1].Split("```")[0];
        Assert.Empty(Compile(code));
    }

    /// <summary>All errors, also those of the compiler, with their numbers.</summary>
    private static List<string> Compile(string code)
    {
        // The parser and the generator driver get the same options, because Roslyn refuses a
        // compilation whose trees differ in language version.
        var options = new CSharpParseOptions(LanguageVersion.Latest);
        // Using directives must precede all declarations, so they go in front of the piece.
        // Nullable is switched on here because the compilation options leave it off, and the
        // pieces use annotations such as string?.
        var usings = "#nullable enable\nusing System; using System.Numerics; using Kovra.Engine; using Kovra.Netcode;\n";
        var compilation = CSharpCompilation.Create("Rooms", [CSharpSyntaxTree.ParseText(usings + code, options)], References,
            new CSharpCompilationOptions(OutputKind.DynamicallyLinkedLibrary));
        CSharpGeneratorDriver.Create([new NetcodeGenerator().AsSourceGenerator()], parseOptions: options)
            .RunGeneratorsAndUpdateCompilation(compilation, out var completed, out var problems);
        // What the generator reports is not among the diagnostics of the completed compilation, so
        // the two are joined. GetMessage leaves out the number, and the filter on KOVRA relies on
        // it being put in front.
        return [.. problems.Concat(completed.GetDiagnostics()).Where(static problem => problem.Severity == DiagnosticSeverity.Error)
            .Select(static problem => $"{problem.Id} {problem.GetMessage()}")];
    }
}
