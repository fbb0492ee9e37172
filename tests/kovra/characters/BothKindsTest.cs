/*
 * Plays push-to-talk scenarios against two kinds of talking character, the one named by Talk.Guide
 * and the one named by Talk.Host, to hold both to the same behaviour. A test usually builds a Talk
 * on the shared scripted service, scripts a reply or trouble, asks by holding the key, and then
 * compares state, audible sound, room mute and recorded requests. The script has to be in place
 * before the question it is meant for. Two tests load the shipped template into a bare TestWorld
 * instead, and the last two check only which address and key ServiceAccess gives out.
 */
using System.Numerics;
using Kovra.Engine;
using Kovra.Npc;
using Kovra.Npc.GapGpt;

namespace Kovra.Tests.Characters;

/// <summary>
/// xUnit hands the same service to each test of the class and runs them one after another, so a
/// script or recorded request can outlast its test unless the service is reset.
/// </summary>
public sealed class BothKindsTest(ScriptedStandIns service) : IClassFixture<ScriptedStandIns>
{
    /// <summary>
    /// The two kinds get their answers by different routes, so a scripted reply has to name the
    /// route of the character under test.
    /// </summary>
    private const string Chat = "/v1/chat/completions", Reply = "/reply";
    /// <summary>
    /// Three sentences, so that the first can already sound while the rest is still to come.
    /// </summary>
    private const string LongReply = "One sentence that takes its time. A second one that takes as long. And a third one that ends it all.";

    /// <summary>
    /// For tests whose script does not depend on the route. The same names also serve as template
    /// names in Resources.Shipped.
    /// </summary>
    public static TheoryData<string> Kinds => [Talk.Guide, Talk.Host];

    [Theory]
    [InlineData(Talk.Guide, Chat)]
    [InlineData(Talk.Host, Reply)]
    public void Interrupting_silences_at_once_and_nothing_of_the_old_answer_comes_later(string character, string path)
    {
        using var talk = new Talk(service, character);
        // The stall keeps the answer unfinished, so that the key press below falls into the middle
        // of it.
        service.Trouble(new { path, reply = LongReply, stallAfter = 14, lateDeltas = 20 });
        talk.Ask();
        // The old answer has to be audible first, or the silence checked below would prove
        // nothing.
        talk.AwaitVoice();

        talk.Press(0.05f);
        // State and sound are compared as one tuple, so that a failure shows both. The key is
        // still down during these 0.6 seconds.
        Assert.Equal((TalkState.Listening, 0), (talk.State, talk.Ears.Listen(0.6f).Left));
        // The host is given time to report that it is ready again before silence is measured for
        // another second and the next reply is scripted.
        if (character == Talk.Host) talk.Room.Await(() => talk.Character.Status.StartsWith("Ready"));
        Assert.Equal(0, talk.Ears.Listen(1).Left);
        // Scripted while the key is still down, because the new question is answered only after
        // its release.
        service.Trouble(new { path, reply = "The new answer." });
        talk.Release();

        Assert.True(talk.Finish());
        // The answer is compared whole, so a single leftover word of the old one in front of the
        // new text would fail here.
        Assert.Equal(("The new answer.", 0), (talk.Character.Answer, talk.Ears.Listen(1).Left));
    }

