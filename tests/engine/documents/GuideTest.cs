/*
 * Loads the YAML examples straight from the guide's Markdown pages, so that a page and the engine
 * cannot drift apart unnoticed. ExamplesOf turns the blocks of one page into files in memory, and
 * the tests load them by name and run them. Renaming an example in the guide therefore breaks its
 * test.
 */
using System.Text.RegularExpressions;
using Kovra.Engine;

namespace Kovra.Tests.Documents;

public sealed partial class GuideTest : IDisposable
{
    /// <summary>
    /// A block counts only if its first line is a comment with the file name. The text ends at the
    /// first backtick, so an example cannot contain one.
    /// </summary>
    [GeneratedRegex(@"```yaml\n# (?<file>.+)\n(?<text>[^`]+)```")]
    private static partial Regex Example { get; }

    private readonly TestWorld _test = new();
    public void Dispose() => _test.Dispose();

    private static Resources ExamplesOf(string page)
    {
        var root = new DirectoryInfo(AppContext.BaseDirectory);
        while (!File.Exists(Path.Combine(root.FullName, "Kovra.slnx"))) root = root.Parent!;
        var guide = File.ReadAllText(Path.Combine(root.FullName, "docs", page));
        return new Resources(
            new TestFiles([.. Example.Matches(guide).Select(match => (match.Groups["file"].Value, match.Groups["text"].Value))]));
    }

    [Fact]
    public void The_examples_of_the_guide_load_as_they_stand()
    {
        var resources = ExamplesOf("scene-documents.md");
        var room = _test.World.Scenes.LoadNow("Reading room", resources.Load<SceneDocument>("Reading room")!.Make);
        Assert.Equal(6, room.Roots.Count);
        var lounge = _test.World.Scenes.LoadNow("Lounge", resources.Load<SceneDocument>("Lounge")!.Make);
        Assert.False(lounge.FindByPath("Best seat/Back")!.Find<MeshRenderer>()!.CastsShadows);
        resources.Load<Template>("Radio")!.Instantiate();
        _test.Frames(2);
    }

    [Fact]
    public void The_door_of_the_guide_opens_and_its_wheel_turns()
    {
        var resources = ExamplesOf("animation.md");
        var wheel = resources.Load<Template>("Wheel")!.Instantiate();
        var door = resources.Load<Template>("Door")!.Instantiate();
        _test.Frames();
        // Only the door waits for a trigger; the wheel gets none and has to turn by itself.
        door.Find<Animator>()!.SetTrigger("Open");
        _test.Seconds(2);
        Assert.Equal(95, door.Transform.FindChild("Leaf")!.Angles.Y, 2);
        Assert.InRange(wheel.Transform.Angles.Z, 89, 92);
    }
}
