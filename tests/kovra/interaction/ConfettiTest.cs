/*
 * Fires and toggles confetti in a networked room and checks what the server and each person's
 * client hold afterwards. Blasts are counted as ShortLived objects, which vanish by themselves,
 * while the switched-on shower belongs to the player and is looked up through each viewer's copy
 * of that player. People who enter late are included, since they have to be given the state and
 * cannot rely on having seen the event.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Network;

namespace Kovra.Tests.Interaction;

public class ConfettiTest
{
    [Theory]
    [InlineData(DeviceKind.Desktop)]
    [InlineData(DeviceKind.Phone)]
    [InlineData(DeviceKind.Headset)]
    public void A_blast_flies_ahead_for_everybody_and_then_leaves_the_room(DeviceKind device)
    {
        using var room = new TestRoom();
        var mina = room.Enter("Mina", device);
        var jonas = room.Enter("Jonas");
        mina.FireConfetti();
        // Enters after the blast was fired and must still find it in the room.
        var late = room.Enter("Late");

        foreach (var viewer in (Person[])[mina, jonas, late])
        {
            var paper = Assert.Single(viewer.All<ShortLived>()).SceneObject.FindInChildren<ParticleSystem>()!;
            Assert.True(paper.Count > 100);
            // The paper's centre has to lie 1 to 4 m along Z, so it has flown ahead and not just
            // burst on the spot.
            Assert.InRange(paper.Bounds.Center.Z, 1, 4);
        }
        room.Seconds(6);
        Assert.All((RoomPeer[])[room.Server, mina, jonas, late], peer => Assert.Empty(peer.All<ShortLived>()));
    }

    [Theory]
    [InlineData(DeviceKind.Desktop, 1)]
    [InlineData(DeviceKind.Headset, 1)]
    [InlineData(DeviceKind.Phone, 2)]
    public void During_the_cooldown_a_tap_waits_and_a_key_or_trigger_is_dropped(DeviceKind device, int blasts)
    {
        using var room = new TestRoom();
        var mina = room.Enter("Mina", device);
        mina.FireConfetti();
        // Comes within the cooldown. On a phone it is kept and fires when the time is over, hence
        // two blasts; otherwise it is lost.
        mina.FireConfetti();
        Assert.Single(room.Server.All<ShortLived>());
        Assert.True(room.Logged("Confetti on cooldown! Wait 3."));
        room.Seconds(3.5f);
        // Only the first message may be logged. A waiting tap that asked again in each frame would
        // count down through 2.
        Assert.False(room.Logged("Wait 2."), "It is told with every frame.");
        Assert.Equal(blasts, room.Server.All<ShortLived>().Count);
    }

    [Theory]
    [InlineData(DeviceKind.Desktop)]
    [InlineData(DeviceKind.Phone)]
    public void Confetti_that_is_switched_on_rains_on_its_player_for_everybody_until_it_is_switched_off(DeviceKind device)
    {
        using var room = new TestRoom();
        var mina = room.Enter("Mina", device);
        var jonas = room.Enter("Jonas");
        var player = (FirstPersonPlayer)mina.Player;
        mina.Do(player.CmdToggleConfetti);
        room.Seconds(1);
        // Late enters while the shower is already on, so she has to learn of it from the player's
        // state.
        Person[] all = [mina, jonas, room.Enter("Late")];
        room.Seconds(1);
        Assert.All(all, viewer => Assert.True(Shower(viewer) is { Active: true } shower && shower.Find<ParticleSystem>()!.Count > 20));

        mina.Do(player.CmdToggleConfetti);
        room.Seconds(0.3f);
        Assert.All(all, viewer => Assert.False(Shower(viewer).Active));

        // Finds the copy of Mina's player in the viewer's own world; its confetti object is
        // switched on and off rather than created anew.
        SceneObject Shower(Person viewer) => viewer.Copy(player).confetti!;
    }

    [Fact]
    public void A_changed_client_gets_no_flood_of_confetti_by_any_command_and_none_at_absurd_places()
    {
        using var room = new TestRoom();
        var eve = room.EnterHeadset("Eve");
        var spawner = eve.Find<NetworkObjectSpawner>();
        // Three requests that must leave nothing behind: a place far out of range, a rotation that
        // is not of unit length, and a blast asked for through the command for drawn lines.
        spawner.CmdSpawnObject("ConfettiBlast", new Vector3(1e30f), Quaternion.Identity);
        eve.Player.CmdSpawnConfetti("ConfettiBlast", Vector3.One, new Quaternion(1e30f, 0, 0, 1));
        spawner.CmdSpawnDrawLine("ConfettiBlast", Vector3.One, Quaternion.Identity, [], 0);
        room.Seconds(0.3f);
        Assert.Empty(room.Server.All<ShortLived>());

        // 400 requests over two commands, so the limit has to be shared by both and not counted
        // for each.
        for (var i = 0; i < 200; i++)
        {
            eve.Do(() => spawner.CmdSpawnObject("ConfettiBlast", Vector3.One, Quaternion.Identity));
            eve.Player.CmdSpawnConfetti("ConfettiBlast", Vector3.One, Quaternion.Identity);
        }
        room.Seconds(1);
        Assert.Equal(NetworkObjectSpawner.BlastsAtOnce, room.Server.All<ShortLived>().Count);

        // Has to be announced before the request. The lower-case name shows that names are matched
        // with their case.
        room.ExpectError("'confettiblast' is not in the registered list");
        room.Enter("Mina").Find<NetworkObjectSpawner>().SpawnObject("confettiblast", Vector3.One, Quaternion.Identity);
        room.Seconds(0.3f);
    }
}
