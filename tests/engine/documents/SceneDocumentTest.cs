/*
 * Loads scenes from YAML text and checks both what they become and what is said about mistakes.
 * Document parses the text and collects mistakes without making any objects, while Load goes on to
 * make the scene in the test world. Lamp is the component most texts fill in, with members of many
 * kinds. Expected errors are announced before the step that causes them. Their line numbers count
 * from the first line of the text, so adding a line to a text shifts them.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests.Documents;

public enum LampKind { Floor, Desk, Ceiling }

public sealed class LampSettings
{
    public float Warmth { get; set; } = 0.5f;
    public string Maker = "unknown";
}

public record struct Switch(string Label, int Position);

/// <summary>
/// Its members stand for the different ways a value can be written: enum, nullable, list, curve,
/// reference, event and private field. A new kind of value can be tried by adding a member here and
/// a line to the first test.
/// </summary>
public sealed class Lamp : Behaviour
{
    public float Brightness { get; set; } = 1;
    public LampKind Style { get; set; }
    public Color Color = Color.White;
    public Vector3 Direction;
    public LayerMask Lights;
    public int? Socket { get; set; }
    /// <summary>
    /// Has no setter, so the document has to fill the existing object; what it does not mention
    /// keeps its default.
    /// </summary>
    public LampSettings Settings { get; } = new();
    public List<Switch> Switches { get; } = [];
    public AnimationCurve? Flicker;
    public Lamp? Twin { get; set; }
    public SceneObject[] Shades = [];
    public Transform? Stand;
    public SceneEvent<float> Dimmed { get; } = new();
    /// <summary>
    /// The attribute opens a private field to documents, where it is written "secretName", without
    /// the underscore.
    /// </summary>
    [InScenes] private string _secretName = "";
    [NotInScenes] public int Uses;

    [NotInScenes] public string SeenWhenCreated = "";
    /// <summary>
    /// Records what was already set at creation. The invariant culture keeps 3.5 from becoming
    /// "3,5" on some machines.
    /// </summary>
    protected override void OnCreated() =>
        SeenWhenCreated = FormattableString.Invariant($"{Brightness} {Twin?.SceneObject.Name} {_secretName}");
    public void Dim(float by) => Brightness -= by;
    public void Reset(float brightness = 1, string why = "") => (Brightness, _secretName) = (brightness, why);
    [NotInScenes] public string SecretName => _secretName;
}

public sealed class SceneDocumentTest : IDisposable
{
    private readonly TestWorld _test = new();
    public void Dispose() => _test.Dispose();

    /// <summary>
    /// The file name "Room.scene.yaml" is part of the messages expected below.
    /// </summary>
    private static SceneDocument Document(string text, params (string, string)[] others) =>
        new Resources(new TestFiles([("Room.scene.yaml", text), .. others])).Load<SceneDocument>("Room")!;

    private Scene Load(string text, params (string, string)[] others) => _test.World.Scenes.LoadNow("Room", Document(text, others).Make);

    [Fact]
    public void A_document_gives_objects_their_places_and_components_their_values_before_they_are_created()
    {
        var scene = Load("""
            objects:
              - name: Hall
                position: 1, 0, -2
                rotation: 0, 90, 0
                scale: 2
                children:
                  - name: Left
                    layer: UI
                    tag: lamp
                    Lamp:
                      brightness: 3.5
                      style: desk
                      color: "#FF0000"
                      direction: [0, 1, 0]
                      lights: Default, UI
                      socket: 4
                      settings: { warmth: 0.9 }
                      switches:
                        - { label: on, position: 1 }
                        - { label: off, position: 2 }
                      flicker: { 0: 0, 1: 10 }
                      twin: Right
                      shades: [Left/Shade, Right]
                      stand: ..
                      secretName: Lumos
                    children:
                      - { name: Shade, active: false }
                  - name: Right
                    Lamp:
            """);
        var hall = scene.Roots[0].Transform;
        Assert.Equal(new Vector3(1, 0, -2), hall.Position);
        Assert.Equal(90, hall.Angles.Y, 3);
        Assert.Equal(new Vector3(2), hall.LocalScale);

        var left = scene.FindByPath("Hall/Left")!;
        var right = scene.FindByPath("Hall/Right")!;
        Assert.Equal((Layers.UI, "lamp"), (left.Layer, left.Tag));
        var lamp = left.Find<Lamp>()!;
        // "Right" comes after "Left" in the text and is known here all the same, so references are
        // filled in before OnCreated runs.
        Assert.Equal("3.5 Right Lumos", lamp.SeenWhenCreated);
        Assert.Equal((LampKind.Desk, new Color(1, 0, 0), Vector3.UnitY, 4), (lamp.Style, lamp.Color, lamp.Direction, lamp.Socket));
        Assert.Equal(Layers.MaskOf("Default", "UI"), lamp.Lights.Bits);
        // Only the warmth is written, so the maker keeps its default.
        Assert.Equal((0.9f, "unknown"), (lamp.Settings.Warmth, lamp.Settings.Maker));
        Assert.Equal([new Switch("on", 1), new Switch("off", 2)], lamp.Switches);
        // The curve runs from 0 at 0 to 10 at 1, which makes 5 half way.
        Assert.Equal(5, lamp.Flicker!.Evaluate(0.5f), 3);
        Assert.Same(right.Find<Lamp>(), lamp.Twin);
        // Paths start beside the object or at its own name, and find the inactive shade too.
        Assert.Equal([scene.FindByPath("Hall/Left/Shade")!, right], lamp.Shades);
        // Seen from "Left", ".." is the parent.
        Assert.Same(hall, lamp.Stand);
        Assert.False(lamp.Shades[0].Active);
    }

    [Fact]
    public void A_single_number_cannot_fill_the_memory()
    {
        // The 1000 asks for a very fine sphere, and the layer is the largest int: a list with a
        // place for each layer up to it would need over two thousand million. The mesh has to stay
        // within 50,000 positions, and the frame has to run through.
        var scene = Load("""
            objects:
              - name: Trap
                MeshRenderer: { mesh: { sphere: [1, 1000] } }
                Animator: { states: { name: Still, layer: 2147483647 } }
            """);
        _test.Frames();
        Assert.InRange(scene.FindByPath("Trap")!.Find<MeshRenderer>()!.Mesh!.Positions.Length, 1, 50_000);
    }

    [Fact]
    public void All_mistakes_are_told_at_once_with_line_object_and_the_nearest_right_name()
    {
        var document = Document("""
            objects:
              - name: Hall
                postion: 1, 2, 3
                Lmap:
                Lamp:
                  brightnes: 2
                  style: dsk
                  direction: 1, 2
                  color: #FF0000
                  twin: Hall/Rigth
                  dimmed: Dmi
                children:
                  - { name: Right, position: 1, 2, 3 }
                  - { template: Chiar }
            """, ("Chair.template.yaml", "name: Chair"));
        _test.ExpectError("Room.scene.yaml(3): Hall: There is no component \"postion\". Did you mean \"position\"?");
        _test.ExpectError("(4): Hall: There is no component \"Lmap\". Did you mean \"Lamp\"?");
        _test.ExpectError("(6): Hall: Lamp has no \"brightnes\". Did you mean \"brightness\"?");
        _test.ExpectError("(7): Hall: \"style\": \"dsk\" does not fit. Write one of Floor, Desk, Ceiling. Did you mean \"Desk\"?");
        _test.ExpectError("(8): Hall: \"direction\": \"1, 2\" does not fit. Write 3 numbers such as 1, 2, 3.");
        _test.ExpectError("(9): Hall: \"color\": It has no value. Write a colour such as \"#FFB35C\", in quotation marks, or");
        // "Right" can be suggested although its own line holds a mistake, so its name is still
        // read.
        _test.ExpectError("(10): Hall: There is no object \"Hall/Rigth\". Did you mean \"Hall/Right\"?");
        // The event passes a float, so only methods that can take one fit, as Dim does.
        _test.ExpectError("(11): Hall: Hall has no method \"Dmi\" that takes these values. Did you mean \"Dim\"?");
        _test.ExpectError("(13): Hall: Within { } several numbers need brackets: [0, 1.5, 2].");
        _test.ExpectError("(14): Hall: There is no Template \"Chiar\". Did you mean \"Chair\"?");
        // No mistake may bring others after it: ten are written and ten are told.
        Assert.Equal(10, document.Mistakes.Count);
    }

    [Theory]
    [InlineData("Light: { range: 3")]
    [InlineData("position: [1, 2, 3")]
    public void A_bracket_that_is_never_closed_is_told_with_its_line(string open)
    {
        _test.ExpectError("Room.scene.yaml(3): A bracket that is open here is never closed.");
        Assert.Single(Document($"objects:\n  - name: Lamp\n    {open}\n  - name: Table").Mistakes);
    }

    [Theory]
    [InlineData("Light: { color: #FF0000 }", "(3): A colour needs quotation marks: \"#FF0000\".")]
    [InlineData("Light: { color: #FF0000 }\n  - name: Rug", "(3): A colour needs quotation marks: \"#FF0000\".")]
    [InlineData("rotation:0, 90, 0", "(3): This line, or one just before it, cannot be read.")]
    public void What_is_no_yaml_is_told_where_its_author_will_find_it(string wrong, string told)
    {
        // Announces the error by file only; the line and the words are compared exactly below.
        _test.ExpectError("Room.scene.yaml(");
        var document = Document($"objects:\n  - name: Lamp\n    {wrong}\n    position: 1, 2, 3\n  - name: Table");
        Assert.StartsWith($"Room.scene.yaml{told}", Assert.Single(document.Mistakes).ToString());
    }

    [Fact]
    public void A_second_document_in_one_file_is_not_lost_without_a_word()
    {
        _test.ExpectError("Room.scene.yaml(3): Nothing is read from here on. Take out the \"---\".");
        // What stands before the "---" is kept, so the plan holds the lamp and not the table.
        Assert.Single(Document("objects:\n  - name: Lamp\n---\nobjects:\n  - name: Table").Plan.Children);
    }

    [Fact]
    public void A_button_that_would_take_an_object_its_transform_fails_alone()
    {
        _test.ExpectError("Panel needs its transform");
        var scene = Load("""
            objects:
              - { name: Panel, RectTransform: }
              - { name: Close, Button: { clicked: { Panel: Destroy } } }
            """);
        // The error is reported and does not come out of Click, so the test goes on.
        scene.FindByPath("Close")!.Find<Button>()!.Click();
        // Lets a frame pass, so that a removal put off until then would show in the next line.
        _test.Frames();
        Assert.True(scene.FindByPath("Panel").Exists());
    }
}
