/*
 * Checks how controller, device and scene changes reach the game through PlatformKeyboardInput and
 * PlatformInputSetup. Input is fed first and read after Frames, since presses and releases are
 * told per frame.
 */
using Kovra.Engine;

namespace Kovra.Tests;

public class PlatformInputTest
{
    [Fact]
    public void A_controller_presses_Space_and_no_other_key()
    {
        using var test = new TestWorld();
        Input.State.Named.FeedJump(true);
        test.Frames();
        // Asks for every key there is, so that a jump reported as a second key would be noticed.
        Assert.Equal([Key.Space], Enum.GetValues<Key>().Where(PlatformKeyboardInput.WasKeyPressedThisFrame));
        Input.State.Named.FeedJump(false);
        Input.State.FeedKey(Key.PageUp, true);
        test.Frames();
        Assert.Equal([Key.Space], Enum.GetValues<Key>().Where(PlatformKeyboardInput.WasKeyReleasedThisFrame));
        Assert.Equal([Key.PageUp], Enum.GetValues<Key>().Where(PlatformKeyboardInput.IsKeyPressed));
    }

    /// <summary>
    /// A headset swaps screen pointers for rays and a phone does the reverse, while the editor
    /// keeps the rays it has. Single demands that the old module is gone.
    /// </summary>
    [Theory]
    [InlineData(DeviceKind.Headset, typeof(ScreenPointers), typeof(RayPointers))]
    [InlineData(DeviceKind.Phone, typeof(RayPointers), typeof(ScreenPointers))]
    [InlineData(DeviceKind.Editor, typeof(RayPointers), typeof(RayPointers))]
    public void The_device_decides_what_points(DeviceKind device, Type before, Type after)
    {
        using var test = new TestWorld(usual => usual with { Device = device });
        new SceneObject("Events").Add(before);
        new SceneObject("Setup").Add<PlatformInputSetup>();
        test.Frames();
        Assert.IsType(after, Assert.Single(Search.All<PointerModule>()));
    }

    [Fact]
    public void Canvases_in_the_world_get_the_camera_of_a_new_scene_in_its_first_frame()
    {
        using var test = new TestWorld();
        // With so long an interval the regular refresh cannot help within the test, so the new
        // scene itself has to trigger the setup.
        var setup = new SceneObject("Setup").Add<PlatformInputSetup>(slow => slow.canvasRefreshInterval = 100);
        setup.SceneObject.KeepAcrossScenes();
        test.Frames();
        test.World.Scenes.LoadNow("Room", _ =>
        {
            new SceneObject("Eye").Add<Camera>();
            new SceneObject("Board").Add<Canvas>(canvas => canvas.Mode = CanvasMode.World);
            new SceneObject("Overlay").Add<Canvas>();
        });
        test.Frames();
        Assert.Equal("Eye", Assert.Single(setup.configuredCanvases).Camera!.Name);
    }
}
