/*
 * Checks how templates written as YAML become scene objects: where copies land, what each copy
 * owns, how a document overrides parts, and where self-reference and runaway growth end. Files
 * keeps the texts in memory and gives Resources, from which each test loads a Template or
 * SceneDocument before it makes, prepares or measures it. A test that provokes an error announces
 * it to the TestWorld before the step that raises it.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Documents;

public sealed class Dispenser : Behaviour
{
    public Template? Gives { get; set; }
}

public sealed class TemplateTest : IDisposable
{
    /// <summary>
    /// The root and Light both have a Lamp, with brightness 2 and 7, so a test can tell which one
    /// it reached. The references run both ways: twin down to Light, dimmed back up to Seat.
    /// </summary>
    private const string Seat = """
        position: 0, 1, 0
        Lamp: { brightness: 2, twin: Cushion/Light, settings: { warmth: 1, maker: Ada } }
        children:
          - name: Cushion
            children:
              - name: Light
                Lamp: { brightness: 7, dimmed: { Seat: Dim } }
        """;

    private readonly TestWorld _test = new();
    public void Dispose() => _test.Dispose();

    private static Resources Files(params (string, string)[] files) => new(new TestFiles([("props/Seat.template.yaml", Seat), .. files]));

    [Fact]
    public void A_template_makes_separate_objects_under_a_parent_or_at_a_place_in_the_world()
    {
        var template = Files().Load<Template>("Seat")!;
        Assert.Equal("props/Seat", template.Name);
        var row = new SceneObject("Row") { Transform = { LocalPosition = new Vector3(5, 0, 0) } };

        var inRow = template.Instantiate(row.Transform);
        // A place passed in counts in the world: Row stands at x = 5, yet this copy lands at 1, 2,
        // 3. The copy above has its own 0, 1, 0 added to Row's place.
        var inWorld = template.Instantiate(new Vector3(1, 2, 3), Rotation.FromAngles(0, 90, 0), row.Transform);
        Assert.Equal(new Vector3(5, 1, 0), inRow.Transform.Position);
        Assert.Equal(new Vector3(1, 2, 3), inWorld.Transform.Position);

        var (one, other) = (inRow.Find<Lamp>()!, inWorld.Find<Lamp>()!);
        Assert.Equal("Row/Seat/Cushion/Light", one.Twin!.SceneObject.Path);
        Assert.NotSame(one.Twin, other.Twin);
        Assert.NotSame(one.Settings, other.Settings);
        // Light's event reaches the root of its own copy: 2 becomes 1.5 there, and the other seat
        // keeps 2.
        one.Twin.Dimmed.Invoke(0.5f);
        Assert.Equal((1.5f, 2), (one.Brightness, other.Brightness));
    }

    [Fact]
    public void Preparing_a_scene_reads_the_templates_that_its_parts_hold_for_later()
    {
        // Room makes a Machine, whose Dispenser only holds Cup; nothing here makes a Cup.
        var scene = Files(
            ("Room.scene.yaml", "objects: [{ template: Machine }]"),
            ("Machine.template.yaml", "Dispenser: { gives: Cup }"),
            ("Cup.template.yaml", "Handel:")).Load<SceneDocument>("Room")!;
        _test.ExpectError("Cup.template.yaml"); // Its mistake shows that it was read.
        scene.Prepare();
    }

    [Fact]
    public void A_document_changes_parts_of_a_template_and_leaves_the_rest()
    {
        var files = Files(("Room.scene.yaml", """
            templates:
              Warm seat:
                template: Seat
                Lamp: { settings: { warmth: 9 } }
            objects:
              - { template: Warm seat, name: Seat 1, position: [1, 0, 0] }
              - template: Warm seat
                name: Seat 2
                parts:
                  Cushion/Light: { active: false, Lamp: { brightness: 8 } }
                children:
                  - { name: Cup, Lamp: { twin: Cushion/Light } }
            """));
        var scene = _test.World.Scenes.LoadNow("Room", files.Load<SceneDocument>("Room")!.Make);

        var (first, second) = (scene.FindByPath("Seat 1")!.Find<Lamp>()!, scene.FindByPath("Seat 2")!.Find<Lamp>()!);
        // A position in the document replaces the template's and is not added to it: Seat 1 loses
        // the height of 1 that Seat 2 keeps.
        Assert.Equal(new Vector3(1, 0, 0), first.Transform.Position);
        Assert.Equal(new Vector3(0, 1, 0), second.Transform.Position);
        // Nested settings merge key by key: 9 comes from Warm seat, Ada and 2 still from Seat.
        Assert.Equal((9, "Ada", 2), (second.Settings.Warmth, second.Settings.Maker, second.Brightness));
        Assert.Equal((7, 8), (first.Twin!.Brightness, second.Twin!.Brightness));
        Assert.Equal((true, false), (first.Twin.SceneObject.Active, second.Twin.SceneObject.Active));
        // Cup has no Cushion below it, so its path is resolved from the seat it was added to.
        Assert.Same(second.Twin, scene.FindByPath("Seat 2/Cup")!.Find<Lamp>()!.Twin);
    }

    [Fact]
    public void A_template_that_builds_on_another_goes_by_its_own_name() =>
        Assert.Equal("Throne", Files(("Throne.template.yaml", "template: Seat")).Load<Template>("Throne")!.Instantiate().Name);

    [Fact]
    public void A_template_that_contains_itself_is_told_and_still_makes_an_object()
    {
        _test.ExpectError("The template \"Egg\" contains itself");
        var files = Files(("Hen.template.yaml", "children: [{ template: Egg }]"), ("Egg.template.yaml", "children: [{ template: Hen }]"));
        Assert.Equal("Egg/Hen", files.Load<Template>("Egg")!.Instantiate().Transform.Children[0].SceneObject.Path);
    }

    [Fact]
    public void Templates_that_multiply_beyond_measure_are_cut_off()
    {
        _test.ExpectError("Templates bring more than");
        // Nine levels with ten of the next in each would make 10^9 ends, over 1.1 billion objects
        // in all.
        var levels = Enumerable.Range(0, 9).Select(i =>
            ($"Level{i}.template.yaml", $"children: [{string.Join(", ", Enumerable.Repeat($"{{ template: Level{i + 1} }}", 10))}]"));
        var files = Files([.. levels, ("Level9.template.yaml", "name: End")]);
        Assert.InRange(files.Load<Template>("Level0")!.Reading.Count, 1, 100_000);
    }
}
