/*
 * Checks shaders as they are changed, compiled and drawn. Each test gets an empty folder that is
 * registered with Shaders, and a Studio to draw in. Write puts the text of Test/Own into the
 * folder and waits until the version of the shaders changes; Until then draws frames until the
 * middle pixel fits.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class ShaderTest : IDisposable
{
    private readonly DirectoryInfo _folder = Directory.CreateTempSubdirectory("kovra-shaders-");
    private readonly Studio _studio = new();
    private readonly IDisposable _shaders;

    public ShaderTest() => _shaders = Shaders.Add(_folder.FullName);

    [Fact]
    public void A_changed_text_shows_while_the_program_runs_and_a_broken_one_is_named()
    {
        Write("return vec4(0, 1, 0, 1);");
        _studio.Add(SimpleMesh.Wall(2, 2), new Material("Test/Own"), new Vector3(0, 0, 5));
        Until(color => color == new Color(0, 1, 0));

        _studio.ExpectError("own.glsl does not compile");
        Write("return nonsense;");
        // What is drawn in place of a broken shader has more red than green.
        Until(color => color.R > color.G);

        Write("return vec4(0, 0, 1, 1);");
        Until(color => color == new Color(0, 0, 1));
    }

    [Theory, InlineData(0), InlineData(4)]
    public void A_camera_that_keeps_its_depth_tells_how_far_the_solid_thing_behind_a_pixel_is(int samples)
    {
        // The distance is in metres, so 3 gives 0.3 and 8 gives 0.8. In the blended queue this
        // wall does not count as the solid thing itself.
        Write("return vec4(vec3(solidDistance() / 10.0), 1);", "#pragma queue blended");
        _studio.Camera.KeepsDepth = true;
        _studio.Camera.Orthographic = false;
        Engine.Screen.Current.Quality.AntiAliasing = samples;
        _studio.Add(SimpleMesh.Wall(40, 40), Studio.Plain(Color.Black), new Vector3(0, 0, 8));
        _studio.Add(SimpleMesh.Wall(1, 1), Studio.Plain(Color.Black), new Vector3(0, 0, 3));
        // Near and large enough to cover the whole view, while the small wall behind it is seen
        // only around the middle.
        _studio.Add(SimpleMesh.Wall(9, 9), new Material("Test/Own"), new Vector3(0, 0, 1));
        var picture = _studio.Shoot();
        Studio.Same(new Color(0.3f, 0.3f, 0.3f), picture, 80, 45);
        Studio.Same(new Color(0.8f, 0.8f, 0.8f), picture, 10, 10);
    }

    [Theory, InlineData(0, false), InlineData(2, true)]
    public void Every_shipped_shader_compiles(int level, bool withLampAndWalls)
    {
        (Engine.Screen.Current.Quality.Level, Engine.Screen.Current.Quality.RoomLight) = (level, withLampAndWalls);
        new SceneObject("Light").Add<Light>().Type = withLampAndWalls ? LightType.Point : LightType.Sun;
        foreach (var name in Shaders.Names) _studio.Add(SimpleMesh.Box(), new Material(name), new Vector3(0, 0, 5));
        _studio.Shoot();
        // Each shader has one box, so a box that is not drawn shows in the count.
        Assert.Equal(Shaders.Names.Count(), Engine.Screen.Current.Statistics.Objects);
    }

    [Fact]
    public void Rehearsals_behind_a_page_leave_no_trace_on_it_or_in_the_room()
    {
        var screen = Engine.Screen.Current;
        var wall = _studio.Add(SimpleMesh.Wall(4, 4), new Material(Shaders.Standard), new Vector3(0, 0, 5));
        new SceneObject("Sun").Add<Light>().Type = LightType.Sun;
        var room = _studio.Shoot();
        var page = new SceneObject("Page").Add<Canvas>().SceneObject.Add<Image>(image => image.Color = new Color(0, 1, 0));
        // A box this large would be plain to see if a rehearsal leaked into the picture.
        screen.Rehearse(SimpleMesh.Box(9), wall.SharedMaterial!);
        _studio.Shoot();
        // One frame does not settle it, so there is still work to watch in the loop below.
        Assert.False(screen.IsSettled);

        for (var frame = 0; frame < 100 && !screen.IsSettled; frame++) _studio.World.Step(0.02f);
        Assert.True(screen.IsSettled);
        Studio.Same(new Color(0, 1, 0), _studio.Shoot(), 0, 89);
        page.SceneObject.ActiveSelf = false;
        // With the page gone, the room must match its first picture in each byte.
        Assert.Equal(room.Pixels, _studio.Shoot().Pixels);
    }

    public void Dispose()
    {
        // The folder is taken back from Shaders before it is deleted.
        _shaders.Dispose();
        _folder.Delete(recursive: true);
        _studio.Dispose();
    }

    /// <summary>In one go, as editors save, so that no half of it is read.</summary>
    private void Write(string fragment, string pragma = "")
    {
        // The version is taken before the move; taken afterwards, it could already be the new one,
        // and the wait would run out.
        var (draft, version) = (Path.Combine(_folder.FullName, "draft"), Shaders.CurrentVersion());
        File.WriteAllText(draft, $"#pragma shader Test/Own\n{pragma}\nvec4 fragment() {{ {fragment} }}\n");
        File.Move(draft, Path.Combine(_folder.FullName, "own.glsl"), overwrite: true);
        Assert.True(SpinWait.SpinUntil(() => Shaders.CurrentVersion() != version, Patience.Limit), "The change was not noticed.");
    }

    /// <summary>
    /// Each try steps the world and draws anew, so a change that takes some frames to show is still
    /// found.
    /// </summary>
    private void Until(Predicate<Color> fits) =>
        Assert.True(SpinWait.SpinUntil(() => fits(_studio.Shoot().ColorAt(80, 45)), Patience.Limit),
            "The picture stays as it was.");
}
