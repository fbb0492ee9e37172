/*
 * Runs the content build on a handful of sources in a temporary folder and checks the mistakes it
 * returns, the files it serves and what it leaves alone when run again. The constructor writes a
 * sound starting set; a test then changes a source with Write, calls Build and looks at the result
 * on disc. Joiner plays a program that makes content: it supplies the Stool template that the room
 * uses. Three tests turn to Kovra's own content through Places.Find, and two of those need it to
 * have been built beforehand.
 */
using System.Globalization;
using System.Text.Json.Nodes;
using Kovra.ContentTool;
using Kovra.ContentTool.Rooms;
using Kovra.Engine;

namespace Kovra.Tests.Content;

/// <summary>The tool at work on a small room of its own.</summary>
public sealed class ContentToolTest : IDisposable
{
    private const string Den = """
        objects:
          - template: RoomSession
          - { name: Start, StartPosition: }
          - name: Corner
            children:
              - template: Stool
        """;

    private readonly Places _places = new(Directory.CreateTempSubdirectory("kovra-tool-").FullName);
    /// <summary>
    /// One instance serves all builds of a test, so its count of runs adds up across them.
    /// </summary>
    private readonly Joiner _joiner = new();

    /// <summary>
    /// Together these sources build without a mistake, which the tests rely on before they break
    /// something. The plan lies outside packs: the room finds its Stool only after Joiner has
    /// turned the plan into a template.
    /// </summary>
    public ContentToolTest()
    {
        Write("packs/den/Den.scene.yaml", Den);
        Write("packs/spare/Lamp.template.yaml", "Light:");
        Write("joinery/plan.txt", "MeshRenderer: { sharedMaterials: oak }");
        Write("packs/woods/oak.material.yaml", "roughnessFactor: 0.6");
    }

    public void Dispose() => Directory.Delete(_places.Root, recursive: true);

    [Fact]
    public void A_room_needs_the_bundles_that_it_uses_and_those_that_they_use()
    {
        Assert.Empty(Build());
        var room = JsonNode.Parse(File.ReadAllText(_places.Catalog))!["entries"]!.AsArray()
            .Single(entry => (string?)entry!["address"] == "rooms/den")!;
        // The room names Stool, which Joiner puts into stools, and the Stool's renderer names oak,
        // which lies in woods. The lamp in spare is used by neither, so its bundle must be missing
        // here.
        Assert.Equal(["den", "stools", "woods"], room["bundles"]!.AsArray().Select(name => (string?)name).Order());
    }

