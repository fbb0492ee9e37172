/*
 * Checks how the screen prepares a newly loaded scene over several frames and warms up objects
 * ahead of time. The constructor draws the empty world once, loads the furnished room and steps a
 * single frame, so each test begins in the midst of preparing. From there a test either steps the
 * world until IsPreparing ends, or takes a picture, which ends it at once.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class ScenePreparationTest : IDisposable
{
    private readonly Studio _studio = new();

    public ScenePreparationTest()
    {
        _studio.Shoot();
        _studio.World.Scenes.LoadNow("Room", _ => Furnish());
        _studio.World.Step(0.02f);
    }

    private static Engine.Screen Screen => Engine.Screen.Current;

    [Fact]
    public void A_new_scene_is_shown_after_some_frames_and_looks_as_if_it_had_been_drawn_at_once()
    {
        Assert.True(Screen.IsPreparing);
        // The limit keeps a preparation that does not end from hanging the test.
        for (var frame = 0; frame < 100 && Screen.IsPreparing; frame++) _studio.World.Step(0.02f);
        Assert.False(Screen.IsPreparing);
        var prepared = Screen.Capture()!;

        _studio.World.Scenes.LoadNow("Room", _ => Furnish());
        // Shoot captures right after its step, so here the room is drawn without preparing step by
        // step; both ways must agree in each byte.
        Assert.Equal(_studio.Shoot().Pixels, prepared.Pixels);
    }

    [Fact]
    public void A_screenshot_does_not_wait_for_it()
    {
        // The white box stands at x = -4, and 80 - 4 x 16 = 16.
        Studio.Same(Color.White, Screen.Capture()!, 16, 45);
        Assert.False(Screen.IsPreparing);
    }

    [Fact]
    public void What_is_destroyed_meanwhile_is_left_out()
    {
        foreach (var renderer in Search.All<MeshRenderer>()) renderer.Mesh!.Destroy();
        for (var frame = 0; frame < 100 && Screen.IsPreparing; frame++) _studio.World.Step(0.02f);
        Assert.False(Screen.IsPreparing);
        Assert.Equal(0, Screen.Statistics.Triangles);
    }

    [Fact]
    public void What_is_warmed_up_is_on_the_GPU_before_it_is_seen()
    {
        // This picture also ends the preparing of the room, so the later ones can equal it.
        var before = _studio.Shoot().Pixels;
        var painted = Studio.Plain(Color.White).SetTexture(Material.MainTexture, PictureFile.Checkerboard());
        var late = _studio.Add(SimpleMesh.Wall(), painted, new Vector3(0, 0, 1)).SceneObject;
        // While inactive it stays out of the picture, so it is left to the warm-up to bring its
        // texture to the GPU.
        late.ActiveSelf = false;
        var warmUp = Screen.WarmUp(late);
        for (var frame = 0; frame < 100 && !warmUp.IsCompleted; frame++) Assert.Equal(before, _studio.Shoot().Pixels);
        Assert.True(warmUp.IsCompleted);
        Assert.NotNull(painted.GetTexture(Material.MainTexture)!.DeviceCopy);
    }

    public void Dispose() => _studio.Dispose();

    /// <summary>A box that throws its shadow on a wall, and a white one at the left.</summary>
    private void Furnish()
    {
        // The studio's own camera goes with the old scene; this one has the same 16 pixels to the
        // metre.
        var camera = new SceneObject("Camera").Add<Camera>();
        (camera.Orthographic, camera.OrthographicHalfHeight) = (true, 90 / 32f);
        var sun = new SceneObject("Sun").Add<Light>();
        (sun.Type, sun.CastsShadows, sun.Transform.Angles) = (LightType.Sun, true, new Vector3(20, 40, 0));
        _studio.Add(SimpleMesh.Wall(6, 4), new Material(Shaders.Standard), new Vector3(0, 0, 6));
        _studio.Add(SimpleMesh.Box(), new Material(Shaders.Standard), new Vector3(0, 0, 4));
        _studio.Add(SimpleMesh.Box(), Studio.Plain(Color.White), new Vector3(-4, 0, 4));
    }
}
