/*
 * Checks which voices reach a listener, by zone, by distance and by the position of a headset, and
 * what the indicator shows about it. Most tests move people about in a simulated room, let game
 * time pass, and then compare what the ears took from the mixer with the state of the listener's
 * copy of the speaker. Waits come before the checks because positions, zones and voices need time
 * to cross the network.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Tests.Scripting;

namespace Kovra.Tests;

/// <summary>Who hears whom, and from where.</summary>
public sealed class HearingTest
{
    [Fact]
    public void The_atriums_circle_keeps_its_talk_in_and_the_rooms_talk_out_within_a_quarter_second()
    {
        using var room = new TestRoom(room: "Atrium");
        var (mina, jonas) = (room.EnterSpeaking(), room.EnterSpeaking("Jonas"));
        var (minasEars, jonassEars) = (new Ears(room, mina), new Ears(room, jonas));
        // Repeated, so that leaving the circle has to restore what entering it has cut off.
        for (var round = 0; round < 3; round++)
        {
            mina.PutAt(5, 2);
            room.Seconds(0.25f);
            Assert.False(jonassEars.HearAnything() || minasEars.HearAnything());
            Assert.Equal(OwnVoiceState.HeardInCircle, mina.Own<VoiceIndicator>().State);
            // An unchanged packet count shows that the circle's talk does not even get as far as
            // being counted on Jonas's side, rather than only being played silently.
            var decoded = jonas.VoiceOf(mina).PacketsReceived;
            room.Seconds(0.2f);
            Assert.Equal((decoded, false), (jonas.VoiceOf(mina).PacketsReceived, jonas.VoiceOf(mina).IsSpeaking));

            jonas.PutAt(6.8f, 1.8f);
            room.Until(() => jonas.VoiceOf(mina).IsSpeaking && mina.VoiceOf(jonas).IsSpeaking, mostSeconds: 0.25f);
            // Both are outside now and seven metres apart, yet Jonas must hear the full level: in
            // this room the circle decides, not the distance.
            mina.PutAt(0, -3);
            jonas.PutAt(-7, -3);
            room.Seconds(0.5f);
            Assert.Equal(VoiceKit.ToneRms, jonassEars.Listen().Left, 0.025f);
        }
    }

    [Fact]
    public void Whoever_says_nothing_still_reads_that_they_stand_in_a_circle()
    {
        using var room = new TestRoom(room: "Atrium");
        var mina = room.Enter("Mina", DeviceKind.Phone); // Muted until the button is held.
        var hint = mina.Own<VoiceIndicator>().circleHint!;
        for (var round = 0; round < 2; round++)
        {
            mina.PutAt(5, 2);
            room.Until(() => hint.Active, mostSeconds: 0.5f);
            mina.PutAt(0, -3);
            room.Until(() => !hint.Active, mostSeconds: 0.5f);
        }
    }

    [Fact]
    public void A_zone_that_the_server_locked_holds_and_gives_way_when_it_is_unlocked()
    {
        using var room = new TestRoom(scene: () => new SceneObject("Audio").Add<VoiceRoomAudioSettings>());
        var mina = room.Enter();
        mina.OnServer.ServerSetVoiceZone(90, lockFromClientOverride: true);
        // Mina stands in no zone, so a second is time enough for her client to put 0 in place of
        // the 90 if the lock did not hold.
        room.Seconds(1);
        Assert.Equal(90, mina.Voice().VoiceZoneId);
        mina.OnServer.ServerUnlockVoiceZone();
        room.Until(() => mina.Voice().VoiceZoneId == 0, mostSeconds: 0.3f);
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_3D_voice_comes_from_its_side_fades_with_distance_and_is_not_decoded_beyond_its_range(bool hasAudioSettings)
    {
        using var room = new TestRoom(scene: () =>
        {
            new SceneObject("Rules").Add<KovraRoomSettings>(rules => rules.voiceMode = RoomVoiceMode.Voice3D);
            if (hasAudioSettings) new SceneObject("Audio").Add<VoiceRoomAudioSettings>();
        });
        var (mina, jonas) = (room.EnterSpeaking(), room.Enter("Jonas"));
        jonas.PutAt(0, 0);
        var ears = new Ears(room, jonas);
        var right = From(2, 0);
        var left = From(-2, 0);
        Assert.True(right.Right > 2 * right.Left && left.Left > 2 * left.Right, $"{right} {left}");
        // Half the level is left at 10.5 m, and nothing at 20.2 m.
        Assert.Equal(VoiceKit.ToneRms / 2, From(0, 10.5f).Left, 0.015f);

        Assert.Equal(0, From(0, 20.2f).Left);
        Assert.False(jonas.VoiceOf(mina).IsSpeaking || jonas.VoiceOf(mina).PlaybackAllowedForLocalListener);
        // Back in range, no 5 ms piece may drop below 0.15, so the voice has to have resumed
        // without gaps within the 0.6 s that From waits.
        Assert.InRange(From(0, 2).Quietest, 0.15f, 1);
        Assert.InRange(mina.Position.Y, -0.1f, 0.1f);

        (float Left, float Right, float Quietest) From(float x, float z)
        {
            mina.PutAt(x, z);
            room.Seconds(0.6f);
            return ears.Listen();
        }
    }

    [Fact]
    public void A_headset_hears_and_is_heard_at_its_head_and_has_the_indicator_before_its_eyes()
    {
        using var room = new TestRoom();
        var body = room.Enter().Player.SceneObject.Add<HeadsetBody>();
        var identity = body.Find<Netcode.NetworkObject>();
        // With neither a camera anchor nor a head, the position is taken 1.6 m above the body's
        // own. Once there is an anchor, that one counts.
        Assert.Equal(body.Transform.Position + new Vector3(0, 1.6f, 0), VoiceZoneManager.GetPlayerZoneSamplePosition(identity));

        body.CameraAnchor = new SceneObject("Eyes").Transform;
        body.CameraAnchor.Position = new(3, 1.2f, 0);
        var indicator = Resources.Shipped.Load<Template>("VoiceIndicator")!.Instantiate(body.Transform);
        room.Frames(2);
        Assert.Equal(body.CameraAnchor.Position, VoiceZoneManager.GetPlayerZoneSamplePosition(identity));
        Assert.Equal(body.CameraAnchor.Position, VoiceAudibility.GetLocalListenerWorldPosition());
        Assert.Equal(CanvasMode.World, indicator.Find<Canvas>()!.Mode);
        Assert.InRange(Vector3.Distance(indicator.Transform.Position, body.CameraAnchor.Position), 1, 1.2f);
    }

    [Theory]
    [InlineData("wall", true)]
    [InlineData("note", true)]
    [InlineData("drawing", false)]
    [InlineData("talking circle", false)]
    public void The_indicator_of_a_headset_comes_before_what_would_hide_it(string thing, bool comesNearer)
    {
        using var room = new TestRoom();
        var sara = room.EnterHeadset();
        sara.Do(() =>
        {
            var isTaken = thing is "note" or "drawing";
            // Solid things count, and so do triggers on the grabbable layer, unless they carry a
            // drawn line. So the wall and the note pull the indicator nearer, while the drawing,
            // though grabbable, and the circle, a trigger on the default layer, do not.
            var box = new SceneObject(thing) { Layer = isTaken ? ProjectLayers.NumberOf(ProjectLayers.Grabbable) : Layers.Default };
            box.Transform.Position = sara.Eyes.ToWorldPoint(new Vector3(0, -0.3f, 0.7f));
            box.Add<BoxCollider>(collider => (collider.Size, collider.IsTrigger) = (new Vector3(0.3f), thing != "wall"));
            if (thing == "drawing") box.Add<NeworkDrawLine>();
        });
        room.Seconds(0.2f);
        // The box is centred about 0.76 m from the eyes, so an indicator in front of it has to be
        // nearer than 0.6 m.
        Assert.Equal(comesNearer, Vector3.Distance(sara.Eyes.Position, sara.Own<VoiceIndicator>().Transform.Position) < 0.6f);
    }

    [Fact]
    public void The_diagnosis_is_silent_until_it_is_switched_on()
    {
        using var room = new TestRoom(scene: () => Scripts.Make("""
              - { name: Audio, VoiceRoomAudioSettings:, VoiceZoneDebugHud: }
              - { name: Circle, VoiceZone: }
            """, World.Current.Scenes.Active));
        var (mina, _) = (room.Enter(), room.Enter("Jonas"));
        mina.Tap(Key.F9);
        Assert.False(room.Logged("[VoiceZone]"));
        mina.Do(() => VoiceZoneDebugHud.Instance!.isOn = true);
        try { mina.Tap(Key.F9); }
        finally { VoiceZoneDebug.SetEnabled(false); }
        Assert.True(room.Logged("zoneId=1 effective=1 playbackOk=True hear=HEAR"));
        Assert.True(room.Logged("Status: predicted=IN zone 1 synced=1 stack=1"));
    }

    private sealed class HeadsetBody : Behaviour, IHeadsetBody
    {
        public Transform? CameraAnchor { get; set; }
        /// <summary>
        /// Stays null, so that only CameraAnchor can move the point of hearing away from the body.
        /// </summary>
        public Transform? Head => null;
        public Transform RigRoot => Transform;
        public bool IsTabletVisible => false;
    }
}