    /// <summary>
    /// A row gives a file below packs to add or overwrite, its text, and fragments that the one
    /// resulting mistake must contain. Where a name is misspelt, the fragments include the proposed
    /// right one: "Stol" must bring up "Stool".
    /// </summary>
    [Theory]
    [InlineData("den/Den.scene.yaml", Den + "\n      - { name: Rug, BoxCollider: { sise: 2 } }",
        "den/Den.scene.yaml(7)", "Corner/Rug", "\"sise\"", "\"size\"")]
    [InlineData("den/Den.scene.yaml", Den + "\n      - { name: Rug, Light: { range: far } }",
        "den/Den.scene.yaml(7)", "Corner/Rug", "range", "far")]
    [InlineData("den/Den.scene.yaml", Den + "\n      - { name: Rug, template: Stol }", "den/Den.scene.yaml(7)", "Corner", "\"Stool\"")]
    [InlineData("den/Den.scene.yaml", "objects: [{ name: Start, StartPosition: }]", "den/Den.scene.yaml", "RoomSession")]
    [InlineData("den/Den.scene.yaml", "objects: [{ template: RoomSession }]", "den/Den.scene.yaml", "StartPosition")]
    [InlineData("den/Den.scene.yaml", Den + "\n  - template: TalkingCircle", "den/Den.scene.yaml", "VoiceRoomAudioSettings")]
    [InlineData("den/Den.scene.yaml", Den + "\n  - { name: Tea, RealmZone: }", "den/Den.scene.yaml", "RealmRoomSettings")]
    [InlineData("spare/den.scene.yaml", Den, "den/Den.scene.yaml", "spare/den.scene.yaml", "rooms/den")]
    [InlineData("spare/vase.glb", "no model", "spare/vase.glb")]
    [InlineData("spare/view.png", "no picture", "spare/view.png")]
    [InlineData("stools/Stool.template.yaml", "Light:", "stools/Stool.template.yaml", "The tool makes")]
    [InlineData("den/door.lua", "local open = true", "den/Den.scene.yaml", "RoomScripts")]
    [InlineData("spare/door.lua", "local open = true", "spare/door.lua", "no room")]
    [InlineData("Lost.template.yaml", "Light:", "Lost.template.yaml", "no bundle")]
    [InlineData("spare/Attic.scene.yml", Den, "spare/Attic.scene.yml", ".yaml")]
    public void A_mistake_is_named_with_its_place_until_it_is_mended_and_what_is_served_stays(
        string file, string text, params string[] named)
    {
        // A sound build comes first, so that there is something served which the failing builds
        // could spoil.
        Assert.Empty(Build());
        var served = WritingTimes(_places.Served);
        Write($"packs/{file}", text);

        var mistake = Assert.Single(Build());
        Assert.All(named, part => Assert.Contains(part, mistake));
        // An unchanged mistake has to be reported again. A build that noted the broken file as
        // dealt with would return an empty list here.
        Assert.Equal([mistake], Build());
        Assert.Equal(served, WritingTimes(_places.Served));
    }

    [Fact]
    public void Scripts_are_checked_and_served_with_a_manifest_as_they_change_and_stay_out_of_the_bundle()
    {
        // Without a RoomScripts object in the scene, a script in the room's folder is itself a
        // mistake, as a row of the test above shows.
        Write("packs/den/Den.scene.yaml", Den + "\n  - template: RoomScripts");
        Write("packs/den/door.lua", "local open = true\nif open then");
        Assert.StartsWith("den/door.lua:2: ", Assert.Single(Build()));

        Write("packs/den/door.lua", "Log('creak')");
        Write("packs/den/games/dice.lua", "Log(6)");
        Assert.Empty(Build());
        Assert.Equal(["door.lua", "games/dice.lua"], Manifest());
        // The full path is kept, including what follows "den-" in the name. If a changed script
        // altered the bundle's name, this file would be gone at the last assertion.
        var bundle = Directory.GetFiles(_places.Served, "den-*.bundle", SearchOption.AllDirectories).Single();

        // One script changes and the other disappears, so the next build must both copy and
        // delete. The manifest has to follow the deletion too, or it would list a script that is
        // no longer served.
        Write("packs/den/door.lua", "Log('slam!')");
        File.Delete(Path.Combine(_places.Sources, "packs/den/games/dice.lua"));
        Assert.Empty(Build());
        Assert.Equal(["door.lua"], Manifest());
        Assert.Equal("Log('slam!')", File.ReadAllText(Path.Combine(_places.Served, "Lua/Den/door.lua")));
        Assert.False(File.Exists(Path.Combine(_places.Served, "Lua/Den/games/dice.lua")));
        Assert.True(File.Exists(bundle));

        // Reads the file afresh at each call, and keeps its order, so the expected lists also fix
        // the order of the scripts.
        IEnumerable<string?> Manifest() => JsonNode.Parse(File.ReadAllText(Path.Combine(_places.Served, "Lua/Den/manifest.json")))!
            ["scripts"]!.AsArray().Select(name => (string?)name);
    }

