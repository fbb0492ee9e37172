using Kovra.Engine;

namespace Kovra.Tests.ByName;

public sealed class Exhibit : Asset
{
    public string Text = "";
    public Exhibit? Neighbour;
}

/// <summary>Reads the name of a neighbour from the file, and loads that as well.</summary>
internal sealed class ExhibitLoader : AssetLoader<Exhibit>
{
    /// <summary>
    /// Counts the loads of all instances, so a test that reads it has to reset it first.
    /// </summary>
    public static int Loads;

    public override IReadOnlyList<string> Endings => [".exhibit"];
    protected override Exhibit StandIn => new() { Text = "stand-in" };

    protected override Exhibit Load(AssetFile file)
    {
        Interlocked.Increment(ref Loads);
        var text = file.ReadText();
        // The text decides what happens: "broken" throws, and a final "!" loads a neighbour from
        // within this load, so "b!" asks for "b". The part after "#" in the name is appended,
        // which turns "pine#Cone" into "pineCone".
        return text == "broken" ? throw new InvalidDataException("It is broken.")
            : new Exhibit { Text = text + file.Part, Neighbour = text.EndsWith('!') ? file.Resources.Load<Exhibit>(text[..^1]) : null };
    }
}

public sealed class ResourcesTest : IDisposable
{
    private readonly TestWorld _test = new();
    public void Dispose() => _test.Dispose();

    /// <summary>
    /// The name "wood/oak" also fits the end of old/wood/oak.exhibit, but the file whose whole path
    /// it is wins. The name "pine" needs no folder since nothing else is called that.
    /// </summary>
    [Theory]
    [InlineData("wood/oak", "wood")]
    [InlineData("old/wood/oak", "old")]
    [InlineData("pine", "pine")]
    [InlineData("pine#Cone", "pineCone")]
    public void A_name_needs_as_many_folders_as_make_it_clear(string name, string text)
    {
        var resources = new Resources(new TestFiles(("oak.exhibit", "top"), ("wood/oak.exhibit", "wood"),
            ("old/wood/oak.exhibit", "old"), ("a/b/pine.exhibit", "pine")));
        Assert.Equal(text, resources.Load<Exhibit>(name)!.Text);
    }

    /// <summary>
    /// A bare "oak" gives no preference to the file at the top, so the first row is unclear as
    /// well. In the last row neither path is "wood/oak" as a whole.
    /// </summary>
    [Theory]
    [InlineData("oak", "oak.exhibit", "wood/oak.exhibit")]
    [InlineData("oak", "lobby/parts/oak.exhibit", "tablet/oak.exhibit")]
    [InlineData("wood/oak", "new/wood/oak.exhibit", "old/wood/oak.exhibit")]
    public void A_name_that_fits_two_files_is_an_error_that_names_both(string name, string one, string other)
    {
        _test.ExpectError($"\"{name}\" fits {one} and {other}.");
        // The files go in the other way round, so the order in the message and in LoadAll cannot
        // come from the source.
        var resources = new Resources(new TestFiles((other, "other"), (one, "one")));
        Assert.Equal("stand-in", resources.Load<Exhibit>(name)!.Text);
        Assert.Equal(["one", "other"], resources.LoadAll<Exhibit>(name).Select(file => file.Resource!.Text));
    }

    [Fact]
    public void A_resource_is_loaded_once_and_shared_also_among_threads()
    {
        var resources = new Resources(new TestFiles(("a.exhibit", "b!"), ("b.exhibit", "")));
        ExhibitLoader.Loads = 0;
        var found = new Exhibit?[64];
        // Even turns ask for a, odd ones for the neighbour that a brings along, which is b. One
        // load for each file and two different objects are right, however the threads interleave.
        Parallel.For(0, found.Length, i => found[i] = i % 2 == 0 ? resources.Load<Exhibit>("a") : resources.Load<Exhibit>("a")!.Neighbour);
        Assert.Equal(2, ExhibitLoader.Loads);
        Assert.Equal(2, found.Distinct().Count());

        // One user destroying the shared object must not spoil it for the next, who still has to
        // get one that exists.
        found[0]!.Destroy();
        Assert.True(resources.Load<Exhibit>("a").Exists());
        resources.Dispose();
        Assert.False(found[1].Exists());
    }

