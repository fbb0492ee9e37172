/*
 * Checks the Pilot, which reads commands as JSON, carries them out while the world runs and writes
 * its answers. Ask is the usual path: it starts Serve without awaiting it, steps the world until a
 * line is written and returns that line as JSON. A test then looks at the answer or at what
 * happened to the objects. Lamp, Hand and Person are props with members to read, a key to count
 * and a reference to leave behind.
 */
using System.Numerics;
using System.Text.Json.Nodes;
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class PilotTest
{
    /// <summary>
    /// Frames are rounded up: 0.2 / 0.03 = 6.7 gives 7, 0.2 / 0.15 = 1.3 gives 2, and a frame
    /// longer than the whole time still gives 1.
    /// </summary>
    [Theory]
    [InlineData(0.03f, 7)]
    [InlineData(0.15f, 2)]
    [InlineData(0.3f, 1)]
    public void Keys_held_for_a_time_are_held_in_the_frames_of_that_time(float secondsPerFrame, int frames)
    {
        using var world = new TestWorld();
        var hand = new SceneObject("Hand").Add<Hand>();
        Ask(world, """{"do":"tap","key":"w","seconds":0.2}""", secondsPerFrame);
        Assert.Equal(frames, hand.FramesHeld);
    }

    [Fact]
    public void A_click_or_touch_meets_what_a_user_would_meet()
    {
        using var world = new TestWorld();
        var canvas = new SceneObject("Lobby").Add<Canvas>();
        var pressed = new List<string>();
        Add("Login", y: 0);
        Add("Off", y: 150).Interactable = false;
        Add("Covered", y: 300);
        // Made last and only 5 units from Covered, it lies on top and takes the click meant for
        // that one.
        Add("Cover", y: 305);

        foreach (var name in new[] { "Login", "Off", "Covered" }) Ask(world, $$"""{"do":"click","object":"Lobby/{{name}}"}""");
        Ask(world, """{"do":"touch","object":"Login"}""");
        // Off cannot be pressed, so four commands leave three entries.
        Assert.Equal(["Login", "Cover", "Login"], pressed);

        Button Add(string name, float y)
        {
            var button = new SceneObject(name, canvas.Transform).Add<Button>();
            ((RectTransform)button.Transform).AnchoredPosition = new Vector2(0, y);
            button.Clicked.AddListener(() => pressed.Add(name));
            return button;
        }
    }

    [Fact]
    public void A_thing_in_the_room_is_pointed_at_where_the_camera_sees_it()
    {
        using var world = new TestWorld();
        new SceneObject("Camera").Add<Camera>();
        new SceneObject("Cup").Transform.Position = new Vector3(0, 0, 5);
        new SceneObject("Door").Transform.Position = new Vector3(0, 0, -5);
        Ask(world, """{"do":"point","object":"Cup"}""");
        // The cup stands on the axis of the camera and so in the middle of the window; the door is
        // behind the camera.
        Assert.Equal(Input.State.WindowSize / 2, Input.MousePosition);
        Assert.Equal("Door is nowhere on the screen.", (string?)Ask(world, """{"do":"point","object":"Door"}""")["error"]);
    }

    [Theory]
    [InlineData("""{"do":"clik"}""", "There is no command \"clik\". Did you mean \"click\"?")]
    [InlineData("""{"do":"click","objekt":"Login"}""", "click knows no \"objekt\". Did you mean \"object\"?")]
    [InlineData("""{"do":"click","object":"Logn"}""", "There is no object \"Logn\". Did you mean \"Login\"?")]
    [InlineData("""{"do":"click","object":"Login"}""", "Login is nowhere on the screen.")]
    [InlineData("""{"do":"click","object":"Hidden"}""", "Hidden is not active.")]
    [InlineData("""{"do":"wait","object":"Login","gone":true,"atMost":0.1}""", "After 0.1 s, Login is still there.")]
    [InlineData("""{"do":"press","key":"Spcae"}""", "There is no key \"Spcae\". Did you mean \"Space\"?")]
    [InlineData("""["do"]""", "A command is a JSON object such as {\"do\": \"quit\"}.")]
    public void What_cannot_be_done_is_answered_with_the_reason(string command, string reason)
    {
        using var world = new TestWorld();
        // There is neither camera nor canvas, so even an object that is found by its name has no
        // place on the screen.
        _ = new SceneObject("Login");
        _ = new SceneObject("Hidden", active: false);
        var answer = Ask(world, command);
        Assert.False((bool)answer["ok"]!);
        Assert.Equal(reason, (string?)answer["error"]);
    }

    [Fact]
    public void Waiting_ends_when_the_object_becomes_active()
    {
        using var world = new TestWorld();
        var door = new SceneObject("Door", active: false);
        var output = new StringWriter();
        // Serve is not awaited: it goes on as frames pass, so the test can look at the output in
        // between.
        _ = new Pilot(world.World, new StringReader("""{"do":"wait","object":"Door","id":7}"""), output).Serve();
        world.Seconds(1);
        Assert.Equal("", output.ToString());
        door.ActiveSelf = true;
        world.Until(() => output.ToString() != "");
        // The id of the command comes back with the answer, so the two can be matched.
        Assert.Equal("""{"id":7,"ok":true}""", output.ToString().Trim());
    }

    [Fact]
    public void Waiting_in_vain_is_answered_within_five_minutes_also_at_one_frame_a_second()
    {
        using var world = new TestWorld();
        Ask(world, """{"do":"wait","object":"Door","atMost":90}""", secondsPerFrame: 1);
        // No Door exists, so the answer comes once 90 unscaled seconds are over; 299 is the last
        // whole second below five minutes.
        Assert.InRange(world.World.Clock.UnscaledNow, 90, 299);
    }

    [Fact]
    public void Whoever_keeps_a_destroyed_object_is_named()
    {
        using var world = new TestWorld();
        var lamp = new SceneObject("Lamp");
        new SceneObject("Hand").Add<Hand>().Held = lamp;
        // The object is destroyed, but Hand still refers to it, so the garbage collector cannot
        // take it.
        lamp.DestroyNow();
        var ways = Ask(world, """{"do":"leftovers"}""")["value"]!.AsArray().Select(way => (string?)way);
        // The way begins at World._current and ends at the field in which the reference sits.
        Assert.Contains(ways, way => way!.StartsWith("1 x World._current -> ") && way.EndsWith("Hand.Held -> SceneObject"));
    }

    /// <summary>
    /// Members and components are found in upper or lower case. A vector comes as x, y and z, a
    /// component as name and type, and a Person only as its type. A secret member is refused in the
    /// words used for a missing one.
    /// </summary>
    [Theory]
    [InlineData("""{"do":"read","object":"Hall/Lamp","component":"lamp","member":"brightness"}""", "0.8")]
    [InlineData("""{"do":"read","object":"Lamp","component":"Lamp","member":"place.x"}""", "1")]
    [InlineData("""{"do":"read","object":"Lamp","component":"Lamp","member":"Place"}""", """{"x":1,"y":2,"z":3}""")]
    [InlineData("""{"do":"read","object":"Lamp","component":"Lamp","member":"Owner.name"}""", "\"Mina\"")]
    [InlineData("""{"do":"read","object":"Lamp","component":"Lamp","member":"Owner"}""", "\"(Person)\"")]
    [InlineData("""{"do":"read","object":"Lamp","component":"Lamp","member":"Things"}""", """["Hall (Transform)",null,"Began"]""")]
    [InlineData("""{"do":"read","object":"Lamp","member":"active"}""", "true")]
    [InlineData("""{"do":"wait","object":"Lamp","component":"Lamp","member":"Place.y","is":2.0}""", null)]
    [InlineData("""{"do":"wait","object":"Lamp","component":"Lamp","member":"Place.y","is":3,"atMost":0.1}""",
        "After 0.1 s, Place.y is still 2.")]
    [InlineData("""{"do":"read","object":"Lamp","component":"Lamp","member":"Owner.token"}""",
        "Person has no member \"token\" that may be read.")]
    [InlineData("""{"do":"read","object":"Lamp","component":"Lamp","member":"Brihtness"}""",
        "Lamp has no member \"Brihtness\" that may be read. Did you mean \"Brightness\"?")]
    [InlineData("""{"do":"read","object":"Lamp","component":"Lmap","member":"x"}""",
        "Hall/Lamp has no component \"Lmap\". Did you mean \"Lamp\"?")]
    public void Members_are_read_by_name_but_no_secrets(string command, string? answer)
    {
        using var world = new TestWorld();
        new SceneObject("Lamp", new SceneObject("Hall").Transform).Add<Lamp>();
        var told = Ask(world, command);
        // A wait that succeeds has neither value nor error, hence the null among the cases.
        Assert.Equal(answer, told["value"]?.ToJsonString() ?? (string?)told["error"]);
    }

    [Fact]
    public void Every_command_is_in_the_document()
    {
        using var world = new TestWorld();
        var document = File.ReadAllText(Repository.File("docs", "pilot.md"));
        // Each command needs a table row of its own that starts with its name.
        var missing = new Pilot(world.World, TextReader.Null, TextWriter.Null).Commands
            .Where(name => !document.Contains($"\n| `{name}` |"));
        Assert.Empty(missing);
    }

    private static JsonNode Ask(TestWorld world, string command, float secondsPerFrame = 0.02f)
    {
        var output = new StringWriter();
        _ = new Pilot(world.World, new StringReader(command), output).Serve();
        // A line break marks a finished answer; until then the world is stepped, as the command
        // may take many frames.
        Patience.Until(() => output.ToString().EndsWith('\n'), () => world.World.Step(secondsPerFrame), $"{command} is answered");
        return JsonNode.Parse(output.ToString())!;
    }

    private sealed class Person
    {
        public string name = "Mina";
        /// <summary>
        /// Public, yet refused to the Pilot because of the attribute.
        /// </summary>
        [Secret] public string token = "abc";
    }

    private sealed class Lamp : Component
    {
        public float Brightness { get; set; } = 0.8f;
        public Vector3 Place => new(1, 2, 3);
        public Person Owner { get; } = new();
        /// <summary>
        /// Three values that are written in different ways: a component, nothing and a member of an
        /// enum.
        /// </summary>
        public object?[] Things => [Transform.Parent, null, TouchPhase.Began];
    }

    private sealed class Hand : Component
    {
        public int FramesHeld { get; private set; }
        public SceneObject? Held;

        /// <summary>
        /// Counts frames and not seconds, so a test can tell in how many steps the key was down.
        /// </summary>
        protected override void Tick()
        {
            if (Input.IsHeld(Key.W)) FramesHeld++;
        }
    }
}