    /// <summary>Without the components, whose members change with every subject.</summary>
    [Fact]
    public void The_script_reference_lists_the_globals_and_the_members_of_objects_as_they_are()
    {
        var reference = new ScriptReference(Places.Find());
        // Compares with == inside Assert.True so that a failure shows the command to run instead
        // of a difference between two long pages.
        Assert.True(BeforeComponents(reference.Make()) == BeforeComponents(File.ReadAllText(reference.File)),
            "Make the page anew with \"./run content --reference\".");

        // Keeps the text before the heading. A page without that heading makes IndexOf return -1,
        // and the slice then throws, so the test cannot pass by comparing nothing.
        static string BeforeComponents(string page) => page[..page.IndexOf(ScriptReference.ComponentsHeading, StringComparison.Ordinal)];
    }

    /// <summary>
    /// The files lie below resources rather than packs. Two templates may not share a name even in
    /// different folders, and a template that nothing uses is checked all the same.
    /// </summary>
    [Theory]
    [InlineData("tablet/Row.template.yaml", "Light:", "screens/Row.template.yaml and tablet/Row.template.yaml")]
    [InlineData("tablet/Unused.template.yaml", "Lihgt:", "tablet/Unused.template.yaml(1)", "\"Light\"")]
    [InlineData("Hall.scene.yaml", "objects: [{ name: Sun, Lihgt: }]", "Hall.scene.yaml(1)", "\"Light\"")]
    [InlineData("tablet/case.material.yaml", "color: surfase", "tablet/case.material.yaml(1)", "surfase")]
    public void A_mistake_in_what_ships_with_the_program_is_named_too(string file, string text, params string[] named)
    {
        // Form takes Row from another folder, and this builds cleanly. The first case therefore
        // fails because of the second Row alone.
        Write("resources/screens/Row.template.yaml", "ListLayout:");
        Write("resources/lobby/Form.template.yaml", "children: [{ name: Buttons, template: Row }]");
        Assert.Empty(Build());
        Write($"resources/{file}", text);

        var mistake = Assert.Single(Build());
        Assert.All(named, part => Assert.Contains(part, mistake));
    }

    /// <summary>
    /// The rates are listed as server, windows, android, headset. Normal and Competitive overrule
    /// rates written beside them: a written 45 becomes 30 under Normal. Custom keeps what is
    /// written, and android, which that row leaves out, shows 20. With no preset written the result
    /// equals Normal.
    /// </summary>
    [Theory]
    [InlineData("", "30 30 30 30")]
    [InlineData("networkPreset: Normal, serverSendRate: 45", "30 30 30 30")]
    [InlineData("networkPreset: Competitive, windows: { canJump: false, playerSendRate: 10 }", "60 60 60 60")]
    [InlineData("networkPreset: Custom, serverSendRate: 45, windows: { playerSendRate: 10 }, headset: { playerSendRate: 90 }",
        "45 10 20 90")]
    public void The_network_preset_of_a_packed_room_has_set_its_four_rates(string written, string rates)
    {
        // Doubled braces yield single ones in an interpolated string. The first row leaves a comma
        // before the closing brace, which YAML allows in a flow mapping.
        Write("packs/den/Den.scene.yaml", Den + $"\n  - {{ name: Rules, KovraRoomSettings: {{ voiceMode: Voice3D, {written} }} }}");
        Assert.Empty(Build());
        using var test = new TestWorld();
        PackedScene.Open(test.World, _places.Catalog, "rooms/den");
        var rules = KovraRoomSettings.Instance!;
        Assert.Equal(rates, $"{rules.serverSendRate} {rules.windows.playerSendRate} {rules.android.playerSendRate} "
            + $"{rules.headset.playerSendRate}");
        // Settings that are not rates must survive the preset: voiceMode as written, and canJump
        // false just in the row that says so.
        Assert.Equal((RoomVoiceMode.Voice3D, !written.Contains("canJump")), (rules.voiceMode, rules.windows.canJump));
    }