    [Theory]
    [InlineData(Talk.Guide, Chat)]
    [InlineData(Talk.Host, Reply)]
    public void Leaving_in_the_middle_of_a_turn_leaves_no_connection_and_coming_back_works(string character, string path)
    {
        using var talk = new Talk(service, character);
        service.Trouble(new { path, reply = LongReply, stallAfter = 14 });
        talk.Ask();
        talk.AwaitVoice();
        // Makes sure that the later zero is a change and not the state from the start.
        Assert.True(service.OpenConnections > 0);

        talk.Mina.Do(() => talk.Character.Enabled = false);
        talk.Room.Await(() => service.OpenConnections == 0);
        talk.Mina.Do(() => talk.Character.Enabled = true);
        talk.Room.Seconds(0.1f);
        // The turn that was cut off does not resume after enabling and does not count as answered.
        // Only a new question gets an answer.
        Assert.False(talk.Finish());
        talk.AssertAnswersNext();

        // The second way of leaving is harsher: the character is destroyed while the key is down,
        // so no release will come to lift the mute or to let go of the microphone.
        talk.Press();
        talk.Mina.Do(talk.Character.SceneObject.DestroyNow);
        // LocalPcmFrame is reached through the type, not through the character, so a listener left
        // there would outlive the destroyed object.
        Assert.Equal((false, 0), (talk.IsMuteInRoom, talk.Mina.Do(() => NetworkVoiceChat.LocalPcmFrame.ListenerCount)));
        talk.Room.Await(() => service.OpenConnections == 0);
    }

    [Theory, MemberData(nameof(Kinds))]
    public void A_room_server_opens_no_connection(string character)
    {
        using var talk = new Talk(service, character, settings: usual => usual with { StandIns = "" });
        // F7 is the greeting key. It is fed to the server's own world, so that even a direct
        // request there has to stay without effect.
        talk.Room.Server.Do(() => talk.Room.Server.World.Input.FeedKey(Key.F7, true));
        talk.Room.Seconds(1);

        Assert.False(talk.Room.Server.Find<TalkingCharacter>().IsActive);
        Assert.Equal((0, 0), (service.Requests.Count, service.OpenConnections));
        Assert.Equal(TalkState.NoKey, talk.State);
    }

    /// <summary>
    /// A press of 0.3 seconds ends as too short whatever the microphone brings, while a full second
    /// at level 0 ends as not heard. The status is compared by its beginning, so "frames=5" also
    /// admits 50 to 59 and the exact frame count is left open.
    /// </summary>
    [Theory]
    [InlineData(Talk.Guide, "Desk=440", 0.3f, TalkState.TooShort, "Too short — hold longer and speak")]
    [InlineData(Talk.Host, "Desk=440", 0.3f, TalkState.TooShort, "Too short — hold longer and speak")]
    [InlineData(Talk.Guide, "Desk=0", 1, TalkState.NotHeard, "No voice (rms=0.0000, peak=0.0000, frames=5")]
    [InlineData(Talk.Host, "Desk=0", 1, TalkState.NotHeard, "No voice (level=0.000, frames=5")]
    public void What_is_no_question_is_not_sent(string character, string microphone, float seconds, TalkState state, string status)
    {
        using var talk = new Talk(service, character, microphones: microphone);
        talk.Ask(seconds);

        Assert.Equal((state, false), (talk.State, talk.IsMuteInRoom));
        Assert.StartsWith(status, talk.Character.Status);
        // Only the two kinds of request that would pass a question on are excluded. Other recorded
        // requests do not fail the test.
        Assert.DoesNotContain(service.Requests, request => request.What is "/v1/audio/transcriptions" or "response.create");
    }

    [Theory]
    [InlineData(Talk.Guide, DeviceKind.Desktop, "Hold V and ask")]
    [InlineData(Talk.Host, DeviceKind.Phone, "Touch here, hold and ask")]
    public void The_card_tells_how_to_ask_and_its_button_can_be_held(string character, DeviceKind device, string how)
    {
        using var talk = new Talk(service, character, device: device);
        var card = talk.Mina.Find<CharacterCard>();
        Assert.Equal(how, card.button!.Text);

        // The pointer is moved and a frame run before the button goes down, so that the press
        // meets a pointer already resting on the card's button.
        talk.Mina.Input.FeedMouse(talk.Mina.Do(() => card.button.Rect.ScreenPoint!.Value), default);
        talk.Room.Frames();
        talk.Mina.Input.FeedMouseButton(0, true);
        talk.Room.Seconds(0.7f);
        // Checked while the button is still held, because both the text and the mute belong to the
        // hold.
        Assert.Equal(("Let go to send", true), (card.button.Text, talk.IsMuteInRoom));
        talk.Mina.Input.FeedMouseButton(0, false);
        talk.Room.Frames(3);

        Assert.True(talk.Finish());
        Assert.Equal(talk.Character.Answer, card.words!.Text);
    }

