/*
 * Checks TestRoom itself with a networked Lamp, of which the server and everybody who enters have
 * a copy in a world of their own. A command given on a client's copy runs on the server, and the
 * synced IsOn then travels back to the clients. Only one world is current at a time, and Enter
 * leaves it at the newcomer's, so it matters whose copy a test touches and when. Game time passes
 * only in calls that step the room, such as Until or Seconds.
 */
using Kovra.API;
using Kovra.Engine;
using Kovra.Netcode;
using Xunit.Sdk;

namespace Kovra.Tests;

public sealed partial class TestRoomTest
{
    [Fact]
    public void What_a_desktop_user_switched_on_stays_on_for_a_phone_user_after_she_has_left()
    {
        using var room = new TestRoom(scene: AddLamp);
        var lamp = room.Server.Find<Lamp>();
        var mina = room.Enter("Mina");
        var jonas = room.Enter("Jonas", DeviceKind.Phone);

        mina.Copy(lamp).CmdSwitch();
        room.Until(() => lamp.IsOn);
        mina.Leave();

        Assert.True(jonas.Copy(lamp).IsOn);
        Assert.False(jonas.Sees(mina));
    }

    [Fact]
    public void Acting_on_a_copy_from_the_wrong_world_fails_loudly()
    {
        // Has no using, because the last assertion disposes of the room itself and expects that to
        // throw.
        var room = new TestRoom(scene: AddLamp);
        var mina = room.Enter();
        var (lamp, hers, onServer) = (room.Server.Find<Lamp>(), mina.Find<Lamp>(), mina.OnServer);
        // Makes Jonas's world the current one, so that the three copies taken above all belong to
        // other worlds.
        room.Enter("Jonas");
        Assert.Throws<InvalidOperationException>(hers.CmdSwitch);
        Assert.Throws<InvalidOperationException>(() => lamp.IsOn = true);
        Assert.Throws<InvalidOperationException>(lamp.NetworkObject!.TakeBack);
        // Does not throw here: it logs a warning, which the room's LogWatcher turns into a failure
        // on disposal.
        onServer.ServerSetRealm(3, true);
        Assert.Contains("ServerSetRealm", Assert.ThrowsAny<XunitException>(room.Dispose).Message);
    }

    [Fact]
    public void Every_peer_has_singletons_of_its_own()
    {
        using var room = new TestRoom(scene: AddLamp);
        RoomPeer[] peers = [room.Server, room.Enter("Mina"), room.Enter("Jonas")];
        Func<Component?>[] singletons = [() => KovraApiManager.Instance, () => SpriteCache.Instance, SceneSingleton.Get<Lamp>];
        foreach (var singleton in singletons)
            Assert.All(peers, peer => Assert.Same(peer.World, peer.Do(singleton)!.SceneObject.World));
    }

    [Fact]
    public void The_real_Atrium_takes_every_device_and_additions_and_notices_a_killed_client()
    {
        using var room = new TestRoom(room: "Atrium", scene: AddLamp);
        var sara = room.Enter("Sara", DeviceKind.Headset, admin: true);
        var jonas = room.Enter("Jonas", DeviceKind.Phone);
        Assert.Equal((true, false), (sara.SeenBy(jonas).IsRoomAdmin, jonas.OnServer.IsRoomAdmin));
        Assert.True(jonas.Sees(room.Server.Find<Lamp>()));
        Assert.Same(jonas.World, jonas.Copy(sara.Own<CameraFollow>()).SceneObject.World);

        sara.Kill();
        room.Seconds(1);
        // A second is too short for the loss to be noticed; Until then allows 30 s of game time.
        Assert.True(jonas.Sees(sara));
        room.Until(() => !jonas.Sees(sara));
        Assert.True(jonas.Sees(room.Enter("Sara")));
    }

    [Fact]
    public void A_spawned_thing_is_switched_over_a_link_that_is_slow_and_lossy_both_ways()
    {
        var plan = new ObjectPlan("Lamp");
        plan.Add<NetworkObject>();
        plan.Add<Lamp>();
        using var room = new TestRoom(spawnable: () => [new Template(plan)]);
        var mina = room.Enter();
        var lamp = room.Spawn<Lamp>("Lamp");
        mina.Link.Set(loss: 0.3, delaySeconds: 0.25);
        mina.Copy(lamp).CmdSwitch();
        // Command and answer take at least 0.25 s each, so after 0.45 s the lamp cannot be on yet,
        // even if no packet is lost.
        room.Seconds(0.45f);
        Assert.False(mina.Copy(lamp).IsOn);
        room.Until(() => mina.Copy(lamp).IsOn);
    }

    private static void AddLamp() => new SceneObject("Lamp").Add<NetworkObject>().SceneObject.Add<Lamp>();

    public sealed partial class Lamp : NetworkComponent
    {
        [Synced] public partial bool IsOn { get; set; }

        [Command(FromAnyone = true)] public partial void CmdSwitch();
        /// <summary>
        /// Toggles, so a command that ran twice on a lossy link would leave the lamp off.
        /// </summary>
        private void RunCmdSwitch() => IsOn = !IsOn;

        protected override void OnCreated() => SceneSingleton.Register(this);
    }
}