    /// <summary>
    /// The template chooses Competitive and the room overrides voiceMode alone. Were the preset
    /// lost in merging the two, the rates would be 30, as in the test above without a preset, and
    /// not 60.
    /// </summary>
    [Fact]
    public void A_room_that_changes_the_rules_of_a_template_keeps_its_network_preset()
    {
        Write("packs/spare/Match.template.yaml", "KovraRoomSettings: { networkPreset: Competitive }");
        Write("packs/den/Den.scene.yaml", Den + "\n  - { template: Match, KovraRoomSettings: { voiceMode: Voice3D } }");
        Assert.Empty(Build());
        using var test = new TestWorld();
        PackedScene.Open(test.World, _places.Catalog, "rooms/den");
        Assert.Equal((60, 60), (KovraRoomSettings.Instance!.serverSendRate, KovraRoomSettings.Instance.windows.playerSendRate));
    }

    [Fact]
    public void A_second_build_does_nothing()
    {
        Assert.Empty(Build());
        // Covers the whole output folder, so what Joiner made counts as well as what is served.
        var made = WritingTimes(_places.Output);
        Assert.Empty(Build());
        Assert.Equal(made, WritingTimes(_places.Output));
    }

    [Fact]
    public void A_change_reaches_its_own_bundle_and_no_other()
    {
        Assert.Empty(Build());
        var before = WritingTimes(_places.Served);
        Write("joinery/plan.txt", "BoxCollider:");
        Assert.Empty(Build());

        var after = WritingTimes(_places.Served);
        // Except leaves the files whose name or time is new. Cutting a name at its first dash or
        // dot reduces it to the bundle's name, whatever follows. The den bundle uses stools and
        // must still be untouched.
        Assert.Equal(["catalog", "stools"], after.Except(before).Select(file => file.Name.Split('-', '.')[0]));
        // An equal count shows that the new stools bundle replaced the old one instead of lying
        // beside it.
        Assert.Equal(before.Length, after.Length);
    }

    [Fact]
    public void What_was_deleted_is_made_again_and_what_nobody_makes_any_more_is_deleted()
    {
        Assert.Empty(Build());
        // Both what the maker made and what is served go, while the sources stay unchanged. A
        // build that looked for changes in the sources alone would miss this.
        Directory.Delete(Path.Combine(_places.Output, _joiner.Folder), recursive: true);
        Directory.Delete(_places.Served, recursive: true);
        Assert.Empty(Build());
        Assert.True(File.Exists(_places.Catalog));

        // With no makers, the stools folder belongs to nobody. Its template has to go, and the
        // room's reference to Stool then becomes the one mistake.
        Assert.Contains("\"Stool\"", Assert.Single(new ContentBuild(_places, []).Run(fresh: false)));
    }

    /// <summary>
    /// Joiner runs in the first build although its program is missing, and rests in the second. The
    /// appearance of the program brings the second run; its removal brings none, so what was made
    /// with it is kept.
    /// </summary>
    [Fact]
    public void What_a_maker_left_out_for_want_of_a_program_is_made_once_that_is_installed()
    {
        _joiner.Saw = "saw";
        var tools = Directory.CreateDirectory(Path.Combine(_places.Root, "tools")).FullName;
        // From here to the end of the test, programs are looked for in the empty tools folder
        // alone, so a real saw on the machine cannot interfere.
        using var path = new SearchPath(tools);
        Assert.Empty(Build());
        Assert.Empty(Build());
        Assert.Equal(1, _joiner.TimesAtWork);

        var saw = Path.Combine(tools, OperatingSystem.IsWindows() ? "saw.exe" : "saw");
        // An empty file is enough, since Joiner never starts it.
        File.WriteAllText(saw, "");
        Assert.Empty(Build());
        File.Delete(saw);
        Assert.Empty(Build());
        Assert.Equal(2, _joiner.TimesAtWork);
    }

