/*
 * Checks which parts of a player's state the server decides and how they reach the other clients.
 * The tests let an owner send commands, call the server's own methods on the server's copy, and
 * then read the result from the copies. The last two look at what a second client makes of it: the
 * name tag above a player, and the memory used by frames in which people walk.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Tests.Network;

namespace Kovra.Tests.Players;

/// <summary>What the server holds of a player, and what a client can do about it.</summary>
public class RoomStateTest
{
    [Fact]
    public void Only_the_roles_of_the_account_make_an_admin()
    {
        using var backend = new LocalBackend();
        using var room = new TestRoom(backend: backend.Address);
        var mina = room.EnterDesktop(token: TestSession.TokenOf(backend, TestSession.Mina));
        var jonas = room.EnterDesktop("Jonas", token: TestSession.TokenOf(backend, TestSession.Jonas));
        // Each asks for the opposite of what their account says, and neither request changes
        // anything.
        jonas.Player.CmdSetRoomAdmin(true);
        mina.Player.CmdSetRoomAdmin(false);
        room.Frames(10);
        Assert.True(mina.SeenBy(jonas).IsRoomAdmin);
        Assert.False(jonas.OnServer.IsRoomAdmin || jonas.Player.IsRoomAdmin);
    }

    [Fact]
    public void Realm_and_voice_zone_follow_the_owner_unless_the_server_has_locked_them()
    {
        using var room = new TestRoom();
        var mina = room.EnterDesktop();
        (int Realm, int Zone) AfterReport(int id)
        {
            mina.Player.CmdSetRealm(id);
            mina.Player.CmdSetVoiceZone(id);
            room.Frames(10);
            return (mina.Player.RealmId, mina.Player.VoiceZoneId);
        }

        Assert.Equal((5, 5), AfterReport(5));
        // A negative id becomes 0.
        Assert.Equal((0, 0), AfterReport(-3));
        mina.OnServer.ServerSetRealm(2, true);
        mina.OnServer.ServerSetVoiceZone(1, true);
        Assert.Equal((2, 1), AfterReport(5));
        // Unlocking the realm leaves the zone locked: ApplyVoiceZone sets it to 3, and the report
        // of 5 then changes the realm alone.
        mina.OnServer.ServerUnlockRealm();
        mina.OnServer.ApplyVoiceZone(3);
        Assert.Equal((5, 3), AfterReport(5));
        // This sets the zone to 0 and also lifts its lock, as the next report of 7 shows.
        mina.OnServer.ServerForceOpenVoiceZone();
        Assert.Equal(0, mina.OnServer.VoiceZoneId);
        Assert.Equal((7, 7), AfterReport(7));

        room.ExpectError("NetworkBasePlayer::ServerSetRealm");
        // Called on a client's copy, the method logs an error and leaves the realm at 7.
        mina.Player.ServerSetRealm(9, true);
        Assert.Equal(7, mina.Player.RealmId);
    }

    [Theory]
    [InlineData("Mina Rahimi")]
    [InlineData("سارا کریمی")]
    [InlineData("<size=400>A name that goes on and on and on, far beyond any shoulders")]
    public void A_latecomer_reads_the_name_on_a_tag_that_is_parallel_to_the_view(string name)
    {
        using var room = new TestRoom(startYaw: 90);
        var mina = room.EnterDesktop(name);
        mina.Hold(0.5f, Key.W);
        var jonas = room.EnterDesktop("Jonas");
        jonas.Turn(pitch: 30, yaw: 20);
        var tag = mina.SeenBy(jonas).SceneObject.FindInChildren<CameraFollow>()!;
        Assert.Equal(name, tag.NameText!.Text);
        // Jonas starts at 90 degrees and turns by 20, so the tag faces 110. It leaves out his
        // pitch of 30 and differs from Mina's own 90.
        Near.Faces(0, 110, tag.Transform);
        Near.Faces(0, 90, mina.SeenBy(jonas).Transform);
        var plate = (RectTransform)tag.NameText.Transform.Parent!;
        // Without this the width could still be that from before the name was set. A long name may
        // not make the plate wider than its tag.
        plate.LayOutNow();
        Assert.InRange(plate.Rect.Width, 120, ((RectTransform)tag.Transform).Rect.Width);

        tag.voiceChat!.LipSyncLevel = 0.5f;
        room.Frames();
        Assert.Equal(new Color(0, 1, 0), tag.VoiceStatusImage!.Color);
    }

    [Fact]
    public void Frames_of_a_room_in_which_people_walk_allocate_nothing_on_a_client()
    {
        using var room = new TestRoom();
        var (mina, jonas) = (room.EnterDesktop(), room.EnterDesktop("Jonas"));
        mina.Input.FeedKey(Key.W, true);
        jonas.Input.FeedKey(Key.S, true);
        // The first seconds may allocate while things are set up, and only the frames after them
        // are measured.
        room.Seconds(3);
        var seen = mina.SeenBy(jonas).Transform;
        var before = seen.Position;
        jonas.AssertNoAllocations(frames: 60);
        // At 7.5 metres a second, 60 frames should carry her about 7.5 metres. Without this check,
        // a client that received nothing would pass as well.
        Assert.True(seen.Position.Z - before.Z > 7, "Mina's poses have to arrive meanwhile.");
    }
}