    [Fact]
    public void A_swipe_that_begins_on_the_button_turns_the_view_and_asks_nothing()
    {
        using var talk = new Talk(service, Talk.Host, device: DeviceKind.Phone);
        var player = (Android_NetworkCharacterController)talk.Mina.Player;
        var button = talk.Mina.Find<CharacterCard>().button!;
        // On the right half of the screen, which turns the view.
        player.ApplyTeleport(default, applyYaw: true, -40);
        // The turned view needs frames to take effect before the button's place on the screen is
        // read.
        talk.Room.Frames(2);
        var place = talk.Mina.Do(() => button.Rect.ScreenPoint!.Value);
        // Proves that the touch begins on the button itself. If something covered it, the test
        // would pass without testing the swipe.
        Assert.Same(button.SceneObject, talk.Mina.Do(() => EventSystem.Current!.ObjectAt(place)));
        var before = player.playerCamera!.Transform.Angles.Y;
        Touch(0, TouchPhase.Began);
        // Ten moves of 10 pixels with a frame after each, as a finger would do it, instead of one
        // jump of 100.
        for (var way = 10; way <= 100; way += 10) Touch(way, TouchPhase.Moved);
        // The finger rests half a second on the screen, so that a hold that is merely delayed
        // would show up as a mute.
        talk.Room.Seconds(0.5f);
        Assert.False(talk.IsMuteInRoom);
        Touch(100, TouchPhase.Ended);
        // Ready, and not TooShort, shows that no question was even begun. The 100 pixels have
        // turned the view by 20 degrees, which is 0.2 for each pixel.
        Assert.Equal((TalkState.Ready, 20), (talk.State, MathF.Round(player.playerCamera.Transform.Angles.Y - before)));

        // The way is measured from the starting place, not from the last touch. Each call runs a
        // frame, so no phase is overwritten by the next before it is seen.
        void Touch(float way, TouchPhase phase)
        {
            talk.Mina.Input.FeedTouch(1, place + Vector2.UnitX * way, phase);
            talk.Room.Frames();
        }
    }

    [Theory]
    [InlineData(DeviceKind.Desktop, 1280, 720)]
    [InlineData(DeviceKind.Desktop, 1280, 720, 15)]
    [InlineData(DeviceKind.Phone, 800, 360)]
    [InlineData(DeviceKind.Phone, 360, 800)]
    public void Whoever_goes_right_up_to_a_character_sees_all_of_its_card(DeviceKind device, int width, int height, float down = 0)
    {
        using var talk = new Talk(service, Talk.Host, device: device);
        talk.Mina.Do(() => Screen.Current.Resize(width, height));
        ((FirstPersonPlayer)talk.Mina.Player).ApplyTeleport(new Vector3(-1, 0, 2.3f), applyYaw: true, 0);
        // Looking down moves the card on the screen, which is why one desktop case repeats with a
        // pitch of 15.
        talk.Mina.Turn(pitch: down, yaw: 0);
        var card = talk.Mina.Find<CharacterCard>();
        // Nothing else asks for its size, since no picture is drawn.
        talk.Mina.Do(card.sheet!.Find<Canvas>()!.LayOutNow);
        talk.Room.Seconds(0.5f);

        talk.Mina.Do(() =>
        {
            var plate = card.plate!;
            var sign = ThumbRule.AreaOnScreen(talk.Mina.Own<VoiceIndicator>().button!.Rect);
            // Two opposite corners are enough to bound the plate, since each is checked in both
            // directions.
            foreach (var corner in (Vector2[])[new(plate.Rect.X, plate.Rect.Y), new(plate.Rect.XMax, plate.Rect.YMax)])
            {
                var seen = Camera.Main!.ToScreen(plate.ToWorldPoint(new Vector3(corner, 0)));
                Assert.InRange(seen.X, 0, width);
                // The plate has to lie between the middle of the screen and the area of the voice
                // button. At a height of 720 the lower bound is 360.
                Assert.InRange(seen.Y, height / 2f, sign.Y);
            }
        });
    }

