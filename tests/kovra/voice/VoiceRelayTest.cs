/*
 * Puts the voice relay under strain: too narrow and lossy lines, floods, sends despite a mute, and
 * broken packets. Some tests call the sending commands directly and so pass by the microphone and
 * what the client itself would hold back. Others spawn bots, which are bare voices without a
 * player, and either send from the server or hand packets straight to the listener's copy. Byte
 * and packet counters then tell what got through.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Netcode;

namespace Kovra.Tests;

/// <summary>Voice on bad links, and from guests who mean harm.</summary>
public sealed class VoiceRelayTest
{
    [Fact]
    public void A_listener_on_500_kbit_among_twenty_speakers_stays_within_a_second_and_sees_people_move()
    {
        using var room = new TestRoom(spawnable: () => [Bot()], framesPerSecond: 50);
        var (mina, jonas) = (room.Enter(), room.Enter("Jonas"));
        var speakers = Enumerable.Range(0, 20).Select(_ => room.Spawn<NetworkVoiceChat>("Bot")).ToList();
        // Of the size of real speech, and of a version that nobody spends time on.
        var packet = new byte[70];
        // Twenty speakers at 50 frames a second make 1000 packets of 70 bytes, or 560 kbit/s
        // before any headers. That is more than Jonas's line can carry.
        using var speech = room.Server.World.On(FrameStep.Receive, () => speakers.ForEach(speaker => speaker.RpcReceiveVoiceOpus(packet)));
        jonas.Link.Set(delaySeconds: 0.025);
        jonas.Link.FromServer.BitsPerSecond = 500_000;
        var before = (Jonas: jonas.Link.FromServer.Bytes, Mina: mina.Link.FromServer.Bytes);

        // Muting travels in the same ordered stream as the voices, and so tells how far that is behind.
        for (var round = 0; round < 20; round++)
        {
            var muted = round % 2 == 0;
            mina.Voice().CmdSetMute(muted);
            room.Until(() => jonas.VoiceOf(mina).IsMuted == muted, mostSeconds: 1);
            // Walks forth and back in turn, so that Mina stays in the same place overall while
            // there is always a movement to see.
            mina.Hold(0.4f, muted ? Key.W : Key.S);
            room.Until(() => Vector3.Distance(mina.SeenBy(jonas).Transform.Position, mina.Position) < 0.2f, mostSeconds: 0.6f);
        }
        // Mina's line has no such limit and shows what would be sent in full. A share below 0.9
        // proves that the server held something back for Jonas, and one above 0.4 that he is not
        // simply cut off.
        var share = (double)(jonas.Link.FromServer.Bytes - before.Jonas) / (mina.Link.FromServer.Bytes - before.Mina);
        Assert.InRange(share, 0.4, 0.9);
    }

    [Fact]
    public void On_a_long_line_that_loses_packets_somebody_is_heard_almost_without_gaps()
    {
        using var room = new TestRoom();
        var (mina, jonas) = (room.EnterSpeaking(), room.Enter("Jonas"));
        jonas.Link.Set(loss: 0.05, delaySeconds: 0.15);
        // What the ears hear is not used, but they draw the sound from the mixer, and gaps in
        // playback show only while it is drawn.
        _ = new Ears(room, jonas);
        room.Seconds(10);
        var voice = jonas.VoiceOf(mina);
        var (packets, gaps) = (voice.PacketsReceived, voice.Underruns);
        room.Seconds(30);
        // 1500 packets are due in 30 s. A loss of 5 percent would leave about 1425, so lost ones
        // have to be made up for.
        Assert.InRange(voice.PacketsReceived - packets, 1480, 1520);
        Assert.InRange(voice.Underruns - gaps, 0, 8);
    }

    [Fact]
    public void A_flood_reaches_the_room_only_at_the_pace_of_a_microphone_and_wrong_sizes_not_at_all()
    {
        using var room = new TestRoom();
        var (eve, jonas) = (room.Enter("Eve"), room.Enter("Jonas"));
        var packet = VoiceKit.TonePacket();
        var before = jonas.Link.FromServer.Bytes;
        // Padded to 1201 bytes. As fewer than that may reach Jonas in the next 0.2 s, the packet
        // cannot have been passed on.
        eve.Voice().CmdSendVoiceOpus([.. packet, .. new byte[1201 - packet.Length]]);
        room.Seconds(0.2f);
        Assert.InRange(jonas.Link.FromServer.Bytes - before, 0, 1000);

        for (var frame = 0; frame < 60; frame++)
        {
            for (var i = 0; i < 20; i++) eve.Voice().CmdSendVoiceOpus(packet);
            room.Frames();
        }
        // 1200 packets were sent, and only about an eighth of them may arrive.
        Assert.InRange(jonas.VoiceOf(eve).PacketsReceived, 150, 181);
    }

    [Fact]
    public void Whoever_is_shown_as_muted_cannot_speak_unseen_with_a_changed_client()
    {
        using var room = new TestRoom();
        var (eve, jonas) = (room.Enter("Eve"), room.Enter("Jonas"));
        eve.Voice().CmdSetMute(true);
        // Sent right behind the mute, without waiting for it to come back, so the server itself
        // has to refuse the packet.
        eve.Voice().CmdSendVoiceOpus(VoiceKit.TonePacket());
        room.Until(() => jonas.VoiceOf(eve).IsMuted, mostSeconds: 1);
        room.Seconds(0.2f);
        Assert.Equal(0, jonas.VoiceOf(eve).PacketsReceived);

        eve.Voice().CmdSetMute(false);
        eve.Voice().CmdSendVoiceOpus(VoiceKit.TonePacket());
        // Exactly one: the same call works once unmuted, and the refused packet was not merely
        // held back.
        room.Until(() => jonas.VoiceOf(eve).PacketsReceived == 1, mostSeconds: 1);
    }

    [Fact]
    public void Broken_packets_harm_nobody_and_a_good_one_is_still_played_afterwards()
    {
        using var room = new TestRoom(spawnable: () => [Bot()]);
        var jonas = room.Enter("Jonas");
        var bot = jonas.Copy(room.Spawn<NetworkVoiceChat>("Bot"));
        // The fixed seed makes the same 2000 packets in each run. Their lengths go from 0 to 199,
        // so empty ones can be among them.
        var random = new Random(1);
        bot.ClientProcessVoicePacket([1, 3, 0xC0, 3, 4, 0]);
        Assert.True(room.Logged("[Voice] Unsupported codec 3 — Opus only."));
        for (var i = 0; i < 2000; i++)
        {
            var packet = new byte[random.Next(200)];
            random.NextBytes(packet);
            bot.ClientProcessVoicePacket([1, 2, .. packet]);
        }
        // Read only now, since some of the random packets may have been counted too.
        var played = bot.PacketsReceived;
        bot.ClientProcessVoicePacket(VoiceKit.TonePacket(12000));
        Assert.Equal(played + 1, bot.PacketsReceived);
    }

    [Fact]
    public void A_voice_on_the_speakers_own_object_does_not_lift_it()
    {
        using var room = new TestRoom(
            scene: () => new SceneObject("Rules").Add<KovraRoomSettings>(rules => rules.voiceMode = RoomVoiceMode.Voice3D),
            spawnable: () => [Bot()]);
        var jonas = room.Enter("Jonas");
        var bot = jonas.Copy(room.Spawn<NetworkVoiceChat>("Bot", new(5, 0, 0)));
        // The capsule surrounds the voice on its own object, and in 3D mode the voice must still
        // leave the position exactly as it was.
        bot.SceneObject.Add<CapsuleCollider>().Center = Vector3.UnitY;
        room.Frames(5);
        Assert.Equal(new Vector3(5, 0, 0), bot.Transform.Position);
    }

    private static Template Bot()
    {
        var plan = new ObjectPlan("Bot");
        plan.Add<NetworkObject>();
        plan.Add<NetworkVoiceChat>();
        return new Template(plan);
    }
}
