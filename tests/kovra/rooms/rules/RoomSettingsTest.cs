/*
 * Tests how a room's rule sheet, KovraRoomSettings, reaches the parts that obey it: send rates,
 * walking, voice, rights and the headset's ways of moving. Most tests add sheets through Add,
 * either while the scene is built or in a scene loaded later, and then read the result from a
 * player or the server. The shipped rooms bring their own sheet, and the headset test applies
 * settings straight to a rig without any room.
 */
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests.Network;

public class RoomSettingsTest
{
    private static RoomPlatformGameplaySettings Usual => RoomPlatformGameplaySettings.DefaultNormal;

    /// <summary>
    /// A rate becomes an interval in seconds: 10 gives 0.1 and 50 gives 0.02. A rate of 0 means an
    /// interval of 0 and is treated apart, as 1f / 0 would be infinite.
    /// </summary>
    [Theory]
    [InlineData(DeviceKind.Desktop, 10)]
    [InlineData(DeviceKind.Phone, 0)]
    [InlineData(DeviceKind.Headset, 50)]
    public void Each_kind_of_device_sends_at_its_own_rate(DeviceKind device, int rate)
    {
        using var room = new TestRoom(scene: () => Add(rules =>
        {
            rules.windows.playerSendRate = 10;
            rules.android.playerSendRate = 0;
            rules.headset.playerSendRate = 50;
        }));
        Assert.Equal(rate == 0 ? 0 : 1f / rate, room.Enter(device: device).Own<NetworkTransform>().SyncInterval);
    }

    [Fact]
    public void A_room_that_forbids_walking_is_obeyed_and_a_second_rule_sheet_is_not()
    {
        using var room = new TestRoom(scene: () =>
        {
            Add(rules => rules.windows.canWalk = false);
            // This sheet has the usual values. If it replaced the first one, Mina would walk and
            // the positions would differ.
            Add(_ => { });
        });
        var mina = room.Enter();
        var before = mina.Position;
        mina.Hold(0.5f, Key.W);
        Assert.Equal(before, mina.Position);
        Assert.True(room.Logged("Duplicate instance — keeping the first."));
    }

    /// <summary>
    /// The rate is kept between 1 and 120, so 0 becomes 1 and 500 becomes 120, while 45 stays as it
    /// is.
    /// </summary>
    [Theory]
    [InlineData(0, 1)]
    [InlineData(45, 45)]
    [InlineData(500, 120)]
    public void A_running_server_takes_the_rate_of_a_room_that_loads(int asked, int rate)
    {
        using var room = new TestRoom();
        // The scene is added while the server runs, so the rate has to change both in the manager
        // and in the ticking server.
        room.Server.Do(() => World.Current.Scenes.LoadNow("Next", _ => Add(rules => rules.serverSendRate = asked), SceneLoadMode.Add));
        Assert.Equal((rate, rate), (NetworkServer.TickRate, room.Server.Manager.SendRate));
    }

    [Theory]
    [InlineData("Atrium", false, false)]
    [InlineData("Garden", true, true)]
    public void A_shipped_room_runs_at_one_rate_and_keeps_the_rights_that_it_does_not_name(string name, bool is3D, bool tvForAdmins)
    {
        using var room = new TestRoom(room: name);
        var mina = room.Enter();
        Assert.Equal(1f / room.Server.Manager.SendRate, mina.Own<NetworkTransform>().SyncInterval);
        var rules = mina.Find<KovraRoomSettings>();
        Assert.Equal(is3D, KovraRoomSettings.Use3DVoice);
        // Compares the whole set of rights, so a shipped room that changed any right besides the
        // TV would fail here.
        Assert.Equal(RoomContentPermissions.DefaultEveryone with { tvContentAdminOnly = tvForAdmins }, rules.contentPermissions);
        Assert.Equal(room.Server.Manager.SendRate, rules.serverSendRate);
    }

    [Fact]
    public void A_headset_teleports_where_walking_is_allowed_and_never_glides()
    {
        using var test = new TestWorld();
        Config.currentRuntimePlatform = CustomRuntimePlatform.Headset;
        var rig = Resources.Shipped.Load<Template>("Walking Headset Rig")!.Instantiate();
        // The second true shows that what was switched off comes back on the same rig.
        foreach (var canWalk in (bool[])[true, false, true])
        {
            HeadsetLocomotionRoomApplier.Apply(Usual with { canWalk = canWalk });
            Assert.False(All<MoveProvider>().Single().IsActive);
            Assert.Equal(canWalk, All<TeleportProvider>().Single().IsActive);
            Assert.All(All<StickMode>(), stick => Assert.Equal((canWalk, false), (stick.Enabled, stick.SmoothMotion)));
            // Rays other than the TeleportRay stay on even where walking is forbidden, as they are
            // not there for moving.
            Assert.All(All<RayInteractor>(), ray => Assert.Equal(canWalk || ray is not TeleportRay, ray.Enabled));
        }

        // Searches inactive children too, since the parts that were switched off are the ones to
        // be checked.
        List<T> All<T>() where T : class => [.. rig.FindAllInChildren<T>(alsoInactive: true)];
    }

    private static void Add(Action<KovraRoomSettings> setUp) => new SceneObject("Rules").Add(setUp);
}