    [Theory, MemberData(nameof(Kinds))]
    public void The_test_panel_gives_way_to_the_tablet_and_is_closed_by_a_key_or_its_button(string character)
    {
        using var talk = new Talk(service, character, prepare: npc => npc.drawOnGui = true);
        var mina = talk.Mina;
        // No picture is drawn in tests, so the canvases are drawn by hand in each Draw step.
        // Without this the panel would have no button to find.
        mina.World.On(FrameStep.Draw, () => Canvas.DrawAll(mina.World, []));
        talk.Room.Frames(2);
        Assert.NotNull(CloseButton());
        // The same call takes the tablet out and puts it away again, so the second one brings the
        // panel back.
        mina.TakeOutTablet();
        Assert.Null(CloseButton());
        mina.TakeOutTablet();

        mina.Click(CloseButton()!);
        talk.Room.Frames(2);
        Assert.Null(CloseButton());
        // F8 works in both directions: here it reopens the panel that the button has closed, and
        // the next tap closes it.
        mina.Tap(Key.F8);
        Assert.NotNull(CloseButton());
        mina.Tap(Key.F8);
        Assert.Null(CloseButton());

        // Searched anew on each call because the panel comes and goes. Null means that no button
        // has this text.
        Button? CloseButton() => mina.All<Button>().Find(button => button.Text == "Close (F8)");
    }

    [Theory, MemberData(nameof(Kinds))]
    public void The_key_is_a_letter_like_any_other_while_the_user_types(string character)
    {
        using var talk = new Talk(service, character);
        // Selecting a text field is what counts as typing here. The key press that follows has to
        // go to the field alone.
        talk.Mina.Do(() => EventSystem.Current!.Selected = new SceneObject("Note").Add<TextField>().SceneObject);
        talk.Press();
        Assert.False(talk.IsMuteInRoom);
    }

    [Theory, MemberData(nameof(Kinds))]
    public void A_question_stays_out_of_the_room_when_another_character_stops_listening_or_goes_away_meanwhile(string character)
    {
        using var talk = new Talk(service, character);
        // The second character listens to a key of its own, so both can take questions at the same
        // time from the same user.
        var another = talk.Mina.Do(() => new SceneObject("Another").Add<GapGptVoiceNpc>(npc => npc.pushToTalkKey = Key.B));
        talk.Press(0.3f);
        talk.Mina.Tap(Key.B);
        // The other question has ended as too short, yet the mute stays because the first key is
        // still down. A simple flag switched off by whoever finishes first would fail here, and
        // again when the other character is destroyed.
        Assert.Equal((TalkState.TooShort, true), (another.State, talk.IsMuteInRoom));
        talk.Mina.Do(another.SceneObject.DestroyNow);
        Assert.True(talk.IsMuteInRoom);
        talk.Release();
        Assert.False(talk.IsMuteInRoom);
    }

    [Theory, MemberData(nameof(Kinds))]
    public void Outside_a_room_it_opens_a_microphone_of_its_own(string template)
    {
        // No Talk is built here, so requests recorded by an earlier test have to be cleared by
        // hand, or they would add to the seconds summed below.
        service.Reset();
        using var test = new TestWorld(usual => usual with { StandIns = service.Address });
        Microphones.Simulate("Old=300@44100");
        var character = Resources.Shipped.Load<Template>(template)!.Instantiate().Find<TalkingCharacter>()!;
        test.Until(() => character.State == TalkState.Ready);
        test.World.Input.FeedKey(Key.V, true);
        test.Seconds(1);
        test.World.Input.FeedKey(Key.V, false);
        test.Until(() => character.State == TalkState.Speaking);

        // One kind streams base64 text, whose length is turned into seconds, and the other uploads
        // a recording that states its rate and duration. Adding both sums lets one formula serve
        // either character.
        var sentSeconds = service.Bodies("input_audio_buffer.append").Sum(length => (int)length) / Talk.Base64PerSecond
            + service.Bodies("upload").Where(upload => (int)upload["rate"]! == 16_000).Sum(upload => (double)upload["seconds"]!);
        // The key was down for one second. Samples taken at 44100 but passed on unconverted as
        // 16000 would come out as about 2.76 seconds.
        Assert.InRange(sentSeconds, 0.97, 1.03);
    }

