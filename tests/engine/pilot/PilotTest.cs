using System.Numerics;
using System.Text.Json.Nodes;
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class PilotTest
{
    [Fact]
    public void Keys_held_for_a_time_are_held_in_the_frames_of_that_time()
    {
        using var world = new TestWorld();
        var hand = new SceneObject("Hand").Add<Hand>();
        Ask(world, """{"do":"tap","key":"w","seconds":0.2}""");
        Assert.InRange(hand.FramesHeld, 10, 12);
    }

    [Fact]
    public void A_click_on_a_named_object_hovers_then_presses_then_releases_at_its_place()
    {
        using var world = new TestWorld();
        var button = new SceneObject("Lobby");
        new SceneObject("Login", button.Transform).Add<Spot>().ScreenPoint = new Vector2(30, 40);
        var hand = new SceneObject("Hand").Add<Hand>();
        Ask(world, """{"do":"click","object":"Lobby/Login"}""");
        Assert.Equal(["at <30, 40>", "down", "up"], hand.Seen);
    }

    [Theory]
    [InlineData("""{"do":"clik"}""", "There is no command \"clik\". Did you mean click?")]
    [InlineData("""{"do":"click","objekt":"Login"}""", "click knows no \"objekt\". Did you mean object?")]
    [InlineData("""{"do":"click","object":"Logn"}""", "There is no object \"Logn\". Did you mean Login?")]
    [InlineData("""{"do":"click","object":"Login"}""", "Login is nowhere on the screen.")]
    [InlineData("""{"do":"click","object":"Hidden"}""", "Hidden is not active.")]
    [InlineData("""{"do":"wait","object":"Login","gone":true,"atMost":0.1}""", "After 0.1 s, Login is still there.")]
    [InlineData("""{"do":"press","key":"Spcae"}""", "There is no key \"Spcae\". Did you mean Space?")]
    [InlineData("""["do"]""", "A command is a JSON object such as {\"do\": \"quit\"}.")]
    public void What_cannot_be_done_is_answered_with_the_reason(string command, string reason)
    {
        using var world = new TestWorld();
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
        _ = new Pilot(world.World, new StringReader("""{"do":"wait","object":"Door","id":7}"""), output).Serve();
        world.Seconds(1);
        Assert.Equal("", output.ToString());
        door.ActiveSelf = true;
        world.Until(() => output.ToString() != "");
        Assert.Equal("""{"id":7,"ok":true}""", output.ToString().Trim());
    }

    [Fact]
    public void Every_command_is_in_the_document()
    {
        using var world = new TestWorld();
        var document = File.ReadAllText(Repository.File("docs", "pilot.md"));
        var missing = new Pilot(world.World, TextReader.Null, TextWriter.Null).Commands.Where(name => !document.Contains($"\n| `{name}` |"));
        Assert.Empty(missing);
    }

    private static JsonNode Ask(TestWorld world, string command)
    {
        var output = new StringWriter();
        _ = new Pilot(world.World, new StringReader(command), output).Serve();
        world.Until(() => output.ToString().EndsWith('\n'));
        return JsonNode.Parse(output.ToString())!;
    }

    private sealed class Spot : Component, IOnScreen
    {
        public Vector2? ScreenPoint { get; set; }
    }

    private sealed class Hand : Component
    {
        public int FramesHeld { get; private set; }
        public List<string> Seen { get; } = [];

        protected override void Tick()
        {
            if (Input.IsHeld(Key.W)) FramesHeld++;
            if (Input.MouseMovement != default) Seen.Add($"at {Input.MousePosition}");
            if (Input.MouseWentDown(0)) Seen.Add("down");
            if (Input.MouseWentUp(0)) Seen.Add("up");
        }
    }
}
