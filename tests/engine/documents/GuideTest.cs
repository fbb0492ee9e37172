using System.Text.RegularExpressions;
using Kovra.Engine;

namespace Kovra.Tests.Documents;

public sealed partial class GuideTest : IDisposable
{
    [GeneratedRegex(@"```yaml\n# (?<file>.+)\n(?<text>[^`]+)```")]
    private static partial Regex Example { get; }

    private readonly TestWorld _test = new();
    public void Dispose() => _test.Dispose();

    [Fact]
    public void The_examples_of_the_guide_load_as_they_stand()
    {
        var root = new DirectoryInfo(AppContext.BaseDirectory);
        while (!File.Exists(Path.Combine(root.FullName, "Kovra.slnx"))) root = root.Parent!;
        var guide = File.ReadAllText(Path.Combine(root.FullName, "docs", "scene-documents.md"));
        var files = Example.Matches(guide).Select(match => (match.Groups["file"].Value, match.Groups["text"].Value)).ToArray();
        var resources = new Resources(new TestFiles(files));

        var room = _test.World.Scenes.LoadNow("Reading room", resources.Load<SceneDocument>("Reading room")!.Make);
        Assert.Equal(6, room.Roots.Count);
        var lounge = _test.World.Scenes.LoadNow("Lounge", resources.Load<SceneDocument>("Lounge")!.Make);
        Assert.False(lounge.FindByPath("Best seat/Back")!.Find<MeshRenderer>()!.CastsShadows);
        resources.Load<Template>("Radio")!.Instantiate();
        _test.Frames(2);
    }
}
