/*
 * Opens the lobby once for each kind of device and checks that it gets the canvas, camera,
 * pointers and keyboard meant for it, and none of those meant for others. Two more tests use a
 * headset: one types with the keys that stand in the world, the other starts with the head turned
 * away. Open hands the device to TestLobby together with a backend that lives as long as the test.
 */
using System.Numerics;
using Kovra.Engine;

namespace Kovra.Tests;

public sealed class PlatformTest : IDisposable
{
    // Phones and headsets ask it for updates as soon as they start.
    private readonly LocalBackend _backend = new();

    public void Dispose() => _backend.Dispose();

    [Theory]
    [InlineData(DeviceKind.Desktop, CustomRuntimePlatform.WindowsPlayer)]
    [InlineData(DeviceKind.LinuxDesktop, CustomRuntimePlatform.LinuxPlayer)]
    [InlineData(DeviceKind.Editor, CustomRuntimePlatform.WindowsPlayer)]
    [InlineData(DeviceKind.Phone, CustomRuntimePlatform.Android)]
    [InlineData(DeviceKind.Headset, CustomRuntimePlatform.Headset)]
    public void Each_kind_of_device_keeps_what_is_meant_for_it(DeviceKind device, CustomRuntimePlatform kind)
    {
        using var lobby = Open(device);
        var isHeadset = device == DeviceKind.Headset;
        // The canvas keeps the window's shape: 1280 x 720 at 1.5 units a pixel gives 1920 x 1080,
        // and 400 x 840 at about 2.484 gives 993.7 x 2086.8.
        var (window, size) = device == DeviceKind.Phone
            ? (new Vector2(400, 840), new Vector2(993.7f, 2086.8f))
            : (new Vector2(1280, 720), new Vector2(1920, 1080));
        var canvas = lobby["Canvas"].Find<Canvas>()!;

        Assert.Equal(kind, Config.currentRuntimePlatform);
        Assert.Equal(isHeadset ? CanvasMode.World : CanvasMode.Overlay, canvas.Mode);
        Assert.Equal(0, Vector2.Distance(size, ((RectTransform)canvas.Transform).Rect.Size), 0.1f);
        var middle = ((RectTransform)canvas.Transform).ScreenPoint!.Value;
        // A canvas in the world is seen through the head's camera, so its middle may be up to 40
        // pixels off.
        Assert.Equal(0, Vector2.Distance(window / 2, middle), isHeadset ? 40f : 0.1f);
        Assert.Equal(isHeadset ? "Head" : "Camera", Assert.Single(Search.All<Camera>(alsoInactive: true)).Name);
        Assert.IsType(isHeadset ? typeof(RayPointers) : typeof(ScreenPointers), Assert.Single(Search.All<PointerModule>()));
        Assert.Equal(!isHeadset, lobby["Canvas/Wallpaper"].Active);
        Assert.Equal((!isHeadset, isHeadset), (lobby["Login/Offer"].ActiveSelf, lobby.Shows("Login/OfferElsewhere")));
        // Inactive objects are searched too, so a keyboard that is merely hidden on the wrong
        // device also fails.
        Assert.Equal(isHeadset, Search.First<HeadsetKeyboard>(alsoInactive: true) != null);
        Assert.Equal(device == DeviceKind.Phone, Search.First<MobileInputFieldOverlayTrigger>(alsoInactive: true) != null);
        Assert.Equal(isHeadset ? 0.75f : 1, Headset.Current.EyeTextureScale);
    }

    [Fact]
    public void In_a_headset_the_ray_writes_into_a_field_with_the_keys_in_the_world()
    {
        using var lobby = Open(DeviceKind.Headset);
        // ABC turns to capitals for M, abc turns back for i, and Delete takes the x away again,
        // which leaves "Mi7".
        foreach (var name in (string[])["Login_Identifier", "Key ABC", "Key M", "Key abc", "Key i", "Key x", "Key Delete", "Key 7"])
            lobby.Click(name);
        lobby.Frames(2);
        Assert.Equal("Mi7", lobby.Find<TextField>("Login_Identifier").Text);

        lobby.Click("Settings");
        Assert.False(lobby["Keyboard/Keys"].Active);
    }

    [Fact]
    public void The_lobby_stands_before_whoever_comes_out_of_a_room_turned_away()
    {
        // The pose is fed and the world stepped before the lobby opens, so the lobby finds the
        // head already moved and turned by 150 degrees. The click needs a screen point, so it
        // depends on the lobby standing in view.
        using var lobby = Open(DeviceKind.Headset, () =>
        {
            Headset.Current.Head.FedPose = new TrackedPose(new Vector3(1, 1.6f, -1), Rotation.FromAngles(0, 150, 0));
            World.Current.Step(0.02f);
        });
        lobby.Click("Settings");
        Assert.Equal("Settings_Panel", lobby.Panel);
    }

    private TestLobby Open(DeviceKind device, Action? before = null) => new(_backend, before, usual => usual with { Device = device });
}