    [Fact]
    public void Resources_that_hold_each_other_do_not_wait_for_ever()
    {
        _test.ExpectError("contains itself");
        var resources = new Resources(new TestFiles(("a.exhibit", "b!"), ("b.exhibit", "c!"), ("c.exhibit", "a!")));
        string[] names = ["a", "b", "c"];
        // The calls enter the ring at a, b and c in turn, so three threads can each be loading one
        // file while needing the next. Plain waiting for one another would then never end.
        Parallel.For(0, 64, i => Assert.NotNull(resources.Load<Exhibit>(names[i % 3])));
    }

    [Fact]
    public void What_is_missing_or_broken_is_a_line_in_the_log_and_a_stand_in()
    {
        // The three failures differ: no file of that name, a loader that throws, and a file whose
        // ending is in capitals and therefore does not count.
        _test.ExpectError("There is no Exhibit \"vse\". Did you mean \"vase\"?");
        _test.ExpectError("old/vase.exhibit cannot be used as a Exhibit: It is broken.");
        _test.ExpectError("There is no Exhibit \"urn\". Write the ending of new/urn.EXHIBIT in small letters.");
        var resources = new Resources(new TestFiles(("old/vase.exhibit", "broken"), ("new/urn.EXHIBIT", "")));
        Assert.Equal("stand-in", resources.Load<Exhibit>("vse")!.Text);
        Assert.Equal("stand-in", resources.Load<Exhibit>("vase")!.Text);
        Assert.Equal("stand-in", resources.Load<Exhibit>("urn")!.Text);
    }

    [Fact]
    public void A_folder_gives_only_what_lies_in_it()
    {
        var folder = Directory.CreateTempSubdirectory("kovra-resources");
        try
        {
            File.WriteAllText(Path.Combine(folder.FullName, "secret.txt"), "secret");
            File.WriteAllText(Path.Combine(folder.CreateSubdirectory("inner").FullName, "en.json"), "{}");
            var source = new FolderSource(Path.Combine(folder.FullName, "inner"));
            var resources = new Resources(source);
            Assert.Equal("{}", resources.Load<string>("en"));
            Assert.False(resources.Has<string>("../secret"));
            // There are two ways out of the folder: climbing with "..", and a full path, which
            // Path.Combine would return unchanged.
            foreach (var outside in (string[])["../secret.txt", Path.Combine(folder.FullName, "secret.txt")])
                Assert.Throws<FileNotFoundException>(() => source.Open(outside));
        }
        finally { folder.Delete(recursive: true); }
    }

    public enum Look { Plain, Cartoon }

    public sealed class Gallery
    {
        public Look Look { get; set; } = Look.Cartoon;
        public List<Exhibit> Exhibits { get; set; } = [];
        public Dictionary<string, int>? Prices { get; set; }
    }

    [Fact]
    public void Settings_are_read_from_documents()
    {
        _test.ExpectError("Gallery.yaml(3): \"prices\" cannot be set in a document.");
        var resources = new Resources(
            new TestFiles(("Gallery.yaml", "look: plain\nexhibits: [vase, vase]\nprices: { vase: 3 }"), ("vase.exhibit", "vase")));
        var gallery = resources.Load<Gallery>("Gallery")!;
        Assert.Equal(Look.Plain, gallery.Look);
        // The names in the list are loaded as resources, so both entries are the same shared
        // Exhibit.
        Assert.Equal([resources.Load<Exhibit>("vase")!, resources.Load<Exhibit>("vase")!], gallery.Exhibits);
    }
}