    /// <summary>All of Kovra's own content, since any document may name a film.</summary>
    [Fact]
    public void Everything_is_packed_on_a_machine_without_ffmpeg()
    {
        var own = Places.Find();
        // Clears away the small room and its plan, so that the build sees nothing but the copied
        // content.
        Directory.Delete(_places.Sources, recursive: true);
        foreach (var part in (string[])["packs", "resources"]) Copy(Path.Combine(own.Sources, part), Path.Combine(_places.Sources, part));
        // Makers that want ffmpeg run for real, to show that they cope without it. The others are
        // replaced by copies of their earlier results, which must already lie in Kovra's own
        // output folder.
        var makers = Maker.All.Select(maker => maker.Program == "ffmpeg" ? maker : new Storeman(own, maker));
        using var path = new SearchPath("");
        Assert.Empty(new ContentBuild(_places, [.. makers]).Run(fresh: false));
        Assert.True(File.Exists(_places.Catalog));
    }

    /// <summary>Rooms name the objects of a model, and some of those names hold numbers.</summary>
    [Fact]
    public void A_model_is_the_same_where_people_write_numbers_with_a_comma()
    {
        var folder = Directory.CreateDirectory(_places.Output).FullName;
        var usual = CultureInfo.CurrentCulture;
        CultureInfo.CurrentCulture = CultureInfo.GetCultureInfo("de-DE");
        try { new Playground().Make(folder); }
        finally { CultureInfo.CurrentCulture = usual; }
        Assert.Equal(File.ReadAllBytes(Path.Combine(Places.Find().Output, "packs/playground/playground.glb")),
            File.ReadAllBytes(Path.Combine(folder, "playground.glb")));
    }

    /// <summary>
    /// Returns the mistakes, none meaning success. A new ContentBuild each time means that what one
    /// build knows of the last must come from the disc.
    /// </summary>
    private IReadOnlyList<string> Build() => new ContentBuild(_places, [_joiner]).Run(fresh: false);

    private void Write(string file, string text)
    {
        var path = Path.Combine(_places.Sources, file);
        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        File.WriteAllText(path, text);
    }

    /// <summary>
    /// Pairs of bare file name and time, sorted so that two snapshots can be compared as sequences.
    /// The folder must exist, or GetFiles throws.
    /// </summary>
    private static (string Name, DateTime Written)[] WritingTimes(string folder) =>
        [.. new DirectoryInfo(folder).GetFiles("*", SearchOption.AllDirectories)
            .Select(file => (file.Name, file.LastWriteTimeUtc)).Order()];

    /// <summary>
    /// Creates folders as files need them, so empty ones are not carried over. An existing target
    /// file makes File.Copy throw.
    /// </summary>
    private static void Copy(string from, string to)
    {
        foreach (var file in Directory.EnumerateFiles(from, "*", SearchOption.AllDirectories))
        {
            var copy = Path.Combine(to, Path.GetRelativePath(from, file));
            Directory.CreateDirectory(Path.GetDirectoryName(copy)!);
            File.Copy(file, copy);
        }
    }

    /// <summary>Makes a template from its plan.</summary>
    private sealed class Joiner : Maker
    {
        public string? Saw { get; set; }
        public int TimesAtWork { get; private set; }

        public override string Folder => "packs/stools";
        public override string[] Sources => ["joinery"];
        public override string? Program => Saw;

        public override void Make(string folder)
        {
            TimesAtWork++;
            // Climbs four levels from packs/stools in the output to the root, then down to the
            // sources. File.Copy does not overwrite, so a second run depends on getting a folder
            // without the earlier template.
            File.Copy(Path.Combine(folder, "../../../../content/joinery/plan.txt"), Path.Combine(folder, "Stool.template.yaml"));
        }
    }

    /// <summary>Fetches what another maker has made already.</summary>
    private sealed class Storeman(Places store, Maker other) : Maker
    {
        public override string Folder => other.Folder;
        public override string[] Sources => [];
        public override void Make(string folder) => Copy(Path.Combine(store.Output, Folder), folder);
    }

    /// <summary>Where this process finds programs meanwhile.</summary>
    private sealed class SearchPath : IDisposable
    {
        private readonly string? _usual = Environment.GetEnvironmentVariable("PATH");

        public SearchPath(string folders) => Environment.SetEnvironmentVariable("PATH", folders);

        public void Dispose() => Environment.SetEnvironmentVariable("PATH", _usual);
    }
}