    [Theory, MemberData(nameof(Kinds))]
    public void A_character_that_waits_allocates_nothing(string template)
    {
        using var test = new TestWorld(usual => usual with { StandIns = service.Address });
        Microphones.Simulate("Desk=440");
        // There is no player in this world, so a camera is placed by hand and tagged as the main
        // one.
        new SceneObject("Eyes") { Tag = "MainCamera" }.Add<Camera>().Transform.Position = new(0, 1.6f, 3);
        var character = Resources.Shipped.Load<Template>(template)!.Instantiate().Find<TalkingCharacter>()!;
        // Starting up may allocate. Only the 20 frames after the character has become ready are
        // measured.
        test.Until(() => character.State == TalkState.Ready);
        Allocations.AssertNone(() => test.Frames(20));
    }

    [Fact]
    public void The_users_own_keys_never_go_to_an_address_that_a_room_names()
    {
        const string Room = "https://room.example";
        // With keys of the user's own, the room's address is not used for the gateway, and the
        // vector database gets the user's address and key as a pair.
        using (new TestWorld(usual => usual with { GatewayKey = "own", VectorDb = "https://own.example", VectorDbKey = "own" }))
        {
            Assert.NotEqual(Room, ServiceAccess.ToGateway(Room, "of the room").Address);
            Assert.Equal(new ServiceAccess("https://own.example", "own"), ServiceAccess.ToVectorDb(Room, "", "of the room", "/v1/query"));
            // A path can itself be a full address, here even with a space in front. As soon as one
            // points to the room, the user's key is left out.
            Assert.Equal("", ServiceAccess.ToVectorDb(Room, "", "", "/v1/query", $" {Room}/v1/upsert").Key);
        }
        // Without a gateway key in these settings the room's address is used, but it gets neither
        // the user's vector key nor the one passed in.
        using (new TestWorld(usual => usual with { VectorDb = "https://own.example", VectorDbKey = "own" }))
            Assert.Equal(new ServiceAccess(Room, ""), ServiceAccess.ToVectorDb(Room, "", "of the room", "/v1/query"));
        using (new TestWorld(usual => usual with { StandIns = "http://127.0.0.1:1", RealtimeKey = "own" }))
        {
            Assert.Equal(new ServiceAccess(Room, "of the room"), ServiceAccess.ToGateway(Room, "of the room"));
            // The realtime service keeps its usual address together with the user's key, even
            // though a key of the room is passed in.
            Assert.Equal(new ServiceAccess(ServiceAccess.UsualRealtimeAddress, "own"), ServiceAccess.ToRealtime("of the room"));
        }
    }

    /// <summary>
    /// The same machine written as an IPv4 address, a host name and an IPv6 address with a scheme
    /// in capitals. The question mark at the end of the first would turn any path appended to it
    /// into a query.
    /// </summary>
    [Theory]
    [InlineData("http://127.0.0.1:9200/admin?")]
    [InlineData("https://localhost/v1")]
    [InlineData("HTTP://[::1]/v1")]
    public void A_room_cannot_send_requests_to_services_on_its_visitors_machines(string address)
    {
        using var test = new TestWorld();
        Assert.Equal("", ServiceAccess.ToGateway(address, "of the room").Address);
        Assert.Equal("", ServiceAccess.ToVectorDb(address, "", "", "/v1/query").Address);
        // The base address is acceptable here, but one path that leads to the visitor's machine is
        // enough to refuse the whole access, shown by an empty address.
        Assert.Equal("", ServiceAccess.ToVectorDb("https://room.example", "", "", $" {address}").Address);
    }
}
